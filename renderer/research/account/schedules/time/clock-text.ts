const MINUTES_PER_DAY = 24 * 60

export const isClockTime = (text: string): boolean => /^(?:[01]\d|2[0-3]):[0-5]\d$/.test(text)

export const clockTime = (hour: string | number, minute: string | number): string =>
  [hour, minute].map((part) => String(part).padStart(2, '0')).join(':')

/** While typing: keeps digits and the colon, also an input method's full-width ones; "0830" becomes "08:30". */
export const maskClockText = (typed: string): string =>
  typed
    .normalize('NFKC')
    .replace(/[^\d:]/g, '')
    .replace(/^(\d\d)(\d\d)$/, '$1:$2')

/** After typing: "8", "830" and "8:30" become whole times. Any other text stays, so that it can be corrected. */
export function completeClockText(typed: string): string {
  const match = /^(\d{1,2})(?::?(\d\d))?$/.exec(typed)
  const completed = match ? clockTime(match[1], match[2] ?? 0) : typed
  return isClockTime(completed) ? completed : typed
}

/** Wraps at midnight. */
export function stepClockTime(time: string, minutes: number): string {
  if (!isClockTime(time)) return '00:00'
  const [hour, minute] = time.split(':').map(Number)
  const total = (hour * 60 + minute + minutes + MINUTES_PER_DAY) % MINUTES_PER_DAY
  return clockTime(Math.floor(total / 60), total % 60)
}
