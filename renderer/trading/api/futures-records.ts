/** A futures account as the account list gives it; the detail of one is AccountDetail. */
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

export type TradeMode = 'confirm_required' | 'auto_approved'

/** A live strategy. */
export interface ProductStrategy {
  id: number
  /** May be empty; the workflow's name then stands for it. */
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
  tradeMode?: TradeMode
  productId: number | string
  accountType?: number
  assetAccount?: string
  stockAccount?: string
  fundAccount?: string
}

/** Handed on whole: some pages pass fields on that others never read. */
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

export interface TradeGroupOrder {
  requestId: string
  symbol: string
  action: string
  amount: number
  remark?: string
}

/** Orders of an agent that wait for the user's word. */
export interface TradeGroup {
  tradeGroupId: number | string
  futureAccount: string
  accountId: string
  productStrategyId: number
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
  /** The AppID that choosing the broker brings along. */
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

/** The backend writes the kinds in several ways. Nothing for a kind that is none of them. */
export function workflowTypeOf(text: string | null | undefined): WorkflowType | undefined {
  return WORKFLOW_TYPES[text?.trim().toLowerCase() ?? '']
}
