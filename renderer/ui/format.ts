const MISSING = '—'

type Maybe = number | null | undefined
const isMissing = (value: Maybe): value is null | undefined => value == null

const grouped = (least: number, most = least) =>
  new Intl.NumberFormat('zh-CN', { minimumFractionDigits: least, maximumFractionDigits: most })
const WHOLE = grouped(0)
const CENTS = grouped(2)
const UP_TO_4 = grouped(0, 4)

/** ¥1,234.50, and the minus after the sign: ¥-1,234.50. */
export const formatMoney = (value: Maybe) => (isMissing(value) ? MISSING : `¥${CENTS.format(value)}`)

/** ¥1,235: as money without decimals. */
export const formatWholeMoney = (value: Maybe) => (isMissing(value) ? MISSING : `¥${WHOLE.format(value)}`)

/** The sign before the currency: +¥1,234.50, -¥1,234.50, ¥0.00. */
export function formatSignedMoney(value: Maybe): string {
  if (isMissing(value)) return MISSING
  return `${value > 0 ? '+' : value < 0 ? '-' : ''}¥${CENTS.format(Math.abs(value))}`
}

/** +1,234.50 without a currency sign. */
export function formatSignedAmount(value: Maybe, decimals = 2): string {
  if (isMissing(value)) return MISSING
  return `${value > 0 ? '+' : ''}${grouped(decimals).format(value)}`
}

/** +1,235: as a signed amount without decimals, but a missing value is 0. */
export const formatWholeAmount = (value: Maybe) => formatSignedAmount(value ?? 0, 0)

/** 1234.50: a fixed count of decimals, no grouping. */
export const formatDecimal = (value: Maybe, decimals = 2) => (isMissing(value) ? MISSING : value.toFixed(decimals))

/** 0.0125 is +1.25%. */
export const formatPercent = (value: Maybe) =>
  isMissing(value) ? MISSING : `${value > 0 ? '+' : ''}${(value * 100).toFixed(2)}%`

/** 1,200 or 0.5: at most four decimals. */
export const formatQuantity = (value: Maybe) => (isMissing(value) ? MISSING : UP_TO_4.format(value))

/** 2026-01-05 08:10:00 in local time; nothing for a time that is missing or cannot be read. */
export function formatDateTime(time: string | number | null | undefined): string {
  // A date alone is read as midnight here, not in Greenwich.
  const date = new Date(typeof time === 'string' ? time.replace(/^(\d{4}-\d\d-\d\d)$/, '$1T00:00') : (time ?? NaN))
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleString('sv-SE')
}
