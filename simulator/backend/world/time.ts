export const HOUR_MS = 3_600_000
export const DAY_MS = 24 * HOUR_MS

const pad = (value: number) => String(value).padStart(2, '0')

/** "YYYY-MM-DD" on the local clock. */
export function dayText(time: number): string {
  const date = new Date(time)
  return `${date.getFullYear()}-${pad(date.getMonth() + 1)}-${pad(date.getDate())}`
}

/** "YYYY-MM-DD HH:mm:ss" on the local clock. */
export function timeText(time: number): string {
  const date = new Date(time)
  return `${dayText(time)} ${pad(date.getHours())}:${pad(date.getMinutes())}:${pad(date.getSeconds())}`
}

/** The same form on Beijing's clock, which the brokers use. */
export function beijingText(time: number): string {
  return new Date(time + 8 * HOUR_MS).toISOString().slice(0, 19).replace('T', ' ')
}

/** Local midnight at the start of a day, "YYYY-MM-DD". */
export const dayStart = (day: string) => new Date(`${day}T00:00:00`).getTime()

export const isWeekend = (time: number) => [0, 6].includes(new Date(time).getDay())

/** Where the intraday curve begins: at 09:00, or early enough to show at least an hour. */
export function intradayStart(now: number): number {
  const midnight = dayStart(dayText(now))
  if (now >= midnight + 10 * HOUR_MS) return midnight + 9 * HOUR_MS
  return Math.min(midnight, Math.floor((now - HOUR_MS) / 60_000) * 60_000)
}

/** "YYYYMMDD" */
export const tradingDay = (time: number) => dayText(time).replaceAll('-', '')

/** The latest moment in the past at which the local clock showed this time of day, "HH:mm:ss". */
export function lastAt(now: number, timeOfDay: string): number {
  const today = new Date(`${dayText(now)}T${timeOfDay}`).getTime()
  return today <= now ? today : today - DAY_MS
}
