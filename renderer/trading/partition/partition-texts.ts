/*
 * Turns accounting records into what the partition page shows: labelled figures, table columns,
 * ranking bars and the reconciliation banner. The code keeps no state and makes no requests; the
 * page passes in a record and gets plain text, tones and sizes back. Records arrive with fields
 * missing, so the figure functions default to an empty record and a missing value becomes a dash.
 * The reconciliation columns share one text helper and one tone helper, which keeps the two sides
 * and their difference in the same unit.
 */
import type {
  AssetUnitLedger,
  BrokerReconciliation,
  PartitionProduct,
  PartitionSummary,
  PositionDifference,
  ReconciliationMetric,
} from '@/renderer/trading/api/accounting-records'
import { numberOf } from '@/renderer/trading/api/fields'
import type { Bar } from '@/renderer/trading/shared/bar-charts/bars'
import { formatQuantity } from '@/renderer/trading/shared/sheets/formats'
import { moneyColumn, profitColumn, type Figure, type TextColumn } from '@/renderer/trading/shared/sheets/text-columns'
import {
  formatCliNumber,
  formatDecimal,
  formatMoney,
  formatPercent,
  formatSignedAmount,
  withProfitTone,
} from '@/renderer/ui/format'
import { withoutZeroSign } from '@/renderer/utils/shown-figures'

/**
 * These names are also the keys of the records in usePartitionPage, which looks up a record by the
 * current name. A new view therefore needs a record there too.
 */
export const PARTITION_VIEWS = [
  { name: 'account', label: '按账号', description: '真实资金账号的资金在系统内部分配至各资产单元的虚拟台账。' },
  { name: 'product', label: '按产品', description: '产品是一组资产单元，产品权益是子资产单元权益的合计。' },
  { name: 'reconciliation', label: '柜台对账', description: '系统内部分仓加总与最新期货公司柜台快照逐项核对。' },
] as const

export type PartitionView = (typeof PARTITION_VIEWS)[number]['name']

/**
 * Taken from formatMoney's own parameter, so the helpers here accept exactly what the formatter
 * accepts.
 */
type Value = Parameters<typeof formatMoney>[0]

/** ¥1,235: unlike the account page, this page's totals have no decimals. */
const wholeMoney = (value: Value) => (numberOf(value) === undefined ? '—' : `¥${formatCliNumber(value, 0)}`)

export const accountFigures = (summary: PartitionSummary = {}): Figure[] => [
  { label: '资产单元数', text: formatDecimal(summary.assetUnitCount, 0) },
  { label: '内部分仓总权益', text: wholeMoney(summary.internalEquity) },
  { label: '可用资金', text: wholeMoney(summary.availableCash) },
  { label: '占用保证金', text: wholeMoney(summary.occupiedMargin) },
  { label: '净敞口率', text: formatPercent(summary.netExposureRatio) },
  { label: '准备金余额', text: wholeMoney(summary.reserveBalance) },
]

export const LEDGER_COLUMNS: TextColumn<AssetUnitLedger>[] = [
  { head: '资产单元', width: '18%', text: (unit) => unit.assetUnitName || '—' },
  moneyColumn('权益', (unit) => unit.equity),
  moneyColumn('可用', (unit) => unit.availableCash),
  moneyColumn('占用保证金', (unit) => unit.occupiedMargin),
  profitColumn('持仓盈亏', (unit) => unit.positionProfit),
  profitColumn('平仓盈亏', (unit) => unit.closeProfit),
  { head: '净值', align: 'right', width: '10%', text: (unit) => formatDecimal(unit.netAssetValue, 4) },
]

export const productFigures = (product: Partial<PartitionProduct> = {}): Figure[] => [
  { label: '产品权益', text: wholeMoney(product.equity) },
  { label: '产品净值', text: formatDecimal(product.productNav, 4) },
  { label: '当日收益', ...withProfitTone(formatPercent(product.dailyReturn)) },
  { label: '累计收益', ...withProfitTone(formatPercent(product.cumulativeReturn)) },
  { label: '资产单元数', text: formatDecimal(product.assetUnitCount, 0) },
  { label: '策略数', text: formatDecimal(product.strategyCount, 0) },
]

/** A product's units by profit. Unlike the performance bars, these vanish when nothing was gained or lost. */
export function profitRanking(product?: PartitionProduct): Bar[] {
  // The spread and map build a new array, so the sort below cannot reorder the loaded record. A
  // profit without a numeric value counts as 0 for order and size, while the text is still
  // formatted from the original profit.
  const units = (product?.assetUnits ?? []).map((unit) => ({ ...unit, value: numberOf(unit.profit) ?? 0 }))
  // The leading 0 gives an empty list a largest value of 0; Math.max without arguments would give
  // -Infinity.
  const largest = Math.max(0, ...units.map(({ value }) => Math.abs(value)))
  // Profits of -200, 1 and 100 have a largest absolute value of 200. Sorted from gain to loss they
  // become 100, 1 and -200 with sizes 50, 2 and 100: the middle one would be 0.5 and is raised to
  // the minimum of 2. When the largest is 0, the && returns that 0 and skips the division.
  return units
    .sort((a, b) => b.value - a.value)
    .map(({ assetUnitName, profit, value }) => ({
      label: assetUnitName || '—',
      value,
      text: formatSignedAmount(profit, 0),
      size: largest && Math.max(2, (Math.abs(value) / largest) * 100),
    }))
}

/**
 * The texts are tried in order: no record, no snapshot, a match, then the counted differences. An
 * empty record counts as one without a snapshot, since the flag must be exactly true.
 */
export function reconciliationBanner(record?: BrokerReconciliation) {
  const { context = {}, summary = {} } = record ?? {}
  const hasSnapshot = context.brokerSnapshotAvailable === true
  const unmatchedTone = hasSnapshot ? 'warn' : 'idle'
  const tone = summary.matched === true ? 'ok' : unmatchedTone
  const banner = (text: string) => ({ tone, mark: { ok: '✓', warn: '!', idle: 'i' }[tone], text }) as const
  if (!record) return banner('请选择账号并执行对账')
  if (!hasSnapshot) return banner('暂无柜台快照，请先在期货账号页连接并同步账号。')
  if (summary.matched === true) return banner('系统内部分仓 + 准备金 = 柜台权益，对账一致。')
  return banner(
    `发现 ${summary.mismatchedMetricCount ?? 0} 项指标差异，当前 ${summary.openIssueCount ?? 0} 项待处理异常。`,
  )
}

/**
 * Both sides are levels, not changes, so the plus that formatPercent puts before a positive ratio
 * is removed: 0.1 reads 10.00%. The difference column relies on this and adds its own plus.
 */
function metricText({ unit }: ReconciliationMetric, value: Value): string {
  if (unit === 'CNY') return formatMoney(value)
  return unit === 'RATIO' ? formatPercent(value).replace('+', '') : formatQuantity(value)
}

const MATCH_MARKS = { idle: '—', ok: '✓', danger: '!' }

/**
 * The loose comparison covers null and undefined alike: a metric without a verdict gets a dash,
 * not the mark of a mismatch.
 */
function matchTone({ matched }: ReconciliationMetric): keyof typeof MATCH_MARKS {
  if (matched == null) return 'idle'
  return matched ? 'ok' : 'danger'
}

export const METRIC_COLUMNS: TextColumn<ReconciliationMetric>[] = [
  { head: '项目', text: (row) => row.label || row.metric || '—' },
  { head: '系统内部分仓', align: 'right', text: (row) => metricText(row, row.systemValue) },
  { head: '柜台快照', align: 'right', text: (row) => metricText(row, row.brokerValue) },
  {
    head: '差异',
    align: 'right',
    // The plus goes before the whole text, so 2 in CNY reads +¥2.00. A tiny 0.001 would first read
    // +¥0.00, and withoutZeroSign then drops the sign. A missing difference converts to NaN, which
    // is not above 0, so its dash gets no plus.
    text: (row) => withoutZeroSign(`${Number(row.difference) > 0 ? '+' : ''}${metricText(row, row.difference)}`),
    // Compared with false, so a row that has no verdict stays uncoloured.
    tone: (row) => (row.matched === false ? 'rise' : undefined),
  },
  {
    head: '一致',
    align: 'right',
    width: '12%',
    // The tag below uses the same matchTone, so the mark and its colour cannot disagree.
    text: (row) => MATCH_MARKS[matchTone(row)],
    tag: matchTone,
  },
]

const longAndShort = (long: Value, short: Value) => `${formatQuantity(long)} / ${formatQuantity(short)}`

export const POSITION_COLUMNS: TextColumn<PositionDifference>[] = [
  { head: '合约', text: (row) => row.symbol || '—', beside: (row) => row.exchange },
  { head: '系统多/空', align: 'right', text: (row) => longAndShort(row.systemLongQty, row.systemShortQty) },
  { head: '柜台多/空', align: 'right', text: (row) => longAndShort(row.brokerLongQty, row.brokerShortQty) },
  profitColumn('多头差异', (row) => row.longDifference),
  profitColumn('空头差异', (row) => row.shortDifference, { width: '12%' }),
]
