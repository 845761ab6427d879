import type { FastifyInstance } from 'fastify'
import { ok, pageOf } from '../responses'
import { dailyEquity, todaysEquity } from '../world/history'
import { accountFigures, positionFigures } from '../world/money'
import type { Order } from '../world/state'
import { timeText } from '../world/time'
import type { World } from '../world/world'

const REPORTS = '/api/v1/accounts/accountReport'

/** Order states as the counter numbers them. */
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
  const bookOf = ({ account }: { account: string }) => {
    const found = world.accountByCode(account)
    const figures = accountFigures(world.state, found)
    const closedToday = world.unitsOf(found).reduce((total, unit) => total + unit.closedToday, 0)
    return { account: found, figures, closedToday }
  }

  service.get<ByAccount>(`${REPORTS}/getVelkoProductAccountListByAccount`, async ({ query }) => {
    const { account, figures, closedToday } = bookOf(query)
    const { equity, cumulativeProfit } = figures
    const report = {
      totalValue: equity,
      margin: figures.margin,
      marketValue: figures.longValue + figures.shortValue,
      longMarketValue: figures.longValue,
      shortMarketValue: -figures.shortValue,
      availableFunds: figures.availableCash,
      addNet: equity > cumulativeProfit ? equity / (equity - cumulativeProfit) : 1,
      positionProfit: figures.floatingProfit,
      closeProfit: closedToday,
      maxDrawdown: 0.0612,
      winRate: 0.543,
      addProfit: cumulativeProfit,
      historicalVolatility: 0.1285,
      sharpeRatio: 1.86,
    }
    return ok({ items: world.unitsOf(account).map(({ strategyId }) => ({ productId: strategyId, ...report })) })
  })

  service.get<ByAccount>('/api/v1/accounts/getAccountPositionData', async ({ query }) =>
    ok(
      world.positionsOf(world.accountByCode(query.account)).map((position) => {
        const { price, floatingProfit, marketValue } = positionFigures(world.state, position)
        return {
          contractCode: position.symbol,
          direction: position.direction === 'LONG' ? 0 : 1,
          firstCreate: position.openedAt,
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
    const { figures, closedToday } = bookOf(query)
    const points = todaysEquity(world.now(), figures.equity, figures.floatingProfit + closedToday)
    return ok(points.map(({ day, minute, equity }) => ({ date: compact(day), minute, totalValue: equity })))
  })

  service.get<ByAccount>(`${REPORTS}/getVelkoProductDailyResultImg`, async ({ query }) => {
    const { figures } = bookOf(query)
    const points = dailyEquity(world.now(), figures.equity, figures.cumulativeProfit)
    return ok(points.map(({ day, equity }) => ({ date: compact(day), totalValue: equity })))
  })

  service.get<ByStrategy>('/api/v1/strategies/orderList', async ({ query }) => {
    const unit = world.strategy(query.strategyId)
    const statuses = query.status?.split(',').map(Number)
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
    return ok(query.nowSystemOrder === '0' ? [] : pageOf(orders, query))
  })

  service.get<ByStrategy>('/api/v1/strategies/tradeList', async ({ query }) => {
    const unit = world.strategy(query.strategyId)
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
    return ok(query.nowSystemOrder === '0' ? [] : pageOf(trades, query))
  })
}

const compact = (day: string) => Number(day.replaceAll('-', ''))
