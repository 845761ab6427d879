/*
 * Makes up the order history of an account: eleven orders on each of five past working days, then
 * eleven more within the last 44 minutes. A running number decides symbol, side, offset, price and
 * quantity, while the outcome lists set the status. Trades are derived last, from the orders that
 * have filled lots.
 */
import { instrumentOf } from '../world/instruments'
import type { Order, Trade } from '../world/records'
import { DAY_MS, isWeekend, lastAt } from '../world/time'

const SYMBOLS = ['CU2603', 'AG2604', 'RB2605', 'M2605', 'IF2603', 'AU2604', 'TA605']
const FORMER_DAYS = 5

/** Final statuses of a past day's orders, in order. */
const OUTCOMES: Order['status'][] = [
  'FILLED',
  'FILLED',
  'CANCELLED',
  'FILLED',
  'REJECTED',
  'FILLED',
  'UNKNOWN',
  'FILLED',
  'CANCELLED',
  'FILLED',
  'FILLED',
]

/** Orders of the last hour, some of them still working. */
const LATEST_OUTCOMES: Order['status'][] = [
  'FILLED',
  'FILLED',
  'CANCELLED',
  'PARTIALLY_FILLED',
  'REJECTED',
  'FILLED',
  'UNKNOWN',
  'ACCEPTED',
  'FILLED',
  'SUBMITTED',
  'SUBMITTING',
]

/** Orders and trades that the CLI placed on an account in the last days, oldest first. */
export function cliHistory(accountId: number, now: number): { orders: Order[]; trades: Trade[] } {
  const orders: Order[] = []
  const place = (createdAt: number, status: Order['status']) => {
    const order = placedOrder(accountId, orders.length + 1, createdAt)
    order.status = status
    // Reads the status, so it must come after the line that sets it.
    order.filled = filledLots(order)
    if (status === 'REJECTED') order.message = '资金不足'
    if (status === 'SUBMITTING') order.brokerOrderId = undefined
    orders.push(order)
    return order
  }
  for (const [day, opening] of formerOpenings(now).entries()) {
    for (const [number, status] of OUTCOMES.entries()) {
      // The orders of a day are 137 s apart: the first comes at 09:02:10, the eleventh at
      // 09:25:00.
      const order = place(opening + number * 137_000, status)
      if (status !== 'UNKNOWN') continue
      order.historicalUnknown = true
      // The days run from oldest to newest, so this is the latest of them.
      if (day === FORMER_DAYS - 1) order.blockedReason = '该交易日的结算单尚未生成，请在结算后核验'
    }
  }
  // Four minutes apart: the first is 44 minutes old, the last 4.
  LATEST_OUTCOMES.forEach((status, number) => place(now - (LATEST_OUTCOMES.length - number) * 240_000, status))
  // Trades are numbered after the filter, so their numbers have no gaps and differ from those of
  // their orders. `orderId` is the link.
  const trades = orders.filter(({ filled }) => filled > 0).map((order, index) => tradeOf(order, index + 1))
  return { orders, trades }
}

/** When the market opened on the last working days before today, oldest first. */
function formerOpenings(now: number): number[] {
  const openings: number[] = []
  // Goes back one calendar day at a time and leaves out weekends only. On a Monday this gives
  // Monday to Friday of the week before.
  for (let time = lastAt(now - DAY_MS, '09:02:10'); openings.length < FORMER_DAYS; time -= DAY_MS)
    if (!isWeekend(time)) openings.unshift(time)
  return openings
}

/**
 * Remainders of the number spread the variants. Number 6, for example, is a limit order to buy 1
 * lot of TA605 with `CLOSETODAY`, 6 ticks below the instrument's price.
 */
function placedOrder(accountId: number, number: number, createdAt: number): Order {
  const symbol = SYMBOLS[number % SYMBOLS.length]
  const { price, tick } = instrumentOf(symbol)
  const closing = number % 3 === 0
  const closingOffset = number % 2 === 0 ? 'CLOSETODAY' : 'CLOSE'
  return {
    id: `cli-${accountId}-${String(number).padStart(5, '0')}`,
    accountId,
    symbol,
    side: number % 2 === 0 ? 'BUY' : 'SELL',
    offset: closing ? closingOffset : 'OPEN',
    priceType: number % 5 === 0 ? 'MARKET' : 'LIMIT',
    price: Number((price - (number % 9) * tick).toFixed(2)),
    quantity: 1 + (number % 6),
    filled: 0,
    status: 'FILLED',
    createdAt,
    updatedAt: createdAt + 1200,
    brokerOrderId: String(70_410_000 + number * 17),
  }
}

function filledLots({ status, quantity }: Order): number {
  if (status === 'FILLED') return quantity
  // The partly filled order is number 59 with 6 lots, of which 3 count as filled. A single lot
  // would round down to 0 and yield no trade.
  return status === 'PARTIALLY_FILLED' ? Math.floor(quantity / 2) : 0
}

function tradeOf(order: Order, number: number): Trade {
  return {
    id: `clit-${order.accountId}-${String(number).padStart(5, '0')}`,
    orderId: order.id,
    accountId: order.accountId,
    symbol: order.symbol,
    side: order.side,
    offset: order.offset,
    price: order.price,
    quantity: order.filled,
    tradedAt: order.updatedAt,
  }
}
