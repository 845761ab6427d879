import { toBeijing } from '@/common/beijing-clock'

/**
 * Hours of every day of the week in which no window opens by itself. They begin before the trading sessions that the
 * pages know.
 */
export function isTradingHours(time: Date): boolean {
  const clock = toBeijing(time)
  const minute = clock.getUTCHours() * 60 + clock.getUTCMinutes()
  const at = (hours: number, minutes = 0) => hours * 60 + minutes
  return (
    (minute >= at(8, 30) && minute < at(11, 30)) ||
    (minute >= at(13) && minute < at(15, 30)) ||
    minute >= at(20, 30) ||
    minute < at(2, 30)
  )
}
