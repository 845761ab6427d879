/**
 * Defines the tabs of the detail view, the columns of the three table tabs and the choices of the
 * order filters. The column keys tie the parts together: they name the cells that rows.ts builds,
 * and sorting and column widths go by them. The log is a tab without columns, which is why it is
 * left out of this type.
 */
export type TableTab = 'position' | 'order' | 'trade'
export type DetailTab = TableTab | 'log'

export const DETAIL_TABS: readonly { name: DetailTab; label: string }[] = [
  { name: 'position', label: '持仓' },
  { name: 'order', label: '下单记录' },
  { name: 'trade', label: '成交记录' },
  { name: 'log', label: '日志' },
]

export interface DetailColumn {
  /**
   * Names the cell in a row. It is unique only within its tab: symbol occurs in all three.
   */
  key: string
  head: string
  /** In px, until the user drags it. */
  width: number
  numeric?: boolean
}

/**
 * `as const` keeps each key as a literal type, from which rows.ts derives the cells a row must
 * have. A column added here without its cell there fails the type check, while `satisfies` still
 * checks the shape of each column.
 */
export const COLUMNS = {
  position: [
    { key: 'symbol', head: '品种代码', width: 100 },
    { key: 'direction', head: '多空', width: 60 },
    { key: 'buyPrice', head: '开仓均价', width: 96, numeric: true },
    { key: 'lastPrice', head: '最新价', width: 96, numeric: true },
    { key: 'quantity', head: '持仓数量', width: 84, numeric: true },
    { key: 'sellable', head: '可用数量', width: 84, numeric: true },
    { key: 'floatingProfit', head: '浮动盈亏', width: 110, numeric: true },
    { key: 'marketValue', head: '市值', width: 120, numeric: true },
  ],
  order: [
    { key: 'orderId', head: '报单编号', width: 130 },
    { key: 'symbol', head: '合约', width: 90 },
    { key: 'offset', head: '开平', width: 72 },
    { key: 'status', head: '挂单状态', width: 120 },
    { key: 'price', head: '价格', width: 90, numeric: true },
    { key: 'orderVolume', head: '报单手数', width: 90, numeric: true },
    { key: 'filledVolume', head: '成交手数', width: 90, numeric: true },
    { key: 'platformFlag', head: '是否平台订单', width: 120 },
    { key: 'statusDetail', head: '详细状态', width: 160 },
    { key: 'orderTime', head: '报单时间', width: 170 },
  ],
  trade: [
    { key: 'tradeId', head: '成交编号', width: 130 },
    { key: 'orderId', head: '报单编号', width: 130 },
    { key: 'symbol', head: '合约', width: 90 },
    { key: 'offset', head: '开平', width: 72 },
    { key: 'tradePrice', head: '成交价格', width: 110, numeric: true },
    { key: 'tradeVolume', head: '成交手数', width: 90, numeric: true },
    { key: 'platformFlag', head: '是否平台订单', width: 120 },
    { key: 'tradeTime', head: '成交时间', width: 170 },
  ],
} as const satisfies Record<TableTab, readonly DetailColumn[]>

/** The option that sets no filter. */
export const NO_FILTER = 'all'

/**
 * Except for NO_FILTER, an id goes into the order query as it stands. The first real choice sends
 * four status codes in one comma-separated string.
 */
export const STATUS_OPTIONS = [
  { id: NO_FILTER, name: '全部状态' },
  { id: '0,1,6,7', name: '未成交' },
  { id: 2, name: '全部成交' },
  { id: 3, name: '已撤单' },
  { id: 4, name: '部分成交还在队列中' },
  { id: 5, name: '部分成交不在队列中' },
  { id: 8, name: '尚未触发' },
  { id: 9, name: '已触发' },
  { id: 10, name: '已失效' },
  { id: -1, name: '拒单' },
]

/**
 * Here 0 is a real filter, so test for NO_FILTER by comparison and not by truthiness.
 */
export const PLATFORM_OPTIONS = [
  { id: NO_FILTER, name: '全部订单' },
  { id: 1, name: '平台订单' },
  { id: 0, name: '非平台订单' },
]
