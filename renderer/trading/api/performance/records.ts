/*
 * Declares the shapes of performance data and turns untyped answers into them. reader() takes the
 * names of the text and number fields and gives a function that reads one record; lists are
 * unwrapped with unwrapItems and mapped row by row. The overview builds on the realtime metrics,
 * so a poll of the metrics has the same context, metrics and assetUnits as the overview it is
 * merged into. Where a field list has a bar, the name before it is the field's name here and the
 * one after it another name that is accepted.
 */
import { reader, recordOf, textOf, unwrapItems, type ListPage } from '../fields'
import { readEquityCurve } from '../live-trading/readers'
import type { CurvePeriod, EquityCurvePoint } from '../live-trading/records'

// Ratios are fractions, money is in yuan. A field that was not sent stays unset, so that polls can be merged in.

export type ContributionGroup = 'CONTRACT' | 'VARIETY'

export interface PerformanceMetrics {
  cumulativeReturn?: number
  maxDrawdown?: number
  todaySharpeRatio?: number
  winRate?: number
  todayProfit?: number
  availableCash?: number
  accountTotalEquity?: number
}

/**
 * The status and mode fields are separate and are read independently: none is derived from
 * another, and a unit may have some and lack others.
 */
export interface AssetUnitPerformance extends PerformanceMetrics {
  assetUnitId?: number
  assetUnitName?: string
  workflowName?: string
  workflowType?: string
  source?: string
  runtimeStatus?: string
  workflowStatus?: string
  status?: string
  tradeMode?: string
  executionMode?: string
  mode?: string
  orderMode?: string
  performanceAvailable?: boolean
}

/**
 * Only the context may be absent. The metrics and the units are set in each result, though single
 * figures inside them can be unset.
 */
export interface RealtimeMetrics {
  context?: { accountName?: string; accountCode?: string }
  metrics: PerformanceMetrics
  assetUnits: AssetUnitPerformance[]
}

export interface PerformanceOverview extends RealtimeMetrics {
  equityCurve: { /** As asked for. */ period: CurvePeriod; points: EquityCurvePoint[] }
}

export interface SymbolContribution {
  key?: string
  label?: string
  symbol?: string
  netContribution?: number
}

export interface DailyProfit {
  tradeDate?: string
  tradeDateLabel?: string
  dailyProfit?: number
}

export interface ChartAnalysis {
  symbolContributions: SymbolContribution[]
  dailyProfits: DailyProfit[]
  /** When the prices were taken at which the contributions are valued. */
  contributionPriceTime: string
}

export interface StagePeriod {
  periodType?: string
  period?: string
  label?: string
  periodLabel?: string
  profit?: number
  returnRate?: number
  winRate?: number
  maxDrawdown?: number
  tradeCount?: number
  commission?: number
}

export interface StageSummary {
  periods: StagePeriod[]
}

/** A round trip: an opening trade and, once the position is closed, its closing trade. */
export interface TradeReview {
  tradeReviewId?: string
  reviewSequence?: number
  assetUnitName?: string
  assetUnitCode?: string
  symbol?: string
  symbolLabel?: string
  exchange?: string
  direction?: string
  quantity?: number
  /**
   * Times stay the text that was sent; nothing here parses them.
   */
  openTime?: string
  openPrice?: number
  /**
   * This and the closing price belong to the closing trade, so code that shows an open position
   * has to cope without them.
   */
  closeTime?: string
  closePrice?: number
  status?: string
  netPnl?: number
  singleTradePnl?: number
  singleTradePnlSuffix?: string
  floatingPnl?: number
  realizedPnl?: number
  holdingDuration?: string
  commission?: number
  slippageTicks?: number
}

export type TradeReviewPage = ListPage<TradeReview>

/**
 * Spliced into the number lists of both readers below, so the names must stay separated by spaces.
 * A name added here has to be a number field of PerformanceMetrics, which AssetUnitPerformance
 * extends.
 */
const RETURNS = 'cumulativeReturn maxDrawdown todaySharpeRatio winRate todayProfit'
/**
 * The account's equity may also arrive as "equity"; for a capital unit only accountTotalEquity is
 * listed.
 */
const readMetrics = reader<PerformanceMetrics>()({ numbers: `${RETURNS} availableCash accountTotalEquity|equity` })
const readUnit = reader<AssetUnitPerformance>()({
  texts: `assetUnitName workflowName workflowType source runtimeStatus workflowStatus status tradeMode executionMode mode
    orderMode`,
  numbers: `${RETURNS} availableCash accountTotalEquity assetUnitId|asset_unit_id`,
})

const readContext = reader<RealtimeMetrics['context']>()({ texts: 'accountName accountCode' })

export function readRealtimeMetrics(data: unknown): RealtimeMetrics {
  // A shallow copy, so that replacing the context below does not change the object that was passed
  // in.
  const record = { ...recordOf(data) }
  // Read only if the key was sent. Otherwise a poll without a context would still come out with
  // one, and merging it would overwrite the account name and code already known.
  if ('context' in record) record.context = readContext(record.context)
  // The spread comes first, so the read metrics and units replace the raw ones; other fields of
  // the answer pass through as they came.
  return { ...record, metrics: readMetrics(record.metrics), assetUnits: unwrapItems(record.assetUnits).map(readUnit) }
}

/**
 * The curve is set after the spread because readRealtimeMetrics lets the raw equityCurve through.
 * Inside the curve the period comes last for the same reason: the one asked for wins over whatever
 * the curve reader returned.
 */
export const readPerformanceOverview = (data: unknown, period: CurvePeriod): PerformanceOverview => ({
  ...readRealtimeMetrics(data),
  equityCurve: { ...readEquityCurve(recordOf(data).equityCurve), period },
})

const readContribution = reader<SymbolContribution>()({ texts: 'key label symbol', numbers: 'netContribution' })
const readDailyProfit = reader<DailyProfit>()({ texts: 'tradeDate tradeDateLabel', numbers: 'dailyProfit' })

export function readChartAnalysis(data: unknown): ChartAnalysis {
  // The price time goes through textOf, so it is a string even when it was not sent, unlike the
  // optional fields of the rows.
  const { symbolContributions, dailyProfits, contributionPriceTime } = recordOf(data)
  return {
    symbolContributions: unwrapItems(symbolContributions).map(readContribution),
    dailyProfits: unwrapItems(dailyProfits).map(readDailyProfit),
    contributionPriceTime: textOf(contributionPriceTime),
  }
}

/**
 * The profit may also arrive as "pnl".
 */
const readPeriod = reader<StagePeriod>()({
  texts: 'periodType period label periodLabel',
  numbers: 'profit|pnl returnRate winRate maxDrawdown tradeCount commission',
})

/**
 * The rows are taken from the answer's periods field, not from the answer itself.
 */
export const readStageSummary = (data: unknown): StageSummary => ({
  periods: unwrapItems(recordOf(data).periods).map(readPeriod),
})

/**
 * Reads one row; getTradeReviews passes it to readListPage, which handles the page around the
 * rows. The review's id is read as text and may also arrive as "id".
 */
export const readTradeReview = reader<TradeReview>()({
  texts: `tradeReviewId|id assetUnitName assetUnitCode symbol symbolLabel exchange direction openTime closeTime status
    singleTradePnlSuffix holdingDuration`,
  numbers: `reviewSequence quantity openPrice closePrice netPnl singleTradePnl floatingPnl realizedPnl commission
    slippageTicks`,
})
