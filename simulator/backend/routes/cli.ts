/*
 * Gives the CLI an account's positions, trades, orders and operations of unknown outcome, and
 * accepts verdicts on the last. Every route first goes through the same check of the operator
 * headers, which also finds the account. Trades and orders are filtered, reversed, cut to one page
 * after a cursor and only then mapped to the CLI's field names. Verdicts are passed to the world's
 * settling function, and the reply carries just the account's identity.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { LiveCliQuery, LiveCliReconciliationList } from '@/common/live-cli'
import { ok } from '../responses'
import { instrumentOf } from '../world/instruments'
import type { Order, OrderStatus, Trade } from '../world/records'
import { blockedReason, revisionOf, settleOrder, unknownOrders, type Verdict } from '../world/unknown-orders'
import type { Account } from '../world/state'
import { timeText, tradingDay } from '../world/time'
import { Refusal, type World } from '../world/world'

const BASE = '/api/v1/cli/accounts/:id'
/**
 * What the status filter OPEN stands for. UNKNOWN belongs here because such an order has no
 * established end.
 */
const OPEN: OrderStatus[] = ['SUBMITTING', 'SUBMITTED', 'ACCEPTED', 'PARTIALLY_FILLED', 'UNKNOWN']
/**
 * Any other connection state reads as STALE, provided there has been a sync.
 */
const SNAPSHOT_STATUS: Record<string, string> = { CONNECTED: 'CURRENT', SYNCING: 'SYNCING' }

type Path = { Params: { id: string } }
type Query = { Querystring: Partial<Record<keyof LiveCliQuery, string>> }

const utcText = (time: number) => new Date(time).toISOString()

/** Positions, orders and trades of an account that is traded through the CLI. */
export function cliRoutes(service: FastifyInstance, world: World): void {
  // The header check comes before the lookup, so a request without an operator gets 403 whether or
  // not the account exists.
  const accountOf = ({ params, headers }: FastifyRequest<Path>) => {
    if (headers['x-velko-actor'] !== 'HUMAN' || !headers['x-velko-actor-id']) throw new Refusal('缺少操作者标识', 403)
    return world.account(Number(params.id))
  }
  const identity = ({ id, code }: Account) => ({ realAccountId: id, accountCode: code })

  service.get<Path>(`${BASE}/positions`, async (request) => {
    const account = accountOf(request)
    const { state, syncedAt } = account.connection
    const snapshot = { account: identity(account), available: syncedAt !== undefined }
    // Before the first sync the reply has no items at all, which keeps "not known" apart from an
    // empty list of positions.
    if (syncedAt === undefined) return ok({ ...snapshot, snapshot_at_utc: null, snapshot_status: 'UNAVAILABLE' })
    const status = SNAPSHOT_STATUS[state] ?? 'STALE'
    const items = positionRows(world, account)
    return ok({ ...snapshot, items, snapshot_at_utc: utcText(syncedAt), snapshot_status: status })
  })

  service.get<Path & Query>(`${BASE}/trades`, async (request) => {
    const account = accountOf(request)
    // filter returns a new array, so the reversal doesn't touch the order of world.state.trades.
    const trades = world.state.trades
      .filter((trade) => trade.accountId === account.id && onDay(trade.tradedAt, request.query.tradeDate))
      .reverse()
    const { rows, meta } = cursorPage(trades, request.query)
    return ok({ account: identity(account), items: rows.map(tradeRow), meta })
  })

  service.get<Path & Query>(`${BASE}/orders`, async (request) => {
    const account = accountOf(request)
    const { tradeDate, status = 'ALL' } = request.query
    // The status is either one of the group names ALL and OPEN or an exact order status; a value
    // that is none of these matches no order.
    const wanted = (order: Order) =>
      status === 'ALL' || (status === 'OPEN' ? OPEN.includes(order.status) : order.status === status)
    const orders = world.state.orders
      .filter((order) => order.accountId === account.id && wanted(order) && onDay(order.createdAt, tradeDate))
      .reverse()
    const { rows, meta } = cursorPage(orders, request.query)
    return ok({ account: identity(account), items: rows.map(orderRow), meta })
  })

  service.get<Path>(`${BASE}/reconciliations`, async (request) => {
    const account = accountOf(request)
    const orders = unknownOrders(world, account)
    // The two partial counts must add up to the total: 5 orders with 2 historical ones are
    // reported as 3, 2 and 5.
    const historical = orders.filter(({ historicalUnknown }) => historicalUnknown).length
    const list: LiveCliReconciliationList = {
      account: identity(account),
      items: orders.map((order) => {
        // One value feeds both can_reconcile and blocked_reason, so the two cannot contradict each
        // other.
        const blocked = blockedReason(order)
        return {
          cli_order_id: order.id,
          contract_code: order.symbol,
          trading_day: tradingDay(order.createdAt),
          quantity: order.quantity,
          filled_quantity: order.filled,
          can_reconcile: !blocked,
          blocked_reason: blocked ?? null,
          revision: revisionOf(order),
        }
      }),
      unknown_operation_count: orders.length - historical,
      historical_unknown_operation_count: historical,
      total_unknown_operation_count: orders.length,
    }
    return ok(list)
  })

  service.post<{ Params: { id: string; orderId: string }; Body: Verdict }>(
    `${BASE}/reconciliations/:orderId`,
    async (request) => {
      const account = accountOf(request)
      settleOrder(world, account, request.params.orderId, request.body)
      return ok({ account: identity(account) })
    },
  )
}

/**
 * Dashes are removed from the requested day, so 2025-03-14 and 20250314 select the same trading
 * day. Without a day everything passes.
 */
const onDay = (time: number, day: string | undefined) => !day || tradingDay(time) === day.replaceAll('-', '')

/** The rows that follow `lastId`. */
function cursorPage<T extends { id: string }>(all: T[], { count, lastId }: Query['Querystring']) {
  // The page starts just after the cursor row: a lastId at index 19 gives start 20. An id that
  // isn't in the filtered list gives -1 + 1 = 0, the first page again, so a caller has to keep its
  // filters unchanged while paging.
  const start = lastId ? all.findIndex(({ id }) => id === lastId) + 1 : 0
  const rows = all.slice(start, start + Number(count ?? 20))
  // With 45 rows, start 20 and 20 rows returned, 40 < 45 means more follow, and the id of the last
  // row becomes the next cursor.
  const hasMore = start + rows.length < all.length
  return { rows, meta: { hasMore, nextLastId: hasMore ? rows[rows.length - 1].id : null } }
}

/**
 * The whole quantity is reported as closable. What wasn't opened today counts as yesterday's: 5
 * held with 2 opened today give td_position 2 and yd_position 3.
 */
function positionRows(world: World, account: Account) {
  return world.positionsOf(account).map((position) => ({
    symbol: position.symbol,
    exchange: instrumentOf(position.symbol).exchange,
    direction: position.direction === 'LONG' ? 'long' : 'short',
    volume: position.quantity,
    closable: position.quantity,
    td_position: position.openedToday,
    yd_position: position.quantity - position.openedToday,
    price: Number(position.averagePrice.toFixed(6)),
    margin: position.margin,
    holding_pnl: position.floatingProfit,
  }))
}

/**
 * trade_time drops the first 11 characters, so it depends on timeText putting a ten-character date
 * and a separator before the time. broker_trade_id is the last nine digits of the millisecond
 * time, 1741919400123 giving 919400123; trades in the same millisecond share it, so use
 * cli_trade_id to tell them apart.
 */
const tradeRow = (trade: Trade) => ({
  symbol: trade.symbol,
  exchange: instrumentOf(trade.symbol).exchange,
  side: trade.side,
  offset: trade.offset,
  quantity: trade.quantity,
  price: trade.price,
  trading_day: tradingDay(trade.tradedAt),
  trade_time: timeText(trade.tradedAt).slice(11),
  broker_trade_id: String(trade.tradedAt).slice(-9),
  cli_order_id: trade.orderId,
  cli_trade_id: trade.id,
})

/**
 * Both flags are always true or false, although the order's own fields may be undefined: a set
 * reconciledBy alone marks an order as manually reconciled.
 */
const orderRow = (order: Order) => ({
  symbol: order.symbol,
  exchange: instrumentOf(order.symbol).exchange,
  side: order.side,
  offset: order.offset,
  price_type: order.priceType,
  price: order.price,
  quantity: order.quantity,
  filled_quantity: order.filled,
  status: order.status,
  historical_unknown: order.historicalUnknown === true,
  manually_reconciled: order.reconciledBy !== undefined,
  trading_day: tradingDay(order.createdAt),
  created_at: utcText(order.createdAt),
  updated_at: utcText(order.updatedAt),
  cli_order_id: order.id,
  broker_order_id: order.brokerOrderId ?? null,
})
