/*
 * Drives the world forward by one tick. A change of day is handled first, so that the daily
 * counters are cleared before strategies and signals run. With the market closed prices stand
 * still, but connections, strategies and signals go on.
 */
import { advanceConnections } from './connections'
import { movePrices } from './instruments'
import { advanceSignals } from './signals'
import { advanceStrategies } from './strategies'
import { dayText } from './time'
import type { World } from './world'

/** One second of the world's own course. */
export function advance(world: World): void {
  const { state } = world
  const day = dayText(world.now())
  if (day !== state.day) beginDay(world, day)
  if (state.marketOpen) movePrices(state.prices)
  advanceConnections(world)
  advanceStrategies(world)
  advanceSignals(world)
}

/**
 * Orders still UNKNOWN at the change of day are marked as historical; their status stays as it is.
 */
function beginDay({ state }: World, day: string): void {
  state.day = day
  for (const unit of state.units) unit.closedToday = 0
  for (const position of state.positions) position.openedToday = 0
  for (const order of state.orders) if (order.status === 'UNKNOWN') order.historicalUnknown = true
}
