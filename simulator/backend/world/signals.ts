/*
 * Turns trading decisions into signal legs and carries the ones that may trade through pre-trade
 * checks to an order. On a tick, advanceSignals finds the units that are due and calls
 * raiseSignal, which records the legs and runs executeLeg at once for automatic ones. Legs left
 * QUEUED wait in world.state.signalLegs until confirmSignals or rejectSignal takes them. Trade
 * groups and manual closes skip raiseSignal and hand their own legs to executeLeg.
 */
import { endOrder, fillOrder, instructionText, placeOrder, recordLeg, workingOrders } from './execution'
import { directionOf, instructionFor, positionsIn, unitLots } from './positions'
import type { Instruction, SignalLeg } from './records'
import { recordRiskEvent, recordSelfTrade, riskViolation } from './risk'
import type { Unit } from './state'
import { Refusal, type World } from './world'

const SIGNAL_INTERVAL_MS = 180_000
const MAX_QUEUED_LEGS = 6

const METHODS = {
  auto_approved: 'AUTO_EXECUTION',
  signal_only: 'SIGNAL_ONLY',
  confirm_required: 'MANUAL_CONFIRM',
} as const

/**
 * Direction is ignored: a pause set by closing a long also holds back short signals in that
 * symbol.
 */
export const isPaused = (unit: Unit, symbol: string) => unit.paused.some((contract) => contract.symbol === symbol)

export const legsOf = (world: World, unit: Unit) => world.state.signalLegs.filter(({ unitId }) => unitId === unit.id)
export const queuedLegs = (world: World, unit: Unit) => legsOf(world, unit).filter(({ status }) => status === 'QUEUED')

/** Runs a leg through the pre-trade checks and sends it to the broker. The outcome is on the leg. */
export function executeLeg(world: World, unit: Unit, leg: SignalLeg, fillDelayMs = 0): SignalLeg {
  const account = world.account(unit.accountId)
  const violation = riskViolation(world, unit, leg)
  // Looks at all units of the account, because two units on opposite sides of one symbol would
  // trade with each other. It runs before placeOrder, so the new order is not among those
  // compared.
  const crossesOwnOrder = world
    .unitsOf(account)
    .flatMap((other) => workingOrders(world, other))
    .some(({ symbol, side }) => symbol === leg.symbol && side !== leg.side)
  // The order is placed even if a check has failed, so a refusal leaves a rejected order behind.
  // The first matching branch gives the reason: on a disconnected account no risk event is
  // recorded, even with a violation.
  const order = placeOrder(world, unit, leg)
  if (account.connection.state !== 'CONNECTED') {
    endOrder(world, order, 'REJECTED', '期货账号未连接')
  } else if (violation) {
    endOrder(world, order, 'REJECTED', violation)
    recordRiskEvent(world, unit, { type: 'ORDER_REJECTED', content: `${instructionText(leg)}，${violation}` })
  } else if (crossesOwnOrder) {
    endOrder(world, order, 'REJECTED', '存在自成交风险')
    recordSelfTrade(world, unit, { ...leg, manual: leg.method !== 'AUTO_EXECUTION', deferred: false })
  } else if (fillDelayMs > 0) {
    // Only sets the due time; the order stays open when this method returns.
    order.fillsAt = world.now() + fillDelayMs
  } else {
    fillOrder(world, order)
  }
  return leg
}

/** The unit's trade mode decides whether a signal trades, waits for confirmation or is only recorded. */
export function raiseSignal(world: World, unit: Unit, instructions = [nextInstruction(world, unit)]): SignalLeg[] {
  // One id for all legs of the call, so that waitingLegs finds them together and they are decided
  // as one signal.
  const signalId = world.nextId()
  return instructions.map((instruction) => {
    // Recorded before the pause check, so a signal for a paused contract still shows up, as a
    // cancelled leg.
    const leg = recordLeg(world, unit, instruction, METHODS[unit.tradeMode], signalId)
    if (isPaused(unit, leg.symbol))
      return Object.assign(leg, { status: 'CANCELLED', failureReason: '该合约已暂停自动执行' })
    return leg.method === 'AUTO_EXECUTION' ? executeLeg(world, unit, leg) : leg
  })
}

/** A running strategy without positions enters the market at once. */
export function enterIfFlat(world: World, unit: Unit): void {
  const isFlat = positionsIn(world.state, unitLots(world.state, unit)).length === 0
  if (isFlat && unit.run === 'RUNNING' && unit.preheating === 'ready') raiseSignal(world, unit)
}

/** Every strategy adds to a position, then takes the addition off again. */
function nextInstruction(world: World, unit: Unit): Instruction {
  const positions = positionsIn(world.state, unitLots(world.state, unit))
  const legs = legsOf(world, unit).filter(({ status }) => status === 'FILLED')
  const last = legs.at(-1)
  // An opening leg whose reached exceeds its own quantity went on top of an existing position, so
  // the same quantity comes off next. An entry from flat has nothing beneath it and is left alone.
  if (last?.method === 'AUTO_EXECUTION' && last.offset === 'OPEN' && last.reached > last.quantity)
    return instructionFor(last.symbol, directionOf(last), -last.quantity)
  if (positions.length === 0) return instructionFor(world.workflow(unit.workflowId).symbols[0], 'LONG', 1)
  // Additions and removals alternate, so halving the count moves on after each pair: 8 filled legs
  // and 3 positions give 4 % 3 = 1, the second position.
  const { symbol, direction, quantity } = positions[Math.floor(legs.length / 2) % positions.length]
  // A twentieth of the position, rounded up so that it is at least one lot: 20 lots give 1, 50
  // give 3.
  return instructionFor(symbol, direction, Math.ceil(quantity / 20))
}

/**
 * An id that is not a number becomes NaN, matches no leg and is refused like a signal that was
 * already handled.
 */
function waitingLegs(world: World, signalId: unknown): SignalLeg[] {
  const legs = world.state.signalLegs.filter((leg) => leg.signalId === Number(signalId) && leg.status === 'QUEUED')
  if (legs.length === 0) throw new Refusal('该信号已处理或已失效')
  return legs
}

/** Confirms none unless all of them still wait. */
export function confirmSignals(world: World, signalIds: unknown[]): void {
  // Duplicates are dropped after conversion, so "7" and 7 do not execute a leg twice. Every id is
  // looked up before the first leg runs.
  const legs = [...new Set(signalIds.map(Number))].flatMap((id) => waitingLegs(world, id))
  for (const leg of legs) executeLeg(world, world.unit(leg.unitId), leg)
  // Failures are gathered after all legs have run; the refusal reports them but does not undo the
  // legs that went through.
  const failures = legs.filter(({ failureReason }) => failureReason)
  if (failures.length > 0)
    throw new Refusal(failures.map((leg) => `${instructionText(leg)}未能报单：${leg.failureReason}`).join('；'))
}

export function rejectSignal(world: World, signalId: unknown): void {
  for (const leg of waitingLegs(world, signalId))
    Object.assign(leg, { status: 'REJECTED', failureReason: '用户已拒绝' })
}

export function advanceSignals(world: World): void {
  const now = world.now()
  for (const unit of world.state.units) {
    if (unit.run !== 'RUNNING' || unit.preheating !== 'ready') continue
    // The offset keeps the units from all trading in the same second.
    const next = now + SIGNAL_INTERVAL_MS + (unit.id % 10) * 11_000
    // The first pass only schedules, as the new time lies ahead of now. Unit 3004 gets 180 s + 4 ×
    // 11 s = 224 s between signals.
    unit.nextSignalAt ??= next
    if (unit.nextSignalAt > now) continue
    // Moved on before the checks below, so a turn missed through a full queue or disabled signals
    // is skipped, not made up later.
    unit.nextSignalAt = next
    if (world.state.autoSignals && queuedLegs(world, unit).length < MAX_QUEUED_LEGS) raiseSignal(world, unit)
  }
}
