/*
 * Pins down how times, amounts, trades, log items, dividends and errors are read and shown, mostly
 * as tables of input and expected text. Most cases rely on the default zh-CN locale. The last test
 * changes the current locale, which is shared state, and puts it back when it finishes.
 */
import { expect, onTestFinished, test } from 'vitest'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { setCurrentLocale } from '@/renderer/research/foundation/messages/locale'
import { formatMoney, formatNumber, formatPrice, priceDigits } from './formatters'
import { runStatusLabel, tradeSideLabel } from './labels'
import { logRowOf } from './logs'
import { formatMarketTime, marketDayKey, zonedWallClockToDate } from './market-time'
import { errorText } from './readers'
import { cashDividendsFromPage } from './rows'

// A bare date is never moved between zones, and a time without a zone is already local. An instant
// is converted: 01:30 UTC is 09:30 in Shanghai but 20:30 of the day before in New York.
test.each([
  ['2024-03-01', 'us', '2024/03/01'],
  ['2024-03-01 09:30', 'us', '2024/3/1 09:30:00'],
  ['2024-01-02T01:30:00Z', 'stock', '2024/1/2 09:30:00'],
  ['2024-01-02T01:30:00Z', 'us', '2024/1/1 20:30:00'],
  ['2024-01-01T16:00:00Z', 'hk', '2024/1/2 00:00:00'],
  [Date.parse('2024-01-02T01:30:00Z'), 'stock', '2024/1/2 09:30:00'],
  ['soon', 'stock', 'soon'],
  [null, 'stock', '—'],
])('shows the time %s in the %s market as %s', (value, market, shown) => {
  expect(formatMarketTime(value, market)).toBe(shown)
})

test('English names the month of a time', () => {
  expect(formatMarketTime('2024-01-03 09:30', 'us', 'en')).toBe('Jan 3, 2024, 09:30:00')
})

test('reads a wall clock on both sides of a daylight-saving change', () => {
  const instant = (text: string) => zonedWallClockToDate(text, 'America/New_York')?.toISOString()
  // Clocks go forward at 02:00 on this day, so 01:30 is still five hours behind UTC and 03:30 is
  // only four.
  expect(instant('2024-03-10 01:30')).toBe('2024-03-10T06:30:00.000Z')
  // The first correction of five hours lands on 08:30 UTC, which shows as 04:30, and the second
  // takes one hour back. The fraction is cut to whole milliseconds.
  expect(instant('2024-03-10T03:30:00.1234')).toBe('2024-03-10T07:30:00.123Z')
  expect(instant('2024-03-10')).toBeUndefined()
  // It is 22:00 on the previous day in New York.
  expect(marketDayKey(Date.parse('2024-03-10T03:00:00Z'), 'us')).toBe('2024-03-09')
})

test('formats only what is a number', () => {
  expect(formatMoney('1234.5')).toBe('¥1,234.50')
  expect(formatMoney(-2, 'hk')).toBe('-HK$2.00')
  // The larger digit limit lets all six decimals through, where the default would stop at two.
  expect(formatMoney(0.123456, 'us', 'en', 12)).toBe('$0.123456')
  expect(formatMoney(true)).toBe('—')
  expect([12, 2.433, 0.12345].map((price) => formatPrice(price))).toEqual(['¥12.00', '¥2.433', '¥0.1235'])
  // Rounding to four digits first turns 0.30000000000000004 into 0.3, so float noise adds no
  // digits, and the result is never below two.
  expect([[12, 3.5], [12, 2.433], [0.1 + 0.2], [1.23456]].map(priceDigits)).toEqual([2, 3, 2, 4])
  expect(formatNumber(' ')).toBe('—')
  expect(formatNumber('12', { percent: true })).toBe('1,200%')
})

// A futures label needs both a verb and an opening or closing sign, so a bare 'sell' keeps its raw
// text but still has a tone.
test.each([
  [{ side: 'buy', offset: 'close_today' }, 'future', '买平', 'positive'],
  [{ side: 'Sell_Close' }, 'future', '卖平', 'negative'],
  [{ direction: '卖开' }, 'future', '卖开', 'negative'],
  [{ side: 'long', position_effect: '开仓', market: 'futures' }, undefined, '买开', 'positive'],
  [{ side: 'sell' }, 'future', 'sell', 'negative'],
  [{ side: 'BUY', offset: 'close' }, 'stock', '买入', 'positive'],
  [{ direction: '賣出' }, 'hk', '賣出', 'negative'],
  [{ action: 'hold' }, 'stock', 'hold', undefined],
  [null, 'stock', '—', undefined],
])('labels the trade %j in the %s market', (trade, market, label, tone) => {
  // `toEqual` ignores undefined properties, so an expected tone of undefined matches a result
  // without that key.
  expect(tradeSideLabel(trade, market)).toEqual({ label, tone })
})

// Brackets that hold no level or date must stay in the message, and a level on the item beats one
// in its text.
test.each([
  ['2024-01-02 09:30:00 [INFO] bought 100', '2024/1/2 09:30:00', 'INFO', 'bought 100'],
  ['[2024-01-02T01:30:00Z] [warning] slow', '2024/1/2 09:30:00', 'WARN', 'slow'],
  ['2024-01-02 09:30:00 [note] x', '—', '—', '2024-01-02 09:30:00 [note] x'],
  ['[step 1] warming up', '—', '—', '[step 1] warming up'],
  ['{"ts":"2024-01-02","level":"error","msg":"no bars"}', '2024/01/02', 'ERROR', 'no bars'],
  [{ level: 'warning', message: '[ERROR] x' }, '—', 'WARN', 'x'],
  [{ cash: 5 }, '—', '—', '{"cash":5}'],
])('reads the log item %j', (item, time, level, message) => {
  expect(logRowOf(item)).toEqual({ time, level, message })
})

test('takes dividends only from the account summary of the same run', () => {
  // The second dividend has no symbol and is dropped.
  const page = { run_id: 'a', field: 'account_summary', rows: [{ cash_dividends: [{ symbol: 'X', amount: 3 }, {}] }] }
  expect(cashDividendsFromPage(page, 'a')).toEqual([{ symbol: 'X', amount: 3 }])
  expect(cashDividendsFromPage(page, 'b')).toBeNull()
  expect(cashDividendsFromPage({ ...page, field: 'trades' }, 'a')).toBeNull()
  // An empty list is an answer, unlike null. `data` is searched before `rows`, so its empty list
  // wins over the filled one.
  expect(cashDividendsFromPage({ ...page, data: { cash_dividends: [] } }, 'a')).toEqual([])
})

test('puts failures and unknown statuses into words', () => {
  expect(['SUCCEEDED', 'constructor', null].map((status) => runStatusLabel(status, 'en'))).toEqual([
    'Completed',
    'constructor',
    '未知',
  ])
  expect(errorText(null)).toBe('请求失败，请稍后重试。')
  // Registered before the switch, so the locale is restored even if an assertion below fails.
  onTestFinished(() => setCurrentLocale('zh-CN'))
  setCurrentLocale('en')
  // The English result shows that the error's own Chinese message is not what gets displayed.
  const offline = new ApiError('因子请求失败，请稍后重试。', 0, { error_code: 'network_error' })
  expect([offline, null].map(errorText)).toEqual([
    'The network connection is unavailable. Check your connection and try again.',
    'The request failed. Please try again later.',
  ])
})
