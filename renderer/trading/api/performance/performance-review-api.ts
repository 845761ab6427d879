/*
 * Fetches the performance figures of an account and its downloadable report. The reading methods
 * build their address with reviewOf, send the request through httpGet and hand the pending answer
 * to readData together with a reader from ./records, so that callers get typed records instead of
 * raw JSON. The download goes through httpClient and returns the full response unread. The methods
 * share no state and can be called in any order.
 */
import { httpClient, httpGet, type RequestOptions } from '@/renderer/shell/http'
import { readData } from '../envelope'
import { readListPage } from '../fields'
import type { CurvePeriod } from '../live-trading/records'
import {
  readChartAnalysis,
  readPerformanceOverview,
  readRealtimeMetrics,
  readStageSummary,
  readTradeReview,
  type ContributionGroup,
  type TradeReviewPage,
} from './records'

export const CURVE_LIMIT = 5000

const reviewOf = (realAccountId: number) => `/api/v1/performanceReview/realAccounts/${realAccountId}`

export type TradeStatusFilter = 'ALL' | 'CLOSED' | 'HOLDING'

interface TradeReviewFilters {
  assetUnitId?: number
  symbol?: string
  keyword?: string
  status?: TradeStatusFilter
  page?: number
  pageSize?: number
}

/** The performance of one account; without a unit id, of all its capital units. Callers check for success code 0. */
export const performanceReviewApi = {
  // The period stands after the options, so a caller who wants another one has to pass options or
  // undefined first. It goes both into the query and to the reader, which stamps it on the curve.
  getOverview: (realAccountId: number, options?: RequestOptions, period: CurvePeriod = '1D') =>
    readData(httpGet(`${reviewOf(realAccountId)}/overview`, { period, curveLimit: CURVE_LIMIT }, options), (data) =>
      readPerformanceOverview(data, period),
    ),

  getRealtimeMetrics: (realAccountId: number, options?: RequestOptions) =>
    readData(httpGet(`${reviewOf(realAccountId)}/realtimeMetrics`, undefined, options), readRealtimeMetrics),

  getChartAnalysis: (
    realAccountId: number,
    assetUnitId?: number,
    groupBy: ContributionGroup = 'CONTRACT',
    options?: RequestOptions,
  ) =>
    readData(
      httpGet(`${reviewOf(realAccountId)}/chartAnalysis`, { assetUnitId, groupBy, recentTradingDays: 6 }, options),
      readChartAnalysis,
    ),

  getStageSummary: (realAccountId: number, assetUnitId?: number, options?: RequestOptions) =>
    readData(httpGet(`${reviewOf(realAccountId)}/stageSummary`, { assetUnitId }, options), readStageSummary),

  getTradeReviews(realAccountId: number, filters: TradeReviewFilters, options?: RequestOptions) {
    // The defaults replace only undefined values. Because both are spread after the filters, {
    // symbol, page: undefined } is sent with page 1 and pageSize 50, and readListPage is told the
    // same size that was requested.
    const { page = 1, pageSize = 50 } = filters
    return readData(
      httpGet(`${reviewOf(realAccountId)}/tradeReviews`, { ...filters, page, pageSize }, options),
      (data): TradeReviewPage => readListPage(data, readTradeReview, pageSize),
    )
  },

  /** The body is the report as HTML, or the envelope of a refusal. */
  downloadReport: (realAccountId: number, query?: object, options?: RequestOptions) =>
    httpClient<unknown>({
      ...options,
      url: `${reviewOf(realAccountId)}/report/download`,
      method: 'get',
      params: query,
      responseType: 'blob',
      returnFullResponse: true,
      showLoading: false,
    }),
}
