import { serverTime } from '@/renderer/research/foundation/server-time'

const UNKNOWN: Record<string, string> = { 'zh-TW': '時間未知', en: 'Unknown time' }

/** Formatters are expensive to create, and every message needs one. */
const formats = new Map<string, ReturnType<typeof formatsOf>>()

const formatsOf = (locale: string) => ({
  clock: new Intl.DateTimeFormat(locale, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' }),
  weekday: new Intl.DateTimeFormat(locale, { weekday: 'long' }),
  full: new Intl.DateTimeFormat(locale, { dateStyle: 'full', timeStyle: 'long' }),
})

/** The time of a message as its row shows it, and in full. */
export function messageTimeLabel(timestamp: string | undefined, now = new Date(), locale = 'zh-CN') {
  const time = new Date(serverTime(timestamp))
  if (Number.isNaN(time.getTime())) {
    const label = UNKNOWN[locale] ?? '时间未知'
    return { label, title: label }
  }
  const { clock, weekday, full } = formats.get(locale) ?? formatsOf(locale)
  if (!formats.has(locale)) formats.set(locale, { clock, weekday, full })
  const isToday = time.toDateString() === now.toDateString()
  return {
    label: isToday ? clock.format(time) : `${weekday.format(time)} ${clock.format(time)}`,
    title: full.format(time),
  }
}
