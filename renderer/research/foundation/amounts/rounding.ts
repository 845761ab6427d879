/*
 * Rounds numbers and displayed decimal text half away from zero, with four decimals by default.
 * Both entry points parse the unsigned digits into an exact decimal and hand the sign separately
 * to roundedText, which does the rounding. Input that cannot be parsed is returned as text.
 */
import { divideHalfUp, powerOfTen, parseDecimalDigits, splitDigits, type ExactDecimal } from './exact-decimal'

const DEFAULT_DIGITS = 4

/** Also allows a leading or trailing point, and thousands separators. */
const DISPLAYED_DECIMAL = /^([+-]?)(?=\.?\d)(\d{1,3}(?:,\d{3})+|\d*)(?:\.(\d*))?(e[+-]?\d+)?$/i

/**
 * Rounds half away from zero. Trailing zeros are only kept when a digit count is given.
 * @public
 */
export function roundDecimalHalfUp(value: number, preserveNegativeSign = false, digits?: number): string {
  // Works on the digits that String prints, not on the binary value. NaN and Infinity do not parse
  // and come back as their names.
  const decimal = parseDecimalDigits(String(Math.abs(value)))
  if (!decimal) return String(value)
  return roundedText(decimal, value < 0 || Object.is(value, -0), preserveNegativeSign, digits)
}

function roundedText(decimal: ExactDecimal, isNegative: boolean, preserveNegativeSign: boolean, digits?: number) {
  const places = digits ?? DEFAULT_DIGITS
  // 1.00005 is 100005 at scale 5. Scaled to four places it is 10000.5, which rounds up to 10001
  // and reads "1.0001".
  const rounded = divideHalfUp(decimal.coefficient * powerOfTen(places), powerOfTen(decimal.scale))
  const [whole, fraction] = splitDigits(rounded, places)
  const shown = digits === undefined ? fraction.replace(/0+$/, '') : fraction
  // A negative value that rounds to zero loses its sign unless the caller asks to keep it.
  const sign = isNegative && (rounded !== 0n || preserveNegativeSign) ? '-' : ''
  return `${sign}${whole}${shown && `.${shown}`}`
}

export interface DecimalFormat {
  /** The value is a ratio, unless it already ends in "%". */
  percent?: boolean
  preserveNegativeSign?: boolean
  fractionDigits?: number
}

/** Shortens long decimals; short ones and non-numbers are returned unchanged. */
export function formatDecimal(value: unknown, format: DecimalFormat = {}): string {
  // This covers null too, whose typeof is "object".
  if (typeof value === 'object' || value === undefined || value === '') return '—'
  const asCame = String(value)
  const text = asCame.trim()
  const isPercentText = text.endsWith('%')
  const match = DISPLAYED_DECIMAL.exec(isPercentText ? text.slice(0, -1).trimEnd() : text)
  if (!match) return asCame
  const [, sign, whole, fraction = '', exponent = ''] = match
  // Without separators and with a leading zero, the text fits the stricter parser: ".5" becomes
  // "0.5".
  const plain = `${whole.replaceAll(',', '') || '0'}.${fraction}${exponent}`
  const decimal = Number.isFinite(Number(plain)) ? parseDecimalDigits(plain) : undefined
  if (!decimal) return asCame

  const { percent = false, preserveNegativeSign = false, fractionDigits } = format
  const isRatio = percent && !isPercentText
  // A digit count that is not an integer from 0 to 20 is ignored, which brings back the default.
  const places =
    Number.isInteger(fractionDigits) && fractionDigits! >= 0 && fractionDigits! <= 20 ? fractionDigits : undefined
  if (places === undefined && fraction.length <= DEFAULT_DIGITS && exponent === '' && !isRatio) return asCame
  // The factor goes into the coefficient, so 0.123456 becomes exactly 12.3456.
  const shown = isRatio ? { ...decimal, coefficient: decimal.coefficient * 100n } : decimal
  return roundedText(shown, sign === '-', preserveNegativeSign, places) + (percent || isPercentText ? '%' : '')
}
