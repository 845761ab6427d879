/*
 * Formats credit amounts and yuan prices from decimal text without going through floating point.
 * The credit helpers all end in formatCredits and differ only in how they choose divisor and unit.
 */
import {
  divideHalfUp,
  isUnsigned,
  powerOfTen,
  parseDecimalDigits,
  splitDigits,
  formatExactDecimal,
} from './exact-decimal'

const FRACTION_DIGITS = 4

export const creditsUnit = (locale: string): string => (locale === 'en' ? 'Credits' : '算力')

/** A non-negative amount with four decimals and its unit. */
export function formatCredits(amount: unknown, divisor = 1, unit = creditsUnit('zh-CN')): string {
  // The sign is checked first because parseDecimalDigits itself accepts negative text.
  const decimal = isUnsigned(amount) ? parseDecimalDigits(amount) : undefined
  if (!decimal || !Number.isSafeInteger(divisor) || divisor <= 0) return '—'
  // Counts in ten-thousandths with whole numbers: "10" over 3 divides 100000 by 3 and gives 33333,
  // shown as 3.3333.
  const rounded = divideHalfUp(
    decimal.coefficient * powerOfTen(FRACTION_DIGITS),
    BigInt(divisor) * powerOfTen(decimal.scale),
  )
  const [whole, fraction] = splitDigits(rounded, FRACTION_DIGITS)
  const shown = fraction.replace(/0+$/, '')
  // Grouping a bigint keeps every digit of very large amounts.
  return `${BigInt(whole).toLocaleString('en-US')}${shown && `.${shown}`} ${unit}`
}

export const formatCreditsAmount = (amount: unknown, divisor = 1, locale = 'zh-CN'): string =>
  formatCredits(amount, divisor, creditsUnit(locale))

export const formatLocaleCredits = (amount: unknown, locale: string): string => formatCreditsAmount(amount, 1, locale)

/** A unit price: every digit as sent, neither rounded nor grouped, the sign after "¥". */
export function formatYuanDecimal(amount: unknown): string {
  const decimal = parseDecimalDigits(amount)
  return decimal ? `¥${formatExactDecimal(decimal)}` : '—'
}
