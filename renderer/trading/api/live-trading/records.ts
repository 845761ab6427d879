import type { Fields } from '../fields'

// Readers convert numbers and texts and resolve alternative field names. Any field may still be absent.

export type UnitTradeMode = 'auto_approved' | 'signal_only' | 'confirm_required'
export type CurvePeriod = '1D' | '1W' | '1M' | '3M' | '1Y'
export type CashAdjustmentType = 'DEPOSIT' | 'WITHDRAW'
export type AfterCloseAction = 'CONTINUE' | 'PAUSE'
export type StrategySource = 'WORKFLOW' | 'RESEARCH_CHAT'
export type LogCategory = 'ALL' | 'SIGNAL' | 'ORDER' | 'TRADE_MODE' | 'LIFECYCLE'

/** Data preparation of a running unit. */
export interface Preheating {
  state?: string
  ready_for_trading?: boolean
  message?: string
  trade_date?: string
}

/** A capital unit. */
export interface AssetUnit {
  assetUnitId: number
  assetUnitName?: string
  realAccountId?: number
  accountCode?: string
  accountName?: string
  equity?: number
  todayProfit?: number
  positionProfit?: number
  /** What can be withdrawn to the account. */
  availableCash?: number
  allocatedCapital?: number
  updatedAt?: string
  runtimeStatus?: string
  runtimeError?: string
  preheating?: Preheating
  /** The unit's own mode; that of its live strategy takes precedence. */
  tradeMode?: string
  strategyUnitId?: string
  workflowLiveTradingId?: string
  workflowId?: string
  workflowName?: string
  strategyName?: string
  workflowType?: string
  boundWorkflowType?: string
  strategyStatus?: string
  strategySource?: string
  sourceVersionId?: string
}

/** A saved version of a research strategy. It has the optional fields of a workflow too. */
export interface ResearchStrategyVersion extends Fields {
  strategyVersionId: string
}

export interface AccountMetrics {
  equity?: number
  todayProfit?: number
  positionProfit?: number
  availableCash?: number
  occupiedMargin?: number
  closeProfitToday?: number
  commissionToday?: number
  leverageRatio?: number
  netAssetValue?: number
  performanceNetAssetValue?: number
  longMarketValue?: number
  shortMarketValue?: number
  grossExposure?: number
  netExposure?: number
  netExposureRatio?: number
  holdingSymbolCount?: number
  holdingContractCount?: number
  pendingMismatchCount?: number
}

/** Returns, drawdown, win rate and volatilities are fractions. */
export interface UnitPerformance {
  cumulativeProfit?: number
  todayProfit?: number
  latestNav?: number
  cumulativeReturn?: number
  maxDrawdown?: number
  winRate?: number
  dailyVolatility?: number
  todaySharpeRatio?: number
  historicalVolatility?: number
}

export interface Contract {
  symbol?: string
  exchange?: string
  varietyName?: string
}

export interface ContributionItem extends Contract {
  /** LONG, SHORT or MIXED. */
  direction?: string
  directionText?: string
  longQuantity?: number
  shortQuantity?: number
  quantity?: number
  marketValue?: number
  /** Today's position profit. */
  floatingPnl?: number
  realizedPnlToday?: number
  profitContribution?: number
  quantityRatio?: number
  marketValueRatio?: number
}

export interface AssetUnitDashboard {
  assetUnit: AccountMetrics & { performanceBaseEquity?: number; allocatedCapital?: number; updatedAt?: string }
  accountMetrics: AccountMetrics
  performance: UnitPerformance
  /** Time-weighted; preferred over the one in `accountMetrics`. */
  performanceNetAssetValue?: number
  activityCounts: { orderCount?: number; tradeCount?: number; signalCount?: number }
  profitContributions: {
    positiveItems: ContributionItem[]
    negativeItems: ContributionItem[]
    positiveCount?: number
    negativeCount?: number
    updatedAt?: string
  }
  positionDistribution: {
    items: ContributionItem[]
    symbolCount?: number
    totalQuantity?: number
    totalMarketValue?: number
    updatedAt?: string
  }
  updatedAt?: string
}

export interface EquityCurvePoint {
  snapshotId?: string
  /** The trade date on daily points. */
  snapshotTime?: string
  equity?: number
  nav?: number
  occupiedMargin?: number
  marginRatio?: number
  positionRatio?: number
  positionRatioRate?: number
  /** Only on the point that the cockpit adds itself. */
  realtime?: boolean
}

export interface EquityCurve {
  points: EquityCurvePoint[]
  count: number
}

export interface LiveTradingQuote {
  symbol?: string
  last?: number
  /** "" when the quote has no time. */
  receivedAt: string
}
