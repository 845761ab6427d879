/*
 * Builds the URLs of one account's accounting views and sends the requests. Reads go through
 * `readData` with the reader for that view; writes on netting batches and reconciliation issues
 * return the result of `httpPost`, so the caller judges it. The path helpers nest, so a change to
 * the base path in `viewsOf` reaches every endpoint here.
 */
import { httpGet, httpPost, type RequestOptions } from '@/renderer/shell/http'
import {
  readBrokerReconciliation,
  readNettingHistoryDetail,
  readNettingSummary,
  readPartitionOverview,
  readProductOverview,
} from './accounting-readers'
import { readData } from './envelope'

const viewsOf = (realAccountId: number) => `/api/v1/accountingViews/realAccounts/${realAccountId}`
/**
 * A batch is addressed within its account: account 7 and batch 3 give
 * `/api/v1/accountingViews/realAccounts/7/nettingSummary/history/3`.
 */
const batchOf = (realAccountId: number, historyId: number) =>
  `${viewsOf(realAccountId)}/nettingSummary/history/${historyId}`
/**
 * Issues are addressed directly under the account, not under `brokerReconciliation`, where they
 * are read.
 */
const issueOf = (realAccountId: number, issueId: number) => `${viewsOf(realAccountId)}/reconciliationIssues/${issueId}`

/**
 * Pending batches and history are paged separately but fetched by one request, so turning either
 * page sends the values of both again.
 */
export interface NettingQuery {
  pendingPage: number
  pendingPageSize: number
  keyword?: string
  /** "YYYY-MM-DD" */
  startDate?: string | null
  endDate?: string | null
  historyPage: number
  historyPageSize: number
}

/**
 * Declared apart because `verifyIssue` and `acknowledgeIssue` both point to it and so send the
 * same request.
 */
const verifyIssue = (realAccountId: number, issueId: number, operator: string, remark?: string) =>
  httpPost(`${issueOf(realAccountId, issueId)}/verify`, { operator, remark })

/** The accounting views of one account. Callers check for success code 0. */
export const accountPartitionApi = {
  getPartitionOverview: (realAccountId: number, options?: RequestOptions) =>
    readData(httpGet(`${viewsOf(realAccountId)}/partitionOverview`, undefined, options), readPartitionOverview),

  getProductOverview: (realAccountId: number, options?: RequestOptions) =>
    readData(httpGet(`${viewsOf(realAccountId)}/productOverview`, undefined, options), readProductOverview),

  getBrokerReconciliation: (realAccountId: number, params?: object, options?: RequestOptions) =>
    readData(httpGet(`${viewsOf(realAccountId)}/brokerReconciliation`, params, options), readBrokerReconciliation),

  /** @public */
  getBrokerReconciliationLive: (realAccountId: number, options?: RequestOptions) =>
    readData(
      httpGet(`${viewsOf(realAccountId)}/brokerReconciliation/live`, undefined, options),
      readBrokerReconciliation,
    ),

  getNettingSummary: (realAccountId: number, params: NettingQuery, options?: RequestOptions) =>
    readData(httpGet(`${viewsOf(realAccountId)}/nettingSummary`, params, options), (data) =>
      readNettingSummary(data, params.pendingPageSize),
    ),

  getNettingHistoryDetail: (realAccountId: number, historyId: number, options?: RequestOptions) =>
    readData(httpGet(batchOf(realAccountId, historyId), undefined, options), readNettingHistoryDetail),

  // The caller supplies `requestId`; nothing here generates or checks one. The text travels as
  // `remark`, while `ignoreNettingHistory` sends its own as `reason`.
  repairNettingHistory: (
    realAccountId: number,
    historyId: number,
    requestId: string,
    operator: string,
    remark: string,
  ) => httpPost(`${batchOf(realAccountId, historyId)}/repair`, { requestId, operator, remark }),

  ignoreNettingHistory: (
    realAccountId: number,
    historyId: number,
    requestId: string,
    operator: string,
    reason: string,
  ) => httpPost(`${batchOf(realAccountId, historyId)}/ignore`, { requestId, operator, reason }),

  /** @public */
  verifyIssue,
  /** Acknowledging an issue uses the verify endpoint. */
  acknowledgeIssue: verifyIssue,

  // Unlike verify, this endpoint takes the person as `handler` and the text as `note`.
  resolveIssue: (realAccountId: number, issueId: number, handler: string, note?: string) =>
    httpPost(`${issueOf(realAccountId, issueId)}/resolve`, { handler, note }, { showLoading: '关闭异常中…' }),
}
