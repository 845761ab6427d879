/**
 * Labels a message with its clock time, preceded by the weekday unless it falls on today's local
 * date.
 */
const UNKNOWN: Record<string, string> = { 'zh-TW': '時間未知', en: 'Unknown time' }

/** The time of a message as its row shows it, and in full. */
export function messageTimeLabel(timestamp: string | undefined, now = new Date(), locale = 'zh-CN') {
  // A missing timestamp becomes NaN, so it yields an invalid date and takes the same branch as
  // unreadable text.
  const time = new Date(timestamp ?? NaN)
  if (Number.isNaN(time.getTime())) {
    const label = UNKNOWN[locale] ?? '时间未知'
    return { label, title: label }
  }
  const clock = time.toLocaleTimeString(locale, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  const isToday = time.toDateString() === now.toDateString()
  return {
    label: isToday ? clock : `${time.toLocaleDateString(locale, { weekday: 'long' })} ${clock}`,
    title: time.toLocaleString(locale, { dateStyle: 'full', timeStyle: 'long' }),
  }
}
