import type { Fields } from '../fields'
import type { Contract } from './records'

/** One direction of one contract. */
export interface UnitPosition extends Contract {
  /** LONG or SHORT. Any other word of the backend's stays as it is, and its meaning is unknown. */
  direction?: string
  /** The backend's own word for the direction, which a close sends back. */
  positionSide?: string
  openTime?: string
  averageOpenPrice?: number
  previousSettlementPrice?: number
  quantity?: number
  currentPrice?: number
  priceChangeRate?: number
  /** Against the open price. */
  floatingPnl?: number
  /** Today's: old positions count from the previous settlement price. */
  positionPnl?: number
  marketValue?: number
  contractMultiplier?: number
  manualCloseInProgress?: boolean
  activeOrderQuantity?: number
  /** Echoed unchanged by a close. */
  targetVersion?: unknown
}

/** What the strategy's signals want beside what the broker holds. */
export interface PositionComparison extends Contract {
  recordId?: string
  legId?: string
  signalId?: string
  /** The last one is the latest. */
  signalIds: string[]
  direction?: string
  strategyTargetText?: string
  strategyTargetQuantity?: number
  strategySignalQuantity?: number
  /** Signed: negative is short. */
  accountNettingTargetNetQuantity?: number
  accountNettingTargetQuantity?: number
  brokerActualNetQuantity?: number
  brokerFilledQuantity?: number
  executionSource?: string
  executionStatus?: string
  pendingRepairQuantity?: number
  unfinishedQuantity?: number
  acknowledged?: boolean
  executionPaused?: boolean
  pauseReason?: string
  matched?: boolean
  note?: string
  failureReasons: { message?: string }[]
  checkTime?: string
  canSupplement?: boolean
  /** The backend wants the fields of both actions back unchanged. */
  supplementAction: Fields
  canIgnore?: boolean
  ignoreAction: Fields
}

export interface UnitPositionsView {
  directionItems: UnitPosition[]
  comparisonItems: PositionComparison[]
  /** False when the response has no comparison part. */
  comparisonHistoryLoaded: boolean
  comparisonPagination: { page?: number; total?: number; totalPages?: number }
  comparisonLocation: { found?: boolean; recordId?: string }
  summary: { comparisonLineCount?: number }
}

export interface AssetUnitOrder extends Contract {
  id?: string
  brokerOrderId?: string
  side?: string
  offset?: string
  status?: string
  statusText?: string
  statusCode?: string
  orderStatus?: string
  limitPrice?: number
  priceType?: string
  quantity?: number
  filledQuantity?: number
  cancelledQuantity?: number
  activeQuantity?: number
  detailStatus?: string
  createdAt?: string
}

export interface AssetUnitTrade extends Contract {
  id?: string
  tradeId?: string
  displayOrderId?: string
  tradeSourceText?: string
  tradeSourceType?: string
  isInternalMatch?: boolean
  side?: string
  offset?: string
  price?: number
  commission?: number
  quantity?: number
  tradeTime?: string
}

/** One leg of a signal. */
export interface TradeSignal extends Contract {
  signalId?: string
  legId?: string
  createdAt?: string
  instructionText?: string
  side?: string
  offset?: string
  targetPositionChange?: number
  requestedQuantity?: number
  completedQuantity?: number
  internalMatchedQuantity?: number
  externalFilledQuantity?: number
  remainingQuantity?: number
  orderMethod?: string
  status?: string
  statusText?: string
  failureReason?: string
}

export interface PausedContract extends Contract {
  assetUnitId?: number
  pausedAt?: string
  activeOrderQuantity?: number
  queuedSignalCount?: number
  manualCloseInProgress?: boolean
  canResume?: boolean
}

interface AssetUnitLogLine {
  id?: string
  time?: string
  category?: string
  message?: string
}

export interface ActivityRows {
  orders: AssetUnitOrder
  trades: AssetUnitTrade
  signals: TradeSignal
  logs: AssetUnitLogLine
}

export interface ActivityPage<Row> {
  items: Row[]
  total: number
  totalPages?: number
}

export interface ActivityFilters {
  symbol?: string
  signalIds?: string
  directions?: string
  nettingHistoryId?: number
  keyword?: string
  startTime?: string
  endTime?: string
  category?: string
}
