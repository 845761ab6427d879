/*
 * Builds the HTTP requests for capital units and their live trading, and keeps no state between
 * calls. Reads other than the log download hand the httpGet promise to readData with a reader, so
 * callers get an envelope whose data already has its numbers and texts converted. Requests that
 * change something return the reply without a reader. Starting and stopping a strategy first pass
 * the id through a check, because the id travels in the body, where a blank one would widen the
 * request.
 */
import type { ApiEnvelope } from '@/common/envelope'
import { httpClient, httpDelete, httpGet, httpPost, httpPut, type RequestOptions } from '@/renderer/shell/http'
import { readData } from './envelope'
import type { Fields } from './fields'
import { readStrategies } from './futures-readers'
import type { StrategyId } from './futures-records'
import type { ActivityFilters, ActivityRows } from './live-trading/activity-records'
import {
  ACTIVITY_READERS,
  readActivityPage,
  readDashboard,
  readEquityCurve,
  readPausedContract,
  readPositionsView,
  readQuotes,
  readStrategyVersions,
  readUnits,
} from './live-trading/readers'
import type {
  AfterCloseAction,
  CashAdjustmentType,
  CurvePeriod,
  StrategySource,
  UnitTradeMode,
} from './live-trading/records'

const LIVE_TRADING = '/api/v1/liveTrading'
/**
 * Creating, updating and deleting a unit go to this path; its money, positions and activity go
 * through unitOf.
 */
const UNIT_RECORDS = '/api/v1/accountHierarchy/assetUnits'
/**
 * For unit 7 this gives /api/v1/liveTrading/assetUnits/7, to which callers append the rest of the
 * path.
 */
const unitOf = (assetUnitId: number) => `${LIVE_TRADING}/assetUnits/${assetUnitId}`

/** Without an id the backend would start or stop every strategy. */
function requireStrategy(productStrategyId: StrategyId): StrategyId {
  // Undefined, null, 0 and an empty string are all refused. The throw happens while the request
  // body is being built, so nothing has been sent yet.
  if (!productStrategyId) throw new Error('未选择操作对象')
  return productStrategyId
}

/**
 * The inherited filters and the paging fields go out together as one set of query parameters.
 */
export interface PositionsQuery extends ActivityFilters {
  includeComparisonHistory?: boolean
  page?: number
  pageSize?: number
}

/**
 * What the caller decides about closing one direction of a contract. The price type, algorithm and
 * remark are absent because closePosition sets them itself.
 */
export interface ClosePositionBody {
  requestId: string
  operator: string
  symbol?: string
  exchange?: string
  /**
   * The backend's own word, as kept in UnitPosition.positionSide, not the normalised LONG or
   * SHORT.
   */
  positionSide?: string
  quantity: number
  afterClose: AfterCloseAction
  /**
   * Taken from the position being closed and sent back unchanged, hence the unknown type: nothing
   * here may interpret it.
   */
  targetVersion: unknown
}

/** Also carries the fields that bind a workflow or a research version. */
export interface AssetUnitCreateRequest extends Fields {
  modifyUser: string
  realAccountId: number
  assetUnitName: string
  allocationMode: 'FIXED'
  allocatedCapital: number
  tradeMode: 'REAL_TRADING' | 'PAPER_TRADING'
  riskAcknowledged: boolean
  dailyLossLimit: number
  marginRatioLimit: number
  strategySource: StrategySource
}

/** Capital units and their live trading. Callers check for success code 0. */
export const liveTradingApi = {
  // Unlike in the other reads, options come before the last argument here, so filtering by account
  // without options needs an explicit undefined first.
  listAssetUnits: (options?: RequestOptions, realAccountId?: number) =>
    readData(httpGet(`${LIVE_TRADING}/assetUnits`, { realAccountId }, options), readUnits),

  // This endpoint takes the user as modifyUser, while the research versions below take the same id
  // as userId.
  listStrategies: (userId: string, options?: RequestOptions) =>
    readData(httpGet('/api/v1/strategies/list', { modifyUser: userId }, options), readStrategies),

  listResearchStrategyVersions: (userId: string, options?: RequestOptions) =>
    readData(httpGet('/api/v1/workflows/researchStrategyVersions', { userId }, options), readStrategyVersions),

  getDashboard: (assetUnitId: number, options?: RequestOptions) =>
    readData(httpGet(`${unitOf(assetUnitId)}/dashboard`, undefined, options), readDashboard),

  // The default limit stands before the spread, so a caller's limit wins: { period: '1D', limit:
  // 500 } sends 500, and { period: '1D' } sends 2000. An explicit undefined also replaces the
  // default, so leave the key out instead.
  getEquityCurve: (assetUnitId: number, params: { period: CurvePeriod; limit?: number }, options?: RequestOptions) =>
    readData(httpGet(`${unitOf(assetUnitId)}/equityCurve`, { limit: 2000, ...params }, options), readEquityCurve),

  getPositions: (assetUnitId: number, params?: PositionsQuery, options?: RequestOptions) =>
    readData(httpGet(`${unitOf(assetUnitId)}/positions`, params, options), readPositionsView),

  // The symbols travel as one comma-separated parameter: ['CU', 'AG'] becomes "CU,AG".
  getQuotes: (symbols: readonly string[], options?: RequestOptions) =>
    readData(httpGet(`${LIVE_TRADING}/quotes`, { symbols: symbols.join(',') }, options), readQuotes),

  // An empty keyword is turned into undefined, so that it does not go out as a search for blank
  // text.
  getPausedContracts: (assetUnitId: number, page = 1, pageSize = 10, keyword = '', options?: RequestOptions) =>
    readData(
      httpGet(`${unitOf(assetUnitId)}/pausedContracts`, { page, pageSize, keyword: keyword || undefined }, options),
      (data) => readActivityPage(data, readPausedContract),
    ),

  // The kind is both the last path segment and the key of the row reader, so 'orders' requests
  // …/orders and reads each row as an AssetUnitOrder. A new kind therefore needs a row type in
  // ActivityRows, a reader in ACTIVITY_READERS and an endpoint of the same name.
  getActivity: <Kind extends keyof ActivityRows>(
    assetUnitId: number,
    kind: Kind,
    page = 1,
    pageSize = 50,
    filters?: ActivityFilters,
    options?: RequestOptions,
  ) =>
    readData(httpGet(`${unitOf(assetUnitId)}/${kind}`, { page, pageSize, ...filters }, options), (data) =>
      readActivityPage<ActivityRows[Kind]>(data, ACTIVITY_READERS[kind]),
    ),

  /** The body is the log itself, or an envelope that holds it. */
  downloadLogs: (assetUnitId: number, filters?: ActivityFilters, options?: RequestOptions) =>
    httpClient<string | ApiEnvelope>({ url: `${unitOf(assetUnitId)}/logs/download`, params: filters, ...options }),

  /** Posts to an endpoint that a comparison line names. */
  submitSupplement: (path: string, body: Fields) => httpPost(path, body),

  // Being async turns the throw of requireStrategy into a rejected promise, so callers handle a
  // missing id the same way as a failed request.
  startStrategy: async (productStrategyId: StrategyId, userId: string, confirmWorkflowDrift = false) =>
    httpPost('/api/v1/strategies/startTrade', {
      modifyUser: userId,
      productStrategyId: requireStrategy(productStrategyId),
      confirmWorkflowDrift,
    }),

  // Async for the same reason as startStrategy.
  stopStrategy: async (productStrategyId: StrategyId, userId: string) =>
    httpPost('/api/v1/strategies/stopTrade', {
      modifyUser: userId,
      productStrategyId: requireStrategy(productStrategyId),
    }),

  setTradeMode(productStrategyId: StrategyId, tradeMode: UnitTradeMode, userId: string) {
    // Only auto_approved acknowledges the risk and asks for a new performance cycle. The other two
    // modes send riskAcknowledged as false and no reset policy.
    const automatic = tradeMode === 'auto_approved'
    // The id is encoded because it is a path segment: a slash or question mark in it would
    // otherwise change which endpoint is called.
    return httpPost(`/api/v1/strategies/${encodeURIComponent(productStrategyId)}/trade-mode`, {
      tradeMode,
      performanceResetPolicy: automatic ? 'START_NEW_CYCLE' : undefined,
      modifyUser: userId,
      riskAcknowledged: automatic,
      reason: automatic ? '切换全自动真实交易' : '切换为仅看信号',
    })
  },

  createAssetUnitWithStrategy: (body: AssetUnitCreateRequest) => httpPost(`${UNIT_RECORDS}/withStrategy`, body),

  transferCash: (
    assetUnitId: number,
    body: { adjustmentType: CashAdjustmentType; amount: number; operator: string; reason: string },
  ) => httpPost(`${unitOf(assetUnitId)}/cashTransfer`, body),

  /** @public */
  stopAll: (realAccountId: number, userId: string) =>
    httpPost(
      `${LIVE_TRADING}/realAccounts/${realAccountId}/stopAll`,
      { modifyUser: userId },
      { showLoading: '正在停止账号下全部策略…' },
    ),

  // The request id comes from the clock in milliseconds, so a later repeat carries a new id and is
  // not recognisable by it as the same request.
  stopAllAccounts: (userId: string) =>
    httpPost(`${LIVE_TRADING}/stopAll`, {
      requestId: `stop-all-accounts-${Date.now()}`,
      operator: userId,
      reason: '风控页一键停止全部真实策略',
    }),

  updateAssetUnit: (assetUnitId: number, body: object) => httpPut(`${UNIT_RECORDS}/${assetUnitId}`, body),

  // Operator and reason go in the query string; URLSearchParams escapes them, which the Chinese
  // default reason needs.
  deleteAssetUnit: (assetUnitId: number, operator: string, reason = '用户删除') =>
    httpDelete(`${UNIT_RECORDS}/${assetUnitId}?${new URLSearchParams({ operator, reason }).toString()}`),

  /** @public */
  closeAll: (assetUnitId: number, userId: string) =>
    httpPost(
      `${unitOf(assetUnitId)}/closeAll`,
      {
        requestId: `close-all-${assetUnitId}-${Date.now()}`,
        operator: userId,
        priceType: 'MARKET',
        algo: 'DIRECT',
        algoParams: {},
        remark: '页面一键全平',
      },
      { showLoading: '正在提交一键全平信号…' },
    ),

  // The fixed fields follow the spread, so nothing in the body can turn this into anything but a
  // direct market order.
  closePosition: (assetUnitId: number, body: ClosePositionBody) =>
    httpPost(`${unitOf(assetUnitId)}/positions/close`, {
      ...body,
      priceType: 'MARKET',
      algo: 'DIRECT',
      remark: '页面单方向平仓',
    }),

  // The generated request id stands before the spread and the remark after it: a requestId in the
  // body replaces the generated one, while the remark is fixed. Pass the same requestId again to
  // repeat a request under its first id.
  resumePositionExecution: (
    assetUnitId: number,
    body: { requestId?: string; operator: string; symbol: string; exchange: string },
  ) =>
    httpPost(`${unitOf(assetUnitId)}/positions/execution/resume`, {
      requestId: `resume-position-${assetUnitId}-${Date.now()}`,
      ...body,
      remark: '恢复当前合约执行',
    }),

  acknowledgePositionMismatch: (assetUnitId: number, body: Fields) =>
    httpPost(`${unitOf(assetUnitId)}/positionComparisons/acknowledgeMismatch`, body),
}
