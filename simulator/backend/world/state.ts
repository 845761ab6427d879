import type {
  AgentChat,
  Difference,
  Direction,
  Hedge,
  LogEntry,
  Lot,
  MonitorItem,
  Order,
  ReconciliationIssue,
  RiskEvent,
  RuleSetting,
  SignalLeg,
  Thresholds,
  Trade,
  TradeGroup,
} from './records'

/** A state file of another format is replaced by a fresh demo. */
export const STATE_FORMAT = 2

type ConnectionState = 'CONNECTED' | 'CONNECTING' | 'SYNCING' | 'DISCONNECTED' | 'FAILED'

export interface BrokerLogin {
  code: string
  password: string
  productInfo: string
  brokerId: string
  tradeServerUrl: string
  marketServerUrl: string
  /** Only brokers outside the list need one. */
  authCode?: string
}

/** A futures account at a broker. */
export interface Account extends BrokerLogin {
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
    /** Time of the last funds snapshot; absent before the first connection. */
    syncedAt?: number
    /** Prices of the last snapshot, kept while the account is disconnected. */
    prices?: Record<string, number>
  }
  sharedCoordination: boolean
  /** Money that no capital unit holds. */
  cash: number
  /** Profit of units that are gone and of the time before the units. */
  formerProfit: number
  thresholds: Thresholds
  runtimeUnknown?: boolean
}

/** A unit's paid-in capital and its shares (equity ÷ NAV) from a time on. */
export interface Funding {
  at: number
  capital: number
  shares: number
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
  /** Makes the next start fail, either at once or while data is prepared. */
  startFailure?: { stage: 'start' | 'preheating'; reason: string }
  /** Oldest first, never empty. */
  funding: Funding[]
  /** NAV, drawdown and Sharpe ratio are measured from here. */
  cycleStart: number
  paused: { symbol: string; direction: Direction; target: number; pausedAt: number }[]
  /** Only the rules that differ from the system defaults. */
  rules: Record<string, RuleSetting>
  thresholds: Thresholds
  circuitBroken?: boolean
  nextSignalAt?: number
  nextTradeGroupAt?: number
}

export interface Workflow {
  id: string
  name: string
  type: 'Agent' | '工作流' | 'factor' | '投研对话'
  description: string
  revision: number
  /** The contracts that it trades. */
  symbols: string[]
  /** Set on a saved version of a research strategy, whose `id` is the version's id. */
  research?: { strategyId: string; versionNumber: number; unavailableReason?: string }
}

/** Everything the backend keeps from one start to the next. */
export interface WorldState {
  format: number
  createdAt: number
  lastId: number
  /** The trading day that "today" figures belong to, "YYYY-MM-DD". */
  day: string
  /** False freezes the quotes. */
  marketOpen: boolean
  /** False keeps running strategies from raising signals and writing routine log lines. */
  autoSignals: boolean
  /** How long the broker takes to fill a manual close. */
  closeDelayMs: number
  /** Makes the broker fill manual closes in parts. */
  closeLotsPerSecond?: number
  /** Resamples every equity curve to this many points. */
  curvePoints?: number
  prices: Record<string, number>
  accounts: Account[]
  units: Unit[]
  lots: Lot[]
  orders: Order[]
  trades: Trade[]
  signalLegs: SignalLeg[]
  tradeGroups: TradeGroup[]
  differences: Difference[]
  hedges: Hedge[]
  monitorItems: MonitorItem[]
  globalRules: Record<string, RuleSetting>
  riskEvents: RiskEvent[]
  issues: ReconciliationIssue[]
  chats: AgentChat[]
  /** URL and request id of the latest successful writes. */
  handledRequests: string[]
  workflows: Workflow[]
  logs: LogEntry[]
  cliEntry: 'allowed' | 'denied' | 'unavailable'
  /** Overrides of the release record, which by default offers no update. */
  release: Record<string, unknown>
}
