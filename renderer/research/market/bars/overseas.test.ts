/*
 * Checks how served minutes, served period bars and live quotes combine into a series, period bars
 * and a snapshot. The cases hinge on which source is newer and whether the minutes reach up to the
 * clock, so the clock is set before each test and released afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MarketBar } from '../api/records'
import { at, bar, quote } from '../testing/fixtures'
import { aggregatePeriodBars, applyTickToPeriodBar } from './overseas-bars'
import { applyTickToIntraday, mergeIntradayPayload } from './overseas-series'
import { deriveOverseasSnapshot } from './overseas-snapshot'

beforeEach(() => void vi.setSystemTime(at('09:32:30')))
afterEach(() => vi.useRealTimers())

const seriesOf = (bars: MarketBar[], market = 'hk') => ({
  market,
  symbol: 'A',
  trading_date: '2024-05-06',
  prev_close: 8,
  bars,
})
/**
 * The closes are 10, 11 and 12; volumes add up to 30 and turnovers to 330, an average price of 11.
 */
const MINUTES = ['09:30', '09:31', '09:32'].map((time, index) =>
  bar(at(time), 10 + index, { volume: 10, turnover: 110 }),
)

test('a fresh quote grows the series, and a response that is behind does not undo it', () => {
  const served = { ...seriesOf(MINUTES), as_of: at('09:32:10') }
  const live = applyTickToIntraday(served, quote(at('09:32:20'), 15), 'hk', 'A')!
  expect(live.bars[2]).toMatchObject({ open: 12, close: 15, volume: null })
  // The served data is ten seconds older than the quote, so the price stays at 15, but its volume
  // of 10 fills the one the quote left unknown.
  expect(mergeIntradayPayload(live, served)).toMatchObject({
    realtime: true,
    bars: [{}, {}, { high: 15, close: 15, volume: 10 }],
  })
  // Dated 09:32:25, after the quote of 09:32:20, the response wins and the close is 12 again.
  expect(mergeIntradayPayload(live, { ...served, as_of: at('09:32:25') }).bars[2].close).toBe(12)
  expect(applyTickToIntraday(undefined, quote(at('09:30:00'), 15), 'hk', 'A')).toBeUndefined()
  expect(applyTickToIntraday(served, quote(at('09:32:20'), 15), 'hk', 'B')).toBe(served)
})

// The served bar closes at 1 and the last minute at 12, so the close tells which was used. The
// second case lacks 09:31; in the third the minutes stop at 09:32 while the clock shows 09:34.
test.each([
  ['a complete bucket replaces', MINUTES, '09:32:30', 12],
  ['a bucket with a gap leaves', [MINUTES[0], MINUTES[2]], '09:32:30', 1],
  ['a bucket that lags behind the clock leaves', MINUTES, '09:34:00', 1],
  ['a bucket that has ended leaves', MINUTES, '10:00:00', 1],
])("%s the service's bar", (_, minutes, now, close) => {
  vi.setSystemTime(at(now))
  expect(aggregatePeriodBars([bar(at('09:00'), 1)], seriesOf(minutes), 'hk', '60m')).toMatchObject([
    { timestamp: at('09:00'), close },
  ])
})

test('a US hour spans pre-market and regular minutes', () => {
  vi.setSystemTime(at('21:40'))
  const minutes = [bar(at('21:29'), 5, { volume: 1 }), bar(at('21:30'), 6, { volume: 2 })]
  expect(aggregatePeriodBars([], seriesOf(minutes, 'us'), 'us', '60m')).toMatchObject([
    { timestamp: at('21:00'), open: 5, close: 6, volume: 3 },
  ])
})

test("a month is summed from its days, today's included", () => {
  const friday = bar(at('00:00', '2024-05-03'), 7, { volume: 100, turnover: 700 })
  const month = bar(at('00:00', '2024-05-01'), 7, { volume: 100 })
  // Friday's 100 and 700 plus today's 30 and 330 give 130 and 1030.
  expect(aggregatePeriodBars([month], seriesOf(MINUTES), 'hk', '1M', [friday])).toMatchObject([
    { timestamp: month.timestamp, open: 7, high: 12, close: 12, volume: 130, turnover: 1030, partial: false },
  ])
  // Without daily bars the week's volume stays unknown instead of counting today alone.
  expect(aggregatePeriodBars([], seriesOf(MINUTES), 'hk', '1w')).toMatchObject([
    { timestamp: at('00:00'), volume: null, partial: true },
  ])
})

test('a quote moves its period bar but never opens one', () => {
  const tick = quote(at('09:32:20'), 9)
  expect(applyTickToPeriodBar([bar(at('09:30'), 10)], tick, 'hk', '5m', MINUTES)).toMatchObject([
    { high: 12, low: 9, close: 9 },
  ])
  const earlier = [bar(at('15:55', '2024-05-03'), 10)]
  expect(applyTickToPeriodBar(earlier, tick, 'hk', '5m')).toBe(earlier)
})

test("a new day's snapshot is built from the regular session only", () => {
  const yesterday = { market: 'hk', symbol: 'A', trading_date: '2024-05-03', high: 99, volume: 999, amplitude: 1 }
  // If the bar of 09:20 counted, the high would be 50 and the volume 37. Against the previous
  // close of 8, the change is 14 - 8 = 6, or 75 %, and the amplitude (14 - 10) / 8 = 50 %.
  const series = seriesOf([bar(at('09:20'), 50, { volume: 7 }), ...MINUTES])
  expect(deriveOverseasSnapshot(yesterday, series, quote(at('09:32:20'), 14))).toMatchObject({
    last_price: 14,
    change: 6,
    change_pct: 75,
    open: 10,
    high: 14,
    low: 10,
    amplitude: 50,
    volume: 30,
    amount: 330,
    vwap: 11,
  })
})

test('a response that overtakes the feed moves the price and keeps the totals of the last tick', () => {
  const day = { market: 'hk', symbol: 'A', trading_date: '2024-05-06' }
  const served = { ...day, as_of: at('10:00:05'), last_price: 9, volume: 100, amount: 900 }
  const tick = quote(at('10:00:10'), 10, { totalVolume: 200, cumulativeAmount: 1900 })
  // The series is newest and gives the price of 11; volume and amount are the tick's, hence 1900 /
  // 200 = 9.5.
  const series = { ...day, as_of: at('10:00:15'), bars: [bar(at('10:00'), 11)] }
  expect(deriveOverseasSnapshot(served, series, tick)).toMatchObject({
    last_price: 11,
    volume: 200,
    amount: 1900,
    vwap: 9.5,
  })
})
