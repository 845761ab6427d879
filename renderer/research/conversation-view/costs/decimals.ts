/*
 * Calculates with decimal texts through BigInt coefficients, so no sum or product is rounded.
 * Values are checked as they enter, and a result either covers its operands in full or is
 * undefined.
 */
import {
  addDecimalStrings,
  compareDecimalText,
  parseDecimalString,
  formatExactDecimal,
} from '@/renderer/research/foundation/amounts/exact-decimal'

/** Exact arithmetic on decimal texts. A missing, invalid or negative operand gives no result. */
export type Amount = string | undefined

function readAmount(value: unknown) {
  const decimal = parseDecimalString(value)
  return decimal && decimal.coefficient >= 0n ? decimal : undefined
}

const isNonNegativeDecimal = (value: unknown): value is string => readAmount(value) !== undefined

export const amountOf = (value: unknown): Amount => (isNonNegativeDecimal(value) ? value : undefined)

export const exceeds = (a: unknown, b: unknown): boolean => compareDecimalText(a, b) === 1

/**
 * An empty list gives '0'.
 */
export const sumDecimals = (amounts: readonly Amount[]): Amount =>
  amounts.every(isNonNegativeDecimal) ? amounts.reduce(addDecimalStrings, '0') : undefined

/**
 * 1.5 × 0.25 becomes 15 × 25 = 375 at scale 1 + 2 = 3, which reads 0.375.
 */
export function multiplyDecimals(a: unknown, b: unknown): Amount {
  const left = readAmount(a)
  const right = readAmount(b)
  if (!left || !right) return undefined
  return formatExactDecimal({ coefficient: left.coefficient * right.coefficient, scale: left.scale + right.scale })
}
