/*
 * Turns a factor or strategy version into sections of label and value texts. The kind decides
 * whether factorRows or backtestRows formats the known parameters, with units, labels and money
 * that depend on market and locale. Parameters that SHOWN_PATHS does not list are flattened by
 * leavesOf and appended under their dotted paths, so new ones still show up. A strategy also gets
 * its own parameters and its factor binding as further sections. Values stay raw until section
 * turns them into text.
 */
import { plural } from '@/renderer/research/foundation/formats'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { AssetVersion, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import {
  benchmarkLabel,
  isBenchmarkSymbol,
  isOverseasMarket,
  stockPoolLabel,
} from '@/renderer/research/results/parameters/market-tables'
import {
  directionLabel,
  frequencyLabel,
  PARAMETER_LABELS,
} from '@/renderer/research/results/parameters/parameter-labels'
import { formatMoney } from '@/renderer/research/results/records/formatters'
import { asRecord, firstFilled, isBlank } from '@/renderer/research/results/records/readers'
import { displayText, translatorFor } from '@/renderer/research/results/records/text'

/**
 * The label is ready to show, whereas a NamedRow holds a key that versionSections still has to
 * translate through PARAMETER_LABELS.
 */
type Row = [label: string, value: unknown]
type NamedRow = [key: keyof typeof PARAMETER_LABELS, value: unknown]

export interface VersionSection {
  title?: string
  rows: { label: string; value: string }[]
  /** Stands in for the rows. */
  note?: string
}

/**
 * Paths kept out of the leftover rows because factorRows or backtestRows decides how they appear.
 * They must be spelled as leavesOf builds them, hence the "backtest." prefix. A parameter that
 * gets a named row but is not listed here would show twice.
 */
const SHOWN_PATHS = {
  factor: [
    'period_start',
    'period_end',
    'adjustment_cycle',
    'group_number',
    'factor_direction',
    'stock_pool',
    'market_type',
    'symbols',
  ],
  strategy: [
    ...[
      'period_start',
      'period_end',
      'frequency',
      'init_balance',
      'commission_rate',
      'slippage',
      'standard_symbol',
      'margin_rate',
    ].map((key) => `backtest.${key}`),
    'warmup_trading_days',
  ],
}

/** Every leaf under its dotted path. Lists and empty records are leaves. */
const leavesOf = (record: PlainObject, prefix = ''): Row[] =>
  Object.entries(record).flatMap(([key, value]): Row[] =>
    isRecord(value) && Object.keys(value).length > 0 ? leavesOf(value, `${prefix}${key}.`) : [[prefix + key, value]],
  )

/**
 * A blank value becomes undefined, so that a unit never stands alone.
 */
const withUnit = (value: unknown, unit: string) => (isBlank(value) ? undefined : `${displayText(value)} ${unit}`)

/**
 * What the factor ran on takes a single row, and the market decides which parameter fills it. The
 * other two are not shown, since SHOWN_PATHS lists all three.
 */
function universeRow({ symbols, market_type, stock_pool }: PlainObject, market: string, locale: string): NamedRow {
  if (market === 'etf') return ['symbols', Array.isArray(symbols) ? symbols.join(', ') : '']
  if (market === 'future') return ['market_type', market_type]
  // Only an overseas market reads a missing pool as "all"; elsewhere the value is passed on as it
  // came.
  return ['stock_pool', isOverseasMarket(market) ? stockPoolLabel(stock_pool ?? 'all', market, locale) : stock_pool]
}

function factorRows(values: PlainObject, market: string, locale: string): NamedRow[] {
  const t = translatorFor(locale)
  return [
    ['period_start', values.period_start],
    ['period_end', values.period_end],
    ['adjustment_cycle', withUnit(values.adjustment_cycle, t('日', '日', plural(values.adjustment_cycle, 'day')))],
    ['group_number', withUnit(values.group_number, t('组', '組', plural(values.group_number, 'group')))],
    ['factor_direction', directionLabel(values.factor_direction, t)],
    universeRow(values, market, locale),
  ]
}

/**
 * Takes the nested backtest record, not the whole parameters, so the keys here lack the prefix
 * that SHOWN_PATHS uses.
 */
function backtestRows(values: PlainObject, market: string, locale: string): NamedRow[] {
  const t = translatorFor(locale)
  const { frequency, init_balance: capital, standard_symbol: benchmark } = values
  // The first element only selects the label. For futures, commission_rate is therefore shown
  // under the label of commission_multiplier.
  const rows: NamedRow[] = [
    ['period_start', values.period_start],
    ['period_end', values.period_end],
    ['frequency', frequencyLabel(frequency, t) ?? frequency],
    ['init_balance', isOverseasMarket(market) ? formatMoney(capital, market, locale) : capital],
    [market === 'future' ? 'commission_multiplier' : 'commission_rate', values.commission_rate],
    ['slippage', values.slippage],
  ]
  // The benchmark row appears only for a symbol that counts as a benchmark in this market, and the
  // margin row only for futures.
  if (isBenchmarkSymbol(market, benchmark)) rows.push(['standard_symbol', benchmarkLabel(benchmark, locale)])
  if (market === 'future') rows.push(['margin_rate', withUnit(values.margin_rate, t('倍', '倍', 'x'))])
  return rows
}

const section = (rows: Row[], title?: string): VersionSection => ({
  title,
  rows: rows.map(([label, value]) => ({ label, value: displayText(value) })),
})

function bindingSection(
  { factor_binding: binding, factor_version_snapshot }: AssetVersion,
  t: Translate,
): VersionSection {
  const title = t('因子绑定', '因子綁定', 'Factor binding')
  // The two empty cases differ: undefined means that the version says nothing about a binding,
  // null that it states there is none.
  if (binding === undefined) {
    return { title, rows: [], note: t('未提供绑定快照。', '未提供綁定快照。', 'Binding snapshot is unavailable.') }
  }
  if (binding === null) return { title, rows: [], note: t('未绑定因子。', '未綁定因子。', 'No factor is bound.') }
  // The snapshot's fields take precedence over the binding's, which fill in where the snapshot has
  // no value.
  const snapshot = factor_version_snapshot ?? {}
  const factorId = firstFilled(snapshot.factor_id, binding.factor_id)
  // The loose comparison catches null and undefined but lets version 0 through as "V0". Filtering
  // drops an absent part together with its separator, so version 2 without a name gives just "V2".
  const version = [snapshot.version == null ? '' : `V${snapshot.version}`, snapshot.name].filter(Boolean).join(' · ')
  const rows: Row[] = [
    [t('因子名称', '因子名稱', 'Factor name'), firstFilled(snapshot.factor_title, snapshot.title, factorId)],
    [t('因子版本', '因子版本', 'Factor version'), version],
    [
      t('因子版本 ID', '因子版本 ID', 'Factor version ID'),
      firstFilled(snapshot.factor_version_id, binding.factor_version_id),
    ],
    [t('因子 ID', '因子 ID', 'Factor ID'), factorId],
  ]
  return section(rows, title)
}

/** The run parameters of a version, then a strategy's own parameters and its binding. */
export function versionSections(kind: ResearchAssetKind, version: AssetVersion, locale: string): VersionSection[] {
  const t = translatorFor(locale)
  const parameters = asRecord(version.parameters)
  // A version without a market is treated as a stock one, which affects labels, money and the
  // universe row.
  const market = version.market ?? 'stock'
  const named =
    kind === 'factor'
      ? factorRows(parameters, market, locale)
      : backtestRows(asRecord(parameters.backtest), market, locale)
  // Named rows come first in their fixed order, then the leftovers in the order of the record,
  // with the raw path as their label.
  const runParameters = section([
    ...named.map(([key, value]): Row => [t(...(PARAMETER_LABELS[key] as readonly [string, string, string])), value]),
    ...leavesOf(parameters).filter(([path]) => !SHOWN_PATHS[kind].includes(path)),
  ])
  if (kind === 'factor') return [runParameters]
  // Nothing is filtered here, as no named row covers these parameters. The section is dropped when
  // empty, whereas the binding section stays and explains itself with a note.
  const own = section(leavesOf(asRecord(version.params)), t('策略参数', '策略參數', 'Strategy parameters'))
  return [runParameters, ...(own.rows.length > 0 ? [own] : []), bindingSection(version, t)]
}
