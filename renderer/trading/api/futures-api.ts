/*
 * Wraps the local backend's endpoints for trading accounts, live strategies, trade groups,
 * workflows and brokers in request functions. Reads go through `readData`, where a reader
 * normalises `data`; commands return the response as the HTTP layer gives it. Nothing here
 * examines the response's code, so that is left to the caller. The commands that can act on one
 * target or on everything build that part of their body with `oneOrAll`, which refuses a missing
 * id before a request goes out.
 */
import { httpDelete, httpGet, httpPost, httpPut, type RequestOptions } from '@/renderer/shell/http'
import { readData } from './envelope'
import {
  readAccountDetail,
  readAccountLog,
  readAccountOptions,
  readBrokers,
  readFutureAccounts,
  readStrategies,
  readStrategyDetail,
  readStrategyLog,
  readTradeGroups,
  readWorkflows,
} from './futures-readers'
import type { FutureAccountPayload, StrategyId, TradeGroup, TradeMode, Workflow } from './futures-records'
import { readStrategyOrders, readStrategyTrades } from './live-strategy/order-readers'

// The local backend's accounts and live strategies. Callers check for success code 0.

/** The workflow behind a live strategy has changed since it was bound: ask the user, then start with confirmation. */
export const WORKFLOW_DRIFT_CODE = 4102

/** Without an id the backend acts on everything the user has, so callers must pass `ALL` explicitly. */
export const ALL = Symbol('all')

/**
 * Gives the part of a body that names the target, ready to be spread into it: {} for `ALL`, {
 * productStrategyId: 5 } for the id 5. Undefined, null, "" and the number 0 throw, because a body
 * that lost its id would otherwise reach everything the user has.
 */
function oneOrAll(idField: string, id: string | number | typeof ALL): Record<string, string | number> {
  if (id === ALL) return {}
  if (!id) throw new Error('未选择操作对象')
  return { [idField]: id }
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
    readData(httpGet('/api/v1/accounts/getVelkoAccountList', { modifyUser: userId }, options), readFutureAccounts),

  getFutureAccountOptions: (userId: string, options?: RequestOptions) =>
    readData(
      httpGet('/api/v1/accounts/getVelkoAccountListByUser', { modifyUser: userId }, options),
      readAccountOptions,
    ),

  getFutureAccountDetailInfo: (accountId: string, options?: RequestOptions) =>
    readData(httpGet('/api/v1/accounts/getAccountDetail', { accountId }, options), readAccountDetail),

  // Account logs are fetched by page number, whereas strategy logs are walked back with `lastId`.
  getAccountLogs: (params: { accountId: string; page: number; pageSize: number }, options?: RequestOptions) =>
    readData(httpGet('/api/v1/accounts/getAccountLogs', params, options), readAccountLog),

  // The account form's three requests show no loading overlay: it would cover "取消" and "中断" while one hangs.
  createFutureAccount: (body: FutureAccountPayload & ModifyUser) =>
    httpPost('/api/v1/accounts/createFutureAccount', body),

  testFutureAccountConnection: (body: Omit<FutureAccountPayload, 'accountName' | 'companyName'>) =>
    httpPost<{ success: boolean }>('/api/v1/accounts/testCTPConnection', body),

  // `id` is the record's own id from `AccountDetail`; the trading account's `accountId` travels
  // beside it in the payload.
  alterFutureAccount: (body: FutureAccountPayload & ModifyUser & { id: number | null }) =>
    httpPut('/api/v1/accounts/updateAccount', body),

  /** Code 1: the account is still bound to live strategies. */
  deleteFutureAccount: (accountId: string) =>
    httpDelete('/api/v1/accounts/deleteAccount', { accountId }, { showLoading: '删除中…' }),

  // `async` matters although nothing is awaited: it turns the throw of `oneOrAll` into a rejected
  // promise, so a missing id is handled in the same place as a failed request. The same holds for
  // disconnecting, starting and stopping.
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
  /**
   * The workflow to run, not the live strategy. `FirmofferRowsQuery` uses the same field name for
   * the live strategy's id.
   */
  strategyId: Workflow['id']
  name: string
  modifyUser: string
  /**
   * `workflowTypeOf` reads these spellings back: "Agent" is lowercased to agent, and "工作流" becomes
   * workflow.
   */
  workflowType: 'Agent' | '工作流' | 'factor'
  tradeMode?: TradeMode
  riskAcknowledged?: boolean
}

export interface FirmofferLogQuery {
  productStrategyId: StrategyId
  /** The lines older than this one; without it the newest. */
  lastId?: number | string | null
  count: number
  /** "YYYY-MM-DD HH:mm:ss" */
  startTime?: string
  endTime?: string
  keyword?: string
}

interface FirmofferAction {
  /**
   * `ALL` is a symbol and is compared by identity; the text "all" would be sent as an ordinary id.
   */
  productStrategyId: StrategyId | typeof ALL
  modifyUser: string
}

export interface FirmofferRowsQuery {
  strategyId: StrategyId
  accountId: string
  page: number
  pageSize: number
  nowSystemOrder?: string | number | boolean
  status?: string | number
}

export interface TradeGroupDecision {
  userId: string
  deviceInfo: { source: 'desktop_client' }
}

export const firmofferApi = {
  getFirmofferList: (userId: string, options?: RequestOptions) =>
    readData(httpGet('/api/v1/strategies/list', { modifyUser: userId }, options), readStrategies),

  getFirmofferDetailInfo: (strategyId: StrategyId, options?: RequestOptions) =>
    readData(httpGet('/api/v1/strategies/detail', { strategyId }, options), readStrategyDetail),

  getFirmofferLogInfo: (params: FirmofferLogQuery, options?: RequestOptions) =>
    readData(httpGet('/api/v1/strategies/getVelkoUserStrategyLog', params, options), readStrategyLog),

  createFirmoffer: (body: FirmofferBody) => httpPost('/api/v1/strategies/create', body, { showLoading: '创建实盘中…' }),

  // The live strategy goes in `id`, because `strategyId` in the same body names its workflow.
  alterFirmoffer: (body: FirmofferBody & { id?: StrategyId }) =>
    httpPut('/api/v1/strategies/update', body, { showLoading: '保存中…' }),

  deleteFirmoffer: (productStrategyId: StrategyId) =>
    httpDelete('/api/v1/strategies/delete', { productStrategyId }, { showLoading: '删除中…' }),

  // The id is split off first, so that the symbol `ALL` never enters the body;
  // `confirmWorkflowDrift` travels on with the rest. The confirmed start is thus the same call
  // with one more field.
  startFirmoffer: async ({ productStrategyId, ...body }: FirmofferAction & { confirmWorkflowDrift?: true }) =>
    httpPost(
      '/api/v1/strategies/startTrade',
      { ...body, ...oneOrAll('productStrategyId', productStrategyId) },
      { showLoading: '启动实盘中…' },
    ),

  // The default overlay text applies only when the second argument is undefined; any other value
  // is passed on as it is.
  stopFirmoffer: async (
    { productStrategyId, ...body }: FirmofferAction,
    showLoading: RequestOptions['showLoading'] = '停止实盘中…',
  ) =>
    httpPost(
      '/api/v1/strategies/stopTrade',
      { ...body, ...oneOrAll('productStrategyId', productStrategyId) },
      { showLoading },
    ),

  // Orders and trades can also succeed with code 200. A caller of `assertEnvelopeOk` has to pass
  // `REPORT_OK_CODES`, since the default of [0] would throw on such a response.
  getStrategyOrderList: (params: FirmofferRowsQuery, options?: RequestOptions) =>
    readData(httpGet('/api/v1/strategies/orderList', params, options), readStrategyOrders),

  getStrategyTradeList: (params: FirmofferRowsQuery, options?: RequestOptions) =>
    readData(httpGet('/api/v1/strategies/tradeList', params, options), readStrategyTrades),

  listAwaitingTradeGroups: (options?: RequestOptions) =>
    readData(httpGet('/api/v1/trade-groups/awaiting-confirmation', undefined, options), readTradeGroups),

  // The group is named in the path, so the body holds only who decides and from which client.
  confirmTradeGroup: (tradeGroupId: TradeGroup['tradeGroupId'], body: TradeGroupDecision) =>
    httpPost(`/api/v1/trade-groups/${tradeGroupId}/confirm`, body),

  rejectTradeGroup: (tradeGroupId: TradeGroup['tradeGroupId'], body: TradeGroupDecision) =>
    httpPost(`/api/v1/trade-groups/${tradeGroupId}/reject`, body),

  // The id is sent as text here, 5 as "5", while start and stop send it with the type it came in.
  fillFactorData: (productStrategyId: StrategyId, userId: string) =>
    httpPost('/api/v1/factor/fill', { productStrategyId: String(productStrategyId), modifyUser: userId }),
}

export const workflowApi = {
  getWorkflowList: (params: { userId: string; source: 'user' }, options?: RequestOptions) =>
    readData(httpGet('/api/v1/workflows/list', params, options), readWorkflows),
}

export const brokerApi = {
  getBrokerList: (options?: RequestOptions) =>
    readData(httpGet('/api/v1/brokers/list', undefined, options), readBrokers),
}
