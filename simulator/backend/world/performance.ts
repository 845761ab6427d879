/*
 * Rebuilds the past equity of a unit or an account by replaying its lots, and derives curves,
 * statistics and stage results from that. A book bundles lots, funding and the present time;
 * snapshots value it at chosen moments, either evenly spaced or at the close of each trading day.
 * No history is stored except the deepest drawdown seen per owner, which is kept in memory and
 * updated whenever statistics are computed.
 */
import { accountFigures, netProfit, ratio } from './money'
import { accountLots, cents, commissionFor, gainOf, marginFor, markPrice, sumOf, unitLots } from './positions'
import { priceAt } from './prices'
import type { Lot } from './records'
import type { Account, Funding, Unit, WorldState } from './state'
import { DAY_MS, HOUR_MS, dayStart, dayText, intradayStart, isWeekend } from './time'

const TRADING_DAYS_A_YEAR = 252
const STAGE_SAMPLES = 100
const PERIOD_DAYS: Record<string, number> = { '1W': 7, '1M': 30, '3M': 91, '1Y': 365 }

/** The lots and funding of a unit or an account, frozen at `now`. */
export interface Book {
  owner: Unit | Account
  state: WorldState
  now: number
  since: number
  lots: Lot[]
  funding: Funding[]
}

export const unitBook = (state: WorldState, unit: Unit, now: number): Book => ({
  owner: unit,
  state,
  now,
  since: unit.cycleStart,
  lots: unitLots(state, unit),
  funding: unit.funding,
})

export function accountBook(state: WorldState, account: Account, now: number): Book {
  const { equity, cumulativeProfit } = accountFigures(state, account)
  const lots = accountLots(state, account)
  // Starting a millisecond before the earliest lot makes the first snapshot show no trades at all.
  // With no lots, the day before createdAt applies.
  const since = Math.min(state.createdAt - DAY_MS, ...lots.map(({ openedAt }) => openedAt - 1))
  // Shares are chosen so that the replay ends at the present equity. With equity 1,050,000 and
  // cumulative profit 50,000, of which 20,000 is former profit, there are 1,000,000 shares and
  // 1,020,000 capital, so the net asset value runs from 1.02 to 1.05.
  const shares = equity - cumulativeProfit
  return {
    owner: account,
    state,
    now,
    since,
    lots,
    funding: [{ at: since, capital: shares + account.formerProfit, shares }],
  }
}

export type Snapshot = ReturnType<typeof snapshotAt>

/** Replays the lots up to a time. */
function snapshotAt({ state, now, lots, funding }: Book, time: number) {
  // The present uses the same mark price as the account figures, so a curve's last point agrees
  // with them, even for lots valued at a broker snapshot.
  const marketPrice = (lot: Lot) => (time >= now ? markPrice(state, lot) : priceAt(state, lot.symbol, time))
  let [gross, commission, margin] = [0, 0, 0]
  for (const lot of lots) {
    if (lot.openedAt > time) continue
    // A lot closed exactly at this time already counts as closed: it takes its closing price,
    // bears the second commission and frees its margin.
    const closed = lot.closedAt !== undefined && lot.closedAt <= time
    const price = closed ? lot.closePrice! : marketPrice(lot)
    gross += gainOf(lot, lot.openPrice, price)
    commission += commissionFor(lot, lot.openPrice) + (closed ? commissionFor(lot, price) : 0)
    if (!closed) margin += marginFor(lot, lot.openPrice)
  }
  // Relies on funding being in ascending time order. A time before the first entry falls back to
  // that entry.
  const { capital, shares } = funding.findLast(({ at }) => at <= time) ?? funding[0]
  const equity = cents(capital + gross - commission)
  return { time, gross, commission, margin: cents(margin), equity, nav: shares > 0 ? equity / shares : 1 }
}

/** One closing snapshot per trading day. Today always counts as one; a past weekend belongs to its Friday. */
export function dailySnapshots(book: Book) {
  const starts = [dayStart(dayText(book.now))]
  // Steps back from the middle of each day, well away from day boundaries, until a day ends at or
  // before the book's start. The result stays in ascending order because earlier days are put in
  // front.
  for (let noon = starts[0] - DAY_MS / 2; noon + DAY_MS / 2 > book.since; noon -= DAY_MS)
    if (!isWeekend(noon)) starts.unshift(dayStart(dayText(noon)))
  let previous = snapshotAt(book, Math.max(book.since, starts[0]))
  return starts.map((start, index) => {
    // A day closes when the next trading day starts, so its `time` is that later moment, and
    // Friday's snapshot also takes in the weekend. The last day closes at the present.
    const close = snapshotAt(book, starts[index + 1] ?? book.now)
    const day = { ...close, day: dayText(start), profit: cents(close.gross - previous.gross) }
    const change = ratio(close.nav - previous.nav, previous.nav)
    previous = close
    return { ...day, change }
  })
}

function sample(book: Book, from: number, stepMs: number): Snapshot[] {
  const start = Math.max(from, book.since)
  // The small deduction stops rounding errors from adding a point just before `now`, which is
  // appended separately. Ten minutes in steps of one minute give ten points plus the present,
  // eleven in all.
  const count = Math.max(0, Math.ceil((book.now - start) / stepMs - 1e-6))
  const times = Array.from({ length: count }, (_, index) => start + index * stepMs)
  return [...times, book.now].map((time) => snapshotAt(book, time))
}

/** By minute for today, by hour for a week, else by day. The last point is the present equity. */
export function equityCurve(book: Book, period = '1D'): (Snapshot & { day?: string })[] {
  const days = PERIOD_DAYS[period]
  const from = Math.max(book.since, days ? book.now - days * DAY_MS : intradayStart(book.now))
  const { curvePoints } = book.state
  // One point fewer sets the step, because `sample` appends the present itself: 101 points over a
  // span mean 100 steps.
  if (curvePoints) return sample(book, from, Math.max(1, (book.now - from) / (curvePoints - 1)))
  // A period without an entry in PERIOD_DAYS, such as '1D', lands here. During the first ten
  // minutes the step is five seconds, so that a young curve still has several points.
  if (!days) return sample(book, from, book.now - from < HOUR_MS / 6 ? 5000 : 60_000)
  if (days === 7) return sample(book, Math.ceil(from / HOUR_MS) * HOUR_MS, HOUR_MS)
  return dailySnapshots(book).filter(({ time }) => time >= from)
}

/** Zero or negative. */
function maxDrawdown(points: Snapshot[]): number {
  let peak = 0
  return points.reduce((worst, { nav }) => {
    // The peak must rise before the comparison, so a new high counts as zero drawdown. Values of
    // 1, 1.2 and 0.9 give (0.9 - 1.2) / 1.2 = -0.25.
    peak = Math.max(peak, nav)
    return Math.min(worst, ratio(nav - peak, peak))
  }, 0)
}

/**
 * Keyed by the owner object itself, so an entry lasts only as long as that object does. A changed
 * `since`, as when a unit's cycleStart moves, discards the remembered value.
 */
const deepestDrawdowns = new WeakMap<Book['owner'], { since: number; drawdown: number }>()

/** By closing values, and by every value of today that was asked for: a later, better one does not make up for it. */
function allTimeDrawdown(book: Book, days: Snapshot[]): number {
  const { owner, since } = book
  const known = deepestDrawdowns.get(owner)
  const ofDays = maxDrawdown([snapshotAt(book, since), ...days])
  const drawdown = known?.since === since ? Math.min(known.drawdown, ofDays) : ofDays
  deepestDrawdowns.set(owner, { since, drawdown })
  return drawdown
}

function winRate({ state, lots }: Book, from: number): number {
  // The default of -1 excludes open lots. A closed lot wins only if it gains after both
  // commissions, and with nothing closed the rate is 0.
  const closed = lots.filter(({ closedAt = -1 }) => closedAt >= from)
  return ratio(closed.filter((lot) => netProfit(state, lot) > 0).length, closed.length)
}

export function statistics(book: Book) {
  const days = dailySnapshots(book)
  // Today is always among the days, so the divisor is at least 1.
  const mean = days.reduce((total, { change }) => total + change, 0) / days.length
  const dailyVolatility = Math.sqrt(days.reduce((total, { change }) => total + (change - mean) ** 2, 0) / days.length)
  const { nav, ...today } = days.at(-1)!
  return {
    latestNav: nav,
    cumulativeReturn: nav - 1,
    dailyReturn: today.change,
    maxDrawdown: allTimeDrawdown(book, days),
    winRate: winRate(book, book.since),
    dailyVolatility,
    historicalVolatility: dailyVolatility * Math.sqrt(TRADING_DAYS_A_YEAR),
    todaySharpeRatio: ratio(mean, dailyVolatility) * Math.sqrt(TRADING_DAYS_A_YEAR),
  }
}

/** Results from a time until now. */
export function stageResult(book: Book, start: number) {
  // A start before the book's own is moved up to it. Profit below is the change in gross gain,
  // before commission, and a lot both opened and closed within the stage counts as two trades.
  const from = Math.max(start, book.since)
  // Longer stages use closing values, as the all-time drawdown does; finer samples could show a deeper one.
  const points =
    book.now - from < DAY_MS
      ? sample(book, from, Math.max(60_000, (book.now - from) / STAGE_SAMPLES))
      : [snapshotAt(book, from), ...dailySnapshots(book).filter(({ time }) => time > from)]
  const [first, last] = [points[0], points.at(-1)!]
  return {
    profit: cents(last.gross - first.gross),
    returnRate: ratio(last.gross - first.gross, first.equity),
    winRate: winRate(book, from),
    maxDrawdown: maxDrawdown(points),
    tradeCount: sumOf(book.lots, ({ openedAt, closedAt = -1 }) => Number(openedAt >= from) + Number(closedAt >= from)),
    commission: cents(last.commission - first.commission),
  }
}
