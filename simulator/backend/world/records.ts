export type Direction = 'LONG' | 'SHORT'
type Side = 'BUY' | 'SELL'

/** What to trade. */
export interface Instruction {
  symbol: string
  side: Side
  offset: 'OPEN' | 'CLOSE'
  quantity: number
}

/** Contracts opened by one trade and, once closed, one round trip. Positions, profit and curves derive from lots. */
export interface Lot {
  id: number
  accountId: number
  /** Absent when the account is traded directly. */
  unitId?: number
  symbol: string
  direction: Direction
  quantity: number
  openedAt: number
  openPrice: number
  closedAt?: number
  closePrice?: number
}

export type OrderStatus =
  'SUBMITTING' | 'SUBMITTED' | 'ACCEPTED' | 'PARTIALLY_FILLED' | 'FILLED' | 'CANCELLED' | 'REJECTED' | 'UNKNOWN'

export interface Order {
  id: string
  accountId: number
  /** Absent on a CLI order. */
  unitId?: number
  /** The signal leg that the order executes. */
  legId?: number
  symbol: string
  side: Side
  offset: 'OPEN' | 'CLOSE' | 'CLOSETODAY' | 'CLOSEYESTERDAY'
  priceType: 'MARKET' | 'LIMIT'
  price: number
  quantity: number
  filled: number
  status: OrderStatus
  /** Epoch milliseconds. */
  createdAt: number
  updatedAt: number
  /** When the broker will fill this working order. */
  fillsAt?: number
  brokerOrderId?: string
  message?: string
  /** Its outcome was never reported, and its trading day is over. */
  historicalUnknown?: boolean
  blockedReason?: string
  reconciledBy?: string
}

export interface Trade extends Pick<Order, 'accountId' | 'unitId' | 'legId' | 'symbol' | 'side' | 'offset'> {
  id: string
  orderId: string
  price: number
  quantity: number
  tradedAt: number
  /** Matched against another unit of the account instead of on the exchange. */
  internal?: boolean
}

/** One leg of a signal; the legs of one signal share `signalId`. */
export interface SignalLeg extends Instruction {
  id: number
  signalId: number
  unitId: number
  createdAt: number
  method: 'AUTO_EXECUTION' | 'SIGNAL_ONLY' | 'MANUAL_CONFIRM' | 'MANUAL_CLOSE' | 'MANUAL_REPAIR'
  /** QUEUED waits for the user's confirmation, TASK_CREATED for the broker. */
  status: 'QUEUED' | 'TASK_CREATED' | 'FILLED' | 'COMPLETED' | 'REJECTED' | 'CANCELLED'
  /** The position that the leg aims at, and the one that was reached. */
  target: number
  reached: number
  internal?: boolean
  failureReason?: string
}

/** An agent's proposal, which waits in the confirmation dialog of the strategy list. */
export interface TradeGroup {
  id: string
  unitId: number
  createdAt: number
  expiresAt?: number
  /** Still listed as awaiting confirmation after it has expired. */
  staysListed?: boolean
  orders: { requestId: string; symbol: string; action: string; amount: number; remark?: string }[]
}

/** A signal leg that the broker did not fill: the unit's position differs from its target. */
export interface Difference {
  id: number
  accountId: number
  unitId: number
  legId: number
  /** Only NETTING_HISTORY differences are listed as netting batches of the account. */
  scope: 'NETTING_HISTORY' | 'SIGNAL_LEG'
  status:
    | 'PENDING_CONFIRMATION'
    | 'MANUALLY_ACCEPTED'
    | 'REPAIR_SUBMITTED'
    | 'REPAIR_PARTIAL_FAILED'
    | 'ALIGNED'
    | 'SUPERSEDED'
  createdAt: number
  /** The account's net position in the contract when the difference was handled. */
  finalNetQuantity?: number
}

export interface Hedge {
  id: number
  accountId: number
  occurredAt: number
  /** Buyer and seller of an internal match, or the one unit whose demand was netted against a position. */
  unitIds: number[]
  symbol: string
  quantity: number
  price: number
}

export interface RuleSetting {
  value: number
  enabled: boolean
}

export interface Thresholds {
  dailyLossLimit: number
  marginRatioLimit: number
  nearThresholdRatio: number
  enabled: boolean
}

export interface RiskEvent {
  id: number
  accountId: number
  unitId?: number
  occurredAt: number
  type: 'ORDER_REJECTED' | 'SELF_TRADE_BLOCKED' | 'POSITION_DIFFERENCE' | 'NEAR_THRESHOLD' | 'EMERGENCY_STOP'
  status: 'PENDING' | 'ACKNOWLEDGED' | 'RESOLVED'
  content: string
  differenceId?: number
  /** The order that the self-trade guard stopped. */
  intercepted?: Instruction & { manual: boolean; deferred: boolean }
}

export interface ReconciliationIssue {
  id: number
  accountId: number
  type: string
  status: 'OPEN' | 'ACKNOWLEDGED' | 'RESOLVED'
  note: string
  observedAt: number
  /** Long lots that the broker reports on top of the ledger until the issue is resolved. */
  unbooked?: { symbol: string; quantity: number }
}

export interface MonitorItem {
  id: number
  unitId: number
  symbol: string
  direction: Direction
}

export interface AgentChat {
  id: number
  unitId: number
  message: string
  analysis: string
  decisions: object[]
}

export type LogLevel = 1 | 2 | 3 | 4
export type LogCategory = 'SIGNAL' | 'ORDER' | 'TRADE_MODE' | 'LIFECYCLE'

export interface LogEntry {
  id: number
  subject: `account:${number}` | `strategy:${number}`
  time: string
  /** 1 info, 2 warning, 3 debug, 4 error. */
  level: LogLevel
  message: string
  category?: LogCategory
  html?: boolean
}
