/*
 * Runs pastedNumber over two tables: texts that give one normalised number, then texts that give
 * undefined. Every row names a field kind, because the kind decides the reading: "2,5" is 2.5 for
 * PERCENT but refused for MONEY.
 */
import { expect, test } from 'vitest'
import { pastedNumber } from './number-text'

const MONEY = { unit: '', takesDecimalComma: false }
const YUAN = { unit: '元', takesDecimalComma: false }
const PERCENT = { unit: '%', takesDecimalComma: true }
const RATE = { unit: '', takesDecimalComma: true }
/**
 * With this unit, "50万元" loses its whole ending and gives 50, while "500000元" keeps its 元 and is
 * refused.
 */
const TEN_THOUSANDS = { unit: '万元', takesDecimalComma: false }

test.each([
  ['500000', MONEY, '500000'],
  ['000', MONEY, '000'],
  ['\u202d ¥ 1,234,567.80\u202c\u00a0元\r\n', MONEY, '1234567.80'],
  ['￥５００，０００', MONEY, '500000'],
  ['-HK$2.00', MONEY, '-2.00'],
  ['¥-2.00', YUAN, '-2.00'],
  ['$−500', MONEY, '-500'],
  ['–500', MONEY, '-500'],
  ['+120.00%', PERCENT, '120.00'],
  ['２。５％', PERCENT, '2.5'],
  ['2,5', PERCENT, '2.5'],
  ['0,123', RATE, '0.123'],
  ['1,234.5', RATE, '1234.5'],
  ['1.5E+08', MONEY, '1.5E+08'],
  ['50万元', TEN_THOUSANDS, '50'],
])('%j is one number', (text, field, number) => {
  expect(pastedNumber(text, field)).toBe(number)
})

// "1,234" fits both comma patterns for RATE, so it keeps its comma and fails as a plain number.
test.each([
  ['50万', MONEY],
  ['1.2亿', MONEY],
  ['300\t500', MONEY],
  ['300\n500', MONEY],
  ['300 500', MONEY],
  ['2,5', MONEY],
  ['5000,00', MONEY],
  ['1,234', RATE],
  ['1,234,56', RATE],
  ['2.5%\t30%', PERCENT],
  ['2.5%', MONEY],
  ['2.5元', PERCENT],
  ['¥500000', TEN_THOUSANDS],
  ['500000元', TEN_THOUSANDS],
  ['$500', YUAN],
  ['- 500', MONEY],
  ['--500', MONEY],
  ['(500)', MONEY],
  ['1-2', MONEY],
  ['2026-12-29', MONEY],
  ['元', MONEY],
  ['', MONEY],
])('%j is refused', (text, field) => {
  expect(pastedNumber(text, field)).toBeUndefined()
})
