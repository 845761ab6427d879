import { instrumentOf } from './instruments'
import { cents } from './money'
import type { Order, Position, Unit } from './state'
import { timeText } from './time'
import type { World } from './world'

/** Sends a market order of a unit to the counter, which fills it at once at the present price. */
export function execute(world: World, unit: Unit, symbol: string, action: string, quantity: number): void {
  const now = world.now()
  const side: Order['side'] = action.startsWith('buy') ? 'BUY' : 'SELL'
  const offset: Order['offset'] = action.endsWith('open') ? 'OPEN' : 'CLOSE'
  const price = world.state.prices[symbol] ?? instrumentOf(symbol).price
  const filled = offset === 'OPEN' ? quantity : close(world, unit, symbol, side, price, quantity)
  if (offset === 'OPEN') open(world, unit, symbol, side, price, quantity)
  const order: Order = {
    id: `ord-${world.nextId()}`,
    accountId: unit.accountId,
    unitId: unit.id,
    symbol,
    side,
    offset,
    priceType: 'MARKET',
    price,
    quantity,
    filled,
    status: filled > 0 ? 'FILLED' : 'REJECTED',
    createdAt: now,
    updatedAt: now,
    brokerOrderId: String(80_000_000 + world.nextId()),
    message: filled > 0 ? '全部成交' : '可平仓位不足',
  }
  world.state.orders.push(order)
  if (filled > 0) {
    const { accountId, unitId } = order
    const id = `trd-${world.nextId()}`
    world.state.trades.push({
      id,
      orderId: order.id,
      accountId,
      unitId,
      symbol,
      side,
      offset,
      price,
      quantity,
      tradedAt: now,
    })
  }
  world.log(
    `strategy:${unit.strategyId}`,
    `${symbol} ${quantity} 手委托${filled > 0 ? `已成交，价格 ${price}` : '被拒绝：可平仓位不足'}`,
    filled > 0 ? 1 : 4,
  )
}

const held = (world: World, unit: Unit, symbol: string, direction: Position['direction']) =>
  world.state.positions.find(
    (position) => position.unitId === unit.id && position.symbol === symbol && position.direction === direction,
  )

function open(world: World, unit: Unit, symbol: string, side: Order['side'], price: number, quantity: number): void {
  const { multiplier, marginRate } = instrumentOf(symbol)
  const direction = side === 'BUY' ? 'LONG' : 'SHORT'
  const margin = cents(price * multiplier * quantity * marginRate)
  const position = held(world, unit, symbol, direction)
  if (position) {
    const lots = position.quantity + quantity
    position.averagePrice = (position.averagePrice * position.quantity + price * quantity) / lots
    position.quantity = lots
    position.openedToday += quantity
    position.margin = cents(position.margin + margin)
    return
  }
  world.state.positions.push({
    id: world.nextId(),
    accountId: unit.accountId,
    unitId: unit.id,
    symbol,
    direction,
    quantity,
    openedToday: quantity,
    averagePrice: price,
    margin,
    openedAt: timeText(world.now()),
  })
}

/** Answers the lots that were closed: a position that is too small closes nothing. */
function close(world: World, unit: Unit, symbol: string, side: Order['side'], price: number, quantity: number): number {
  const direction = side === 'SELL' ? 'LONG' : 'SHORT'
  const position = held(world, unit, symbol, direction)
  if (!position || position.quantity < quantity) return 0
  const gain = (price - position.averagePrice) * quantity * instrumentOf(symbol).multiplier
  const profit = cents(direction === 'LONG' ? gain : -gain)
  unit.closedProfit = cents(unit.closedProfit + profit)
  unit.closedToday = cents(unit.closedToday + profit)
  position.margin = cents(position.margin * (1 - quantity / position.quantity))
  position.quantity -= quantity
  position.openedToday = Math.min(position.openedToday, position.quantity)
  if (position.quantity === 0) world.state.positions = world.state.positions.filter((other) => other !== position)
  return quantity
}
