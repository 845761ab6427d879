/*
 * Answers the report queries for a live strategy: account figures, positions, equity by minute and
 * by day, orders and trades. The account queries resolve an account code and read either its
 * current figures or a book computed for the present moment. The order and trade lists resolve a
 * strategy id to its unit and pick the stored records of that unit. All of them translate internal
 * names and texts into the numeric codes and compact dates of the response, and none changes the
 * world state.
 */
import type { FastifyInstance } from 'fastify'
import { ok, paged } from '../responses'
import { accountFigures } from '../world/money'
import { accountBook, dailySnapshots, equityCurve, statistics } from '../world/performance'
import type { Order } from '../world/records'
import { sumOf } from '../world/positions'
import { dayText, timeText } from '../world/time'
import type { World } from '../world/world'

const REPORTS = '/api/v1/accounts/accountReport'

/** Order states as the broker numbers them. */
const STATUS_NUMBERS: Record<Order['status'], number> = {
  SUBMITTING: 0,
  SUBMITTED: 6,
  ACCEPTED: 6,
  PARTIALLY_FILLED: 4,
  FILLED: 2,
  CANCELLED: 3,
  REJECTED: -1,
  UNKNOWN: 1,
}

type ByAccount = { Querystring: { account: string } }
type ByStrategy = {
  Querystring: { strategyId: string; page?: string; pageSize?: string; nowSystemOrder?: string; status?: string }
}

/** The trading account behind a live strategy: figures, positions, equity series, orders and trades. */
export function reportRoutes(service: FastifyInstance, world: World): void {
  // Computes the book anew for each call, with the current time as its end.
  const bookOf = ({ account }: { account: string }) =>
    accountBook(world.state, world.accountByCode(account), world.now())

  service.get<ByAccount>(`${REPORTS}/getVelkoProductAccountListByAccount`, async ({ query }) => {
    const account = world.accountByCode(query.account)
    const figures = accountFigures(world.state, account)
    const { equity, cumulativeProfit } = figures
    const performance = statistics(bookOf(query))
    // These figures belong to the whole account. Every unit of the account gets the same report
    // and differs only in productId; an account without units gives an empty list. The short side
    // is added to marketValue but sent negated on its own: a longValue of 500 and a shortValue of
    // 200 give 700 and -200.
    const report = {
      totalValue: equity,
      margin: figures.margin,
      marketValue: figures.longValue + figures.shortValue,
      longMarketValue: figures.longValue,
      shortMarketValue: -figures.shortValue,
      availableFunds: figures.availableCash,
      addNet: performance.latestNav,
      // Since the opening, as in the list of positions.
      positionProfit: sumOf(figures.positions, ({ floatingProfit }) => floatingProfit),
      closeProfit: figures.closeProfit,
      maxDrawdown: Math.abs(performance.maxDrawdown),
      winRate: performance.winRate,
      addProfit: cumulativeProfit,
      historicalVolatility: performance.historicalVolatility,
      sharpeRatio: performance.todaySharpeRatio,
    }
    return ok({ items: world.unitsOf(account).map(({ strategyId }) => ({ productId: strategyId, ...report })) })
  })

  service.get<ByAccount>('/api/v1/accounts/getAccountPositionData', async ({ query }) =>
    ok(
      world.positionsOf(world.accountByCode(query.account)).map((position) => {
        // The names cross over here: the position's price goes out as lastPrice, while the price
        // sent is the average price.
        const { price, floatingProfit, marketValue } = position
        return {
          contractCode: position.symbol,
          direction: position.direction === 'LONG' ? 0 : 1,
          firstCreate: timeText(position.openedAt),
          price: position.averagePrice,
          lastPrice: price,
          position: position.quantity,
          sellable: position.quantity,
          holdingPnl: floatingProfit,
          marketValue,
        }
      }),
    ),
  )

  service.get<ByAccount>(`${REPORTS}/getVelkoProductMinuteResultImg`, async ({ query }) => {
    const points = equityCurve(bookOf(query)).map(({ time, equity }) => {
      // Characters 11 to 15 of the time text are hours and minutes, so 09:31 becomes "0931" and
      // then the number 931. The leading zero is lost, which makes 00:05 simply 5.
      const minute = Number(timeText(time).slice(11, 16).replace(':', ''))
      return { date: compact(dayText(time)), minute, totalValue: equity }
    })
    // Keeps a point only if the next one has another minute, so the last of several neighbours in
    // one minute stands for it. The final point has no successor and therefore always stays.
    return ok(points.filter(({ minute }, index) => minute !== points[index + 1]?.minute))
  })

  service.get<ByAccount>(`${REPORTS}/getVelkoProductDailyResultImg`, async ({ query }) => {
    const points = dailySnapshots(bookOf(query))
    return ok(points.map(({ day, equity }) => ({ date: compact(day), totalValue: equity })))
  })

  service.get<ByStrategy>('/api/v1/strategies/orderList', async ({ query }) => {
    // Orders carry a unit id and no strategy id here, so the strategy is resolved to its unit
    // first.
    const unit = world.strategy(query.strategyId)
    // A status of "2,3" selects FILLED and CANCELLED orders. Without the parameter statuses is
    // undefined and the filter below lets every order through. The number 6 selects both SUBMITTED
    // and ACCEPTED, which share it.
    const statuses = query.status?.split(',').map(Number)
    // The filter yields a new array, so reversing it for newest-stored-first does not disturb the
    // stored orders.
    const orders = world.state.orders
      .filter(({ unitId, status }) => unitId === unit.id && (statuses?.includes(STATUS_NUMBERS[status]) ?? true))
      .reverse()
      .map((order) => ({
        order_ref: order.id,
        instrument_id: order.symbol,
        side: order.side === 'BUY' ? 0 : 1,
        effect: order.offset === 'OPEN' ? 0 : 1,
        status: STATUS_NUMBERS[order.status],
        limit_price: order.price,
        quantity: order.quantity,
        filled_quantity: order.filled,
        message: order.message ?? '',
        datetime: timeText(order.createdAt),
        now_system_order: 1,
      }))
    // Every row is marked now_system_order 1, so a request for "0" matches nothing and gets an
    // empty list. Only the items of the page are sent, without its paging data.
    return ok(query.nowSystemOrder === '0' ? [] : paged(orders, query).items)
  })

  service.get<ByStrategy>('/api/v1/strategies/tradeList', async ({ query }) => {
    const unit = world.strategy(query.strategyId)
    // Unlike in the order list, the side goes out as business here, and direction tells opening
    // (0) from closing (1).
    const trades = world.state.trades
      .filter(({ unitId }) => unitId === unit.id)
      .reverse()
      .map((trade) => ({
        trade_id: trade.id,
        order_ref: trade.orderId,
        instrument_id: trade.symbol,
        business: trade.side === 'BUY' ? 0 : 1,
        direction: trade.offset === 'OPEN' ? 0 : 1,
        trade_price: trade.price,
        trade_volume: trade.quantity,
        trade_time: timeText(trade.tradedAt),
        now_system_order: 1,
      }))
    return ok(query.nowSystemOrder === '0' ? [] : paged(trades, query).items)
  })
}

/**
 * Removes the hyphens and reads the rest as one number made of year, month and day, which still
 * sorts by time.
 */
const compact = (day: string) => Number(day.replaceAll('-', ''))
