import { httpDelete, httpGet, httpPost, httpPut, type RequestOptions } from '@/renderer/shell/http'
import type { AccountPayload } from '@/renderer/trading/shared/account-form/use-account-form'
import type {
  AccountDetail,
  Broker,
  FutureAccount,
  LogLine,
  ProductStrategy,
  TradeGroup,
  TradeMode,
  Workflow,
} from './futures-records'

// The local backend's accounts and live strategies. Success is code 0, which the callers judge.

/** The workflow behind a live strategy has changed since it was bound: ask the user, then start with confirmation. */
export const WORKFLOW_DRIFT_CODE = 4102

/** The backend acts on everything the user has when no id is sent, so "everything" has to be asked for by name. */
export const ALL = Symbol('all')

function oneOrAll(idField: string, id: string | number | typeof ALL): Record<string, string | number> {
  if (id === ALL) return {}
  if (!id) throw new Error('未选择操作对象')
  return { [idField]: id }
}

export interface AccountOption {
  accountId: string
  accountName: string
}

interface AccountAction {
  accountId: string | typeof ALL
  modifyUser: string
}

interface ModifyUser {
  modifyUser: string
}

export const futureAccountApi = {
  getFutureAccountList: (userId: string, options?: RequestOptions) =>
    httpGet<FutureAccount[]>('/api/v1/accounts/getVelkoAccountList', { modifyUser: userId }, options),

  getFutureAccountOptions: (userId: string, options?: RequestOptions) =>
    httpGet<AccountOption[]>('/api/v1/accounts/getVelkoAccountListByUser', { modifyUser: userId }, options),

  getFutureAccountDetailInfo: (accountId: string) =>
    httpGet<AccountDetail>('/api/v1/accounts/getAccountDetail', { accountId }),

  getAccountLogs: (params: { accountId: string; page: number; pageSize: number }, options?: RequestOptions) =>
    httpGet<{ items: LogLine[] }>('/api/v1/accounts/getAccountLogs', params, options),

  createFutureAccount: (body: AccountPayload & ModifyUser) =>
    httpPost('/api/v1/accounts/createFutureAccount', body, { showLoading: '创建账号中…' }),

  /** Without the loading overlay: the dialog shows the test's course, and its "中断" must stay in reach. */
  testFutureAccountConnection: (body: Omit<AccountPayload, 'accountName' | 'companyName'>) =>
    httpPost<{ success: boolean }>('/api/v1/accounts/testCTPConnection', body),

  alterFutureAccount: (body: AccountPayload & ModifyUser & { id: number | null }) =>
    httpPut('/api/v1/accounts/updateAccount', body, { showLoading: '保存中…' }),

  /** Code 1: the account is still bound to live strategies. */
  deleteFutureAccount: (accountId: string) =>
    httpDelete('/api/v1/accounts/deleteAccount', { accountId }, { showLoading: '删除中…' }),

  connectFutureAccount: async ({ accountId, modifyUser }: AccountAction) =>
    httpPost(
      '/api/v1/accounts/startAccountMonitor',
      { ...oneOrAll('accountId', accountId), modifyUser },
      { showLoading: '连接账号中…' },
    ),

  disconnectFutureAccount: async ({ accountId, modifyUser }: AccountAction) =>
    httpPost(
      '/api/v1/accounts/stopAccountMonitor',
      { ...oneOrAll('accountId', accountId), modifyUser },
      { showLoading: '断开账号中…' },
    ),
}

export interface FirmofferBody {
  accountId: string
  strategyId: Workflow['id']
  name: string
  modifyUser: string
  workflowType: 'Agent' | '工作流' | 'factor'
  tradeMode?: TradeMode
  riskAcknowledged?: boolean
}

export interface FirmofferLogQuery {
  productStrategyId: number
  /** The lines older than this one; without it the newest. */
  lastId?: number | string | null
  count: number
  /** "YYYY-MM-DD HH:mm:ss" */
  startTime?: string
  endTime?: string
  keyword?: string
}

interface FirmofferAction {
  productStrategyId: number | typeof ALL
  modifyUser: string
}

export interface FirmofferRowsQuery {
  strategyId: number
  accountId: string
  page: number
  pageSize: number
  nowSystemOrder?: string | number | boolean
  status?: string | number
}

export interface TradeGroupAnswer {
  userId: string
  deviceInfo: { source: 'desktop_client' }
}

export const firmofferApi = {
  getFirmofferList: (userId: string, options?: RequestOptions) =>
    httpGet<ProductStrategy[]>('/api/v1/strategies/list', { modifyUser: userId }, options),

  getFirmofferDetailInfo: (strategyId: number) => httpGet<ProductStrategy>('/api/v1/strategies/detail', { strategyId }),

  getFirmofferLogInfo: (params: FirmofferLogQuery, options?: RequestOptions) =>
    httpGet<{ logs: LogLine[] }>('/api/v1/strategies/getVelkoUserStrategyLog', params, options),

  createFirmoffer: (body: FirmofferBody) => httpPost('/api/v1/strategies/create', body, { showLoading: '创建实盘中…' }),

  alterFirmoffer: (body: FirmofferBody & { id?: number }) =>
    httpPut('/api/v1/strategies/update', body, { showLoading: '保存中…' }),

  deleteFirmoffer: (productStrategyId: number) =>
    httpDelete('/api/v1/strategies/delete', { productStrategyId }, { showLoading: '删除中…' }),

  startFirmoffer: async ({ productStrategyId, ...body }: FirmofferAction & { confirmWorkflowDrift?: true }) =>
    httpPost(
      '/api/v1/strategies/startTrade',
      { ...body, ...oneOrAll('productStrategyId', productStrategyId) },
      { showLoading: '启动实盘中…' },
    ),

  stopFirmoffer: async ({ productStrategyId, ...body }: FirmofferAction) =>
    httpPost(
      '/api/v1/strategies/stopTrade',
      { ...body, ...oneOrAll('productStrategyId', productStrategyId) },
      { showLoading: '停止实盘中…' },
    ),

  getStrategyOrderList: (params: FirmofferRowsQuery) => httpGet('/api/v1/strategies/orderList', params),

  getStrategyTradeList: (params: FirmofferRowsQuery) => httpGet('/api/v1/strategies/tradeList', params),

  listAwaitingTradeGroups: (options?: RequestOptions) =>
    httpGet<TradeGroup[]>('/api/v1/trade-groups/awaiting-confirmation', undefined, options),

  confirmTradeGroup: (tradeGroupId: TradeGroup['tradeGroupId'], body: TradeGroupAnswer) =>
    httpPost(`/api/v1/trade-groups/${tradeGroupId}/confirm`, body),

  rejectTradeGroup: (tradeGroupId: TradeGroup['tradeGroupId'], body: TradeGroupAnswer) =>
    httpPost(`/api/v1/trade-groups/${tradeGroupId}/reject`, body),

  fillFactorData: (productStrategyId: number, userId: string) =>
    httpPost('/api/v1/factor/fill', { productStrategyId: String(productStrategyId), modifyUser: userId }),
}

export const workflowApi = {
  getWorkflowList: (params: { userId: string; source: 'user' }, options?: RequestOptions) =>
    httpGet<Workflow[]>('/api/v1/workflows/list', params, options),
}

export const brokerApi = {
  getBrokerList: (options?: RequestOptions) => httpGet<Broker[]>('/api/v1/brokers/list', undefined, options),
}
