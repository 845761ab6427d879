import { toBeijing } from '@/common/beijing-clock'

const at = (hours: number, minutes: number, seconds = 0) => hours * 3600 + minutes * 60 + seconds

const WEEKDAY_SESSIONS = [
  [at(8, 55), at(11, 30)],
  [at(13, 0), at(15, 15)],
  [at(20, 55), at(23, 59, 59)],
] as const
const NIGHT_SESSION_END = at(2, 30)

/**
 * The time between two background reads while no session is on. The backend still settles the day then, and begins the
 * next one.
 */
export const CLOSED_GAP_MS = 600_000

/** Futures trading hours, bounds included. A weekday's night session ends the next morning. */
export function isTradingSession(time: Date): boolean {
  const clock = toBeijing(time)
  const day = clock.getUTCDay()
  const second = at(clock.getUTCHours(), clock.getUTCMinutes(), clock.getUTCSeconds())
  if (day >= 2 && second <= NIGHT_SESSION_END) return true
  return day >= 1 && day <= 5 && WEEKDAY_SESSIONS.some(([start, end]) => second >= start && second <= end)
}
