/**
 * Hours of the local clock, on every day of the week, in which no window opens by itself. Wider than the trading
 * sessions that the pages know.
 */
export function isTradingHours(time: Date): boolean {
  const minute = time.getHours() * 60 + time.getMinutes()
  const at = (hours: number, minutes = 0) => hours * 60 + minutes
  return (
    (minute >= at(8, 30) && minute < at(11, 30)) ||
    (minute >= at(13) && minute < at(15, 30)) ||
    minute >= at(20, 30) ||
    minute < at(2)
  )
}
