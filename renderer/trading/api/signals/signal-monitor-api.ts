/*
 * Reads the signal monitor of a capital unit or account and sends decisions on its signals and
 * changes to its monitor items. Reads go through readData with a reader from ./records, mostly as
 * pages of rows. Writes return the result of the HTTP call directly and show a loading text
 * meanwhile. No list is kept here, so after a decision or a change the caller has to read again to
 * see its effect.
 */
import { httpDelete, httpGet, httpPost, type RequestOptions } from '@/renderer/shell/http'
import { readData } from '../envelope'
import { readListPage, recordOf, unwrapItems } from '../fields'
import { readHedge, readMonitorItem, readPendingLeg, readSelfTradeEvent, readSignalOverview } from './records'

const MONITOR = '/api/v1/signalMonitor'
/**
 * Decisions on a single signal go here, whereas a batch of them goes to the monitor's own address.
 */
const SIGNALS = '/api/v1/tradeSignals'

interface SignalDecision {
  operator: string
  note: string
}

interface SelfTradeFilters {
  action?: string
  tradeDate?: string
  page?: number
  pageSize?: number
}

/**
 * The unit is named in the body, not in the address. Only the exchange may be left out.
 */
interface NewMonitorItem {
  assetUnitId: number
  symbol: string
  exchange?: string
  positionDirection: 'LONG' | 'SHORT'
  targetPosition: number
  operator: string
  remark: string
}

/** Pending signals, hedges, self-trade interceptions and monitor items. Callers check for success code 0. */
export const signalMonitorApi = {
  getOverview: (assetUnitId: number, options?: RequestOptions) =>
    readData(httpGet(`${MONITOR}/overview`, { assetUnitId }, options), readSignalOverview),

  // The rows are legs, not signals: a signal with two legs can take up two of the 50 rows.
  getPending: (assetUnitId: number, page = 1, pageSize = 50, options?: RequestOptions) =>
    readData(httpGet(`${MONITOR}/pending`, { assetUnitId, page, pageSize }, options), (data) =>
      readListPage(data, readPendingLeg),
    ),

  // The coordination flag belongs to the list as a whole, not to a row, so it is picked from the
  // same answer and put beside the page. It may be undefined if the backend did not send it.
  getCrossStrategyHedges: (assetUnitId: number, page = 1, pageSize = 50, options?: RequestOptions) =>
    readData(
      httpGet(`${MONITOR}/crossStrategyHedges`, { assetUnitId, mechanism: 'ALL', page, pageSize }, options),
      (data) => ({
        ...readListPage(data, readHedge),
        sharedCoordinationEnabled: recordOf<{ sharedCoordinationEnabled?: boolean }>(data).sharedCoordinationEnabled,
      }),
    ),

  getSelfTradeEvents: (assetUnitId: number, page = 1, pageSize = 50, options?: RequestOptions) =>
    readData(httpGet(`${MONITOR}/selfTradeEvents`, { assetUnitId, action: 'ALL', page, pageSize }, options), (data) =>
      readListPage(data, readSelfTradeEvent),
    ),

  // Covers a whole account rather than one unit, and can be narrowed by action and date. The
  // filters may be left out altogether.
  getAccountSelfTradeEvents(realAccountId: number, filters: SelfTradeFilters = {}, options?: RequestOptions) {
    // Defaults stand in for undefined only; an empty action would be sent as it is.
    const { action = 'ALL', tradeDate, page = 1, pageSize = 50 } = filters
    const url = `${MONITOR}/realAccounts/${realAccountId}/selfTradeEvents`
    return readData(httpGet(url, { action, tradeDate, page, pageSize }, options), (data) =>
      readListPage(data, readSelfTradeEvent, pageSize),
    )
  },

  confirmSignal: (signalId: number, body: SignalDecision) =>
    httpPost(`${SIGNALS}/${signalId}/confirm`, body, { showLoading: '确认信号中…' }),

  /** @public */
  rejectSignal: (signalId: number, body: SignalDecision) =>
    httpPost(`${SIGNALS}/${signalId}/reject`, body, { showLoading: '拒绝信号中…' }),

  // One operator and one note apply to all the signals of the batch.
  batchConfirm: (signalIds: number[], body: SignalDecision) =>
    httpPost(`${MONITOR}/batchConfirm`, { signalIds, ...body }, { showLoading: '批量确认信号中…' }),

  // Not paged: the result is a plain array, without the page data that the other lists have.
  listMonitorItems: (assetUnitId: number, options?: RequestOptions) =>
    readData(httpGet(`${MONITOR}/monitorItems`, { assetUnitId }, options), (data) =>
      unwrapItems(data).map(readMonitorItem),
    ),

  createMonitorItem: (body: NewMonitorItem) =>
    httpPost(`${MONITOR}/monitorItems`, body, { showLoading: '新增监控项中…' }),

  /** @public */
  deleteMonitorItem: (id: number) =>
    httpDelete(`${MONITOR}/monitorItems/${id}`, undefined, { showLoading: '删除监控项中…' }),
}
