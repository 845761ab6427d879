import {
  addDays,
  DAY,
  isoDay,
  isWeekend,
  MINUTE,
  sessionsOf,
  spanOf,
  tradingDayAt,
  tradingHoursOf,
  type Span,
} from './calendar'
import type { Instrument, MarketKind } from './instruments'
import { combine, dayBars, minuteBars, minuteSoFar, tradedInRange, type DayBar, type MinuteBar } from './prices'

const FIRST_DAY = '2010-01-04'
const DAYS_AHEAD = 120
/** The extra session is this old when the simulator starts, so that a chart has something to show at once. */
const HEAD_START = 45 * MINUTE

/** "always" also trades outside the exchanges' hours, from shortly before the start; "closed" stops all trading. */
export type Hours = 'always' | 'exchange' | 'closed'

/** All prices are a function of the time, so bars, snapshots, ticks and backtests cannot disagree. */
export class Market {
  private readonly startedAt: number
  private readonly calendars = new Map<MarketKind, string[]>()
  private readonly histories = new Map<string, DayBar[]>()
  private readonly recentMinutes = new Map<string, MinuteBar[]>()
  private readonly pins = new Map<string, { time: number; price: number }[]>()
  private extraFrom = Infinity
  private closedAt: number | undefined

  constructor(
    hours: Hours = 'always',
    private readonly clock: () => number = Date.now,
  ) {
    this.startedAt = clock()
    this.setHours(hours)
  }

  now = (): number => this.closedAt ?? this.clock()

  setHours(hours: Hours): void {
    this.closedAt = hours === 'closed' ? this.clock() : undefined
    this.extraFrom = hours === 'always' ? Math.floor(this.startedAt / MINUTE) * MINUTE - HEAD_START : Infinity
    for (const cache of [this.calendars, this.histories, this.recentMinutes]) cache.clear()
  }

  /** From now on the instrument trades at this price and no other. */
  pin({ symbol }: Instrument, price: number): void {
    this.pins.set(symbol, [...(this.pins.get(symbol) ?? []), { time: this.now(), price }])
  }

  isOpen(instrument: Instrument): boolean {
    if (this.closedAt !== undefined) return false
    const now = this.now()
    const day = tradingDayAt(instrument.market, now)
    if (now >= this.extraFrom) return true
    return !isWeekend(day) && sessionsOf(instrument, day).some(({ from, to }) => from <= now && now < to)
  }

  /** Every day that has begun; the last one as far as it has been traded. */
  days(instrument: Instrument): DayBar[] {
    const history = this.history(instrument)
    const today = tradingDayAt(instrument.market, this.now())
    const bars = history.slice(0, history.findLastIndex(({ day }) => day <= today) + 1)
    const last = bars.pop()!
    const minutes = this.minutes(instrument, last.day)
    return minutes.length > 0 ? [...bars, { day: last.day, ...combine(minutes) }] : bars
  }

  /** The minutes of a trading day that have begun. */
  minutes(instrument: Instrument, day: string): MinuteBar[] {
    const now = this.now()
    const pins = this.pins.get(instrument.symbol) ?? []
    return this.wholeDay(instrument, day)
      .filter(({ start }) => start <= now)
      .map((whole) => {
        const bar = minuteSoFar(instrument, whole, now)
        const during = pins.filter(({ time }) => time >= bar.start && time < bar.start + MINUTE)
        const before = pins.findLast(({ time }) => time < bar.start)
        if (!before && during.length === 0) return bar
        const free = minuteSoFar(instrument, whole, during[0]?.time ?? now)
        const seen = [
          ...(before ? [before.price] : [free.open, free.high, free.low]),
          ...during.map((pin) => pin.price),
        ]
        const [high, low] = [Math.max(...seen), Math.min(...seen)]
        return tradedInRange(instrument, { ...bar, open: seen[0], high, low, close: seen[seen.length - 1] })
      })
  }

  /** The extra session of a trading day, if it has one. */
  extraSession(market: MarketKind, day: string): Span | undefined {
    const { from, to } = spanOf(market, day)
    return this.extraFrom < to ? { from: Math.max(from, this.extraFrom), to } : undefined
  }

  /** As the instrument's record tells them: ticks outside these hours would draw no bars. */
  tradingHours(instrument: Instrument): string {
    const hours = tradingHoursOf(instrument)
    return this.extraFrom < Infinity ? `${hours},00:00-24:00` : hours
  }

  private wholeDay(instrument: Instrument, day: string): MinuteBar[] {
    const key = `${instrument.symbol}/${day}`
    const known = this.recentMinutes.get(key)
    if (known) return known
    const bar = this.history(instrument).findLast((candidate) => candidate.day === day)
    if (!bar) return []
    const extra = this.extraSession(instrument.market, day)
    const starts = new Set<number>()
    for (const { from, to } of [...sessionsOf(instrument, day), ...(extra ? [extra] : [])]) {
      for (let start = from; start < to; start += MINUTE) starts.add(start)
    }
    const sorted = [...starts].sort((a, b) => a - b)
    const minutes = minuteBars(instrument, bar, sorted)
    if (this.recentMinutes.size >= 400) this.recentMinutes.clear()
    this.recentMinutes.set(key, minutes)
    return minutes
  }

  /** Whole days, the coming ones included. */
  history(instrument: Instrument): DayBar[] {
    let bars = this.histories.get(instrument.symbol)
    if (!bars) {
      const days = this.calendar(instrument.market)
      const started = isoDay(this.startedAt)
      const anchor = days.findIndex((day) => day >= started)
      bars = dayBars(instrument, days, anchor)
      this.histories.set(instrument.symbol, bars)
    }
    return bars
  }

  private calendar(market: MarketKind): string[] {
    let days = this.calendars.get(market)
    if (!days) {
      days = []
      const last = isoDay(this.startedAt + DAYS_AHEAD * DAY)
      const firstExtra = this.extraFrom < Infinity ? tradingDayAt(market, this.extraFrom) : last
      for (let day = FIRST_DAY; day < last; day = addDays(day, 1)) {
        // A weekend's futures trading counts towards Monday.
        if (!isWeekend(day) || (market !== 'future' && day >= firstExtra)) days.push(day)
      }
      this.calendars.set(market, days)
    }
    return days
  }
}
