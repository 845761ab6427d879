/*
 * Checks the formatting of durations, times, sizes and token counts, and the order of markets,
 * against literal expected texts. The cases sit mostly at the edges: just below a unit, zero,
 * negative, missing and unreadable input. Time zone and current time are fixed where a result
 * depends on them.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  formatDuration,
  formatDurationText,
  formatGiB,
  formatMemoryGiB,
  formatServerDateTime,
  formatTokenCountShort,
  formatUtc8DateTime,
  localizeDurationUnits,
  runDuration,
} from './formats'
import { defaultMarket, orderedMarkets } from './markets'

afterEach(() => vi.unstubAllEnvs())

const SECOND = 1000
const HOUR = 3600 * SECOND

// Durations are cut to whole seconds, never rounded up: one millisecond short of an hour is still
// 59 minutes 59 seconds. From an hour on, the short form drops the seconds that the whole form
// keeps.
test.each([
  [999, '< 1 秒', '0 秒'],
  [61 * SECOND, '1 分 1 秒', '1 分钟 1 秒'],
  [HOUR - 1, '59 分 59 秒', '59 分钟 59 秒'],
  [HOUR, '1 小时', '1 小时'],
  [25 * HOUR + 61 * SECOND, '25 小时 1 分', '25 小时 1 分钟 1 秒'],
  [-1, '—', '—'],
  [NaN, '—', '—'],
  [null, '—', '—'],
])('%d ms', (ms, short, whole) =>
  expect({ formatDuration: formatDuration(ms), formatDurationText: formatDurationText(ms, 'zh-CN') }).toEqual({
    formatDuration: short,
    formatDurationText: whole,
  }),
)

test('units of time in other languages', () => {
  expect(localizeDurationUnits('2 小时 5 分', 'en')).toBe('2 hr 5 min')
  expect(formatDurationText(2 * HOUR + 61 * SECOND, 'en')).toBe('2 hr 1 min 1 sec')
  expect(formatDurationText(2 * HOUR + 61 * SECOND, 'zh-TW')).toBe('2 小時 1 分鐘 1 秒')
  expect(localizeDurationUnits('< 1 秒', 'zh-TW')).toBe('< 1 秒')
  expect(localizeDurationUnits('1 小时', 'zh-TW')).toBe('1 小時')
})

test('a run counts until it ends', () => {
  const start = '2026-03-01T09:00:00Z'
  const later = (ms: number) => Date.parse(start) + ms
  expect(runDuration('running', start, null, later(90 * SECOND))).toBe('1 分 30 秒')
  // Statuses are matched exactly, so the upper-case one is not live and lacks an end time.
  expect(runDuration('RUNNING', start, null, later(90 * SECOND))).toBe('—')
  expect(runDuration('succeeded', start, '2026-03-01T12:00:00Z')).toBe('3 小时')
  // An end before the start gives a negative duration, shown as a dash.
  expect(runDuration('succeeded', start, '2026-03-01T08:00:00Z')).toBe('—')
})

test('server times without a zone are UTC', () => {
  // Puts the local zone at UTC+8, so 09:30 read as UTC shows as 17:30.
  vi.stubEnv('TZ', 'Asia/Shanghai')
  const shown = (value: unknown) => formatServerDateTime(value, 'zh-CN', { hour: '2-digit', minute: '2-digit' })
  expect(shown('2025-03-01 09:30:00')).toBe('17:30')
  expect(shown('2025-03-01T09:30:00+08:00')).toBe('09:30')
  expect(shown('2025-03-01T16:05')).toBe('00:05')
  expect(shown('yesterday')).toBeNull()
  expect(shown(null)).toBeNull()
  expect(runDuration('running', '2025-03-01 09:30:00', null, Date.parse('2025-03-01T09:30:05Z'))).toBe('5 秒')
  expect(formatUtc8DateTime('2024-01-31T16:30:05Z')).toBe('2024-02-01 00:30:05')
  // Zero counts as no time, not as the start of 1970.
  expect(formatUtc8DateTime(0)).toBe('—')
  expect(formatUtc8DateTime('x')).toBe('—')
})

test('sizes', () => {
  const GIB = 1024 ** 3
  // A fractional or negative byte count is refused rather than rounded.
  expect([1.5 * GIB, 0, 2048 * GIB, 1.5, -1].map(formatGiB)).toEqual(['1.5 GiB', '0 GiB', '2,048 GiB', '—', '—'])
  expect(formatMemoryGiB(1.25 * GIB)).toBe('1.3 GiB')
  expect(formatMemoryGiB(-1)).toBe('未记录')
})

// Chinese texts round to hundreds of tokens first: 99,999,949 becomes 999,999 hundreds and stays
// in 万, while 99,999,950 becomes 1,000,000 hundreds and moves to 亿. English picks the unit before
// rounding, hence "1000K" for 999,999.
test.each([
  [99, '<0.01 万', '99 tokens'],
  [12_345, '1.23 万', '12.35K tokens'],
  [999_999, '100 万', '1000K tokens'],
  [99_999_949, '9999.99 万', '100M tokens'],
  [99_999_950, '1 亿', '100M tokens'],
  [null, '—', '—'],
])('%d tokens', (count, chinese, english) =>
  expect({
    chinese: formatTokenCountShort(count, 'zh-CN'),
    english: formatTokenCountShort(count, 'en'),
  }).toEqual({ chinese, english }),
)

// "crypto" is left out of the ordered list, so as a default it gives way to "hk". With no markets
// at all, the default is "stock".
test('markets keep a fixed order, and the first replaces an unknown default', () => {
  const capabilities = { markets: ['us', 'crypto', 'hk'], default_market: 'crypto' }
  expect(orderedMarkets(capabilities)).toEqual(['hk', 'us'])
  expect(defaultMarket(capabilities)).toBe('hk')
  expect(defaultMarket({ markets: [], default_market: 'hk' })).toBe('stock')
})
