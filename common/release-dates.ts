import { BEIJING_OFFSET_MS } from './beijing-clock'

const FIELDS = '(\\d{4})-(\\d{2})-(\\d{2})[ T](\\d{2}):(\\d{2}):(\\d{2})'
const PLAIN = new RegExp(`^${FIELDS}$`)
const ZONED = new RegExp(`^${FIELDS}(?:\\.(\\d{1,3}))?(?:(Z)|([+-])(\\d{2}):(\\d{2}))?$`)

const MINUTE_MS = 60_000

/** "YYYY-MM-DD HH:MM:SS", which sorts as text; null unless it is a real date and time without a zone. */
export function normalizeReleaseDate(text: unknown): string | null {
  const match = typeof text === 'string' ? PLAIN.exec(text.trim()) : null
  return match && readAsUtc(match) !== null ? match[0].replace('T', ' ') : null
}

/** Epoch milliseconds of a release time; without a zone it is China's. */
export function parseZonedDateTime(value: unknown): number | null {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : value.getTime()
  const match = typeof value === 'string' ? ZONED.exec(value.trim()) : null
  const time = match && readAsUtc(match)
  if (!match || time === null) return null
  const [fraction = '', utc, sign, hours, minutes] = match.slice(7)
  const milliseconds = time + Number(fraction.padEnd(3, '0'))
  if (utc) return milliseconds
  if (!sign) return milliseconds - BEIJING_OFFSET_MS
  if (Number(hours) > 23 || Number(minutes) > 59) return null
  const offset = (Number(hours) * 60 + Number(minutes)) * MINUTE_MS
  return sign === '+' ? milliseconds - offset : milliseconds + offset
}

/** Null when a field overflows, as on February 30. */
function readAsUtc(match: RegExpExecArray): number | null {
  const [year, month, day, hour, minute, second] = match.slice(1, 7).map(Number)
  const time = new Date(Date.UTC(year, month - 1, day, hour, minute, second))
  const real = time.toISOString().startsWith(match[0].slice(0, 19).replace(' ', 'T'))
  return real ? time.getTime() : null
}
