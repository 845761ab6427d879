import type { Instrument, MarketKind } from './instruments'

export const MINUTE = 60_000
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR
/** From this minute of the day on, futures trade for the next trading day. */
const NIGHT_BEGINS = 20 * 60 + 45

const OVERSEAS_ZONES: Partial<Record<MarketKind, string>> = { us: 'America/New_York', hk: 'Asia/Hong_Kong' }
export const zoneOf = (market: MarketKind): string => OVERSEAS_ZONES[market] ?? 'Asia/Shanghai'

export const isoDay = (time: number): string => new Date(time).toISOString().slice(0, 10)
export const addDays = (day: string, count: number): string => isoDay(Date.parse(day) + count * DAY)
export const weekday = (day: string): number => new Date(day).getUTCDay()
export const isWeekend = (day: string): boolean => weekday(day) % 6 === 0

/** New York has summer time from the second Sunday of March to the first of November. */
function offsetOf(market: MarketKind, time: number): number {
  if (market !== 'us') return 8 * HOUR
  const year = new Date(time).getUTCFullYear()
  const sundayFrom = (start: number) => start + ((7 - new Date(start).getUTCDay()) % 7) * DAY
  const isSummer = time >= sundayFrom(Date.UTC(year, 2, 8, 7)) && time < sundayFrom(Date.UTC(year, 10, 1, 6))
  return (isSummer ? -4 : -5) * HOUR
}

/** The instant at which the market's clock shows this minute of the day. */
export function timeAt(market: MarketKind, day: string, minute = 0): number {
  const wall = Date.parse(day) + minute * MINUTE
  return wall - offsetOf(market, wall - offsetOf(market, wall))
}

export const minuteOfDay = (market: MarketKind, time: number): number =>
  Math.floor(((time + offsetOf(market, time)) % DAY) / MINUTE)

export const dayAt = (market: MarketKind, time: number): string => isoDay(time + offsetOf(market, time))

export function tradingDayAt(market: MarketKind, time: number): string {
  let day = dayAt(market, time)
  if (market !== 'future') return day
  if (minuteOfDay(market, time) >= NIGHT_BEGINS) day = addDays(day, 1)
  while (isWeekend(day)) day = addDays(day, 1)
  return day
}

export function tradingHoursOf({ market, exchange, nightEnd }: Instrument): string {
  if (market === 'us') return '09:30-16:00'
  if (market === 'hk') return '09:30-12:00,13:00-16:00'
  if (market !== 'future' || exchange === 'CFE') return '09:30-11:30,13:00-15:00'
  return `${nightEnd ? `21:00-${nightEnd},` : ''}09:00-10:15,10:30-11:30,13:30-15:00`
}

export interface Span {
  from: number
  to: number
}

function weekdayBefore(day: string): string {
  const before = addDays(day, -1)
  return isWeekend(before) ? weekdayBefore(before) : before
}

/** The exchange's sessions of a trading day. A night session lies on the evening of the weekday before. */
export function sessionsOf(instrument: Instrument, day: string): Span[] {
  const minuteOf = (clock: string) => Number(clock.slice(0, 2)) * 60 + Number(clock.slice(3))
  return tradingHoursOf(instrument)
    .split(',')
    .map((session) => {
      const [start, end] = session.split('-').map(minuteOf)
      const from = timeAt(instrument.market, start >= NIGHT_BEGINS ? weekdayBefore(day) : day, start)
      return { from, to: from + ((end - start + 1440) % 1440) * MINUTE }
    })
}

/** All the time that counts towards a trading day, whether the exchange is open or not. */
export function spanOf(market: MarketKind, day: string): Span {
  return market === 'future'
    ? { from: timeAt(market, weekdayBefore(day), NIGHT_BEGINS), to: timeAt(market, day, NIGHT_BEGINS) }
    : { from: timeAt(market, day), to: timeAt(market, addDays(day, 1)) }
}
