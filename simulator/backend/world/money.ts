/*
 * Derives profit, margin, equity and cash from lots on each call, without storing any result. One
 * function summarises an arbitrary set of lots; the unit and account figures build on it by adding
 * capital or cash. An account's equity is its unallocated cash, plus the profit of directly held
 * lots, plus the equity of its units.
 */
import {
  accountLots,
  cents,
  commissionFor,
  gainOf,
  lotCommission,
  markPrice,
  positionsIn,
  sumOf,
  todaysBasis,
  unitLots,
} from './positions'
import type { Direction, Lot } from './records'
import type { Account, Unit, WorldState } from './state'
import { dayStart } from './time'

/**
 * Yields 0 for a zero or negative whole, so callers never divide by zero.
 */
export const ratio = (part: number, whole: number) => (whole > 0 ? part / whole : 0)

/** A lot's profit after commission: realised when closed, else floating. */
export const netProfit = (state: WorldState, lot: Lot) =>
  gainOf(lot, lot.openPrice, lot.closePrice ?? markPrice(state, lot)) - lotCommission(lot)

export function lotFigures(state: WorldState, lots: Lot[]) {
  const today = dayStart(state.day)
  const positions = positionsIn(state, lots)
  // The default of 0 keeps open lots out, since they have no closing time.
  const closedToday = lots.filter(({ closedAt = 0 }) => closedAt >= today)
  const openedToday = lots.filter(({ openedAt }) => openedAt >= today)
  const valueOf = (side: Direction) => sumOf(positions, (each) => (each.direction === side ? each.marketValue : 0))
  const positionProfit = sumOf(positions, (position) => position.positionProfit)
  // Only today's part of a closed lot's profit counts. A long RB2605 contract opened on an earlier
  // day at 3100, settled at 3112 and closed at 3120 adds (3120 - 3112) * 10 = 80, not 200.
  const closeProfit = sumOf(closedToday, (lot) => gainOf(lot, todaysBasis(state, lot), lot.closePrice!))
  return {
    positions,
    positionProfit,
    closeProfit,
    /** Before commission, as the client computes it between two reloads. */
    todayProfit: cents(positionProfit + closeProfit),
    commissionToday: cents(
      sumOf(openedToday, (lot) => commissionFor(lot, lot.openPrice)) +
        sumOf(closedToday, (lot) => commissionFor(lot, lot.closePrice!)),
    ),
    cumulativeProfit: sumOf(lots, (lot) => netProfit(state, lot)),
    margin: sumOf(positions, ({ margin }) => margin),
    longValue: valueOf('LONG'),
    shortValue: valueOf('SHORT'),
  }
}

export function unitFigures(state: WorldState, unit: Unit) {
  const figures = lotFigures(state, unitLots(state, unit))
  // The latest funding entry applies, so a unit needs at least one. Its capital must exclude
  // trading profit, because the profit of all the unit's lots is added next.
  const { capital, shares } = unit.funding.at(-1)!
  const equity = cents(capital + figures.cumulativeProfit)
  return {
    ...figures,
    capital,
    shares,
    equity,
    availableCash: cents(equity - figures.margin),
    netAssetValue: shares > 0 ? equity / shares : 1,
  }
}

/** The only computation of an account's money; every endpoint reports these figures. */
export function accountFigures(state: WorldState, account: Account) {
  const lots = accountLots(state, account)
  const figures = lotFigures(state, lots)
  // Lots without a unit are valued separately, because unit profit already arrives through
  // internalEquity and would otherwise count twice.
  const direct = lotFigures(
    state,
    lots.filter(({ unitId }) => unitId === undefined),
  )
  const units = state.units.filter(({ accountId }) => accountId === account.id)
  const internalEquity = sumOf(units, (unit) => unitFigures(state, unit).equity)
  const unallocated = account.cash + direct.cumulativeProfit
  const equity = cents(unallocated + internalEquity)
  return {
    ...figures,
    equity,
    internalEquity,
    cumulativeProfit: cents(account.formerProfit + figures.cumulativeProfit),
    availableCash: cents(account.mode === 'DIRECT_CLI' ? equity - figures.margin : unallocated - direct.margin),
    netExposureRatio: ratio(figures.longValue - figures.shortValue, internalEquity || equity),
  }
}
