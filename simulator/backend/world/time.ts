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

/** The same form on Beijing's clock, which the counters use. */
export function beijingText(time: number): string {
  return new Date(time + 8 * 3600_000).toISOString().slice(0, 19).replace('T', ' ')
}

/** "YYYYMMDD" */
export const tradingDay = (time: number) => dayText(time).replaceAll('-', '')

/** The latest moment in the past at which the local clock showed this time of day, "HH:mm:ss". */
export function lastAt(now: number, timeOfDay: string): number {
  const today = new Date(`${dayText(now)}T${timeOfDay}`).getTime()
  return today <= now ? today : today - 86_400_000
}
