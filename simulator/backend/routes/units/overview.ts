/*
 * Builds what clients read about capital units: the list, one unit's dashboard, its equity curve
 * and current quotes. Nothing here changes the world; figures are worked out on each request from
 * lots, prices and the performance book. unitRecord is the common description of a unit, used in
 * the list, inside the dashboard and in the reply to a creation. The dashboard joins it with
 * per-symbol rows from contributions, which it sorts and splits in several ways.
 */
import type { FastifyInstance } from 'fastify'
import { ok, type IdRoute } from '../../responses'
import { isPending } from '../../world/differences'
import { contractFields, isListed } from '../../world/instruments'
import { lotFigures, ratio, unitFigures } from '../../world/money'
import { equityCurve, statistics, unitBook, type Book } from '../../world/performance'
import { cents, groupBy, heldQuantity, sumOf, unitLots } from '../../world/positions'
import type { Unit } from '../../world/state'
import { timeText } from '../../world/time'
import type { World } from '../../world/world'
import { strategyStatus } from '../strategies'
import { UNIT } from './filters'

/** Capital units as the cockpit reads them: list, dashboard, equity curve and quotes. */
export function unitOverviewRoutes(service: FastifyInstance, world: World): void {
  service.get<{ Querystring: { realAccountId?: string } }>('/api/v1/liveTrading/assetUnits', async ({ query }) => {
    // Without an account id the list covers the units of all accounts.
    const units = query.realAccountId ? world.unitsOf(world.account(Number(query.realAccountId))) : world.state.units
    return ok({ items: units.map((unit) => unitRecord(world, unit)) })
  })

  service.get<IdRoute>(`${UNIT}/dashboard`, async ({ params }) => ok(dashboard(world, world.unit(params.id))))

  service.get<IdRoute & { Querystring: { period?: string; limit?: string } }>(
    `${UNIT}/equityCurve`,
    async ({ params, query }) =>
      ok(curveRecord(unitBook(world.state, world.unit(params.id), world.now()), query.period, query.limit)),
  )

  service.get<{ Querystring: { symbols?: string } }>('/api/v1/liveTrading/quotes', async ({ query }) => {
    // Symbols are upper-cased before the check, and those not listed are dropped silently, so the
    // reply may hold fewer quotes than were asked for.
    const symbols = (query.symbols ?? '').toUpperCase().split(',').filter(isListed)
    // The time is read once, so all quotes of one reply carry the same stamp.
    const receivedAt = timeText(world.now())
    return ok(symbols.map((symbol) => ({ symbol, last: world.state.prices[symbol], receivedAt })))
  })
}

/**
 * The negative slice keeps the most recent points: of 2500 points, the default limit drops the
 * first 500. A point with a day is labelled by tradeDate and any other by snapshotTime, so readers
 * must expect either. The count is that of the points sent, not of the whole curve.
 */
export function curveRecord(book: Book, period?: string, limit = '2000') {
  const points = equityCurve(book, period)
    .slice(-Number(limit))
    .map(({ time, day, equity, nav, margin }) => ({
      ...(day ? { tradeDate: day } : { snapshotTime: timeText(time) }),
      snapshotId: String(Math.round(time)),
      equity,
      nav,
      occupiedMargin: margin,
      marginRatio: ratio(margin, equity),
      positionRatio: ratio(margin, equity),
    }))
  return { points, count: points.length }
}

/**
 * Every preheating state needs an entry in `messages`. Only a failed one takes its text from the
 * unit's error, and only `ready` permits trading.
 */
function preheatingRecord({ preheating, error }: Unit, day: string) {
  const messages = {
    preparing: '正在加载历史行情',
    failed: error,
    stale: '行情数据长时间未更新',
    ready: '',
    stopped: '',
  }
  return {
    state: preheating,
    ready_for_trading: preheating === 'ready',
    message: messages[preheating],
    trade_date: day,
  }
}

/**
 * The error is sent only while the unit is stopped, in line with strategyStatus. For a research
 * workflow the workflow id is repeated as sourceVersionId, the form in which the create and update
 * routes accept it; other workflows send null there.
 */
export function unitRecord(world: World, unit: Unit) {
  const account = world.account(unit.accountId)
  const workflow = world.workflow(unit.workflowId)
  const { equity, todayProfit, positionProfit, availableCash, capital } = unitFigures(world.state, unit)
  return {
    assetUnitId: unit.id,
    assetUnitName: unit.name,
    realAccountId: account.id,
    accountCode: account.code,
    accountName: account.name,
    equity,
    todayProfit,
    positionProfit,
    availableCash,
    allocatedCapital: capital,
    updatedAt: timeText(world.now()),
    runtimeStatus: unit.run,
    runtimeError: unit.run === 'STOPPED' ? (unit.error ?? null) : null,
    preheating: preheatingRecord(unit, world.state.day),
    tradeMode: unit.tradeMode,
    strategyUnitId: unit.strategyId,
    workflowLiveTradingId: `wlt-${unit.strategyId}`,
    workflowId: workflow.id,
    workflowName: workflow.name,
    strategyName: workflow.name,
    workflowType: workflow.type,
    strategyStatus: String(strategyStatus(world, unit)),
    strategySource: workflow.research ? 'RESEARCH_CHAT' : 'WORKFLOW',
    sourceVersionId: workflow.research ? workflow.id : null,
  }
}

function contributions({ state }: World, unit: Unit) {
  // Each group holds the lots of one symbol and at least one lot, which is why reading the first
  // is enough to name it.
  return groupBy(unitLots(state, unit), ({ symbol }) => symbol).map((lots) => {
    const { symbol } = lots[0]
    const figures = lotFigures(state, lots)
    const [longQuantity, shortQuantity] = [heldQuantity(lots, symbol, 'LONG'), heldQuantity(lots, symbol, 'SHORT')]
    // A single remaining position gives its own direction; any other number gives MIXED.
    // Quantities and market values are then added and not netted: 3 long and 2 short make a
    // quantity of 5.
    const direction = figures.positions.length === 1 ? figures.positions[0].direction : 'MIXED'
    return {
      ...contractFields(symbol),
      direction,
      directionText: { LONG: '多', SHORT: '空', MIXED: '多空' }[direction],
      longQuantity,
      shortQuantity,
      quantity: longQuantity + shortQuantity,
      marketValue: cents(figures.longValue + figures.shortValue),
      floatingPnl: figures.positionProfit,
      realizedPnlToday: figures.closeProfit,
      profitContribution: figures.todayProfit,
    }
  })
}

function dashboard(world: World, unit: Unit) {
  const { state } = world
  // Taken once so that the two sections with a time and the dashboard itself show the same one.
  const updatedAt = timeText(world.now())
  const figures = unitFigures(state, unit)
  const {
    equity,
    longValue,
    shortValue,
    todayProfit,
    cumulativeProfit,
    netAssetValue: performanceNetAssetValue,
  } = figures
  // Gross adds both sides and net subtracts the short one: 300 long and 100 short give 400 and
  // 200. Leverage below uses gross, and the net ratio uses the absolute value, so a net short unit
  // also shows a positive ratio.
  const [grossExposure, netExposure] = [cents(longValue + shortValue), cents(longValue - shortValue)]
  // Gains come first in falling order. The losing part is reversed so that the largest loss leads:
  // 50, -10, -80 gives 50 on one side and -80, -10 on the other. A contribution of exactly 0 is in
  // neither list.
  const items = contributions(world, unit).sort((one, other) => other.profitContribution - one.profitContribution)
  const positiveItems = items.filter(({ profitContribution }) => profitContribution > 0)
  const negativeItems = items.filter(({ profitContribution }) => profitContribution < 0).reverse()
  // Equal quantities keep the order of the positions, as in the client's own revaluation.
  const symbols = [...new Set(figures.positions.map(({ symbol }) => symbol))]
  // Starting from the open positions leaves out symbols that have a row in `items` but no
  // position. The sort is stable and works on the new array from flatMap, so `items` keeps its
  // order by profit.
  const held = symbols
    .flatMap((symbol) => items.filter((item) => item.symbol === symbol))
    .sort((one, other) => other.quantity - one.quantity)
  // This is the divisor for the quantity shares below. With nothing held it is 0, but then there
  // are no rows to divide, so no NaN is sent.
  const totalQuantity = sumOf(held, ({ quantity }) => quantity)
  // Records without a unitId belong to no unit and are not counted.
  const own = <T extends { unitId?: number }>(records: T[]) => records.filter(({ unitId }) => unitId === unit.id)
  // Two net asset values are sent and must not be swapped. netAssetValue is equity over allocated
  // capital, with 1 in place of a zero ratio; performanceNetAssetValue comes from unitFigures and
  // goes with figures.shares, sent as the base equity.
  return {
    assetUnit: { ...unitRecord(world, unit), performanceBaseEquity: figures.shares, performanceNetAssetValue },
    accountMetrics: {
      equity,
      todayProfit,
      positionProfit: figures.positionProfit,
      availableCash: figures.availableCash,
      occupiedMargin: figures.margin,
      closeProfitToday: figures.closeProfit,
      commissionToday: figures.commissionToday,
      leverageRatio: ratio(grossExposure, equity),
      netAssetValue: ratio(equity, figures.capital) || 1,
      performanceNetAssetValue,
      longMarketValue: longValue,
      shortMarketValue: shortValue,
      grossExposure,
      netExposure,
      netExposureRatio: ratio(Math.abs(netExposure), equity),
      holdingSymbolCount: held.length,
      holdingContractCount: totalQuantity,
      pendingMismatchCount: own(state.differences).filter(isPending).length,
    },
    performance: { ...statistics(unitBook(state, unit, world.now())), cumulativeProfit, todayProfit },
    performanceNetAssetValue,
    activityCounts: {
      orderCount: own(state.orders).length,
      tradeCount: own(state.trades).length,
      signalCount: own(state.signalLegs).length,
    },
    profitContributions: {
      positiveItems,
      negativeItems,
      positiveCount: positiveItems.length,
      negativeCount: negativeItems.length,
      updatedAt,
    },
    positionDistribution: {
      items: held.map((item) => ({
        ...item,
        quantityRatio: item.quantity / totalQuantity,
        marketValueRatio: item.marketValue / grossExposure,
      })),
      symbolCount: held.length,
      totalQuantity,
      totalMarketValue: grossExposure,
      updatedAt,
    },
    updatedAt,
  }
}
