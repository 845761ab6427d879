/*
 * Turns the backend's position, order and trade records into rows of display cells, each a text
 * with an optional tone. Codes become Chinese words and figures become formatted text; sorting
 * later works on these texts, so a change of format here can change the order of rows. The small
 * helpers decide what a missing or unknown value looks like, and the three row builders only
 * assign them to columns.
 */
import { numberOf, textOf } from '@/renderer/trading/api/fields'
import type { AccountPositionRow, Figure } from '@/renderer/trading/api/live-strategy/account-report-api'
import type { StrategyOrderRow, StrategyTradeRow } from '@/renderer/trading/api/live-strategy/order-readers'
import { MISSING, formatGrouped, toneOf, type ProfitTone } from '../formats'
import { withoutZeroSign } from '@/renderer/utils/shown-figures'
import { isFiniteNumber } from '@/renderer/utils/values'
import type { COLUMNS, TableTab } from './columns'

export interface Cell {
  text: string
  tone?: ProfitTone | 'highlighted' | 'muted'
}

/** The cells by column key. */
export type DetailRow = Record<string, Cell>
/**
 * Has exactly the column keys of one tab, so a forgotten or misspelt cell fails the type check.
 */
type RowOf<Tab extends TableTab> = Record<(typeof COLUMNS)[Tab][number]['key'], Cell>

const StrategyOrderStatus: Record<number, string> = {
  0: '未成交',
  1: '未成交',
  2: '全成',
  3: '已撤单',
  4: '部分成交还在队列中',
  5: '部分成交不在队列中',
  6: '未成交还在队列中',
  7: '未成交不在队列中',
  8: '尚未触发',
  9: '已触发',
  10: '已失效',
  [-1]: '拒单',
}

/**
 * Only an empty text becomes "--"; the text "0" stays.
 */
const plain = (text: string): Cell => ({ text: text || MISSING })
/**
 * A code other than 0 and 1 is shown as it came.
 */
function named(code: string, zero: string, one: string): string {
  if (code === '0') return zero
  return code === '1' ? one : code
}
const orZero = (value: Figure) => (isFiniteNumber(value) ? value : 0)
/**
 * "3850.5" reads 3850.500; a text that yields no number is kept.
 */
const price = (text: string) => plain(numberOf(text)?.toFixed(3) ?? text)

/**
 * Anything but 1, an empty flag included, reads 否.
 */
const platformFlag = (flag: string): Cell =>
  Number(flag) === 1 ? { text: '是', tone: 'highlighted' } : { text: '否', tone: 'muted' }

function openClose(row: { side: string; offset: string }): Cell {
  const offset = named(row.offset, '开', '平')
  const joined = named(row.side, '买', '卖') + offset
  // Side 0 with offset 1 reads 买平. If either code is unknown or empty, the side is dropped and the
  // offset stands alone.
  return plain(/^[买卖][开平]$/.test(joined) ? joined : offset)
}

function status(text: string): Cell {
  const code = numberOf(text)
  // A numeric code without a name shows "-", a text that is no number shows itself, and an empty
  // one "--".
  return plain(code === undefined ? text : (StrategyOrderStatus[code] ?? '-'))
}

export function positionRow(position: AccountPositionRow): RowOf<'position'> {
  // A missing profit counts as 0 and reads 0.00, unlike the prices beside it, which read "--".
  const profit = orZero(position.holdingPnl)
  // The plus is set before rounding, so 0.004 starts as "+0.00" and relies on withoutZeroSign. The
  // tone is then taken from the finished text, which keeps colour and figure in step.
  const profitText = withoutZeroSign((profit > 0 ? '+' : '') + profit.toFixed(2))
  return {
    symbol: plain(textOf(position.contractCode)),
    direction: plain(named(textOf(position.direction), '多', '空')),
    buyPrice: plain(formatGrouped(position.price)),
    lastPrice: plain(formatGrouped(position.lastPrice)),
    quantity: plain(String(orZero(position.position))),
    sellable: plain(String(orZero(position.sellable))),
    floatingProfit: { text: profitText, tone: toneOf(profitText) },
    marketValue: plain(formatGrouped(position.marketValue)),
  }
}

export const orderRow = (order: StrategyOrderRow): RowOf<'order'> => ({
  orderId: plain(order.orderId),
  symbol: plain(order.symbol),
  offset: openClose(order),
  status: status(order.status),
  price: price(order.price),
  orderVolume: plain(order.orderVolume),
  filledVolume: plain(order.filledVolume),
  platformFlag: platformFlag(order.platformFlag),
  statusDetail: plain(order.statusDetail),
  orderTime: plain(order.orderTime),
})

export const tradeRow = (trade: StrategyTradeRow): RowOf<'trade'> => ({
  tradeId: plain(trade.tradeId),
  orderId: plain(trade.orderId),
  symbol: plain(trade.symbol),
  offset: openClose(trade),
  tradePrice: price(trade.tradePrice),
  tradeVolume: plain(trade.tradeVolume),
  platformFlag: platformFlag(trade.platformFlag),
  tradeTime: plain(trade.tradeTime),
})
