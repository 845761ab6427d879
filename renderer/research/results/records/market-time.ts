import { dateTimeStyle } from '@/renderer/research/foundation/formats'
import { isBlank } from './readers'
import { MISSING } from './text'

const BARE_DATE = /^\d{4}-\d{2}-\d{2}$/
const WALL_CLOCK = /^(\d{4})-(\d{2})-(\d{2})[ T](\d{2}):(\d{2})(?::(\d{2}))?(?:\.(\d{1,9}))?$/

export function marketTimeZone(market?: string): string {
  if (market === 'hk') return 'Asia/Hong_Kong'
  return market === 'us' ? 'America/New_York' : 'Asia/Shanghai'
}

const clocks = new Map<string, Intl.DateTimeFormat>()

/** What a clock in the zone shows at an instant: year, month, day, hour, minute, second. */
function wallClockFields(epochMs: number, timeZone: string): number[] {
  if (!clocks.has(timeZone)) {
    const digits = '2-digit'
    const fields = { month: digits, day: digits, hour: digits, minute: digits, second: digits } as const
    clocks.set(timeZone, new Intl.DateTimeFormat('en-US', { timeZone, hourCycle: 'h23', year: 'numeric', ...fields }))
  }
  const [month, day, year, ...time] = clocks.get(timeZone)!.format(epochMs).match(/\d+/g)!.map(Number)
  return [year, month, day, ...time]
}

/** The market's calendar day of an instant, as YYYY-MM-DD; empty for an invalid instant. */
export function marketDayKey(epochMs: number, market?: string): string {
  if (Number.isNaN(new Date(epochMs).getTime())) return ''
  const [year, month, day] = wallClockFields(epochMs, marketTimeZone(market))
  return `${year}-${String(month).padStart(2, '0')}-${String(day).padStart(2, '0')}`
}

const asUtc = ([year, month, day, hour, minute, second]: number[], ms: number) =>
  Date.UTC(year, month - 1, day, hour, minute, second, ms)

/** The instant at which a clock in the zone shows the given time. */
export function zonedWallClockToDate(text: string, timeZone: string): Date | null {
  const match = WALL_CLOCK.exec(text)
  if (!match) return null
  const ms = Number((match[7] ?? '').slice(0, 3).padEnd(3, '0'))
  const fields = match.slice(1, 7).map((field) => Number(field ?? 0))
  const target = asUtc(fields, ms)
  let guess = target
  // The first correction may cross a daylight-saving change, so it is repeated.
  for (let pass = 0; pass < 3; pass++) {
    const correction = target - asUtc(wallClockFields(guess, timeZone), ms)
    if (correction === 0) break
    guess += correction
  }
  return new Date(guess)
}

export const marketTimeToEpochMs = (text: string, market = 'stock'): number | null =>
  zonedWallClockToDate(text, marketTimeZone(market))?.getTime() ?? null

export function formatMarketDateTime(value: unknown, market = 'stock', locale = 'zh-CN'): string {
  if (isBlank(value)) return MISSING
  const time = new Date(typeof value === 'number' || value instanceof Date ? value : String(value))
  if (Number.isNaN(time.getTime())) return String(value)
  return time.toLocaleString(locale, { ...dateTimeStyle(locale), timeZone: marketTimeZone(market), hourCycle: 'h23' })
}

/** A time without a zone is the market's local time. A number is an instant in milliseconds. */
export function formatMarketTime(value: unknown, market = 'stock', locale = 'zh-CN'): string {
  if (isBlank(value)) return MISSING
  // Smaller numbers are compact dates such as 20240301, which are shown as they are.
  if (typeof value === 'number' && value >= 1e11) return formatMarketDateTime(value, market, locale)
  const text = String(value).trim()
  if (BARE_DATE.test(text)) return text.replaceAll('-', '/')
  return formatMarketDateTime(zonedWallClockToDate(text, marketTimeZone(market)) ?? text, market, locale)
}
