import { dayText } from './time'

const OPEN_MINUTE = 9 * 60
const CLOSE_MINUTE = 15 * 60
const DAYS = 120

/** A curve that always looks the same and ends at zero. */
const wave = (step: number, last: number) => Math.sin(step / 7) * Math.cos(step / 23) * Math.min(1, (last - step) / 20)

export interface EquityPoint {
  day: string
  minute?: number
  equity: number
}

/** Equity by minute since the day's opening; the last point is the present equity. */
export function todaysEquity(now: number, equity: number, todaysProfit: number): EquityPoint[] {
  const date = new Date(now)
  const clock = date.getHours() * 60 + date.getMinutes()
  // Before the opening the curve of the whole last day stands.
  const started = clock > OPEN_MINUTE + 1
  const day = dayText(started ? now : now - 86_400_000)
  const last = (started ? Math.min(clock, CLOSE_MINUTE) : CLOSE_MINUTE) - OPEN_MINUTE
  return Array.from({ length: last + 1 }, (_, step) => ({
    day,
    minute: Math.floor((OPEN_MINUTE + step) / 60) * 100 + ((OPEN_MINUTE + step) % 60),
    equity: Math.round((equity - todaysProfit * (1 - step / last) + equity * 0.0012 * wave(step, last)) * 100) / 100,
  }))
}

/** Equity by day over the last months, from the money that was paid in to the present equity. */
export function dailyEquity(now: number, equity: number, cumulativeProfit: number): EquityPoint[] {
  const days = Array.from({ length: DAYS }, (_, back) => new Date(now - (DAYS - 1 - back) * 86_400_000))
  const tradingDays = days.filter((day, index) => index === DAYS - 1 || (day.getDay() !== 0 && day.getDay() !== 6))
  const last = tradingDays.length - 1
  return tradingDays.map((day, step) => ({
    day: dayText(day.getTime()),
    equity: Math.round((equity - cumulativeProfit * (1 - step / last) + equity * 0.008 * wave(step, last)) * 100) / 100,
  }))
}
