import { marketNow } from '../api/market-clock'
import { readPositive } from './quote'

export const MINUTE = 60_000
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

// A "wall time" is a clock reading in some zone, held as the timestamp that shows the same reading in UTC.

export const DOMESTIC_OFFSET = 8 * HOUR

export const startOfMinute = (time: number): number => Math.floor(time / MINUTE) * MINUTE
export const startOfDay = (wall: number): number => Math.floor(wall / DAY) * DAY
export const minuteOfDay = (wall: number): number => Math.floor((wall - startOfDay(wall)) / MINUTE)
export const dateOf = (wall: number): string => new Date(wall).toISOString().slice(0, 10)

/** The wall time at which the day, the week (Monday) or the month of `wall` starts. */
export function startOfPeriod(wall: number, period: string): number {
  const day = startOfDay(wall)
  if (period === '1w') return day - ((new Date(day).getUTCDay() + 6) % 7) * DAY
  return period === '1M' ? day - (new Date(day).getUTCDate() - 1) * DAY : day
}

export const overseasTimeZone = (market: string): string => (market === 'hk' ? 'Asia/Hong_Kong' : 'America/New_York')

const OFFSET_STEP = 30 * MINUTE
const MAX_CACHED_OFFSETS = 4096
const zones = new Map<string, { format: Intl.DateTimeFormat; offsets: Map<number, number> }>()

function zoneOf(timeZone: string) {
  if (!zones.has(timeZone)) {
    const format = new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'longOffset' })
    zones.set(timeZone, { format, offsets: new Map() })
  }
  return zones.get(timeZone)!
}

/** Offsets are cached per half hour, because every tick asks for the wall time of each minute bar. */
export function overseasWallTime(timestamp: number, market: string): number {
  const { format, offsets } = zoneOf(overseasTimeZone(market))
  const step = Math.floor(timestamp / OFFSET_STEP)
  let offset = offsets.get(step)
  if (offset === undefined) {
    const [, sign, hours = 0, minutes = 0] = /GMT([+-])(\d\d):(\d\d)/.exec(format.format(timestamp)) ?? []
    offset = (sign === '-' ? -1 : 1) * (Number(hours) * HOUR + Number(minutes) * MINUTE)
    if (offsets.size >= MAX_CACHED_OFFSETS) offsets.clear()
    offsets.set(step, offset)
  }
  return timestamp + offset
}

/** Undefined for a wall time that a daylight-saving jump skips. */
export function fromOverseasWallTime(wall: number, market: string): number | undefined {
  let guess = wall
  for (let round = 0; round < 3; round++) guess += wall - overseasWallTime(guess, market)
  return overseasWallTime(guess, market) === wall ? guess : undefined
}

export const marketDay = (timestamp: number, market: string): string => dateOf(overseasWallTime(timestamp, market))

export const isFreshTick = (timestamp: number, now = marketNow()): boolean =>
  timestamp <= now + 5000 && timestamp >= now - 120_000

const validTime = (time: number) => (Number.isNaN(new Date(time).getTime()) ? undefined : time)

/** Epoch seconds or milliseconds. */
const fromEpoch = (value: number) => validTime(value < 100_000_000_000 ? value * 1000 : value)

const DATE_TIME = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d)(?:(:\d\d)(\.\d+)?)?(Z|[+-]\d\d:\d\d)?$/

export function parseDomesticTime(value: unknown): number | undefined {
  const epoch = readPositive(value)
  if (epoch !== null) return fromEpoch(epoch)
  if (typeof value !== 'string' || !/^\d{4}-/.test(value)) return undefined
  const match = DATE_TIME.exec(value)
  return validTime(Date.parse(match && !match[5] ? `${value.replace(' ', 'T')}+08:00` : value))
}

export function parseMarketTime(value: unknown, market: string): number | undefined {
  if (typeof value === 'number' || (typeof value === 'string' && /^\d{10,13}$/.test(value))) {
    return Number(value) > 0 ? fromEpoch(Number(value)) : undefined
  }
  const match = typeof value === 'string' ? DATE_TIME.exec(value) : null
  if (!match) return undefined
  const [, date, time, seconds = ':00', fraction = '', zone] = match
  const fields = `${date}T${time}${seconds}`
  const wall = Date.parse(`${fields}Z`)
  // The parser would roll 30 February over into March.
  if (Number.isNaN(wall) || !new Date(wall).toISOString().startsWith(fields)) return undefined
  if (zone) return validTime(Date.parse(fields + fraction + zone))
  return fraction ? undefined : fromOverseasWallTime(wall, market)
}
