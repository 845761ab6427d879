/** The value coefficient × 10^-scale. A value has many representations, so never compare the fields directly. */
export interface ExactDecimal {
  coefficient: bigint
  scale: number
}

/** The wire format of amounts: sign, digits, fraction, exponent; only the digits are required. */
const DECIMAL = /^([+-]?)(\d+)(?:\.(\d*))?(?:e([+-]?\d+))?$/i
const LIMIT = 10_000

export const powerOfTen = (exponent: number): bigint => 10n ** BigInt(exponent)

/** The base parser; those below only accept less. */
export function parseDecimalDigits(value: unknown): ExactDecimal | undefined {
  const match = typeof value === 'string' ? DECIMAL.exec(value.trim()) : null
  if (!match) return undefined
  const [, sign, whole, fraction = '', exponentText = '0'] = match
  const exponent = Number(exponentText)
  if (Math.abs(exponent) > LIMIT) return undefined
  const digits = BigInt(`${sign === '-' ? '-' : ''}${whole}${fraction}`)
  const scale = fraction.length - exponent
  return scale < 0 ? { coefficient: digits * powerOfTen(-scale), scale: 0 } : { coefficient: digits, scale }
}

/** Signed decimal text. */
export function parseDecimalString(value: unknown): ExactDecimal | undefined {
  const decimal = parseDecimalDigits(value)
  return decimal && decimal.scale <= LIMIT ? decimal : undefined
}

/** Decimal text without a minus sign, or a non-negative number. */
export function parseDecimalAmount(value: unknown): ExactDecimal | null {
  const text = typeof value === 'number' ? String(value) : value
  return isUnsigned(text) ? (parseDecimalString(text) ?? null) : null
}

export const isUnsigned = (text: unknown): boolean => typeof text === 'string' && !text.trimStart().startsWith('-')

/** Both coefficients at the larger of the two scales. */
export function alignDecimals(a: ExactDecimal, b: ExactDecimal): [a: bigint, b: bigint, scale: number] {
  const scale = Math.max(a.scale, b.scale)
  return [a.coefficient * powerOfTen(scale - a.scale), b.coefficient * powerOfTen(scale - b.scale), scale]
}

/** No result when either is invalid: a missing amount is neither equal nor larger. */
export function compareDecimalText(a: unknown, b: unknown): -1 | 0 | 1 | undefined {
  const [first, second] = [parseDecimalString(a), parseDecimalString(b)]
  if (!first || !second) return undefined
  const [left, right] = alignDecimals(first, second)
  if (left === right) return 0
  return left < right ? -1 : 1
}

export { compareDecimalText as compareExactDecimals }

/** The sum of two plain decimal texts that the caller has checked. */
export function addDecimalStrings(a: string, b: string): string {
  const [left, right, scale] = alignDecimals(checked(a), checked(b))
  return formatExactDecimal({ coefficient: left + right, scale })
}

/** The exact product; null when an operand is invalid. Unlike amounts, prices may be numbers or begin with the point. */
export function multiplyDecimal(a: unknown, b: unknown): string | null {
  const [first, second] = [a, b].map((value) => {
    const text = typeof value === 'number' || typeof value === 'string' ? String(value).trim() : ''
    return parseDecimalDigits(text.replace(/^[+-]?(?=\.\d)/, (sign) => `${sign}0`))
  })
  if (!first || !second) return null
  return formatExactDecimal({ coefficient: first.coefficient * second.coefficient, scale: first.scale + second.scale })
}

function checked(text: string): ExactDecimal {
  const decimal = parseDecimalDigits(text)
  if (!decimal) throw new RangeError(`Not a decimal: ${text}`)
  return decimal
}

/** All digits, without trailing zeros of the fraction. */
export function formatExactDecimal({ coefficient, scale }: ExactDecimal): string {
  const [whole, fraction] = splitDigits(coefficient < 0n ? -coefficient : coefficient, scale)
  const shown = fraction.replace(/0+$/, '')
  return `${coefficient < 0n ? '-' : ''}${whole}${shown && `.${shown}`}`
}

export function splitDigits(coefficient: bigint, scale: number): [whole: string, fraction: string] {
  const digits = coefficient.toString().padStart(scale + 1, '0')
  const point = digits.length - scale
  return [digits.slice(0, point), digits.slice(point)]
}

/** Divides two non-negative values and rounds half up to an integer. */
export const divideHalfUp = (numerator: bigint, denominator: bigint): bigint =>
  (2n * numerator + denominator) / (2n * denominator)
