/** A date value is "YYYY-MM-DD" without time or zone, so values compare as strings; "" means no date. */
export interface CalendarDate {
  year: number
  /**
   * Counts from 1, unlike the month of a Date.
   */
  month: number
  day: number
}

export interface CalendarCell {
  date: string
  day: number
  /**
   * False for the days of adjacent months that fill up the grid.
   */
  inMonth: boolean
  disabled: boolean
}

export const FIRST_YEAR = 100
/**
 * A fifth digit would break the pattern of parseDateValue and the comparison of values as strings.
 */
export const LAST_YEAR = 9999

export const isCalendarYear = (year: number) => year >= FIRST_YEAR && year <= LAST_YEAR
export const clampYear = (year: number) => Math.min(LAST_YEAR, Math.max(FIRST_YEAR, year))

const padded = (value: number, digits: number) => String(value).padStart(digits, '0')

/**
 * Pads but does not validate: a 30 February comes out as text, and parseDateValue is what rejects
 * it.
 */
export const formatDateValue = (year: number, month: number, day: number): string =>
  `${padded(year, 4)}-${padded(month, 2)}-${padded(day, 2)}`

/** Out-of-range days roll over into adjacent months; also correct for years below 100. */
function dateOf(year: number, month: number, day: number): CalendarDate {
  // The Date constructor takes years 0 to 99 as 1900 to 1999; setFullYear takes them literally. It
  // gets all three parts at once, so no half-set date can roll over in between.
  const date = new Date(2000, 0, 1)
  date.setFullYear(year, month - 1, day)
  return { year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() }
}

export function parseDateValue(text: string | null | undefined): CalendarDate | undefined {
  const [year, month, day] = (/^(\d{4})-(\d{2})-(\d{2})$/.exec(text ?? '') ?? []).slice(1).map(Number)
  // Without a match the year is undefined and fails both comparisons, so malformed text ends here
  // too.
  if (!isCalendarYear(year)) return undefined
  const date = dateOf(year, month, day)
  // A day that does not exist has rolled over: 2024-02-30 became 1 March, which differs from what
  // was typed.
  return date.month === month && date.day === day ? date : undefined
}

export function todayDateValue(): string {
  const now = new Date()
  return formatDateValue(now.getFullYear(), now.getMonth() + 1, now.getDate())
}

export function shiftMonth(year: number, month: number, delta: number): { year: number; month: number } {
  const months = year * 12 + month - 1 + delta
  // The second remainder keeps the month within 1 to 12 even for a negative count: -1 gives month
  // 12 of year -1.
  return { year: Math.floor(months / 12), month: (((months % 12) + 12) % 12) + 1 }
}

export function shiftDays(value: string, days: number): string | undefined {
  const date = parseDateValue(value)
  if (!date) return undefined
  const shifted = dateOf(date.year, date.month, date.day + days)
  return formatDateValue(shifted.year, shifted.month, shifted.day)
}

/** Six weeks that start on the Sunday on or before the 1st. */
export function calendarMonthCells(year: number, month: number, min = '', max = ''): CalendarCell[] {
  const first = new Date(2000, 0, 1)
  first.setFullYear(year, month - 1, 1)
  const before = first.getDay()
  return Array.from({ length: 42 }, (_, at) => {
    // Day numbers below 1 reach back into the previous month. If the 1st is a Wednesday, before is
    // 3, the cells start at day -2, and the 1st is at index 3.
    const cell = dateOf(year, month, 1 - before + at)
    const date = formatDateValue(cell.year, cell.month, cell.day)
    return {
      date,
      day: cell.day,
      inMonth: cell.month === month,
      disabled: !isCalendarYear(cell.year) || isOutside(date, min, max),
    }
  })
}

/**
 * Both bounds are inclusive. An empty max has to be skipped explicitly, because any date sorts
 * after "".
 */
const isOutside = (date: string, min: string, max: string) => (min !== '' && date < min) || (max !== '' && date > max)

/** Whether some day from the first to the last one may be chosen. */
export function isPeriodOpen(firstDay: string, lastDay: string, min = '', max = ''): boolean {
  if (min && max && min > max) return false
  // Text comparison is enough here, so lastDay may be a day that does not exist, such as
  // "2024-06-31".
  return !(min && lastDay < min) && !(max && firstDay > max)
}

export function clampDateValue(value: string, min = '', max = ''): string {
  // Max is applied last and wins over a min that is later than it.
  const raised = min && value < min ? min : value
  return max && raised > max ? max : raised
}
