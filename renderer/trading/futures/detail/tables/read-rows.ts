import type { ApiEnvelope } from '@/common/envelope'
import type { RequestOptions } from '@/renderer/shell/http'
import { isEnvelope } from '@/renderer/shell/envelope'
import { assertEnvelopeOk, codeOf } from '@/renderer/trading/api/envelope'
import { firmofferApi, type FirmofferRowsQuery } from '@/renderer/trading/api/futures-api'
import { REPORT_OK_CODES, accountReportApi } from '@/renderer/trading/api/live-strategy/account-report-api'
import { orderRow, positionRow, tradeRow, type DetailRow } from './rows'

export interface RowList {
  rows: DetailRow[]
  /** The backend may hold older rows than these. */
  isCapped: boolean
}

export const NO_ROWS: RowList = { rows: [], isCapped: false }

export const TABLE_FAILURES = { position: '获取持仓数据失败', order: '获取下单记录失败', trade: '获取成交记录失败' }

const REQUEST_PAGE_SIZE = 200
const MOST_PAGES = 50

type RowsQuery = Omit<FirmofferRowsQuery, 'page' | 'pageSize'>

export async function readPositions(account: string, options: RequestOptions): Promise<RowList> {
  const response = await accountReportApi.getAccountPositionData(account, options)
  const { data = [] } = assertEnvelopeOk(response, TABLE_FAILURES.position, REPORT_OK_CODES)
  return { rows: data.map(positionRow), isCapped: false }
}

type ShowPart = (part: RowList) => void

/** A refused page ends the reading; the rows before it are kept. Without any, an empty list would say "no orders". */
async function readAllPages<Item>(
  readPage: (paging: { page: number; pageSize: number }) => Promise<ApiEnvelope<Item[]>>,
  toRow: (item: Item) => DetailRow,
  failure: string,
  showPart: ShowPart,
): Promise<RowList> {
  const rows: DetailRow[] = []
  for (let page = 1; page <= MOST_PAGES; page++) {
    const response = await readPage({ page, pageSize: REQUEST_PAGE_SIZE })
    if (page === 1) assertEnvelopeOk(response, failure, REPORT_OK_CODES)
    const isOk = isEnvelope(response) && REPORT_OK_CODES.includes(codeOf(response))
    if (!isOk) console.error(`${failure}:`, response)
    const items = (isOk && response.data) || []
    rows.push(...items.map(toRow))
    if (items.length < REQUEST_PAGE_SIZE) return { rows, isCapped: false }
    showPart({ rows: [...rows], isCapped: false })
  }
  return { rows, isCapped: true }
}

export const readOrders = (query: RowsQuery, options: RequestOptions, showPart: ShowPart) =>
  readAllPages(
    (paging) => firmofferApi.getStrategyOrderList({ ...query, ...paging }, options),
    orderRow,
    TABLE_FAILURES.order,
    showPart,
  )

export const readTrades = (query: RowsQuery, options: RequestOptions, showPart: ShowPart) =>
  readAllPages(
    (paging) => firmofferApi.getStrategyTradeList({ ...query, ...paging }, options),
    tradeRow,
    TABLE_FAILURES.trade,
    showPart,
  )
