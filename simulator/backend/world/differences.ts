/*
 * Handles the gap that opens when a signal's order is not filled and the position misses its
 * target. raiseDifference creates the gap together with a risk event; later it is either repaired
 * by a new order or accepted as it is. Both ways end in closeDifference, which records the net
 * quantity and resolves the linked events. The difference keeps the id of its original leg, from
 * which contract, quantity and target are read.
 */
import { endOrder, instructionText, placeOrder, positionChange, recordLeg } from './execution'
import { accountLots, netQuantity } from './positions'
import type { Difference, Instruction } from './records'
import { recordRiskEvent } from './risk'
import { executeLeg } from './signals'
import type { Unit } from './state'
import { Refusal, type World } from './world'

/**
 * A failed repair still counts as pending, so it can be tried again or ignored.
 */
export const isPending = ({ status }: Difference) => ['PENDING_CONFIRMATION', 'REPAIR_PARTIAL_FAILED'].includes(status)

/** A signal whose order times out at the broker. */
export function raiseDifference(
  world: World,
  unit: Unit,
  missing: Instruction,
  scope: Difference['scope'] = 'NETTING_HISTORY',
): Difference {
  const leg = recordLeg(world, unit, missing, 'AUTO_EXECUTION')
  // The order is cancelled without a fill, so the leg stays where it was: with 4 lots held and 2
  // to open, target is 6 and reached is 4.
  endOrder(world, placeOrder(world, unit, leg), 'CANCELLED', '委托超时未成交')
  const difference: Difference = {
    id: world.nextId(),
    accountId: unit.accountId,
    unitId: unit.id,
    legId: leg.id,
    scope,
    status: 'PENDING_CONFIRMATION',
    createdAt: world.now(),
  }
  world.state.differences.push(difference)
  const content = `${instructionText(leg)}未成交，目标 ${leg.target} 手，柜台 ${leg.reached} 手`
  recordRiskEvent(world, unit, { type: 'POSITION_DIFFERENCE', content, differenceId: difference.id })
  return difference
}

function requirePending(difference: Difference): void {
  if (!isPending(difference)) throw Refusal.withChecks('仓差无法处理', ['该仓差已处理，请刷新后查看'])
}

export function repairDifference(world: World, difference: Difference): void {
  // Checked before any order is made, so a repeated request cannot trade a second time.
  requirePending(difference)
  const unit = world.unit(difference.unitId)
  const leg = world.leg(difference.legId)
  // The repair gets a leg of its own; the failed one serves as its instruction.
  const { failureReason } = executeLeg(world, unit, recordLeg(world, unit, leg, 'MANUAL_REPAIR'))
  if (failureReason) {
    // Set before the throw, so the failure stays on record when the caller gets the refusal.
    difference.status = 'REPAIR_PARTIAL_FAILED'
    throw new Refusal(`补差委托被拒绝：${failureReason}`)
  }
  // Fills update the leg of their own order, so the original leg is moved by hand: 4 + 2 reaches
  // the target of 6.
  leg.reached += positionChange(leg)
  closeDifference(world, difference, 'ALIGNED')
}

export function ignoreDifference(world: World, difference: Difference): void {
  requirePending(difference)
  closeDifference(world, difference, 'MANUALLY_ACCEPTED')
  world.logUnit(
    world.unit(difference.unitId),
    'ORDER',
    `已忽略仓差：${instructionText(world.leg(difference.legId))}`,
    2,
  )
}

/**
 * Does not test whether the difference is pending; the callers above do that first.
 */
export function closeDifference(world: World, difference: Difference, status: Difference['status']): void {
  const lots = accountLots(world.state, world.account(difference.accountId))
  difference.status = status
  difference.finalNetQuantity = netQuantity(lots, world.leg(difference.legId).symbol)
  for (const event of world.state.riskEvents) if (event.differenceId === difference.id) event.status = 'RESOLVED'
}
