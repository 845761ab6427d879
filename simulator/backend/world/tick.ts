/*
 * Moves the simulated world on by one step in a fixed order. Strategies go before signals, so a
 * unit that becomes ready has its next signal scheduled in the same tick.
 */
import { advanceConnections } from './connections'
import { advanceOrders } from './execution'
import { updateQuotes } from './prices'
import { advanceSignals } from './signals'
import { advanceStrategies } from './strategies'
import { dayText } from './time'
import { advanceTradeGroups } from './trade-groups'
import type { World } from './world'

/** Advances the simulation; runs once a second. */
export function tick(world: World): void {
  const { state } = world
  const day = dayText(world.now())
  if (day !== state.day) beginDay(world, day)
  if (state.marketOpen) updateQuotes(state, world.now())
  advanceConnections(world)
  advanceStrategies(world)
  advanceOrders(world)
  advanceSignals(world)
  advanceTradeGroups(world)
}

function beginDay({ state }: World, day: string): void {
  state.day = day
  // Orders still UNKNOWN at the day change get this mark; blockedReason holds back manual
  // settlement without it.
  for (const order of state.orders) if (order.status === 'UNKNOWN') order.historicalUnknown = true
}
