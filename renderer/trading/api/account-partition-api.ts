import { httpGet, httpPost, type RequestOptions } from '@/renderer/shell/http'
import type {
  BrokerReconciliation,
  NettingHistoryDetail,
  NettingSummary,
  PartitionOverview,
  ProductOverview,
} from './accounting-records'

const viewsOf = (realAccountId: number) => `/api/v1/accountingViews/realAccounts/${realAccountId}`
const batchOf = (realAccountId: number, historyId: number) =>
  `${viewsOf(realAccountId)}/nettingSummary/history/${historyId}`
const issueOf = (realAccountId: number, issueId: number) => `${viewsOf(realAccountId)}/reconciliationIssues/${issueId}`

export interface NettingQuery {
  pendingPage: number
  pendingPageSize: number
  keyword?: string
  /** "YYYY-MM-DD" */
  startDate?: string
  endDate?: string
  historyPage: number
  historyPageSize: number
}

const verifyIssue = (realAccountId: number, issueId: number, operator: string, remark?: string) =>
  httpPost(`${issueOf(realAccountId, issueId)}/verify`, { operator, remark })

/** The accounting views of one account. Success is code 0, which the callers judge. */
export const accountPartitionApi = {
  getPartitionOverview: (realAccountId: number, options?: RequestOptions) =>
    httpGet<PartitionOverview>(`${viewsOf(realAccountId)}/partitionOverview`, undefined, options),

  getProductOverview: (realAccountId: number, options?: RequestOptions) =>
    httpGet<ProductOverview>(`${viewsOf(realAccountId)}/productOverview`, undefined, options),

  getBrokerReconciliation: (realAccountId: number, params?: object, options?: RequestOptions) =>
    httpGet<BrokerReconciliation>(`${viewsOf(realAccountId)}/brokerReconciliation`, params, options),

  getBrokerReconciliationLive: (realAccountId: number, options?: RequestOptions) =>
    httpGet<BrokerReconciliation>(`${viewsOf(realAccountId)}/brokerReconciliation/live`, undefined, options),

  getNettingSummary: (realAccountId: number, params: NettingQuery, options?: RequestOptions) =>
    httpGet<NettingSummary>(`${viewsOf(realAccountId)}/nettingSummary`, params, options),

  getNettingHistoryDetail: (realAccountId: number, historyId: number, options?: RequestOptions) =>
    httpGet<NettingHistoryDetail>(batchOf(realAccountId, historyId), undefined, options),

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

  verifyIssue,
  /** Confirming an exception is verifying it. */
  acknowledgeIssue: verifyIssue,

  resolveIssue: (realAccountId: number, issueId: number, handler: string, note: string) =>
    httpPost(`${issueOf(realAccountId, issueId)}/resolve`, { handler, note }, { showLoading: '关闭异常中…' }),
}
