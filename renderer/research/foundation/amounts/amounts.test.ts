/*
 * Pins down the exact decimal arithmetic and the texts built on it: parsing limits, comparison,
 * sums, credits, yuan prices, bills and rounding. Most tables pair an input with its expected
 * text, and invalid input must give a dash, null or undefined instead of a wrong number. Amounts
 * are mostly given as text, because the parsers for amounts on the wire refuse numbers unless they
 * say otherwise.
 */
import { expect, test } from 'vitest'
import { billingDisplay, hasNoSearchCost, inputTokensWithCache, netCredits } from './billing'
import { formatCredits, formatLocaleCredits, formatYuanDecimal } from './credits'
import { addDecimalStrings, compareDecimalText, parseDecimalAmount, parseDecimalString } from './exact-decimal'
import { formatDecimal, roundDecimalHalfUp } from './rounding'

// Two limits apply: the exponent may not exceed 10,000 either way, nor may the resulting scale.
// "1.5e-9999" has one fraction digit and lands on scale 10,000, while "1.25e-9999" has two and
// lands on 10,001. The sign of "-0" is lost because a bigint has no negative zero.
test.each<[unknown, [bigint, number] | undefined]>([
  ['-0', [0n, 0]],
  [' +1.50e1 ', [150n, 1]],
  ['5.', [5n, 0]],
  ['1e3', [1000n, 0]],
  ['1e-10000', [1n, 10_000]],
  ['1.5e-9999', [15n, 10_000]],
  ['1.25e-9999', undefined],
  ['1e10001', undefined],
  ['1,000', undefined],
  ['.5', undefined],
  ['0x10', undefined],
  ['1.2.3', undefined],
  ['', undefined],
  [1, undefined],
])('decimal text %j', (text, parts) =>
  expect(parseDecimalString(text)).toEqual(parts && { coefficient: parts[0], scale: parts[1] }),
)

// Numbers are accepted here through their text. NaN fails as the text "NaN", and null because it
// is not text at all.
test('amounts are never below zero', () => {
  expect(parseDecimalAmount(0.1)).toEqual({ coefficient: 1n, scale: 1 })
  expect([-1, '-1', NaN, null].map(parseDecimalAmount)).toEqual([null, null, null, null])
})

// Different spellings of one value must compare as equal, and a difference in the twentieth
// decimal must still count. An invalid side gives undefined, which is not the same as 0.
test.each([
  ['0.000', '0', 0],
  ['1e2', '100.0', 0],
  ['-0.01', '0', -1],
  ['0.30000000000000000001', '0.3', 1],
  ['', '0', undefined],
  [0, '0', undefined],
])('%j against %j', (a, b, order) => expect(compareDecimalText(a, b)).toBe(order))

// The last sum has more digits than a double can hold, so any detour through Number would change
// it.
test('sums stay exact', () => {
  expect(addDecimalStrings('0.1', '0.2')).toBe('0.3')
  expect(addDecimalStrings('1.50', '2.50')).toBe('4')
  expect(addDecimalStrings('12345678901234567890.1', '0')).toBe('12345678901234567890.1')
})

// Rounding happens at the fourth decimal, after the division: 0.00004 is 0.4 of the last place and
// vanishes, 0.00005 is exactly half and goes up. A divisor must be a positive integer.
test.each<[unknown, number, string]>([
  ['1234.56789', 1, '1,234.5679 算力'],
  ['0.00004', 1, '0 算力'],
  ['0.00005', 1, '0.0001 算力'],
  ['+7.', 1, '7 算力'],
  ['10', 3, '3.3333 算力'],
  ['2', 3, '0.6667 算力'],
  ['-1', 1, '—'],
  ['1', 0, '—'],
  ['1', 1.5, '—'],
  [1, 1, '—'],
])('%j Credits over %j', (amount, divisor, text) => expect(formatCredits(amount, divisor)).toBe(text))

// Prices, unlike credits, may be negative and are not rounded, but an exponent is written out and
// trailing zeros go.
test.each([
  ['1.2300', '¥1.23'],
  ['-0.00', '¥0'],
  ['-12.5', '¥-12.5'],
  ['1.5e-3', '¥0.0015'],
  ['1e3', '¥1000'],
  [' ', '—'],
])('%j yuan', (amount, text) => expect(formatYuanDecimal(amount)).toBe(text))

// A refund above the charge, or a missing one, leaves the net cost unknown.
test.each([
  ['10.50', '0.5', '10'],
  ['1', '1.000', '0'],
  ['1', '2', null],
  ['1', undefined, null],
])('charged %j and refunded %j', (charged_credits, refunded_credits, net) =>
  expect(netCredits({ charged_credits, refunded_credits })).toBe(net),
)

const five = { charged_credits: '5', refunded_credits: '0' }
// The charge is the same throughout, so the rows show which field wins. A disabled or free bill
// hides the charge of 5, and a refund of 7 against it shows a dash even though the bill is
// settled.
test.each([
  [{ ...five, billing_mode: 'off' }, '0 Credits', '计费关闭'],
  [{ ...five, billing_status: 'FREE' }, '0 Credits', undefined],
  [{ ...five, billing_status: 'settled', refunded_credits: '7' }, '—', undefined],
  [{ ...five, billing_status: 'needs_review' }, '5 Credits', '未结算 · 待复核'],
  [{ ...five, billing_mode: 'enforced', status: 'running' }, '5 Credits', '未结算'],
  [{ ...five, billing_mode: 'enforced', status: 'succeeded' }, '5 Credits', '结算状态未知'],
])('the bill %o', (run, value, note) => expect(billingDisplay(run, 'en')).toEqual({ value, note }))

// A missing amount, or a number where text is expected, does not confirm a zero cost.
test('a cost line is only omitted when the bill confirms there is no cost', () => {
  expect(hasNoSearchCost({ search_count: 0, search_amount: '0.0000' })).toBe(true)
  expect(hasNoSearchCost({ search_count: 0 })).toBe(false)
  expect(hasNoSearchCost({ search_count: 0, search_amount: 0 })).toBe(false)
  expect(inputTokensWithCache({ input: 10, cacheRead: 5, cacheWrite: 0 })).toBe(15)
  expect(inputTokensWithCache({ input: 10, cacheRead: 5, cacheWrite: null })).toBeUndefined()
  expect(formatLocaleCredits('12.5', 'zh-TW')).toBe('12.5 算力')
})

// Halves move away from zero on both sides. Trailing zeros survive only when a digit count is
// passed, as in "1.50".
test.each<[number, boolean, number | undefined, string]>([
  [1.00005, false, undefined, '1.0001'],
  [-1.00005, false, undefined, '-1.0001'],
  [2.5, false, 0, '3'],
  [1.5, false, 2, '1.50'],
  [-0.00001, false, undefined, '0'],
  [-0.00001, true, undefined, '-0'],
  [1e21, false, undefined, '1000000000000000000000'],
  [0.1 + 0.2, false, undefined, '0.3'],
])('%d rounded (sign kept: %s, digits: %s)', (value, keepSign, digits, text) =>
  expect(roundDecimalHalfUp(value, keepSign, digits)).toBe(text),
)

// Text with at most four decimals comes back as it was, but an exponent, a ratio or a digit count
// forces reformatting. "-1,23" is not valid grouping and so is treated as plain text.
test.each<[unknown, object, string]>([
  ['0.12345', {}, '0.1235'],
  ['0.1234', {}, '0.1234'],
  ['1,234.56789', {}, '1234.5679'],
  ['12.5%', { percent: true }, '12.5%'],
  ['0.123456', { percent: true }, '12.3456%'],
  [0.1, { percent: true }, '10%'],
  ['1e-7', {}, '0'],
  ['.5', { fractionDigits: 2 }, '0.50'],
  ['-1,23', {}, '-1,23'],
  ['n/a', {}, 'n/a'],
  ['2026-01-05', {}, '2026-01-05'],
  ['', {}, '—'],
  [null, {}, '—'],
  [{}, {}, '—'],
])('%j shown with %o', (value, format, text) => expect(formatDecimal(value, format)).toBe(text))
