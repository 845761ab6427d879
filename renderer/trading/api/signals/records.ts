/*
 * Declares the records of the signal monitor and reads them from untyped answers. Simple rows are
 * read by one function made with reader(). Hedges and self-trade events have nested objects, so
 * their flat fields are read first and each nested part is then read by its own small reader. The
 * row readers are exported for paged and plain lists, while readSignalOverview takes a whole
 * answer.
 */
import { reader, recordOf, type Fields } from '../fields'

// Quantities are lots, money is in yuan.

export interface SignalMonitorOverview {
  context: { tradeMode?: string; assetUnitName?: string; sharedCoordinationEnabled?: boolean }
  summary: {
    todaySignalCount?: number
    completedSignalLegCount?: number
    pendingConfirmationCount?: number
    selfTradeBlockedCount?: number
    internalHedgeSavingsToday?: number
    crossStrategyHedgeRecordCountToday?: number
  }
}

interface Contract {
  symbol?: string
  exchange?: string
}

/**
 * Used for the buyer, the seller and the unit concerned, all read by readUnitNames. Either name
 * may be missing.
 */
interface UnitNames {
  strategyName?: string
  assetUnitName?: string
}

/** A signal may have several legs; a confirmation acts on the whole signal. */
export interface PendingSignalLeg extends Contract {
  /**
   * Shared by the legs of one signal and the id that confirmations take. Two legs of signal 41
   * thus need a single confirmation, so collect distinct ids before confirming several rows.
   */
  signalId?: number
  /**
   * Number or text, so it is in neither list of readPendingLeg; do not rely on its type when
   * comparing.
   */
  legId?: number | string
  direction?: string
  targetPosition?: number
  actualPosition?: number
  difference?: number
  /** What the confirmation will order. */
  quantity?: number
  /** Since the list was read it was confirmed, or has expired. */
  isSettled?: boolean
}

/** "INTERNAL_MATCH" pairs two pending signals; any other value nets one against a position of the account. */
type HedgeMechanism = string

/**
 * The nested parts are required while their fields are optional: buy.strategyName can be read
 * without checking buy first, but may be undefined.
 */
export interface HedgeRecord extends Contract {
  recordId?: number | string
  mechanism?: HedgeMechanism
  mechanismLabel?: string
  occurredAt?: string
  buy: UnitNames
  sell: UnitNames
  assetUnit: UnitNames
  quantity?: number
  price?: number
  benefit: { savingsAvailable?: boolean; estimatedTotalBenefit?: number }
}

/** An order that was stopped because it would have traded against another order of the same owner. */
export interface SelfTradeEvent extends Contract {
  riskEventId?: number
  occurredAt?: string
  varietyName?: string
  /**
   * The order that was held back. Its quantity is the only number that is converted in a
   * self-trade event.
   */
  interceptedOrder: { side?: string; offset?: string; quantity?: number }
  tradeSource?: string
  assetUnit: UnitNames
  reason?: string
  reasonCode?: string
  reasonDescription?: string
  systemAction?: string
  systemActionLabel?: string
  systemHandlingDescription?: string
  resultLabel?: string
  signalDisplay?: string
}

export interface MonitorItem extends Contract {
  /**
   * Stays a plain string when read, although a new item can be created only with LONG or SHORT.
   */
  positionDirection?: string
  actualLongQty?: number
  actualShortQty?: number
  actualPosition?: number
  lastPrice?: number
}

const readContext = reader<SignalMonitorOverview['context']>()({ texts: 'tradeMode assetUnitName' })
const readSummary = reader<SignalMonitorOverview['summary']>()({
  numbers: `todaySignalCount completedSignalLegCount pendingConfirmationCount selfTradeBlockedCount
    internalHedgeSavingsToday crossStrategyHedgeRecordCountToday`,
})

/**
 * The context and the summary are read separately, so figures missing from one do not affect the
 * other.
 */
export function readSignalOverview(data: unknown): SignalMonitorOverview {
  const { context, summary } = recordOf(data)
  return { context: readContext(context), summary: readSummary(summary) }
}

/**
 * The difference and the quantity are read as sent, not calculated from the target and the actual
 * position. For a target of 5 and an actual position of 2, a difference of 3 appears only if the
 * backend sends it.
 */
export const readPendingLeg = reader<PendingSignalLeg>()({
  texts: 'symbol exchange direction',
  numbers: 'signalId targetPosition actualPosition difference quantity',
})

const readUnitNames = reader<UnitNames>()({ texts: 'strategyName assetUnitName' })
const readBenefit = reader<HedgeRecord['benefit']>()({ numbers: 'estimatedTotalBenefit' })
/**
 * Covers only the flat fields; readHedge adds the nested ones. The cast to the full type is
 * harmless only through that function, so use readHedge for rows.
 */
const readHedgeFields = reader<HedgeRecord>()({
  texts: 'symbol exchange mechanism mechanismLabel occurredAt',
  numbers: 'quantity price',
})

/**
 * The nested parts are set after the spread, so that the read objects take the place of any raw
 * ones. The reader for names is applied three times because buyer, seller and unit have the same
 * shape.
 */
export const readHedge = (row: Fields): HedgeRecord => ({
  ...readHedgeFields(row),
  buy: readUnitNames(row.buy),
  sell: readUnitNames(row.sell),
  assetUnit: readUnitNames(row.assetUnit),
  benefit: readBenefit(row.benefit),
})

const readOrder = reader<SelfTradeEvent['interceptedOrder']>()({ texts: 'side offset', numbers: 'quantity' })
/**
 * As with risk events, riskEventId is in neither list and is named as the exception in the second
 * type argument.
 */
const readEventFields = reader<SelfTradeEvent, 'riskEventId'>()({
  texts: `symbol exchange occurredAt varietyName tradeSource reason reasonCode reasonDescription systemAction
    systemActionLabel systemHandlingDescription resultLabel signalDisplay`,
})

/**
 * Follows the order of readHedge: flat fields first, then the nested order and unit over them.
 */
export const readSelfTradeEvent = (row: Fields): SelfTradeEvent => ({
  ...readEventFields(row),
  interceptedOrder: readOrder(row.interceptedOrder),
  assetUnit: readUnitNames(row.assetUnit),
})

/**
 * The direction may also arrive as "direction". The long, short and net quantities are read
 * independently; none is worked out from the others.
 */
export const readMonitorItem = reader<MonitorItem>()({
  texts: 'symbol exchange positionDirection|direction',
  numbers: 'actualLongQty actualShortQty actualPosition lastPrice',
})
