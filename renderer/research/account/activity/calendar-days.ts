const DAY_MS = 86_400_000

/** Dates are "YYYY-MM-DD" texts on the UTC calendar, so this computer's zone never shifts them. */
export const addDays = (date: string, days: number): string =>
  new Date(Date.parse(date) + days * DAY_MS).toISOString().slice(0, 10)

/** The days among the last `count` up to and including `endDate`. */
export function activityWindow<Day extends { date: string }>(days: Day[], endDate: string, count: number): Day[] {
  const startDate = addDays(endDate, 1 - count)
  return days.filter(({ date }) => date >= startDate && date <= endDate)
}
