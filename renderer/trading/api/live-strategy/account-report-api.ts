import { httpGet, type RequestOptions } from '@/renderer/shell/http'
import { readData } from '../envelope'
import { unwrapItems } from '../fields'

/** Unlike the other calls of live strategies, the reports, orders and trades also succeed with 200. */
export const REPORT_OK_CODES = [0, 200]

/** Meant to be a number; the formats show "--" for anything else. */
export type Figure = number | string | null | undefined

/** Amounts are in yuan. */
export interface AccountReportItem {
  productId?: number | string | null
  totalValue?: Figure
  margin?: Figure
  marketValue?: Figure
  longMarketValue?: Figure
  /** May be negative. */
  shortMarketValue?: Figure
  availableFunds?: Figure
  addNet?: Figure
  positionProfit?: Figure
  closeProfit?: Figure
  maxDrawdown?: Figure
  winRate?: Figure
  addProfit?: Figure
  historicalVolatility?: Figure
  sharpeRatio?: Figure
}

export interface AccountEquityPoint {
  /** YYYYMMDD; the daily series may send `tradeDate` instead. */
  date?: number | string | null
  tradeDate?: number | string | null
  /** HHMM: 930 is 09:30. */
  minute?: Figure
  totalValue?: Figure
}

export interface AccountPositionRow {
  contractCode?: string | null
  /** 0 long, 1 short. */
  direction?: Figure
  firstCreate?: string | null
  price?: Figure
  lastPrice?: Figure
  position?: Figure
  sellable?: Figure
  holdingPnl?: Figure
  marketValue?: Figure
}

const REPORTS = '/api/v1/accounts/accountReport'

/** The figures of a trading account, named by its code. */
export const accountReportApi = {
  getVelkoProductAccountListByAccount: (
    params: { account: string; pageNo: number; pageSize: number },
    options?: RequestOptions,
  ) =>
    readData(httpGet(`${REPORTS}/getVelkoProductAccountListByAccount`, params, options), (data) => ({
      items: unwrapItems<AccountReportItem>(data),
    })),

  getAccountPositionData: (account: string, options?: RequestOptions) =>
    readData(httpGet('/api/v1/accounts/getAccountPositionData', { account }, options), unwrapItems<AccountPositionRow>),

  /** @public */
  getVelkoProductMinuteResultImg: (account: string, options?: RequestOptions) =>
    readData(
      httpGet(`${REPORTS}/getVelkoProductMinuteResultImg`, { account }, options),
      unwrapItems<AccountEquityPoint>,
    ),

  /** @public */
  getVelkoProductDailyResultImg: (account: string, options?: RequestOptions) =>
    readData(
      httpGet(`${REPORTS}/getVelkoProductDailyResultImg`, { account }, options),
      unwrapItems<AccountEquityPoint>,
    ),
}
