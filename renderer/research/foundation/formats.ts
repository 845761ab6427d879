import { isNonNegative, isSafeCount } from '@/renderer/utils/values'
import { serverTime } from './server-time'

const HOUR_MS = 3_600_000
const GIB = 1024 ** 3

/** English names the month: "1/3/2024" is another day in Hong Kong than in the United States. */
export const dateTimeStyle = (locale: string) =>
  ({ dateStyle: locale === 'en' ? 'medium' : 'short', timeStyle: 'medium' }) as const

/** The English word for what is counted. */
export const plural = (count: unknown, one: string, many = `${one}s`): string => (Number(count) === 1 ? one : many)

/** The time in the zone of this computer. */
export function formatServerDateTime(
  value: unknown,
  locale: string,
  options: Intl.DateTimeFormatOptions = dateTimeStyle(locale),
): string | null {
  if (typeof value !== 'string' && typeof value !== 'number') return null
  const time = new Date(typeof value === 'number' ? value : serverTime(value))
  if (Number.isNaN(time.getTime())) return null
  return time.toLocaleString(locale, { ...options, hour12: undefined, hourCycle: 'h23' })
}

/** The wall time in UTC+8, whatever zone this computer is in. */
export function formatUtc8DateTime(value: string | number | null | undefined): string {
  const time = new Date(value ? new Date(value).getTime() + 8 * HOUR_MS : NaN)
  if (Number.isNaN(time.getTime())) return '—'
  const two = (part: number) => String(part).padStart(2, '0')
  const date = `${time.getUTCFullYear()}-${two(time.getUTCMonth() + 1)}-${two(time.getUTCDate())}`
  return `${date} ${two(time.getUTCHours())}:${two(time.getUTCMinutes())}:${two(time.getUTCSeconds())}`
}

/** How long a run took: its two largest units, "分" for minutes. */
export function formatDuration(milliseconds: number | null | undefined): string {
  if (!isNonNegative(milliseconds)) return '—'
  const { hours, minutes, seconds } = partsOf(milliseconds)
  if (hours > 0) return `${hours} 小时${minutes > 0 ? ` ${minutes} 分` : ''}`
  if (minutes > 0) return `${minutes} 分${seconds > 0 ? ` ${seconds} 秒` : ''}`
  return seconds > 0 ? `${seconds} 秒` : '< 1 秒'
}

/** How long something was billed for: every unit that is not zero, "分钟" for minutes. */
export function formatDurationText(milliseconds: number | null | undefined, locale: string): string {
  if (!isNonNegative(milliseconds)) return '—'
  const { hours, minutes, seconds } = partsOf(milliseconds)
  const parts = [hours > 0 && `${hours} 小时`, minutes > 0 && `${minutes} 分钟`, seconds > 0 && `${seconds} 秒`]
  return localizeDurationUnits(parts.filter(Boolean).join(' ') || '0 秒', locale)
}

function partsOf(milliseconds: number) {
  const all = Math.floor(milliseconds / 1000)
  return { hours: Math.floor(all / 3600), minutes: Math.floor(all / 60) % 60, seconds: all % 60 }
}

const DURATION_UNITS: Record<string, Record<string, string>> = {
  en: { 小时: 'hr', 分钟: 'min', 分: 'min', 秒: 'sec' },
  'zh-TW': { 小时: '小時', 分钟: '分鐘', 分: '分', 秒: '秒' },
}

/** Localizes the output of `formatDuration`, which always uses Chinese units. */
export function localizeDurationUnits(text: string, locale: string): string {
  const units = DURATION_UNITS[locale]
  return units
    ? text.replace(/(\d+(?:\.\d+)?)\s*(小时|分钟|分|秒)/g, (_, count, unit) => `${count} ${units[unit]}`)
    : text
}

/** A live run's duration counts up until it ends; other statuses need an end time. */
export function runDuration(
  status: unknown,
  createdAt: unknown,
  finishedAt: unknown,
  now: number = Date.now(),
): string {
  const isLive = status === 'queued' || status === 'running'
  const start = serverTime(createdAt)
  const end = isLive ? now : serverTime(finishedAt)
  return formatDuration(end - start)
}

/** Storage sizes: at most two decimals, the same in every locale. */
export const formatGiB = (bytes: unknown): string => (isSafeCount(bytes) ? gibText(bytes, 'en-US', 2) : '—')

/** Memory sizes: at most one decimal, written the locale's way. */
export const formatMemoryGiB = (bytes: unknown, fallback = '未记录', locale = 'zh-CN'): string =>
  isSafeCount(bytes) ? gibText(bytes, locale, 1) : fallback

const gibText = (bytes: number, locale: string, maximumFractionDigits: number) =>
  `${(bytes / GIB).toLocaleString(locale, { maximumFractionDigits })} GiB`

/** Token counts in 万 and 亿. */
function formatTokenCountWan(count: number): string {
  if (count === 0) return '0 万'
  if (count < 100) return '<0.01 万'
  const hundreds = Math.round(count / 100)
  return hundreds < 1_000_000 ? `${hundreds / 100} 万` : `${Math.round(count / 1_000_000) / 100} 亿`
}

/** Token counts in K, M and B for en, in 万 and 亿 or 萬 and 億 elsewhere. A count just below a unit stays in the smaller one. */
export function formatTokenCountLocalized(count: number | null | undefined, locale: string, fallback = '—'): string {
  if (!isNonNegative(count)) return fallback
  if (locale === 'zh-TW') return formatTokenCountWan(count).replace('万', '萬').replace('亿', '億')
  if (locale !== 'en') return formatTokenCountWan(count)
  const [size, unit] = TOKEN_UNITS.find(([from]) => count >= from) ?? [1, '']
  return `${(count / size).toLocaleString('en', { maximumFractionDigits: 2, useGrouping: false })}${unit}`
}

const TOKEN_UNITS = [
  [1_000_000_000, 'B'],
  [1_000_000, 'M'],
  [1000, 'K'],
] as const

/** The same with the word "tokens" in en. */
export function formatTokenCountShort(count: number | null | undefined, locale: string, fallback = '—'): string {
  const text = formatTokenCountLocalized(count, locale, '')
  if (text === '') return fallback
  return locale === 'en' ? `${text} tokens` : text
}
