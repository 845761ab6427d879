/*
 * Returns one unit's orders, trades, signal legs and log lines, as pages of rows or as a text
 * download. The three row lists share listRoute: it picks the unit's legs by the signal filters,
 * lets the caller gather the records tied to those legs, then tests each finished row for text and
 * time before reversing and paging. Orders and trades are thus reached through their legId and not
 * through a unit id. Log lines take a separate path through logRows, which feeds both the page and
 * the download.
 */
import type { FastifyInstance } from 'fastify'
import { includesText, ok, paged } from '../../responses'
import { actionText, positionChange } from '../../world/execution'
import { contractFields } from '../../world/instruments'
import { commissionFor, directionOf, signOf } from '../../world/positions'
import type { Order, SignalLeg, Trade } from '../../world/records'
import { legsOf } from '../../world/signals'
import type { Unit } from '../../world/state'
import { timeText } from '../../world/time'
import type { World } from '../../world/world'
import { inPeriod, matchesRow, matchesSignal, UNIT, type ActivityQuery, type ActivityRoute } from './filters'

/**
 * logRows looks up the number stored on a log line here, so a new level needs an entry or its
 * lines go out without a level.
 */
const LEVELS = { 1: 'INFO', 2: 'WARN', 3: 'DEBUG', 4: 'ERROR' }

/** A unit's orders, trades, signals and log, newest first. */
export function activityRoutes(service: FastifyInstance, world: World): void {
  const { state } = world

  /** `rowsOf` gets a test for the unit's signal legs that pass the filter. */
  const listRoute = (
    kind: string,
    rowsOf: (isListed: (legId?: number) => boolean) => [time: number, row: { symbol: string }][],
  ) =>
    service.get<ActivityRoute>(`${UNIT}/${kind}`, async ({ params, query }) => {
      const legs = legsOf(world, world.unit(params.id)).filter((leg) => matchesSignal(query, leg))
      // The element type admits undefined so that a record without a leg can be tested. Legs
      // always add their own id, so such a record does not match and stays off these lists.
      const legIds = new Set<number | undefined>(legs.map(({ id }) => id))
      // The test runs on the finished row because the keyword has to match the texts the client
      // receives. The time travels beside the row as a number, since the rows name their time
      // fields differently and hold them as text.
      const rows = rowsOf((legId) => legIds.has(legId)).flatMap(([time, row]) =>
        matchesRow(query, row, time) ? row : [],
      )
      // The state arrays are read from oldest to newest, so the reversal must come before paging
      // or page one would show the oldest rows. It works on the array flatMap just made, not on
      // the state.
      return ok(paged(rows.reverse(), query))
    })

  listRoute('orders', (isListed) =>
    state.orders.filter(({ legId }) => isListed(legId)).map((order) => [order.createdAt, orderRow(order)]),
  )
  listRoute('trades', (isListed) =>
    state.trades.filter(({ legId }) => isListed(legId)).map((trade) => [trade.tradedAt, tradeRow(trade)]),
  )
  listRoute('signals', (isListed) =>
    state.signalLegs.filter(({ id }) => isListed(id)).map((leg) => [leg.createdAt, signalRow(leg)]),
  )

  service.get<ActivityRoute>(`${UNIT}/logs`, async ({ params, query }) =>
    ok(paged(logRows(world, world.unit(params.id), query), query)),
  )

  service.get<ActivityRoute>(`${UNIT}/logs/download`, async ({ params, query }, reply) => {
    // The download uses the same filters as the page but takes every matching line.
    const lines = logRows(world, world.unit(params.id), query).map(
      ({ time, category, message }) => `${time} [${category}] ${message}\n`,
    )
    // Lines come newest first and are turned round, so the text file reads forward in time.
    return reply.type('text/plain; charset=utf-8').send(lines.reverse().join(''))
  })
}

/**
 * Lines flagged as html are left out. A log line has no symbol field, so the symbol filter
 * searches the message, just as the keyword does; when both are given, the message must contain
 * both.
 */
const logRows = (world: World, unit: Unit, query: ActivityQuery) =>
  world
    .logsOf(`strategy:${unit.strategyId}`)
    .filter(({ html, category }) => !html && (!query.category || category === query.category))
    .filter(
      ({ time, message }) =>
        inPeriod(query, time) && includesText([message], query.keyword) && includesText([message], query.symbol),
    )
    .map(({ id, time, category, level, message }) => ({ id, time, category, level: LEVELS[level], message }))

/**
 * The unfilled rest is booked by status. An order for 10 with 4 filled shows 6 active while
 * SUBMITTED and 6 cancelled once CANCELLED; in any other status both are 0. A price is sent as
 * limitPrice only for LIMIT orders.
 */
const orderRow = (order: Order) => ({
  id: order.id,
  orderId: order.id,
  brokerOrderId: order.brokerOrderId,
  ...contractFields(order.symbol),
  side: order.side,
  offset: order.offset,
  status: order.status,
  statusCode: order.status,
  limitPrice: order.priceType === 'LIMIT' ? order.price : null,
  priceType: order.priceType,
  quantity: order.quantity,
  filledQuantity: order.filled,
  cancelledQuantity: order.status === 'CANCELLED' ? order.quantity - order.filled : 0,
  activeQuantity: order.status === 'SUBMITTED' ? order.quantity - order.filled : 0,
  detailStatus: order.message,
  createdAt: timeText(order.createdAt),
})

/**
 * The displayed order number is the numeric part of the order id added to a fixed base, so
 * `ord-15` becomes 80000015. This needs ids of the form `ord-` plus digits; anything else would
 * yield NaN.
 */
const tradeRow = (trade: Trade) => ({
  id: trade.id,
  tradeId: trade.id,
  displayOrderId: String(80_000_000 + Number(trade.orderId.replace('ord-', ''))),
  tradeSourceType: trade.internal ? 'INTERNAL_MATCH' : 'EXTERNAL',
  isInternalMatch: trade.internal === true,
  ...contractFields(trade.symbol),
  side: trade.side,
  offset: trade.offset,
  price: trade.price,
  commission: commissionFor(trade, trade.price),
  quantity: trade.quantity,
  tradeTime: timeText(trade.tradedAt),
})

function signalRow(leg: SignalLeg) {
  // A leg counts as completed in full or not at all: for a quantity of 5, completed is 5 when
  // FILLED and 0 otherwise, with the remainder making up the difference. The completed amount then
  // goes wholly to the internal or the external column, so those two always add up to it.
  const completed = leg.status === 'FILLED' ? leg.quantity : 0
  return {
    signalId: leg.signalId,
    legId: leg.id,
    createdAt: timeText(leg.createdAt),
    ...contractFields(leg.symbol),
    instructionText: actionText(leg),
    side: leg.side,
    offset: leg.offset,
    targetPositionChange: positionChange(leg) * signOf(directionOf(leg)),
    requestedQuantity: leg.quantity,
    completedQuantity: completed,
    internalMatchedQuantity: leg.internal ? completed : 0,
    externalFilledQuantity: leg.internal ? 0 : completed,
    remainingQuantity: leg.quantity - completed,
    orderMethod: leg.method,
    status: leg.status,
    failureReason: leg.failureReason ?? null,
  }
}
