/*
 * Registers the endpoints that confirm or reject a unit's queued signals, list its hedges and
 * intercepted orders, and edit its watched contracts. Unit reads begin with assetUnitId in the
 * query, which world.unit resolves before rows are built, and most lists are cut to a page as the
 * last step. Writes go to the shared world state, directly or through the signal functions, and
 * the reads take their rows from that same state. Setting a target position keeps a fixed order:
 * check the input, remember the contract, cancel queued legs, then raise a signal for the
 * remaining change.
 */
import type { FastifyInstance } from 'fastify'
import { ok, paged, type IdRoute, type PageQuery } from '../responses'
import { heldFor, instructionText, positionChange } from '../world/execution'
import { contractFields, instrumentOf, isListed } from '../world/instruments'
import {
  cents,
  commissionFor,
  directionOf,
  heldQuantity,
  instructionFor,
  notional,
  positionsIn,
  sumOf,
  unitLots,
} from '../world/positions'
import type { Direction, Hedge, RiskEvent } from '../world/records'
import { confirmSignals, legsOf, queuedLegs, raiseSignal, rejectSignal } from '../world/signals'
import type { Unit } from '../world/state'
import { dayText, timeText } from '../world/time'
import { Refusal, type World } from '../world/world'

const BASE = '/api/v1/signalMonitor'

type UnitRoute = { Querystring: PageQuery & { assetUnitId: string } }
/**
 * The target is the absolute quantity wanted on that side, not a change to the present holding.
 */
type MonitorBody = { assetUnitId: number; symbol: string; positionDirection: Direction; targetPosition: number }

/** Signals that wait for confirmation, hedges between units, self-trade interceptions and monitored contracts. */
export function signalMonitorRoutes(service: FastifyInstance, world: World): void {
  const { state } = world
  // The unit is resolved before `read` runs, so handlers work with the record and not with the raw
  // id. The query is handed on as well because the paged handlers need it.
  const unitRoute = (path: string, read: (unit: Unit, query: PageQuery) => unknown) =>
    service.get<UnitRoute>(`${BASE}/${path}`, async ({ query }) => ok(read(world.unit(query.assetUnitId), query)))
  // Today means state.day and is compared as text, so dayText must give the same format.
  const isToday = (time: number) => dayText(time) === state.day
  // A hedge lists one or more unit ids and shows up for each of those units. filter makes a new
  // array, so reversing it leaves the stored order of state.hedges alone.
  const hedgesOf = (unit: Unit) => state.hedges.filter(({ unitIds }) => unitIds.includes(unit.id)).reverse()
  // Only events with `intercepted` get through, and selfTradeRow depends on that when it asserts
  // the field is present.
  const selfTrades = (matches: (event: RiskEvent) => boolean) =>
    state.riskEvents
      .filter((event) => event.intercepted && matches(event))
      .reverse()
      .map((event) => selfTradeRow(world, event))
  const selfTradesToday = (unit: Unit) =>
    selfTrades(({ unitId, occurredAt }) => unitId === unit.id && dayText(occurredAt) === state.day)
  const isCoordinated = (unit: Unit) => world.account(unit.accountId).sharedCoordination

  unitRoute('overview', (unit) => {
    // The day filter applies to the signal and completed-leg counts, while the pending count below
    // takes the queue without one, so the two need not agree. Signals are counted by distinct
    // signalId but completed legs singly: one signal with two filled legs gives 1 and 2.
    const legs = legsOf(world, unit).filter(({ createdAt }) => isToday(createdAt))
    const hedges = hedgesOf(unit).filter(({ occurredAt }) => isToday(occurredAt))
    return {
      context: { tradeMode: unit.tradeMode, assetUnitName: unit.name, sharedCoordinationEnabled: isCoordinated(unit) },
      summary: {
        todaySignalCount: new Set(legs.map(({ signalId }) => signalId)).size,
        completedSignalLegCount: legs.filter(({ status }) => status === 'FILLED').length,
        pendingConfirmationCount: new Set(queuedLegs(world, unit).map(({ signalId }) => signalId)).size,
        selfTradeBlockedCount: selfTradesToday(unit).length,
        internalHedgeSavingsToday: sumOf(hedges, savingOf),
        crossStrategyHedgeRecordCountToday: hedges.length,
      },
    }
  })

  unitRoute('pending', (unit, query) => {
    const rows = queuedLegs(world, unit).map((leg) => {
      const actualPosition = heldFor(world, unit, leg)
      const difference = positionChange(leg)
      // The target is held at zero or above, while the difference is sent as it is. Holding 3 with
      // a change of -5 gives a target of 0 and a difference still of -5.
      const position = { targetPosition: Math.max(0, actualPosition + difference), actualPosition, difference }
      return {
        signalId: leg.signalId,
        legId: leg.id,
        ...contractFields(leg.symbol),
        direction: leg.side,
        ...position,
        quantity: leg.quantity,
      }
    })
    return paged(rows, query)
  })

  unitRoute('crossStrategyHedges', (unit, query) => ({
    ...paged(
      hedgesOf(unit).map((hedge) => hedgeRow(world, hedge)),
      query,
    ),
    sharedCoordinationEnabled: isCoordinated(unit),
  }))

  unitRoute('selfTradeEvents', (unit, query) => paged(selfTradesToday(unit), query))

  service.get<IdRoute & { Querystring: PageQuery & { tradeDate?: string } }>(
    `${BASE}/realAccounts/:id/selfTradeEvents`,
    async ({ params, query }) => {
      const { id } = world.account(Number(params.id))
      // Without tradeDate every day passes, unlike the unit's own list, which is fixed to today. A
      // given date must be written as dayText writes it.
      const onDate = (time: number) => !query.tradeDate || dayText(time) === query.tradeDate
      return ok(
        paged(
          selfTrades(({ accountId, occurredAt }) => accountId === id && onDate(occurredAt)),
          query,
        ),
      )
    },
  )

  service.post<IdRoute>('/api/v1/tradeSignals/:id/confirm', async ({ params }) => {
    // A single confirmation is a batch of one, so both routes share the same checks and effects.
    // The id stays text, as the URL delivers it.
    confirmSignals(world, [params.id])
    return ok()
  })

  service.post<IdRoute>('/api/v1/tradeSignals/:id/reject', async ({ params }) => {
    rejectSignal(world, params.id)
    return ok()
  })

  service.post<{ Body: { signalIds: unknown[] } }>(`${BASE}/batchConfirm`, async ({ body }) => {
    confirmSignals(world, body.signalIds)
    return ok()
  })

  unitRoute('monitorItems', (unit) => {
    const lots = unitLots(state, unit)
    const added = state.monitorItems.filter(({ unitId }) => unitId === unit.id)
    // A position whose symbol and direction were also added by hand is dropped here, so the pair
    // appears once, as the added entry with its id. The same symbol held in the other direction
    // still gets its own row.
    const held = positionsIn(state, lots).filter(
      ({ symbol, direction }) => !added.some((item) => item.symbol === symbol && item.direction === direction),
    )
    // Entries without an id of their own are sent with null, since the delete route finds entries
    // by the id stored in state.monitorItems. Quantities for both kinds come from the same lots.
    return [...held, ...added].map(({ symbol, direction, ...item }) => ({
      id: 'id' in item ? item.id : null,
      ...contractFields(symbol),
      positionDirection: direction,
      actualLongQty: heldQuantity(lots, symbol, 'LONG'),
      actualShortQty: heldQuantity(lots, symbol, 'SHORT'),
      actualPosition: heldQuantity(lots, symbol, direction),
      lastPrice: state.prices[symbol],
    }))
  })

  service.post<{ Body: MonitorBody }>(`${BASE}/monitorItems`, async ({ body }) => {
    const { symbol, positionDirection: direction, targetPosition } = body
    const unit = world.unit(body.assetUnitId)
    if (!isListed(symbol)) throw new Refusal(`合约 ${symbol} 不存在`)
    // Zero is valid and means leaving the position. Number.isInteger does not convert, so a number
    // sent as text is refused like a fraction. Both checks run before the first write, so a
    // refusal leaves the state unchanged.
    if (!Number.isInteger(targetPosition) || targetPosition < 0) throw new Refusal('目标持仓必须是不小于 0 的整数')
    // Sending the same contract and direction again keeps the one entry and its id; only the
    // target is acted on.
    if (
      !state.monitorItems.some(
        (item) => item.unitId === unit.id && item.symbol === symbol && item.direction === direction,
      )
    )
      state.monitorItems.push({ id: world.nextId(), unitId: unit.id, symbol, direction })
    // Older queued legs must go before the new signal is raised, or both could be confirmed.
    // Holding 2 with +3 queued, a new target of 6 raises +4; confirming both would end at 9. Doing
    // this after raising would also catch the new leg if it is queued.
    const queued = queuedLegs(world, unit).filter((leg) => leg.symbol === symbol && directionOf(leg) === direction)
    for (const leg of queued) Object.assign(leg, { status: 'CANCELLED', failureReason: '已被新的目标持仓取代' })
    // The change is measured from what is held now: a target of 0 with 3 held gives -3. When
    // target and holding agree no signal is raised, yet the queued legs stay cancelled.
    const change = targetPosition - heldQuantity(unitLots(state, unit), symbol, direction)
    if (change !== 0) raiseSignal(world, unit, [instructionFor(symbol, direction, change)])
    return ok()
  })

  service.delete<IdRoute>(`${BASE}/monitorItems/:id`, async ({ params }) => {
    // The array is replaced, not edited, so code must read it through state and not keep a
    // reference to it. An id that matches nothing changes nothing and still gets a normal reply.
    state.monitorItems = state.monitorItems.filter(({ id }) => id !== Number(params.id))
    return ok()
  })
}

function unitNames(world: World, unitId?: number) {
  const { name, workflowId } = world.unit(unitId)
  return { assetUnitName: name, strategyName: world.workflow(workflowId).name }
}

/** The exchange fee and one tick of spread for each unit that stayed off the market. */
const savingOf = (hedge: Hedge) =>
  cents((commissionFor(hedge, hedge.price) + notional(hedge, instrumentOf(hedge.symbol).tick)) * hedge.unitIds.length)

function hedgeRow(world: World, hedge: Hedge) {
  // The number of unit ids decides the mechanism. With two, the first is reported as buyer and the
  // second as seller, so their order in unitIds matters; with one, the record is a netting within
  // that unit.
  const [first, second] = hedge.unitIds.map((id) => unitNames(world, id))
  return {
    recordId: hedge.id,
    ...(second
      ? { mechanism: 'INTERNAL_MATCH', buy: first, sell: second }
      : { mechanism: 'POSITION_NETTING', assetUnit: first }),
    occurredAt: timeText(hedge.occurredAt),
    ...contractFields(hedge.symbol),
    quantity: hedge.quantity,
    price: hedge.price,
    benefit: { savingsAvailable: true, estimatedTotalBenefit: savingOf(hedge) },
  }
}

function selfTradeRow(world: World, event: RiskEvent) {
  // `deferred` alone picks the action, its label, its description and the result, so these four
  // cannot contradict each other. `manual` affects only the trade source.
  const { symbol, side, offset, quantity, manual, deferred } = event.intercepted!
  return {
    riskEventId: event.id,
    occurredAt: timeText(event.occurredAt),
    ...contractFields(symbol),
    interceptedOrder: { side, offset, quantity },
    tradeSource: manual ? 'MANUAL_ORDER' : 'STRATEGY_SIGNAL',
    assetUnit: unitNames(world, event.unitId),
    reason: '与同账号在途反向委托价格交叉',
    reasonCode: 'SELF_TRADE_PRICE_CROSS',
    reasonDescription: event.content,
    systemAction: deferred ? 'CANCEL_AND_DEFER' : 'REJECT_NEW_ORDER',
    systemActionLabel: deferred ? '已撤冲突单并暂缓' : '已拒下',
    systemHandlingDescription: deferred ? '已撤销冲突的在途委托，信号暂缓执行' : '新委托未报入柜台，在途委托保持不变',
    resultLabel: deferred ? '已暂缓' : '已拦截',
    signalDisplay: instructionText(event.intercepted!),
  }
}
