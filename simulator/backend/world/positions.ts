import { instrumentOf } from './instruments'
import { settlementPrice } from './prices'
import type { Direction, Instruction, Lot } from './records'
import type { Account, Unit, WorldState } from './state'
import { dayStart } from './time'

const COMMISSION_RATE = 0.00005

export const cents = (amount: number) => Math.round(amount * 100) / 100
export const sumOf = <T>(items: T[], amount: (item: T) => number) =>
  cents(items.reduce((total, item) => total + amount(item), 0))

export const signOf = (direction: Direction) => (direction === 'LONG' ? 1 : -1)

/** The side of the position that an instruction opens or closes. */
export const directionOf = ({ side, offset }: { side: string; offset: string }): Direction =>
  (side === 'BUY') === (offset === 'OPEN') ? 'LONG' : 'SHORT'

/** Adds lots to one side of a contract, or closes them when `change` is negative. */
export const instructionFor = (symbol: string, direction: Direction, change: number): Instruction => ({
  symbol,
  side: (direction === 'LONG') === change > 0 ? 'BUY' : 'SELL',
  offset: change > 0 ? 'OPEN' : 'CLOSE',
  quantity: Math.abs(change),
})

type Size = Pick<Lot, 'symbol' | 'quantity'>

export const notional = ({ symbol, quantity }: Size, price: number) =>
  price * quantity * instrumentOf(symbol).multiplier
export const marginFor = (size: Size, price: number) => notional(size, price) * instrumentOf(size.symbol).marginRate
export const gainOf = (lot: Lot, from: number, to: number) => notional(lot, to - from) * signOf(lot.direction)

/** Rounded per contract, so splitting a lot never changes the total. */
export const commissionFor = ({ symbol, quantity }: Size, price: number) =>
  cents(cents(notional({ symbol, quantity: 1 }, price) * COMMISSION_RATE) * quantity)

export const lotCommission = (lot: Lot) => commissionFor(lot, lot.openPrice) + commissionFor(lot, lot.closePrice ?? 0)

/** Today's profit counts from the previous settlement price, or from the open price of a lot opened today. */
export const todaysBasis = (state: WorldState, lot: Lot) =>
  lot.openedAt < dayStart(state.day) ? settlementPrice(state, lot.symbol) : lot.openPrice

export const unitLots = (state: WorldState, { id }: Unit) => state.lots.filter(({ unitId }) => unitId === id)
export const accountLots = (state: WorldState, { id }: Account) =>
  state.lots.filter(({ accountId }) => accountId === id)

/** Units are valued at live quotes; directly held lots at the last broker snapshot while the account is offline. */
export function markPrice(state: WorldState, { unitId, accountId, symbol }: Lot): number {
  const account = unitId === undefined ? state.accounts.find(({ id }) => id === accountId) : undefined
  return account?.connection.prices?.[symbol] ?? state.prices[symbol]
}

export function groupBy<T>(items: T[], keyOf: (item: T) => string): T[][] {
  const groups = new Map<string, T[]>()
  for (const item of items) {
    const key = keyOf(item)
    if (!groups.get(key)?.push(item)) groups.set(key, [item])
  }
  return [...groups.values()]
}

export type Position = ReturnType<typeof positionsIn>[number]

/** The open lots, one position per contract and direction. */
export function positionsIn(state: WorldState, lots: Lot[]) {
  const open = lots.filter(({ closedAt }) => closedAt === undefined)
  const today = dayStart(state.day)
  return groupBy(open, ({ symbol, direction }) => `${symbol} ${direction}`).map((group) => {
    const { symbol, direction, openedAt } = group[0]
    const price = markPrice(state, group[0])
    const quantity = sumOf(group, (lot) => lot.quantity)
    return {
      symbol,
      direction,
      openedAt,
      quantity,
      price,
      openedToday: sumOf(group, (lot) => (lot.openedAt >= today ? lot.quantity : 0)),
      averagePrice: sumOf(group, (lot) => lot.openPrice * lot.quantity) / quantity,
      margin: sumOf(group, (lot) => marginFor(lot, lot.openPrice)),
      marketValue: cents(notional({ symbol, quantity }, price)),
      floatingProfit: sumOf(group, (lot) => gainOf(lot, lot.openPrice, price)),
      positionProfit: sumOf(group, (lot) => gainOf(lot, todaysBasis(state, lot), price)),
    }
  })
}

export const heldQuantity = (lots: Lot[], symbol: string, direction: Direction) =>
  sumOf(lots, (lot) => (lot.symbol === symbol && lot.direction === direction && !lot.closedAt ? lot.quantity : 0))

export const netQuantity = (lots: Lot[], symbol: string) =>
  heldQuantity(lots, symbol, 'LONG') - heldQuantity(lots, symbol, 'SHORT')
