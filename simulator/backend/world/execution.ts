/*
 * Turns instructions into legs, orders, lots and trades. recordLeg notes the target, placeOrder
 * creates an order for the leg, and fillOrder books lots and a trade, or endOrder stops it with a
 * reason. Leg and order are linked by legId, and their statuses have to move together. An order
 * with fillsAt set is filled by advanceOrders when due, possibly over several calls; without it,
 * the order waits for a direct call.
 */
import { directionOf, heldQuantity, unitLots } from './positions'
import type { Instruction, Order, SignalLeg } from './records'
import type { Unit } from './state'
import type { World } from './world'

export const actionText = ({ side, offset }: Instruction) =>
  (side === 'BUY' ? '买入' : '卖出') + (offset === 'OPEN' ? '开仓' : '平仓')

export const instructionText = (instruction: Instruction) =>
  `${instruction.symbol} ${actionText(instruction)} ${instruction.quantity} 手`

/**
 * Counts held lots on the instruction's own side, so opening 3 short lots is +3, not -3.
 */
export const positionChange = ({ offset, quantity }: Instruction) => (offset === 'OPEN' ? quantity : -quantity)

export const heldFor = (world: World, unit: Unit, instruction: Instruction) =>
  heldQuantity(unitLots(world.state, unit), instruction.symbol, directionOf(instruction))

export function recordLeg(
  world: World,
  unit: Unit,
  { symbol, side, offset, quantity }: Instruction,
  method: SignalLeg['method'],
  signalId = world.nextId(),
): SignalLeg {
  // Picks out four fields because callers may pass a whole leg, as a repair does, and its id and
  // status must not carry over.
  const instruction = { symbol, side, offset, quantity }
  const reached = heldFor(world, unit, instruction)
  // The target stops at zero: closing 5 with 2 held gives 0. A SIGNAL_ONLY leg is complete at
  // once, as it waits for no order.
  const leg: SignalLeg = {
    ...instruction,
    id: world.nextId(),
    signalId,
    unitId: unit.id,
    createdAt: world.now(),
    method,
    status: method === 'SIGNAL_ONLY' ? 'COMPLETED' : 'QUEUED',
    target: Math.max(0, reached + positionChange(instruction)),
    reached,
  }
  world.state.signalLegs.push(leg)
  world.logUnit(unit, 'SIGNAL', `生成信号：${instructionText(leg)}，目标持仓 ${leg.target} 手`)
  return leg
}

/**
 * Only automatic legs become limit orders. The same number serves both ids: 123 gives ord-123 and
 * broker id 80000123.
 */
export function placeOrder(world: World, unit: Unit, leg: SignalLeg): Order {
  const { symbol, side, offset, quantity } = leg
  const number = world.nextId()
  const order: Order = {
    id: `ord-${number}`,
    accountId: unit.accountId,
    unitId: unit.id,
    legId: leg.id,
    symbol,
    side,
    offset,
    priceType: leg.method === 'AUTO_EXECUTION' ? 'LIMIT' : 'MARKET',
    price: world.state.prices[symbol],
    quantity,
    filled: 0,
    status: 'SUBMITTED',
    createdAt: world.now(),
    updatedAt: world.now(),
    brokerOrderId: String(80_000_000 + number),
    message: '已报入柜台',
  }
  leg.status = 'TASK_CREATED'
  world.state.orders.push(order)
  return order
}

/** Fills a unit's order, or some lots of it, at the present quote and books them. */
export function fillOrder(world: World, order: Order, quantity = order.quantity - order.filled): void {
  const { state } = world
  const unit = world.unit(order.unitId)
  const leg = world.leg(order.legId)
  // Checked before anything is booked, so a close beyond the holding is rejected without changing
  // lots. Parts filled earlier stay booked.
  if (leg.offset === 'CLOSE' && heldFor(world, unit, leg) < quantity)
    return endOrder(world, order, 'REJECTED', '可平仓位不足')
  const { accountId, unitId, legId, symbol, side, offset } = order
  const [now, price] = [world.now(), state.prices[symbol]]
  // Shared by the new lot and the trade; its quantity is that of this fill, not of the whole
  // order.
  const contract = { accountId, unitId, symbol, quantity }
  if (offset === 'OPEN')
    state.lots.push({ ...contract, id: world.nextId(), direction: directionOf(leg), openedAt: now, openPrice: price })
  else closeLots(world, unit, { ...leg, quantity }, price)
  const id = `trd-${world.nextId()}`
  state.trades.push({
    ...contract,
    id,
    orderId: order.id,
    legId,
    side,
    offset,
    price,
    tradedAt: now,
    internal: leg.internal,
  })
  Object.assign(order, { filled: order.filled + quantity, updatedAt: now, message: '部分成交' })
  // Read again after the lots are booked, so it shows the holding with this fill included.
  leg.reached = heldFor(world, unit, leg)
  if (order.filled === order.quantity) {
    // Clearing fillsAt takes the order out of workingOrders and advanceOrders.
    Object.assign(order, { status: 'FILLED', message: '全部成交', fillsAt: undefined })
    leg.status = 'FILLED'
  }
  world.logUnit(unit, 'ORDER', `${symbol} ${quantity} 手委托已成交，价格 ${price}`)
}

/**
 * Lots already filled remain booked, and the leg takes the order's status and reason.
 */
export function endOrder(world: World, order: Order, status: 'CANCELLED' | 'REJECTED', reason: string): void {
  const leg = world.leg(order.legId)
  Object.assign(order, { status, message: reason, updatedAt: world.now(), fillsAt: undefined })
  Object.assign(leg, { status, failureReason: reason })
  const [outcome, level] = status === 'REJECTED' ? (['被拒绝', 4] as const) : (['已撤单', 2] as const)
  world.logUnit(world.unit(order.unitId), 'ORDER', `${leg.symbol} ${leg.quantity} 手委托${outcome}：${reason}`, level)
}

/** First in, first out; a lot that is closed in part is split. */
function closeLots(world: World, unit: Unit, leg: SignalLeg, closePrice: number): void {
  const { lots } = world.state
  let remaining = leg.quantity
  for (const lot of unitLots(world.state, unit)) {
    if (remaining === 0) return
    if (lot.closedAt || lot.symbol !== leg.symbol || lot.direction !== directionOf(leg)) continue
    // Closing 4 from lots of 3 and 5 closes the first whole and splits the second into 1 closed
    // and 4 open.
    const quantity = Math.min(remaining, lot.quantity)
    // Must come before the lot is changed: the copy needs the open state, and the rest is counted
    // from the full quantity. It is placed right after the original to keep its turn in the queue.
    if (quantity < lot.quantity)
      lots.splice(lots.indexOf(lot) + 1, 0, { ...lot, id: world.nextId(), quantity: lot.quantity - quantity })
    Object.assign(lot, { quantity, closePrice, closedAt: world.now() })
    remaining -= quantity
  }
}

export const workingOrders = (world: World, unit: Unit) =>
  world.state.orders.filter(({ unitId, fillsAt }) => unitId === unit.id && fillsAt !== undefined)

export function advanceOrders(world: World): void {
  for (const order of world.state.orders) {
    // Orders without a due time are skipped, as are those due later.
    if (order.fillsAt === undefined || order.fillsAt > world.now()) continue
    const remaining = order.quantity - order.filled
    // Without a limit the whole rest is filled. With a limit of 4, an order for 10 fills as 4, 4
    // and 2 over three calls, because a partial fill leaves fillsAt in place.
    fillOrder(world, order, Math.min(remaining, world.state.closeLotsPerSecond ?? remaining))
  }
}
