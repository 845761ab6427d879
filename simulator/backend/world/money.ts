import { instrumentOf } from './instruments'
import type { Account, Position, Unit, WorldState } from './state'

export const cents = (amount: number) => Math.round(amount * 100) / 100
export const sum = (amounts: number[]) => cents(amounts.reduce((total, amount) => total + amount, 0))

export interface PositionFigures {
  price: number
  floatingProfit: number
  marketValue: number
}

export interface BookFigures {
  equity: number
  margin: number
  floatingProfit: number
  cumulativeProfit: number
  longValue: number
  shortValue: number
}

export interface UnitFigures extends BookFigures {
  availableCash: number
  netAssetValue: number
}

export interface AccountFigures extends BookFigures {
  availableCash: number
  /** What all capital units hold together. */
  internalEquity: number
  netExposureRatio: number
}

/** An account that lost its counter stays at the prices of that moment. */
function priceFor(state: WorldState, account: Account, symbol: string): number {
  return account.connection.prices?.[symbol] ?? state.prices[symbol] ?? instrumentOf(symbol).price
}

export function positionFigures(state: WorldState, position: Position): PositionFigures {
  const account = state.accounts.find(({ id }) => id === position.accountId)
  const price = account ? priceFor(state, account, position.symbol) : position.averagePrice
  const size = position.quantity * instrumentOf(position.symbol).multiplier
  const gain = (price - position.averagePrice) * size
  return {
    price,
    floatingProfit: cents(position.direction === 'LONG' ? gain : -gain),
    marketValue: cents(price * size),
  }
}

function bookFigures(state: WorldState, positions: Position[]) {
  const figures = positions.map((position) => ({ ...position, ...positionFigures(state, position) }))
  const valueOf = (direction: Position['direction']) =>
    sum(figures.filter((position) => position.direction === direction).map(({ marketValue }) => marketValue))
  return {
    margin: sum(positions.map(({ margin }) => margin)),
    floatingProfit: sum(figures.map(({ floatingProfit }) => floatingProfit)),
    longValue: valueOf('LONG'),
    shortValue: valueOf('SHORT'),
  }
}

export function unitFigures(state: WorldState, unit: Unit): UnitFigures {
  const book = bookFigures(
    state,
    state.positions.filter(({ unitId }) => unitId === unit.id),
  )
  const cumulativeProfit = cents(unit.closedProfit + book.floatingProfit)
  const equity = cents(unit.allocatedCapital + cumulativeProfit)
  return {
    ...book,
    equity,
    cumulativeProfit,
    availableCash: cents(equity - book.margin),
    netAssetValue: unit.allocatedCapital > 0 ? equity / unit.allocatedCapital : 1,
  }
}

/** The one place where an account's money is worked out; every endpoint tells these figures. */
export function accountFigures(state: WorldState, account: Account): AccountFigures {
  const units = state.units.filter(({ accountId }) => accountId === account.id).map((unit) => unitFigures(state, unit))
  const positions = state.positions.filter(({ accountId }) => accountId === account.id)
  const book = bookFigures(state, positions)
  const own = bookFigures(
    state,
    positions.filter(({ unitId }) => unitId === undefined),
  )
  const internalEquity = sum(units.map((unit) => unit.equity))
  const equity = cents(account.cash + own.floatingProfit + internalEquity)
  const base = internalEquity || equity
  return {
    ...book,
    equity,
    internalEquity,
    cumulativeProfit: sum([account.formerProfit, own.floatingProfit, ...units.map((unit) => unit.cumulativeProfit)]),
    availableCash:
      account.mode === 'DIRECT_CLI'
        ? cents(equity - book.margin)
        : cents(account.cash + own.floatingProfit - own.margin),
    netExposureRatio: base ? (book.longValue - book.shortValue) / base : 0,
  }
}
