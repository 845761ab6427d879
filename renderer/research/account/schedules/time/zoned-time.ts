import type { ResearchLocale, Translate } from '@/renderer/research/foundation/i18n'

export const DEFAULT_SCHEDULE_TIMEZONE = 'Asia/Shanghai'

const DAY_MS = 86_400_000

function wallClockFormat(timeZone: string): Intl.DateTimeFormat | undefined {
  try {
    // Swedish dates are written year first with leading zeros.
    return new Intl.DateTimeFormat('sv-SE', { timeZone, dateStyle: 'short', timeStyle: 'short', hourCycle: 'h23' })
  } catch {
    // The platform does not know the zone.
    return undefined
  }
}

export const isKnownTimeZone = (zone: string): boolean => wallClockFormat(zone) !== undefined

/** "YYYY-MM-DDTHH:MM" on the zone's clocks; empty for an invalid instant or an unknown zone. */
export function toZonedLocalInput(instant: string | null | undefined, zone: string): string {
  const time = Date.parse(instant ?? '')
  return Number.isNaN(time) ? '' : (wallClockFormat(zone)?.format(time).replace(' ', 'T') ?? '')
}

/** A wall time that occurs twice gives its first instant; one that daylight saving skips is an error. */
export function zonedWallTimeToInstant(wallTime: string, zone: string, t: Translate): string {
  const asUtc = Date.parse(`${wallTime}:00Z`)
  if (Number.isNaN(asUtc) || !new Date(asUtc).toISOString().startsWith(wallTime) || !isKnownTimeZone(zone)) {
    throw new Error(t('请选择有效的日期和时间。', '請選擇有效的日期和時間。', 'Choose a valid date and time.'))
  }
  const wallTimeAt = (time: number) => toZonedLocalInput(new Date(time).toISOString(), zone)
  const offsetAt = (time: number) => Date.parse(`${wallTimeAt(time)}:00Z`) - time
  // The offsets of the day before and the day after cover both sides of any clock change.
  const candidates = [asUtc - DAY_MS, asUtc + DAY_MS].map((time) => asUtc - offsetAt(time))
  const instant = candidates.find((time) => wallTimeAt(time) === wallTime)
  if (instant !== undefined) return new Date(instant).toISOString()
  throw new Error(
    t(
      '因夏令时切换，该当地时间不存在，请选择其他时间。',
      '因日光節約時間切換，該當地時間不存在，請選擇其他時間。',
      'This local time does not exist because of a daylight saving change. Choose another time.',
    ),
  )
}

export function formatScheduleTime(
  instant: string | null | undefined,
  zone: string | null | undefined,
  locale: ResearchLocale,
  t: Translate,
): string {
  if (!instant) return t('无', '無', 'None')
  const date = new Date(instant)
  if (Number.isNaN(date.getTime())) return instant
  const timeZone = zone || DEFAULT_SCHEDULE_TIMEZONE
  const style = { dateStyle: 'medium', timeStyle: 'short', hourCycle: 'h23' } as const
  try {
    return date.toLocaleString(locale, { ...style, timeZone })
  } catch {
    // The platform does not know the zone.
    return date.toLocaleString(locale, style)
  }
}
