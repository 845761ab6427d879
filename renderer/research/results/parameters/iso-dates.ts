/*
 * Does year and day arithmetic on date strings and derives from it the range each of two date
 * pickers may offer. Shifts return a valid date string or undefined, so `researchDateBounds` can
 * compare bounds with `<` and drop the ones it could not compute. It starts from yesterday in
 * Shanghai as the latest end, then narrows the choice by whichever of start and end is already a
 * valid date.
 */
import {
  formatDateValue,
  isCalendarYear,
  parseDateValue,
  shiftDays,
  type CalendarDate,
} from '@/renderer/ui/calendar/date-values'

// An ISO date is "YYYY-MM-DD" in the years 100 to 9999. Valid ones compare chronologically as strings.

function daysInMonth(year: number, month: number): number {
  if (month === 2) return year % 4 === 0 && (year % 100 !== 0 || year % 400 === 0) ? 29 : 28
  return [4, 6, 9, 11].includes(month) ? 30 : 31
}

const parseIsoDate = (value: unknown): CalendarDate | undefined =>
  typeof value === 'string' ? parseDateValue(value) : undefined

export const isIsoDate = (value: unknown): value is string => parseIsoDate(value) !== undefined

const isoDateOrNone = (value: unknown): string | undefined => (isIsoDate(value) ? value : undefined)

const formatIsoDate = ({ year, month, day }: CalendarDate): string => formatDateValue(year, month, day)

/** 29 February becomes the 28th in a common year. */
export function addYearsToIsoDate(value: string, years: number): string | undefined {
  const date = parseIsoDate(value)
  if (!date || !Number.isSafeInteger(years)) return undefined
  const year = date.year + years
  if (!isCalendarYear(year)) return undefined
  return formatIsoDate({ year, month: date.month, day: Math.min(date.day, daysInMonth(year, date.month)) })
}

/**
 * The result of `shiftDays` is checked again, so a step out of the supported years, such as one
 * day back from 0100-01-01, gives undefined.
 */
export const addDaysToIsoDate = (value: string, days: number): string | undefined =>
  Number.isSafeInteger(days) ? isoDateOrNone(shiftDays(value, days)) : undefined

const shanghaiDay = new Intl.DateTimeFormat('en-CA', {
  timeZone: 'Asia/Shanghai',
  year: 'numeric',
  month: '2-digit',
  day: '2-digit',
})

export function todayInShanghai(moment: Date | number = Date.now()): string {
  // Picking the parts by name keeps the result independent of the locale's own order and
  // separators.
  const parts = Object.fromEntries(shanghaiDay.formatToParts(moment).map(({ type, value }) => [type, value]))
  return `${parts.year}-${parts.month}-${parts.day}`
}

export interface DateBounds {
  startMin?: string
  startMax?: string
  endMin?: string
  endMax?: string
}

/** What the start and end pickers may offer. `exclusive` forbids a period of a single day. */
export function researchDateBounds(
  start: unknown,
  end: unknown,
  spanYears: number,
  exclusive = false,
  now: Date | number = Date.now(),
): DateBounds {
  const yesterday = addDaysToIsoDate(todayInShanghai(now), -1)
  const bounds: DateBounds = { endMax: yesterday }
  const hasSpan = Number.isSafeInteger(spanYears) && spanYears >= 0

  if (hasSpan && isIsoDate(start)) {
    bounds.endMin = exclusive ? addDaysToIsoDate(start, 1) : start
    const latest = addYearsToIsoDate(start, spanYears)
    // The span can only tighten the end. If start plus span passes the year 9999, `latest` is
    // undefined and yesterday stands.
    if (latest && (!yesterday || latest < yesterday)) bounds.endMax = latest
  }
  if (hasSpan && isIsoDate(end)) {
    bounds.startMax = exclusive ? addDaysToIsoDate(end, -1) : end
    // With a span of 5, an end of 2024-02-29 gives 2019-02-28, which reaches only 2024-02-28, so
    // the earliest start moves to 2019-03-01.
    const earliest = addYearsToIsoDate(end, -spanYears)
    // A start clamped to 28 February does not reach an end on the 29th.
    const fallsShort = earliest && (addYearsToIsoDate(earliest, spanYears) ?? end) < end
    bounds.startMin = fallsShort ? addDaysToIsoDate(earliest, 1) : earliest
  }
  return Object.fromEntries(Object.entries(bounds).filter(([, date]) => date !== undefined))
}
