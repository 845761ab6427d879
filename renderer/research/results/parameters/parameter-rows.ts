/*
 * Turns a stored run into labelled rows and one-line summaries for backtests, factor analyses and
 * run identity. Small text helpers return an empty string for a missing value, and the unit and
 * label helpers pass that on, so no label or unit stands alone in a summary.
 * `backtestParameterEntries` does the main work for backtests, and `backtestParameterRows` builds
 * on its entries, swapping in the raw costs by key. The market decides where settings are read
 * from and which parameters appear.
 */
import { formatServerDateTime, plural } from '@/renderer/research/foundation/formats'
import type { Translate } from '@/renderer/research/foundation/i18n'
import { marketLabel } from '@/renderer/research/foundation/markets'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import type { RunBase, StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { formatMoney } from '../records/formatters'
import { asRecord, isBlank, runIdOf, toFiniteNumber } from '../records/readers'
import { joinWithDots, MISSING } from '../records/text'
import {
  backtestBenchmarkOf,
  benchmarkLabel,
  effectiveStockPool,
  isOverseasMarket,
  stockPoolLabel,
} from './market-tables'
import { directionLabel, frequencyLabel, PARAMETER_LABELS } from './parameter-labels'

export interface ParameterEntry {
  /**
   * Names the stored parameter even when the label is borrowed from another one, so
   * `backtestParameterRows` can look up the raw value by it.
   */
  key: string
  label: string
  /** Empty when the parameter is not set. */
  value: string
}

/** Show the value with `displayText`. */
export type ParameterRow = [label: string, value: unknown]

function textOf(value: unknown): string {
  if (typeof value === 'string') return value.trim()
  // `Number.isFinite` does not convert, so NaN, booleans, null and objects all give an empty
  // string. Zero becomes "0", which is truthy and passes the `&&` helpers below.
  return Number.isFinite(value) ? String(value) : ''
}

/**
 * Normalises numeric text on the way: "0.00030" becomes "0.0003".
 */
const numberText = (value: unknown) => textOf(toFiniteNumber(value))
const withUnit = (amount: string, unit: string) => amount && `${amount} ${unit}`
const labelled = (label: string, value: string) => value && `${label} ${value}`
const isDomesticCashMarket = (market: unknown) => market === 'stock' || market === 'etf'

function periodText(parameters: PlainObject, t: Translate): string {
  const start = textOf(parameters.period_start)
  const end = textOf(parameters.period_end)
  // Only a complete period gets the "to" form. With one date missing, the other is shown with its
  // own label, and with both missing the result is empty.
  if (start && end) return `${start} ${t('至', '至', 'to')} ${end}`
  return labelled(t('开始', '開始', 'From'), start) || labelled(t('结束', '結束', 'To'), end)
}

/** Older stock and ETF runs keep their parameters in `params`. */
const storedBacktestParameters = (run: RunBase) =>
  asRecord(asRecord(run.parameters).backtest ?? (isDomesticCashMarket(run.market) ? run.params : undefined))

export function backtestParameterEntries(
  run: RunBase,
  t: Translate,
  locale = 'zh-CN',
): { entries: ParameterEntry[]; summary: string } {
  const stored = storedBacktestParameters(run)
  // The "unavailable" key marks this case for `backtestParameterRows`, which then adds no factor
  // binding.
  if (Object.keys(stored).length === 0) {
    const label = t('回测参数', '回測參數', 'Backtest parameters')
    return { entries: [{ key: 'unavailable', label, value: t('不可用', '無法使用', 'Unavailable') }], summary: '' }
  }
  // `labelKey` changes the label alone. Passing undefined selects the default, so non-futures runs
  // keep the label of `key` itself.
  const entry = (key: keyof typeof PARAMETER_LABELS, value: string, labelKey = key): ParameterEntry => {
    const [zhCN, zhTW, en] = PARAMETER_LABELS[labelKey]
    return { key, label: t(zhCN, zhTW, en), value }
  }
  const isFutures = run.market === 'future'
  // The capital is tested as a number before it is formatted, so an unreadable amount stays empty
  // instead of reaching `formatMoney`.
  const values = [
    entry('init_balance', numberText(stored.init_balance) && formatMoney(stored.init_balance, run.market, locale)),
    entry('commission_rate', numberText(stored.commission_rate), isFutures ? 'commission_multiplier' : undefined),
    entry('slippage', numberText(stored.slippage)),
  ]
  // Stock and ETF runs get a benchmark entry even when it is empty. Other markets get one only if
  // the stored symbol is in their own list, so an hk run with csi500 shows none.
  if (isDomesticCashMarket(run.market) || backtestBenchmarkOf(run)) {
    // A benchmark found only in `params` still counts when the other settings came from
    // `parameters.backtest`.
    const symbol = textOf(stored.standard_symbol) || textOf(asRecord(run.params).standard_symbol)
    values.push(entry('standard_symbol', benchmarkLabel(symbol, locale)))
  }
  if (isFutures) values.push(entry('margin_rate', withUnit(numberText(stored.margin_rate), t('倍', '倍', 'x'))))

  // An unknown frequency is shown as stored rather than dropped.
  const frequency = frequencyLabel(textOf(stored.frequency), t) ?? textOf(stored.frequency)
  // Entries keep unset parameters with an empty value, while the summary receives an empty string
  // for them, without the label.
  return {
    entries: [
      entry('period_start', textOf(stored.period_start)),
      entry('period_end', textOf(stored.period_end)),
      entry('frequency', frequency),
      ...values,
    ],
    summary: joinWithDots([
      periodText(stored, t),
      frequency,
      ...values.map(({ label, value }) => labelled(label, value)),
    ]),
  }
}

/** For the report: costs exactly as stored, and the factor binding. */
export function backtestParameterRows(run: StrategyBacktest, locale: string, t: Translate): ParameterRow[] {
  const stored = storedBacktestParameters(run)
  const { entries } = backtestParameterEntries(run, t, locale)
  const rows = entries.map(({ key, label, value }): ParameterRow => {
    // The entry holds the normalised number, so the report reads the stored value again: "0.00030"
    // instead of "0.0003".
    return [label, key === 'commission_rate' || key === 'slippage' ? stored[key] : value]
  })
  if (!run.factor_binding || entries[0].key === 'unavailable') return rows
  // The snapshot may be absent. The binding row then falls back to the factor's ID, and the
  // version row has no parts to join.
  const { factor_title, title, version, name } = run.factor_version_snapshot ?? {}
  return [
    ...rows,
    [t('因子绑定', '因子綁定', 'Factor binding'), factor_title || title || run.factor_binding.factor_id],
    [t('因子版本', '因子版本', 'Factor version'), joinWithDots([!isBlank(version) && `V${version}`, name])],
  ]
}

export const etfUniverseText = ({ symbols }: PlainObject): string => (Array.isArray(symbols) ? symbols.join(', ') : '')

/**
 * Filling in the pool first makes an overseas run without one read as the whole market. Elsewhere
 * a missing pool becomes `MISSING`.
 */
export const stockUniverseText = (run: RunBase, locale: string, t: Translate): string =>
  stockPoolLabel(effectiveStockPool(run.market, asRecord(run.params).stock_pool), run.market, locale, t)

const cycleText = ({ adjustment_cycle: days }: PlainObject, t: Translate) =>
  withUnit(textOf(days), t('日', '日', plural(days, 'day')))
const groupsText = ({ group_number: groups }: PlainObject, t: Translate) =>
  withUnit(textOf(groups), t('组', '組', plural(groups, 'group')))

/**
 * The period is passed on as stored, while cycle, groups and direction are turned into text and
 * show `MISSING` when that fails. Without a `params` record there are no rows at all.
 */
export function factorParameterRows(run: RunBase, locale: string, t: Translate): ParameterRow[] {
  const { params, market } = run
  if (!isRecord(params)) return []
  const rows: ParameterRow[] = [
    [t(...PARAMETER_LABELS.period_start), params.period_start],
    [t(...PARAMETER_LABELS.period_end), params.period_end],
    [t(...PARAMETER_LABELS.adjustment_cycle), cycleText(params, t) || MISSING],
    [t(...PARAMETER_LABELS.group_number), groupsText(params, t) || MISSING],
    [t(...PARAMETER_LABELS.factor_direction), directionLabel(params.factor_direction, t) ?? MISSING],
  ]
  if (market === 'etf') return [...rows, [t(...PARAMETER_LABELS.symbols), etfUniverseText(params)]]
  // A blank overseas pool still gets a row, because null or undefined stands for the whole market
  // there. In other markets a blank pool gets none.
  if (isOverseasMarket(market) || !isBlank(params.stock_pool)) {
    rows.push([t(...PARAMETER_LABELS.stock_pool), stockUniverseText(run, locale, t)])
  }
  if (!isOverseasMarket(market) && params.market_type)
    rows.push([t(...PARAMETER_LABELS.market_type), params.market_type])
  return rows
}

export function factorParameterSummary(run: RunBase, t: Translate, locale = 'zh-CN'): string {
  const { params, market } = run
  if (!isRecord(params)) return ''
  // Picks one universe by market: ETF codes, a futures contract type, or otherwise the stock pool.
  // `factorParameterRows` can show both pool and contract type.
  const universe = () => {
    if (market === 'etf') return labelled(t(...PARAMETER_LABELS.symbols), etfUniverseText(params))
    if (market === 'future') return labelled(t(...PARAMETER_LABELS.market_type), textOf(params.market_type))
    // `textOf` keeps a missing domestic pool empty, so `labelled` omits it. `stockUniverseText`
    // would give `MISSING` instead.
    const pool = isOverseasMarket(market) ? stockUniverseText(run, locale, t) : textOf(params.stock_pool)
    return labelled(t(...PARAMETER_LABELS.stock_pool), pool)
  }
  return joinWithDots([
    periodText(params, t),
    labelled(t('调仓', '調倉', 'Rebalance'), cycleText(params, t)),
    labelled(t('分组', '分組', 'Groups'), groupsText(params, t)),
    directionLabel(params.factor_direction, t),
    universe(),
  ])
}

export function runIdentityRows(
  kind: 'factor' | 'strategy',
  run: StrategyBacktest,
  locale: string,
  t: Translate,
): ParameterRow[] {
  // A time that the formatter returns null or undefined for is shown as stored.
  const time = (value: unknown) => formatServerDateTime(value, locale) ?? value
  // Revision 0 is not blank and becomes "r0".
  const revision = (value: unknown) => (isBlank(value) ? undefined : `r${String(value)}`)
  // The completion time prefers `finished_at` over `completed_at`. Unset values keep their row
  // here, with an undefined value.
  const rows: ParameterRow[] = [
    [
      kind === 'factor' ? t('分析编号', '分析編號', 'Analysis ID') : t('回测编号', '回測編號', 'Backtest ID'),
      runIdOf(run),
    ],
    [t('市场', '市場', 'Market'), marketLabel(run.market, t)],
    [t('创建时间', '建立時間', 'Created'), time(run.created_at)],
    [t('完成时间', '完成時間', 'Completed'), time(run.finished_at || run.completed_at || undefined)],
    [t('源码版本', '原始碼版本', 'Source revision'), revision(run.source_revision)],
    [t('配置版本', '設定版本', 'Config revision'), revision(run.config_revision)],
    [t('源码 SHA-256', '原始碼 SHA-256', 'Source SHA-256'), run.code_sha256],
  ]
  if (kind !== 'strategy') return rows
  const binding = run.factor_binding
  // Null means the run has no factor and is shown as "None". An undefined binding leaves the value
  // undefined, so the two cases stay distinct.
  rows.push([
    t('因子 ID', '因子 ID', 'Factor ID'),
    binding === null ? t('未绑定', '未綁定', 'None') : binding?.factor_id,
  ])
  if (!binding) return rows
  return [
    ...rows,
    [t('因子版本 ID', '因子版本 ID', 'Factor version ID'), binding.factor_version_id],
    [t('因子源码 SHA-256', '因子原始碼 SHA-256', 'Factor source SHA-256'), run.factor_version_snapshot?.code_sha256],
  ]
}
