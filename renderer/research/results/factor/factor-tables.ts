/*
 * Builds the tables of a factor analysis, one with the latest factor values and one with the
 * returns of each group, along with cell tones and heading help. Each builder returns formatted
 * rows and the columns that match them. Group rows also keep their source figures under _raw,
 * because the tone is judged from the raw value and the shown text together. For futures,
 * drawdowns are given in percentage points, and their cells, headings and help texts change
 * together.
 */
import { formatDecimal } from '@/renderer/research/foundation/amounts/rounding'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { FactorAnalysis } from '@/renderer/research/foundation/records/runs'
import { shownSign } from '@/renderer/utils/shown-figures'
import { scalarText } from '@/renderer/utils/values'
import { factorMetricLabel } from '../metrics/factor-labels'
import { formatPercentagePoints, inPercentagePoints } from '../metrics/factor-metrics'
import { isOverseasMarket } from '../parameters/market-tables'
import { asRecord, asRecordList, firstFilled, isBlank } from '../records/readers'
import type { TextTriple, Tone } from '../records/text'
import type { ResultTableColumn, TableRow } from '../tables/table-rows'

function symbolLabel(market: string | undefined): string {
  if (market === 'future') return '合约代码'
  return isOverseasMarket(market) ? '证券代码' : '股票代码'
}

export function latestValuesTable(run: FactorAnalysis, isLoading: boolean, t: Translate) {
  const sources = asRecordList(run.last_date_top_factor)
  // The same figure may arrive under several names, so each cell takes the first filled one in the
  // order listed.
  const rows = sources.map((row) => ({
    time: firstFilled(row.date, row.time, row.datetime),
    symbol: firstFilled(row.symbol, row.code, row.contract_code, row.ticker),
    name: firstFilled(row.name, row.display_name),
    value: formatDecimal(firstFilled(row.value, row.factor_value, row.factor)),
    raw_value: formatDecimal(row.raw_value),
  }))
  const isFutures = run.market === 'future'
  const columns: ResultTableColumn[] = [
    { key: 'time', label: '时间' },
    { key: 'symbol', label: symbolLabel(run.market) },
  ]
  // While loading, the rows cannot yet tell whether there are names, so the column is shown.
  // Afterwards a single named row is enough to keep it.
  if (isLoading || rows.some(({ name }) => name !== undefined)) columns.push({ key: 'name', label: '名称' })
  const valueLabel = isFutures
    ? t('标准化因子值', '標準化因子值', 'Standardized factor value')
    : t('因子值', '因子值', 'Factor value')
  columns.push({ key: 'value', label: valueLabel, numeric: true })
  // Looks at the source values because the rows hold only their formatted text.
  if (isFutures && sources.some(({ raw_value }) => !isBlank(raw_value))) {
    columns.push({ key: 'raw_value', label: t('原始因子值', '原始因子值', 'Original factor value'), numeric: true })
  }
  return { rows, columns }
}

/**
 * "group_3" becomes group 3 in the chosen language, and a key that fits no known pattern is shown
 * as it is.
 */
function groupLabel(key: unknown, t: Translate): string {
  const number = /^group_(\d+)$/.exec(String(key))?.[1]
  if (number) return t(`分组${number}`, `第 ${number} 組`, `Group ${number}`)
  if (key === 'long_short') return t('多空组合', '多空組合', 'Long/short')
  return key === 'long_short_2' ? t('多空组合2', '多空組合 2', 'Long/short 2') : scalarText(key)
}

/**
 * The keys serve twice: they select the figure in a group's source and the metric's label in the
 * heading.
 */
const GROUP_RETURN_COLUMNS: ResultTableColumn[] = [
  { key: 'group', label: '分组', numeric: false },
  ...[
    'annualizedReturn',
    'excessAnnualized',
    'maxDrawdown',
    'excessMaxDrawdown',
    'annualizedVolatility',
    'excessAnnualizedVolatility',
    'turnoverRate',
    'sharpeRatio',
    'informationRatio',
  ].map((key) => ({ key, label: factorMetricLabel(key), numeric: true })),
]

/**
 * Returns for which a positive figure is good; the tone of a cell depends on this list.
 */
const RETURN_KEYS = ['annualizedReturn', 'excessAnnualized']

/**
 * Being a key of this table is also what marks a column as a drawdown, for units, formatting and
 * tone.
 */
const DRAWDOWN_LABELS: Record<string, TextTriple> = {
  maxDrawdown: ['最大回撤', '最大回撤', 'Max drawdown'],
  excessMaxDrawdown: ['超额最大回撤', '超額最大回撤', 'Max excess drawdown'],
}

const isInPoints = (market: string | undefined, key: string) => market === 'future' && key in DRAWDOWN_LABELS

export function groupReturnsTable({ market, group_return_summary }: FactorAnalysis, t: Translate) {
  const { group_order, by_key } = asRecord(group_return_summary)
  const groups = asRecord(by_key)
  // A given order also decides which groups appear, since a group that it leaves out gets no row.
  // Without it, the groups' own key order applies.
  const order = Array.isArray(group_order) ? group_order.map(String) : Object.keys(groups)
  const cellText = (key: string, value: unknown) =>
    isInPoints(market, key)
      ? formatPercentagePoints(value)
      : formatDecimal(value, { preserveNegativeSign: key in DRAWDOWN_LABELS || RETURN_KEYS.includes(key) })

  // An ordered key without data is skipped. Testing own properties keeps an inherited name such as
  // "constructor" from passing as a group.
  const rows = order
    .filter((groupKey) => Object.hasOwn(groups, groupKey))
    .map((groupKey): TableRow => {
      const source = asRecord(groups[groupKey])
      // Only the maximum drawdown has a second spelling to fall back on, and the merged object is
      // what the cells and the tone both read.
      const group: TableRow = { ...source, maxDrawdown: source.maxDrawdown ?? source.max_drawdown }
      const cells = GROUP_RETURN_COLUMNS.map(({ key }) => [key, cellText(key, group[key])] as const)
      // The label is set after the cells, because the "group" column also went through number
      // formatting and has to be overwritten.
      return { ...Object.fromEntries(cells), group: groupLabel(group.group || groupKey, t), _raw: group }
    })
  // Copies the column before changing its label, since the column list is shared by all calls.
  const columns = GROUP_RETURN_COLUMNS.map((column) =>
    isInPoints(market, column.key)
      ? { ...column, label: t(...inPercentagePoints(DRAWDOWN_LABELS[column.key])) }
      : column,
  )
  return { rows, columns }
}

/**
 * Accepts "1,234.5" and ".5e3" but not "12,34". Without the check on comma groups, removing the
 * commas would turn that into 1234.
 */
const PLAIN_DECIMAL = /^[+-]?((\d{1,3}(,\d{3})+|\d+)(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i

export function groupReturnCellTone(row: TableRow, columnKey: string): Tone {
  const isDrawdown = columnKey in DRAWDOWN_LABELS
  const raw = asRecord(row._raw)[columnKey]
  // The typeof of null is "object", so a null figure is neutral as well. An undefined one passes
  // here but is not a decimal, and so counts as 0 below.
  if ((!isDrawdown && !RETURN_KEYS.includes(columnKey)) || typeof raw === 'object') return 'neutral'
  // The percent sign can go because only the sign of the figure matters: "12.5%" is read as 12.5.
  const text = String(raw).trim().replace(/%$/, '')
  const value = PLAIN_DECIMAL.test(text) ? Number(text.replaceAll(',', '')) : 0
  // A figure that rounds to zero on screen stays neutral, so no colour contradicts the text shown.
  if (!Number.isFinite(value) || value === 0 || shownSign(String(row[columnKey])) === 0) return 'neutral'
  // The first comparison is evaluated first. A return of 12 gives true === false and is positive,
  // a return of -3 is negative, and a drawdown of 12 gives true === true and is negative.
  return value > 0 === isDrawdown ? 'negative' : 'positive'
}

/**
 * By the formula in these texts, a mean daily excess of 0.1% with a rebalance period of 5 gives
 * 0.1% × 252 ÷ 5 = 5.04%.
 */
const EXCESS_BASELINE_HELP: TextTriple = [
  '日基准是股票池内因子值和调仓周期前瞻收益均有效样本的等权平均前瞻收益。该基准在剔除不可交易样本前计算。分组超额收益 = 组收益 − 日基准。超额年化 = 日超额算术均值 × 252 ÷ 调仓周期，按线性方式年化，不代表复利或指数收益。',
  '日基準是股票池內因子值和調倉週期前瞻收益均有效樣本的等權平均前瞻收益。該基準在剔除不可交易樣本前計算。分組超額收益 = 組收益 − 日基準。超額年化 = 日超額算術均值 × 252 ÷ 調倉週期，按線性方式年化，不代表複利或指數收益。',
  'The daily baseline is the equal-weight mean forward return for stock-pool rows with valid factor values and forward returns. It is calculated before untradeable rows are removed. Group excess = group return − daily baseline. Annualized excess = mean daily excess × 252 ÷ rebalance period, using linear annualization. It does not represent compounding or index returns.',
]

/**
 * The difference is not relative to the peak: a fall of the cumulative return from 30% to 18% is
 * 12 points.
 */
export const DRAWDOWN_POINTS_HELP: TextTriple = [
  '按简单累计收益曲线计算从峰值到后续谷值的最大差，单位为百分点。',
  '按簡單累計收益曲線計算由峰值至後續谷值的最大差，單位為百分點。',
  'Maximum peak-to-trough difference on the simple cumulative return curve, expressed in percentage points.',
]

/** The help buttons of the group table's headings, by column key. */
export function groupColumnHelp(
  market: string | undefined,
  t: Translate,
): Record<string, { label: string; help: string; hoverOnly?: boolean }> {
  // Stock and overseas markets explain the annualized excess, futures explain the two drawdowns,
  // and another market gets no help buttons.
  if (market === 'stock' || isOverseasMarket(market)) {
    const label = t('超额年化说明', '超額年化說明', 'Annualized excess return details')
    return { excessAnnualized: { label, help: t(...EXCESS_BASELINE_HELP) } }
  }
  if (market !== 'future') return {}
  // Shared by both drawdown columns, which differ only in their labels.
  const units = { help: t(...DRAWDOWN_POINTS_HELP), hoverOnly: true }
  return {
    maxDrawdown: { ...units, label: t('最大回撤单位说明', '最大回撤單位說明', 'Max drawdown units') },
    excessMaxDrawdown: {
      ...units,
      label: t('超额最大回撤单位说明', '超額最大回撤單位說明', 'Max excess drawdown units'),
    },
  }
}
