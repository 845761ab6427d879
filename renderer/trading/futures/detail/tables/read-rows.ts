import type { ApiEnvelope } from '@/common/envelope'
import type { RequestOptions } from '@/renderer/shell/http'
import { assertEnvelopeOk } from '@/renderer/trading/api/envelope'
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

/**
 * A page that fails ends the reading; the parts shown before it stay. A new record pushes an older one onto the next
 * page, where it comes again: `identify` names its number first, and then what tells it from others with that number.
 */
async function readAllPages<Item>(
  readPage: (paging: { page: number; pageSize: number }) => Promise<ApiEnvelope<Item[]>>,
  toRow: (item: Item) => DetailRow,
  identify: (item: Item) => [number: string, ...more: string[]],
  failure: string,
  showPart: ShowPart,
): Promise<RowList> {
  const rows: DetailRow[] = []
  const places = new Map<string, number>()
  for (let page = 1; page <= MOST_PAGES; page++) {
    const response = await readPage({ page, pageSize: REQUEST_PAGE_SIZE })
    const { data: items = [] } = assertEnvelopeOk(response, failure, REPORT_OK_CODES)
    const added: [identity: string, place: number][] = []
    for (const item of items) {
      const identity = identify(item)
      const key = identity.join('\n')
      const place = places.get(key) ?? rows.length
      rows[place] = toRow(item)
      if (identity[0]) added.push([key, place])
    }
    // Only now: one page never repeats a record.
    for (const [key, place] of added) places.set(key, place)
    if (items.length < REQUEST_PAGE_SIZE) return { rows, isCapped: false }
    showPart({ rows: [...rows], isCapped: false })
  }
  return { rows, isCapped: true }
}

export const readOrders = (query: RowsQuery, options: RequestOptions, showPart: ShowPart) =>
  readAllPages(
    (paging) => firmofferApi.getStrategyOrderList({ ...query, ...paging }, options),
    orderRow,
    ({ orderId, symbol, side, offset, orderTime }) => [orderId, symbol, side, offset, orderTime],
    TABLE_FAILURES.order,
    showPart,
  )

export const readTrades = (query: RowsQuery, options: RequestOptions, showPart: ShowPart) =>
  readAllPages(
    (paging) => firmofferApi.getStrategyTradeList({ ...query, ...paging }, options),
    tradeRow,
    ({ tradeId, symbol, side, offset, tradeTime }) => [tradeId, symbol, side, offset, tradeTime],
    TABLE_FAILURES.trade,
    showPart,
  )
