/*
 * Checks the formatters for figures and times against tables of inputs and expected texts. A row
 * of the first table holds a function, its inputs and its outputs, matched by position, so a new
 * input needs its text at the same place in the other list.
 */
import { expect, test } from 'vitest'
import * as format from './format'

test.each([
  [
    format.formatAmount,
    [null, '', '12.5%', 'abc', 1234.5, -0.3, -0.004, '88.1x'],
    ['-', '-', '12.50%', 'abc', '1,234.50', '-0.30', '0.00', '88.10'],
  ],
  [format.formatMoney, [null, 0, -1234.5, '12', 'x', -0.004], ['—', '¥0.00', '¥-1,234.50', '¥12.00', '—', '¥0.00']],
  [
    format.formatSignedMoney,
    [undefined, 0, 1234.5, -1234.5, -0.004],
    ['—', '¥0.00', '+¥1,234.50', '-¥1,234.50', '¥0.00'],
  ],
  [format.formatSignedAmount, [null, 0.004, 28460, -12380], ['—', '0.00', '+28,460.00', '-12,380.00']],
  [format.formatWholeAmount, [null, 1234.6, -35], ['0', '+1,235', '-35']],
  [format.formatDecimal, [null, 1234.5], ['—', '1234.50']],
  [format.formatPercent, [null, -0.00004, 0.0125, -0.004], ['—', '0.00%', '+1.25%', '-0.40%']],
  [format.formatNetLots, [null, 3, -3, 0], ['—', '净多 3 手', '净空 3 手', '0 手']],
  [format.formatTradingDay, [null, 20260105, '2026-01-05'], ['—', '2026-01-05', '2026-01-05']],
  [format.profitTone, ['12.5%', '¥-3.00', '0.00%', '-0.00', '—'], ['rise', 'fall', undefined, undefined, undefined]],
] as [(value: unknown) => unknown, unknown[], unknown[]][])('%o', (write, values, texts) => {
  // The arrow passes the value alone. Given directly to map, formatDecimal would take the index as
  // its decimals and write 1234.5 at index 1.
  expect(values.map((value) => write(value))).toEqual(texts)
})

// Without a zone the time is UTC, so 13:04 becomes 21:04; 16:00 UTC is already midnight of the
// next day in Beijing.
test.each([
  ['2024-03-05 13:04:09', '2024/03/05 21:04:09'],
  ['2024-03-05T13:04:09+08:00', '2024/03/05 13:04:09'],
  ['2024-03-05T16:00:00Z', '2024/03/06 00:00:00'],
  ['盘后', '盘后'],
  ['', '—'],
])('CLI time %s is %s', (given, shown) => {
  expect(format.formatCliTime(given)).toBe(shown)
})

test('a key figure is split into sign, currency, integer and decimals; other strings stay whole', () => {
  expect(format.splitFigure('-¥84,120.30')).toEqual({ sign: '-', currency: '¥', whole: '84,120', rest: '.30' })
  expect(format.splitFigure('¥-84.30')).toEqual({ sign: '', currency: '¥', whole: '-84', rest: '.30' })
  expect(format.splitFigure('+18.42%').whole).toBe('+18.42%')
})

// Number([]) is 0 and Number(true) is 1, so without the type check formatMoney would print them as
// amounts.
test.each([[{}], [[]], [true]])('%j in the place of a figure is missing, not 0', (value) => {
  expect([format.formatMoney, format.formatAmount].map((write) => write(value as never))).toEqual(['—', '-'])
})
