/** A row of the account list. See AccountDetail for the full record. */
export interface FutureAccount {
  accountId: string
  accountName: string
  status: number | null
  brokerId: string
  totalValue: number | string
  addProfit: number | string
  availableFunds?: number | string
  margin: number | string
  logs?: unknown
}

export interface AccountDetail {
  /** The record's own id, sent back when the account is changed. */
  id?: number
  accountId?: string
  password?: string
  accountName?: string
  companyName?: string
  productInfo?: string
  brokerId?: string
  tradeServerUrl?: string
  marketServerUrl?: string
  authCode?: string
}

export interface AccountOption {
  accountId: string
  accountName: string
}

/** What the account form sends. */
export interface FutureAccountPayload {
  accountId: string
  password: string
  accountName: string
  companyName: string
  productInfo: string
  brokerCode?: string
  serverId?: number
  brokerId: string
  tradeServerUrl: string
  marketServerUrl: string
  authCode?: string
}

export type TradeMode = 'confirm_required' | 'auto_approved'

/** Kept as received: as a number, a long or textual id would address another strategy. */
export type StrategyId = number | string

/** A live strategy. */
export interface ProductStrategy {
  id: StrategyId
  /** May be empty; the workflow's name is then shown instead. */
  name: string
  status: number | null
  accountName: string
  accountId: string
  /** The trading account number, as the detail gives it. */
  futureAccount?: string
  /** The workflow that it runs. */
  strategyId: Workflow['id']
  strategyName: string
  workflowName?: string
  workflowType: string
  workflowLiveTradingId: string
  /** The cockpit can also set a strategy to signals only. */
  tradeMode?: TradeMode | 'signal_only'
  productId: number | string
  accountType?: number
  assetAccount?: string
  stockAccount?: string
  fundAccount?: string
}

/** Passed on unchanged, including fields that this client does not read. */
export interface Workflow {
  id: number | string
  name: string
  workflowType: string
  workflowName?: string
  strategyName?: string
  strategyDesc?: string
  description?: string
  workflowLiveTradingId?: string
  productId?: number | string
  [field: string]: unknown
}

/** A line of an account's or a live strategy's log. */
export interface LogLine {
  id: number | string
  createdAt: string
  level: number
  /** Strategy logs. */
  name?: string
  /** Account logs; without it relationId is shown. */
  accountName?: string
  relationId?: string
  message: string
  /** 1: the message is HTML. */
  contentType?: number
}

export type TradeAction = 'buy_open' | 'sell_open' | 'buy_close' | 'sell_close'

export interface TradeGroupOrder {
  requestId: string
  symbol: string
  /** A `TradeAction`, or a word that this client does not know. */
  action: string
  amount: number
  remark?: string
}

/** An agent's orders that await the user's confirmation. */
export interface TradeGroup {
  tradeGroupId: number | string
  futureAccount: string
  accountId: string
  productStrategyId: StrategyId
  productStrategyName: string
  createdAt: string
  confirmExpiresAt: string | null
  orders: TradeGroupOrder[]
}

/** One access line of a broker. */
export interface BrokerServer {
  id: number
  isp: string
  siteLabel: string
  isDefault: boolean
  tradeFront: string
  marketFront: string
}

export interface Broker {
  brokerCode: string
  companyName: string
  brokerId: string
  /** The AppID that is preselected with this broker. */
  defaultProductInfo?: string
  servers: BrokerServer[]
}

export type WorkflowType = 'agent' | 'workflow' | 'factor'

const WORKFLOW_TYPES: Record<string, WorkflowType> = {
  agent: 'agent',
  workflow: 'workflow',
  工作流: 'workflow',
  factor: 'factor',
}

/** Normalises the backend's spellings of a workflow type; undefined for an unknown one. */
export function workflowTypeOf(text: string | null | undefined): WorkflowType | undefined {
  return WORKFLOW_TYPES[text?.trim().toLowerCase() ?? '']
}
