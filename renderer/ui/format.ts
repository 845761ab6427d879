import { shownSign, withoutZeroSign } from '@/renderer/utils/shown-figures'
import { isFiniteNumber } from '@/renderer/utils/values'

/** Services may send numbers as strings. */
type Value = number | string | null | undefined

/** Also true of a list, a record or a flag that a service sent in a figure's place. */
const isMissing = (value: Value): value is null | undefined | '' =>
  value === '' || (typeof value !== 'string' && typeof value !== 'number')

// Formatters are cached: creating one costs as much as a hundred calls, and tables hold thousands of numbers.
const formatters = new Map<string, Intl.NumberFormat>()

function grouped(value: number, least: number, most = least): string {
  const key = `${least}-${most}`
  let formatter = formatters.get(key)
  if (!formatter) {
    formatter = new Intl.NumberFormat('zh-CN', { minimumFractionDigits: least, maximumFractionDigits: most })
    formatters.set(key, formatter)
  }
  return formatter.format(value)
}

/** Shared by most formats: "—" for a missing or non-numeric value, and no sign where only zeros are left of it. */
function shown(value: Value, write: (value: number) => string): string {
  const number = isMissing(value) ? NaN : Number(value)
  return isFiniteNumber(number) ? withoutZeroSign(write(number)) : '—'
}

const plus = (value: number) => (value > 0 ? '+' : '')

/** Account list: 1,234.50 with a short "-" when missing; keeps a "%" and prints any other text as it is. */
export function formatAmount(value: Value): string {
  if (isMissing(value)) return '-'
  const text = String(value)
  const number = parseFloat(text.replace('%', ''))
  if (Number.isNaN(number)) return text
  return `${withoutZeroSign(grouped(number, 2))}${text.includes('%') ? '%' : ''}`
}

/** ¥1,234.50; the minus follows the currency sign: ¥-1,234.50. */
export const formatMoney = (value: Value) => shown(value, (number) => `¥${grouped(number, 2)}`)

/** +¥1,234.50 or -¥1,234.50: the sign leads. */
export const formatSignedMoney = (value: Value) =>
  shown(value, (number) => `${number < 0 ? '-' : plus(number)}¥${grouped(Math.abs(number), 2)}`)

/** +1,234.50: no currency sign. */
export const formatSignedAmount = (value: Value, decimals = 2) =>
  shown(value, (number) => plus(number) + grouped(number, decimals))

/** +1,235: no decimals, and what is missing counts as 0. */
export const formatWholeAmount = (value: Value) => formatSignedAmount(value || 0, 0)

/** 1234.50: no grouping. */
export const formatDecimal = (value: Value, decimals = 2) => shown(value, (number) => number.toFixed(decimals))

/** A ratio: 0.0125 is +1.25%. */
export const formatPercent = (value: Value) => shown(value, (number) => `${plus(number)}${(number * 100).toFixed(2)}%`)

function netSide(lots: number): string {
  if (lots > 0) return '净多 '
  return lots < 0 ? '净空 ' : ''
}

/** 净多 3 手, 净空 3 手, 0 手. */
export const formatNetLots = (value: Value) => shown(value, (lots) => `${netSide(lots)}${Math.abs(lots)} 手`)

/** CLI tables: up to the given number of decimals, without trailing zeros. */
export const formatCliNumber = (value: Value, decimals: number) =>
  shown(value, (number) => grouped(number, 0, decimals))

/** 2026-01-05T08:56:12.345 as 2026-01-05 08:56:12, in the zone it came in. */
export const formatDateTimeText = (value: string | null | undefined) =>
  isMissing(value) ? '—' : String(value).replace('T', ' ').slice(0, 19)

/** 2026-01-05 08:10:00 in local time; nothing for a time that is missing or cannot be read. */
export function formatDateTime(time: string | number | Date | null | undefined): string {
  // A date without a time is parsed as local midnight, not UTC.
  const date = new Date(typeof time === 'string' ? time.replace(/^(\d{4}-\d\d-\d\d)$/, '$1T00:00') : (time ?? NaN))
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleString('sv-SE')
}

const CLOCK = {
  timeZone: 'Asia/Shanghai',
  hourCycle: 'h23',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
} as const
const beijingClock = new Intl.DateTimeFormat('zh-CN', CLOCK)
const beijingTime = new Intl.DateTimeFormat('zh-CN', { ...CLOCK, year: 'numeric', month: '2-digit', day: '2-digit' })

/** Beijing time, 2024/03/05 21:04:09, from a time that is UTC unless it names a zone. */
export function formatCliTime(value: string | null | undefined): string {
  if (isMissing(value)) return '—'
  const text = String(value).replace(' ', 'T')
  const time = new Date(/(z|[+-]\d\d:?\d\d)$/i.test(text) ? text : `${text}Z`)
  if (Number.isNaN(time.getTime())) return value
  return beijingTime.format(time)
}

/** The time only, 21:04:09, in Beijing time. */
export const formatBeijingClock = (time: Date) => beijingClock.format(time)

/** 20260105 as 2026-01-05; any other text stays. */
export const formatTradingDay = (value: Value) =>
  isMissing(value) ? '—' : String(value).replace(/^(\d{4})(\d\d)(\d\d)$/, '$1-$2-$3')

/** The class that colours a gain or a loss. It goes by the shown text, as what rounds to zero has no colour. */
export function profitTone(shownText: string): 'rise' | 'fall' | undefined {
  const sign = shownSign(shownText)
  if (sign === 0) return undefined
  return sign > 0 ? 'rise' : 'fall'
}

/** The shown text of a gain or a loss with its colour. */
export const withProfitTone = (text: string) => ({ text, tone: profitTone(text) })

/** Splits a formatted amount into the parts that a key figure styles differently; other strings stay whole. */
export function splitFigure(text: string): { sign: string; currency: string; whole: string; rest: string } {
  const [, sign = '', currency = '', whole = text, rest = ''] = /^([+-]?)(¥?)(-?[\d,]+)(\.\d+)?$/.exec(text) ?? []
  return { sign, currency, whole, rest }
}
