/*
 * Defines the table columns for positions, trades and orders, including how each cell turns a raw
 * backend value into text and a tone. Small factories build the columns from a field name, a
 * heading, a width and a formatter, and `CLI_COLUMNS` arranges them by list. Rows are untyped, so
 * the label lookups fall back to the raw value or a dash instead of failing.
 */
import type { LiveCliQuery } from '@/common/live-cli'
import { formatCliNumber, formatCliTime, formatTradingDay, profitTone } from '@/renderer/ui/format'
import type { TableColumn } from '@/renderer/ui/table/table-columns'

export type CliKind = LiveCliQuery['kind']
/** A row as the backend sends it. */
export type CliRecord = Record<string, unknown>

export interface CliColumn extends TableColumn {
  /**
   * Receives the whole row, since some cells depend on several fields, such as the price of a
   * market order.
   */
  text(row: CliRecord): string
  tone?(row: CliRecord): 'rise' | 'fall' | 'attention' | undefined
}

const CLI_SIDE_LABELS: Record<string, string> = { BUY: '买', SELL: '卖', long: '多', short: '空' }
const CLI_OFFSET_LABELS: Record<string, string> = {
  OPEN: '开仓',
  CLOSE: '平仓',
  CLOSETODAY: '平今',
  CLOSEYESTERDAY: '平昨',
}
const CLI_ORDER_STATUS_LABELS: Record<string, string> = {
  SUBMITTING: '提交中',
  SUBMITTED: '已提交',
  ACCEPTED: '已受理',
  PARTIALLY_FILLED: '部分成交',
  FILLED: '全部成交',
  CANCELLED: '已撤单',
  REJECTED: '已拒绝',
  UNKNOWN: '待核验',
}
const PRICE_TYPE_LABELS: Record<string, string> = { MARKET: '市价', LIMIT: '限价' }

/**
 * Only null, undefined and the empty string become a dash; a zero is shown as "0".
 */
const shownText = (value: unknown) => (value == null || value === '' ? '—' : String(value))
/**
 * A code without a label is shown as it came, so a new price type such as "STOP" stays readable. A
 * missing value matches no label and ends up as a dash.
 */
const labelled = (labels: Record<string, string>, value: unknown) => labels[String(value)] ?? shownText(value)

/**
 * `key` is both the column's identity and the row field it reads. Columns that combine fields need
 * their own `text`.
 */
const text = (key: string, head: string, width: string, write = shownText): CliColumn => ({
  key,
  head,
  width,
  text: (row) => write(row[key]),
})
const number = (key: string, head: string, width: string, decimals = 0): CliColumn => ({
  key,
  head,
  width,
  align: 'right',
  // The cast is for the type checker only; at run time the value can also be a number, such as a
  // profit of -20.5.
  text: (row) => formatCliNumber(row[key] as string, decimals),
})
const time = (key: string, head: string) => text(key, head, '160px', (value) => formatCliTime(value as string))
const tradingDay = text('trading_day', '交易日', '100px', (value) => formatTradingDay(value as string))
/** Long ids are truncated; the cell's tooltip has the full text. */
const id = (key: string, head: string) => text(key, head, '150px')

const contract: CliColumn = {
  key: 'symbol',
  head: '合约',
  width: '100px',
  // The contract comes under different names depending on the row; the first one that is not null
  // or undefined wins.
  text: (row) => shownText(row.symbol ?? row.contract_code ?? row.contractCode),
}
const exchange = text('exchange', '交易所', '68px')
const directionOf = (key: string): CliColumn => ({
  key,
  head: '方向',
  width: '52px',
  text: (row) => labelled(CLI_SIDE_LABELS, row[key]),
  // Positions use long and short, trades and orders BUY and SELL. Any other value finds no entry
  // and leaves the cell without a tone, although the cast does not show that.
  tone: (row) => ({ BUY: 'rise', long: 'rise', SELL: 'fall', short: 'fall' })[String(row[key])] as 'rise' | undefined,
})
const offset = text('offset', '开平', '56px', (value) => labelled(CLI_OFFSET_LABELS, value))

/** An order whose outcome was unknown keeps that note, even after manual reconciliation. */
function orderStatusText({ status, historical_unknown, manually_reconciled }: CliRecord): string {
  // Only a literal `true` counts, so a missing flag or a text value adds no note.
  const isHistorical = historical_unknown === true
  const word =
    isHistorical && status === 'UNKNOWN' ? '历史待核验（不阻断交易）' : labelled(CLI_ORDER_STATUS_LABELS, status)
  // An order still UNKNOWN already has the note in its main text. A FILLED one gets it appended
  // here, followed by the manual note if it was reconciled.
  const history = isHistorical && status !== 'UNKNOWN' ? '（历史操作待核验，不阻断交易）' : ''
  return word + history + (manually_reconciled === true ? '（有人工核验记录）' : '')
}

/**
 * Kept as a constant so that the tone can be taken from the formatted text, which keeps the colour
 * in line with the rounded figure on screen.
 */
const holdingProfit = number('holding_pnl', '持仓盈亏', '120px', 2)

export const CLI_COLUMNS: Record<CliKind, CliColumn[]> = {
  positions: [
    contract,
    exchange,
    directionOf('direction'),
    number('volume', '持仓', '72px'),
    number('closable', '可平', '72px'),
    number('td_position', '今仓', '72px'),
    number('yd_position', '昨仓', '72px'),
    number('price', '开仓均价', '120px', 6),
    number('margin', '占用保证金', '120px', 2),
    { ...holdingProfit, tone: (row) => profitTone(holdingProfit.text(row)) },
  ],
  trades: [
    contract,
    exchange,
    directionOf('side'),
    offset,
    number('quantity', '成交手数', '80px'),
    number('price', '成交价格', '110px', 6),
    tradingDay,
    text('trade_time', '成交时间', '90px'),
    id('broker_trade_id', '成交编号'),
    id('cli_order_id', 'CLI 订单编号'),
  ],
  // Sized so that everything up to "提交时间" fits the default window without scrolling.
  orders: [
    contract,
    exchange,
    directionOf('side'),
    offset,
    text('price_type', '类型', '52px', (value) => labelled(PRICE_TYPE_LABELS, value)),
    {
      ...number('price', '委托价格', '92px'),
      // A market order can carry a price, for example 3112, but it is not one the user set, so a
      // dash is shown. The override has to follow the spread, or the plain number column would
      // win.
      text: (row) => (row.price_type === 'MARKET' ? '—' : formatCliNumber(row.price as string, 6)),
    },
    number('quantity', '委托手数', '76px'),
    number('filled_quantity', '已成交', '64px'),
    {
      key: 'status',
      head: '订单状态',
      width: '186px',
      text: orderStatusText,
      // The tone looks at the current status alone: a FILLED order with a historical note is not
      // highlighted.
      tone: ({ status }) => (status === 'UNKNOWN' || status === 'REJECTED' ? 'attention' : undefined),
    },
    tradingDay,
    time('created_at', '提交时间'),
    time('updated_at', '更新时间'),
    id('cli_order_id', 'CLI 订单编号'),
    id('broker_order_id', '柜台订单编号'),
  ],
}
