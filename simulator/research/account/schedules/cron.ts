/*
 * Computes the next run times of a five-field cron expression in a given time zone. Each field is
 * parsed into a sorted list of numbers, and the search then goes day by day through the zone's
 * calendar. Wall-clock times are handled as if they were UTC, which keeps each day 24 hours long,
 * and are turned into real instants only at the end. Expressions and zones that cannot be read are
 * refused with status 422.
 */
import { Refusal } from '../../refusal'
import { DAY_MS } from '../amounts'

const MONTHS = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ')
/** The service counts weekdays from Monday = 0. */
const WEEKDAYS = 'mon tue wed thu fri sat sun'.split(' ')
/**
 * The order is that of the fields in the expression, since nextCronTimes pairs them by index.
 */
const FIELDS: { low: number; high: number; names?: string[] }[] = [
  { low: 0, high: 59 },
  { low: 0, high: 23 },
  { low: 1, high: 31 },
  { low: 1, high: 12, names: MONTHS },
  { low: 0, high: 6, names: WEEKDAYS },
]
/** Long enough for three leap days. */
const SEARCH_DAYS = 13 * 366

const invalid = (detail: string) => new Refusal(422, undefined, detail)

function parseField(text: string, { low, high, names = [] }: (typeof FIELDS)[number]): number[] {
  // Names count from the field's low end: jan has index 0 and becomes 1, mon stays 0. An unknown
  // word becomes NaN and fails the integer check below.
  const valueOf = (word: string) => (names.includes(word) ? names.indexOf(word) + low : Number(word))
  const values = text.split(',').flatMap((part) => {
    const match = /^(?:\*|(\w+)(?:-(\w+))?)(?:\/(\d+))?$/.exec(part)
    if (!match) throw invalid('invalid cron expression')
    const [, first, last, stride] = match as (string | undefined)[]
    const from = first ? valueOf(first) : low
    // A lone number stands for itself, but with a stride it runs to the end of the field: 5/20 in
    // the minutes gives 5, 25 and 45.
    const end = first && !stride ? from : high
    const to = last ? valueOf(last) : end
    const step = Number(stride ?? 1)
    // Also refuses ranges that run backwards, such as 5-2, and a stride of 0, which would divide
    // by zero below.
    const isValid = [from, to].every(Number.isInteger) && low <= from && from <= to && to <= high && step > 0
    if (!isValid) throw invalid('invalid cron expression')
    return Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, index) => from + index * step)
  })
  // Overlapping parts such as 1-3,2 must not run twice, and the search relies on ascending order.
  return [...new Set(values)].sort((a, b) => a - b)
}

/** Gives the zone's wall-clock time of an instant, as if that clock were UTC. */
export function wallClockIn(timeZone: string): (instant: number) => number {
  try {
    // The Swedish format is close to ISO, as in 2024-03-10 08:30:00, so a T and a Z make it
    // parseable. An unknown zone makes the constructor throw.
    const format = new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'medium' })
    return (instant) => Date.parse(`${format.format(instant).replace(' ', 'T')}Z`)
  } catch {
    throw invalid('invalid timezone')
  }
}

/** A time that daylight saving skips does not run; one that it repeats runs the first time. */
export function nextCronTimes(cron: string, timeZone: string, after: number, count: number): number[] {
  const texts = cron.trim().toLowerCase().split(/\s+/)
  if (texts.length !== FIELDS.length) throw invalid('invalid cron expression')
  const [minutes, hours, days, months, weekdays] = texts.map((text, index) => parseField(text, FIELDS[index]))
  const wallClock = wallClockIn(timeZone)
  const today = Math.floor(wallClock(after) / DAY_MS) * DAY_MS
  const times: number[] = []
  for (let day = today; day < today + SEARCH_DAYS * DAY_MS; day += DAY_MS) {
    const date = new Date(day)
    // JavaScript counts from Sunday = 0: Sunday becomes 6 and Monday 0.
    const weekday = (date.getUTCDay() + 6) % 7
    // Day of month and weekday must both match, whereas classic cron accepts either: 0 0 13 * 4
    // runs only on a Friday the 13th.
    if (!months.includes(date.getUTCMonth() + 1) || !days.includes(date.getUTCDate())) continue
    if (!weekdays.includes(weekday)) continue
    // The zone's offset on either side of the day covers a clock change within it. When 02:30
    // occurs twice as +2 h gives way to +1 h, the older offset is tried first and yields 00:30
    // UTC, the first occurrence. When 02:30 is skipped, neither candidate reads back as 02:30 and
    // the time is dropped.
    const offsets = [day - DAY_MS, day + 2 * DAY_MS].map((instant) => wallClock(instant) - instant)
    for (const wall of hours.flatMap((hour) => minutes.map((minute) => day + (hour * 60 + minute) * 60_000))) {
      const instant = offsets.map((offset) => wall - offset).find((candidate) => wallClock(candidate) === wall)
      // The search begins at midnight, so times earlier today have to be passed over. push returns
      // the new length, which ends the search at the requested count.
      if (instant !== undefined && instant > after && times.push(instant) === count) return times
    }
  }
  // May hold fewer times than asked for, or none, as for 30 February; a schedule with none is
  // refused when it is saved.
  return times
}
