/*
 * Turns the times found on curve points into text that sorts in time order. Factor curves go
 * through `curveDateKey` and keep just the day, while strategy curves go through
 * `normaliseCurveTimestamp`, which moves epoch numbers and zoned times to the market's clock and
 * leaves a time without a zone as written. Both give null for a time they can't read, so that a
 * caller can drop the point.
 */
import { dateKey } from '@/renderer/research/results/charts/date-axis'
import { isIsoDate } from '@/renderer/research/results/parameters/iso-dates'
import { ownEntry, scalarText } from '@/renderer/utils/values'

/** Unlike `marketTimeZone`, an unknown market gets this computer's zone. */
const TUNING_TIME_ZONES: Record<string, string> = {
  hk: 'Asia/Hong_Kong',
  us: 'America/New_York',
  stock: 'Asia/Shanghai',
  etf: 'Asia/Shanghai',
  future: 'Asia/Shanghai',
}

const EARLIEST = Date.UTC(1900, 0, 1)
const LATEST = Date.UTC(2101, 0, 1)
const DATE_TIME =
  /^(\d{4}-\d{2}-\d{2})[T ]((?:[01]\d|2[0-3]):[0-5]\d)(?::([0-5]\d)(?:\.(\d{1,9}))?)?([Zz]|[+-]\d{2}:?\d{2})?$/

/** The day of a factor curve's point, with or without dashes; unlike `dateKey` it gives "YYYY-MM-DD". */
export function curveDateKey(value: unknown): string | null {
  const date = /^(\d{4})-?(\d{2})-?(\d{2})(?:$|[T ])/.exec(scalarText(value))?.slice(1).join('-')
  return isIsoDate(date) ? date : null
}

const formatters = new Map<string, Intl.DateTimeFormat>()

/**
 * The `h23` cycle writes midnight as "00"; "24" would sort after the rest of its day.
 */
function formatterFor(market: string): Intl.DateTimeFormat {
  const two = '2-digit'
  const formatter =
    formatters.get(market) ??
    new Intl.DateTimeFormat('en-CA', {
      timeZone: ownEntry(TUNING_TIME_ZONES, market),
      hourCycle: 'h23',
      year: 'numeric',
      month: two,
      day: two,
      hour: two,
      minute: two,
      second: two,
    })
  formatters.set(market, formatter)
  return formatter
}

/** "YYYY-MM-DD HH:mm:ss.SSS" on the market's clock. */
function formatMarketTimestamp(time: number, market = 'stock'): string | null {
  // The negated form also refuses NaN, which `Date.parse` gives for an unreadable time and on
  // which `formatToParts` would throw.
  if (!(time >= EARLIEST && time < LATEST)) return null
  const parts = Object.fromEntries(
    formatterFor(market)
      .formatToParts(time)
      .map(({ type, value }) => [type, value]),
  )
  // Zone offsets are whole seconds, so the UTC milliseconds hold on the market's clock too.
  const milliseconds = String(new Date(time).getUTCMilliseconds()).padStart(3, '0')
  return `${parts.year}-${parts.month}-${parts.day} ${parts.hour}:${parts.minute}:${parts.second}.${milliseconds}`
}

/** A time that sorts as text, from any of the forms that strategy curves use. */
export function normaliseCurveTimestamp(value: unknown, market = 'stock'): string | null {
  // Size tells seconds from milliseconds: 1704418200 is below 1e10 and is multiplied by 1000. A
  // number below 1e8, such as 20240102, is read as a written day further down.
  if (typeof value === 'number' && Math.abs(value) >= 1e8)
    return formatMarketTimestamp(Math.abs(value) < 1e10 ? value * 1000 : value, market)
  const text = scalarText(value)
    .trim()
    .replace(/^(\d{4})\/(\d{2})\/(\d{2})/, '$1-$2-$3')
  if (/^(?:\d{8}|\d{4}-\d{2}-\d{2})$/.test(text)) return dateKey(text)?.replaceAll('/', '-') ?? null

  const [, date, minutes, seconds = '00', fraction = '', zone] = DATE_TIME.exec(text) ?? []
  if (!isIsoDate(date)) return null
  // Padded or cut to three digits, so that ".5" becomes ".500" and texts of unequal precision
  // still sort correctly.
  const time = `${minutes}:${seconds}.${fraction.slice(0, 3).padEnd(3, '0')}`
  if (!zone) return `${date} ${time}`
  return formatMarketTimestamp(
    Date.parse(`${date}T${time}${zone.toUpperCase().replace(/(\d{2})(\d{2})$/, '$1:$2')}`),
    market,
  )
}
