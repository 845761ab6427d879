export type ConnectionState = 'CONNECTED' | 'CONNECTING' | 'SYNCING' | 'DISCONNECTED' | 'FAILED'

export interface CounterLogin {
  code: string
  password: string
  productInfo: string
  brokerId: string
  tradeServerUrl: string
  marketServerUrl: string
  /** Only brokers outside the list need one. */
  authCode?: string
}

/** A futures account at a broker's counter. */
export interface Account extends CounterLogin {
  id: number
  name: string
  companyName: string
  mode: 'PARTITIONED' | 'DIRECT_CLI'
  connection: {
    state: ConnectionState
    /** When the state began. */
    since: number
    error?: string
    unreachable?: boolean
    connectedAt?: string
    disconnectedAt?: string
    /** The counter's last word on the account's funds; none before the first connection. */
    syncedAt?: number
    /** Prices of that moment, which the money of a disconnected account stays at. */
    prices?: Record<string, number>
  }
  sharedCoordination: boolean
  /** Money that no capital unit holds. */
  cash: number
  /** Profit of units that are gone and of the time before the units. */
  formerProfit: number
  runtimeUnknown?: boolean
}

/** A capital unit and the live strategy that runs on it: two views of one thing. */
export interface Unit {
  id: number
  strategyId: number
  accountId: number
  name: string
  workflowId: string
  /** The workflow's revision that the strategy was last started with. */
  workflowRevision: number
  tradeMode: 'auto_approved' | 'signal_only' | 'confirm_required'
  run: 'STOPPED' | 'STARTING' | 'RUNNING' | 'STOPPING'
  since: number
  error?: string
  preheating: 'preparing' | 'ready' | 'failed' | 'stale' | 'stopped'
  allocatedCapital: number
  closedProfit: number
  closedToday: number
  nextSignalAt?: number
}

export interface Position {
  id: number
  accountId: number
  /** None when the account is traded directly. */
  unitId?: number
  symbol: string
  direction: 'LONG' | 'SHORT'
  quantity: number
  openedToday: number
  averagePrice: number
  margin: number
  openedAt: string
}

export type OrderStatus =
  'SUBMITTING' | 'SUBMITTED' | 'ACCEPTED' | 'PARTIALLY_FILLED' | 'FILLED' | 'CANCELLED' | 'REJECTED' | 'UNKNOWN'

export interface Order {
  id: string
  accountId: number
  /** None for an order of the CLI. */
  unitId?: number
  symbol: string
  side: 'BUY' | 'SELL'
  offset: 'OPEN' | 'CLOSE' | 'CLOSETODAY' | 'CLOSEYESTERDAY'
  priceType: 'MARKET' | 'LIMIT'
  price: number
  quantity: number
  filled: number
  status: OrderStatus
  /** Epoch milliseconds. */
  createdAt: number
  updatedAt: number
  brokerOrderId?: string
  message?: string
  /** Its outcome was never learnt, and its trading day is over. */
  historicalUnknown?: boolean
  blockedReason?: string
  reconciledBy?: string
}

export interface Trade {
  id: string
  orderId: string
  accountId: number
  unitId?: number
  symbol: string
  side: Order['side']
  offset: Order['offset']
  price: number
  quantity: number
  tradedAt: number
}

export interface SignalGroup {
  id: string
  unitId: number
  createdAt: number
  expiresAt?: number
  orders: { requestId: string; symbol: string; action: string; amount: number; remark?: string }[]
}

export interface Workflow {
  id: string
  name: string
  type: 'Agent' | '工作流' | 'factor'
  description: string
  revision: number
}

export type LogLevel = 1 | 2 | 3 | 4

export interface LogEntry {
  id: number
  /** "account" with an account's id, "strategy" with a strategy's. */
  subject: `account:${number}` | `strategy:${number}`
  time: string
  level: LogLevel
  message: string
  html?: boolean
}

/** Everything the backend keeps from one start to the next. */
export interface WorldState {
  lastId: number
  /** The trading day that "today" figures belong to, "YYYY-MM-DD". */
  day: string
  marketOpen: boolean
  prices: Record<string, number>
  accounts: Account[]
  units: Unit[]
  positions: Position[]
  orders: Order[]
  trades: Trade[]
  signals: SignalGroup[]
  workflows: Workflow[]
  logs: LogEntry[]
  cliEntry: 'allowed' | 'denied' | 'unavailable'
  /** Fields of the release record that differ from "nothing newer". */
  release: Record<string, unknown>
}
