/*
 * Serves two read-only views of one unit: its open positions and its paused contracts. On request
 * the first also compares each signal leg's target with what was reached and attaches the requests
 * that can repair or dismiss an open difference. Handlers compute their rows from the shared world
 * on each call and store nothing, so they can be repeated freely. Both views count lots still
 * working in closing orders, which is how a manual close in progress shows up.
 */
import type { FastifyInstance } from 'fastify'
import { includesText, ok, paged } from '../../responses'
import { isPending } from '../../world/differences'
import { contractFields, instrumentOf } from '../../world/instruments'
import { directionOf, positionsIn, signOf, sumOf, unitLots, type Position } from '../../world/positions'
import { settlementPrice } from '../../world/prices'
import type { Difference, Order, SignalLeg } from '../../world/records'
import { isPaused, legsOf } from '../../world/signals'
import type { Unit } from '../../world/state'
import { timeText } from '../../world/time'
import { closingOrders } from '../../world/units'
import type { World } from '../../world/world'
import { matchesRow, matchesSignal, UNIT, type ActivityQuery, type ActivityRoute } from './filters'

/** A unit's positions, their comparison with its signals, and its paused contracts. */
export function positionRoutes(service: FastifyInstance, world: World): void {
  service.get<ActivityRoute>(`${UNIT}/positions`, async ({ params, query }) => {
    const unit = world.unit(params.id)
    // The version is the signal id of the unit's last leg, so 42 becomes v42, and v0 stands for a
    // unit without legs. It is built in the same form as the version in an ignore action.
    const targetVersion = `v${legsOf(world, unit).at(-1)?.signalId ?? 0}`
    const directionItems = positionsIn(world.state, unitLots(world.state, unit))
      .filter((position) => matchesRow(query, contractFields(position.symbol), position.openedAt))
      .map((position) => ({ ...positionRecord(world, unit, position), targetVersion }))
    // Only the exact text true turns the comparison on. Other values skip its work, and
    // comparisonHistoryLoaded tells the client that the lines were not computed, as opposed to
    // being empty.
    if (query.includeComparisonHistory !== 'true') return ok({ directionItems, comparisonHistoryLoaded: false })
    return ok({ directionItems, comparisonHistoryLoaded: true, ...comparisonPage(world, unit, query) })
  })

  service.get<ActivityRoute>(`${UNIT}/pausedContracts`, async ({ params, query }) => {
    const unit = world.unit(params.id)
    const rows = unit.paused.map(({ symbol, pausedAt }) => {
      const activeOrderQuantity = sumOf(closingOrders(world, unit, symbol), workingLots)
      // Withheld signals are legs of this contract that were created at or after the pause and
      // ended as cancelled. Legs cancelled before the pause do not count.
      const withheld = legsOf(world, unit).filter(
        (leg) => leg.symbol === symbol && leg.createdAt >= pausedAt && leg.status === 'CANCELLED',
      )
      // A contract can resume only when no closing lots are working, so manualCloseInProgress and
      // canResume are exact opposites here.
      return {
        assetUnitId: unit.id,
        ...contractFields(symbol),
        pausedAt: timeText(pausedAt),
        activeOrderQuantity,
        queuedSignalCount: withheld.length,
        manualCloseInProgress: activeOrderQuantity > 0,
        canResume: activeOrderQuantity === 0,
      }
    })
    // The keyword filter runs before paging, so a page is cut from matching rows only.
    return ok(
      paged(
        rows.filter((row) => includesText([row.symbol, row.varietyName], query.keyword)),
        query,
      ),
    )
  })
}

/**
 * Lots not yet filled: an order for 5 with 2 filled still counts as 3.
 */
const workingLots = ({ quantity, filled }: Order) => quantity - filled

function positionRecord(world: World, unit: Unit, position: Position) {
  const { symbol, direction, price, averagePrice } = position
  // Passing the direction limits the count to this side of the contract, whereas the paused view
  // asks by symbol alone.
  const activeOrderQuantity = sumOf(closingOrders(world, unit, symbol, direction), workingLots)
  // The price change is signed by direction, so a gain is positive on either side. With a sign of
  // -1, a price of 90 against an average of 100 gives (-1 * -10) / 100 = 0.1.
  return {
    ...contractFields(symbol),
    direction,
    openTime: timeText(position.openedAt),
    averageOpenPrice: averagePrice,
    previousSettlementPrice: settlementPrice(world.state, symbol),
    quantity: position.quantity,
    currentPrice: price,
    priceChangeRate: (signOf(direction) * (price - averagePrice)) / averagePrice,
    floatingPnl: position.floatingProfit,
    positionPnl: position.positionProfit,
    marketValue: position.marketValue,
    contractMultiplier: instrumentOf(symbol).multiplier,
    manualCloseInProgress: activeOrderQuantity > 0,
    activeOrderQuantity,
  }
}

/** One line per executed signal leg: open differences first, then newest first. */
function comparisonPage(world: World, unit: Unit, query: ActivityQuery) {
  // Indexed by leg so that each line finds its difference directly. The map covers the whole
  // world, but lookups use only this unit's legs.
  const differences = new Map(world.state.differences.map((difference) => [difference.legId, difference]))
  // A leg gets a line if it has a difference, whatever its status, or if it was executed. The
  // reversal works on the new array made by map, so the world's own order is untouched. The sort
  // is stable, so it lifts the open differences without disturbing the reversed order within each
  // group.
  const lines = legsOf(world, unit)
    .filter((leg) => differences.has(leg.id) || ['FILLED', 'TASK_CREATED'].includes(leg.status))
    .filter((leg) => matchesRow(query, contractFields(leg.symbol), leg.createdAt) && matchesSignal(query, leg))
    .map((leg) => comparisonLine(unit, leg, differences.get(leg.id)))
    .reverse()
    .sort((one, other) => Number(other.canSupplement) - Number(one.canSupplement))
  // Without a nettingHistoryId the number is NaN, which equals no id, so nothing is located and
  // index becomes -1.
  const located = world.state.differences.find(({ id }) => id === Number(query.nettingHistoryId))
  const index = lines.findIndex(({ legId }) => legId === located?.legId)
  const pageSize = Number(query.pageSize ?? 10)
  // A located line decides the page and overrides the requested one: index 23 with 10 lines a page
  // gives floor(2.3) + 1 = 3.
  const page = index < 0 ? query.page : Math.floor(index / pageSize) + 1
  const { items, pagination } = paged(lines, { page, pageSize })
  return {
    comparisonItems: items,
    comparisonPagination: pagination,
    comparisonLocation: { found: index >= 0, recordId: lines[index]?.recordId ?? null },
    summary: { comparisonLineCount: lines.length },
  }
}

function comparisonLine(unit: Unit, leg: SignalLeg, difference?: Difference) {
  const direction = directionOf(leg)
  const pending = difference !== undefined && isPending(difference)
  const paused = isPaused(unit, leg.symbol)
  // Statuses missing here leave the note undefined, and JSON then drops the field.
  const notes: Partial<Record<Difference['status'], string>> = { ALIGNED: '已人工补差', SUPERSEDED: '已被后续信号取代' }
  // The unfinished quantity is the gap between target and reached, so 5 against 2 gives 3, but a
  // superseded difference counts as 0. The pending flag drives the repair quantity, the failure
  // reason and both permissions together. When it is false, spreading it adds no action fields.
  return {
    recordId: `cmp-${leg.id}`,
    legId: leg.id,
    signalId: leg.signalId,
    signalIds: [leg.signalId],
    ...contractFields(leg.symbol),
    direction,
    strategyTargetQuantity: leg.target,
    strategySignalQuantity: leg.quantity,
    accountNettingTargetQuantity: leg.target,
    brokerFilledQuantity: leg.reached,
    executionSource: 'BROKER',
    executionStatus: leg.status === 'TASK_CREATED' ? 'EXECUTING' : 'FINISHED',
    pendingRepairQuantity: pending ? leg.quantity : 0,
    unfinishedQuantity: difference?.status === 'SUPERSEDED' ? 0 : Math.abs(leg.target - leg.reached),
    acknowledged: difference?.status === 'MANUALLY_ACCEPTED',
    executionPaused: paused,
    pauseReason: paused ? '人工平仓后暂停' : null,
    matched: leg.target === leg.reached,
    note: difference && notes[difference.status],
    failureReasons: pending ? [{ message: leg.failureReason }] : [],
    checkTime: timeText(leg.createdAt),
    canSupplement: pending,
    canIgnore: pending,
    ...(pending && lineActions(leg, difference)),
  }
}

function lineActions({ id: legId, signalId, symbol, side, offset, quantity }: SignalLeg, difference: Difference) {
  const { id: historyId, accountId, unitId, scope } = difference
  const endpoint = `/api/v1/liveTrading/assetUnits/${unitId}/positionComparisons/supplement`
  const netting = `/api/v1/accountingViews/realAccounts/${accountId}/nettingSummary/history/${historyId}/ignore`
  // A difference from the netting history is ignored through its own endpoint and history id.
  // Other scopes carry no endpoint and are identified by signal, leg and version instead.
  return {
    supplementAction: { endpoint, assetUnitId: unitId, legId, symbol, side, offset, quantity },
    ignoreAction:
      scope === 'NETTING_HISTORY'
        ? { actionScope: scope, endpoint: netting, historyId }
        : { actionScope: scope, signalId, legId, targetVersion: `v${signalId}` },
  }
}
