/*
 * Checks the domestic bar, series and snapshot functions against small hand-made ticks and bars.
 * The expected figures follow from the numbers in each case, and the clock times are chosen to sit
 * on session borders. The fixtures' times fall on the day in TODAY unless a case names another
 * date, so the two have to agree.
 */
import { expect, test } from 'vitest'
import { at, bar, quote } from '../testing/fixtures'
import { resolveBarTurnover } from './bar-lists'
import { mergeLiveBars, mergeLiveTick } from './domestic-bars'
import { addTickToSeries, mergeDomesticSeries, withLatestBook } from './domestic-series'
import { bucketBarTimestamp, minuteBarTime, tradingDateOf } from './domestic-sessions'
import { mergeDomesticSnapshot } from './domestic-snapshot'

const FUTURE = { market: 'future', instrument: { symbol: 'RB' } }
/**
 * A Monday. The weekend cases below depend on the weekdays of the dates around it.
 */
const TODAY = '2024-05-06'

// Night trading starts at 20:45, so one minute decides between two dates. Friday night and the
// early hours of Saturday both belong to Monday the 13th, while a share keeps its calendar day
// even on a Saturday.
test.each([
  ['future', at('20:44'), TODAY],
  ['future', at('20:45'), '2024-05-07'],
  ['future', at('21:05', '2024-05-10'), '2024-05-13'],
  ['future', at('01:00', '2024-05-11'), '2024-05-13'],
  ['stock', at('21:05', '2024-05-11'), '2024-05-11'],
])('trading date %#', (market, time, date) => {
  expect(tradingDateOf(time, market)).toBe(date)
})

// Each tick first gets its minute stamp and then its bucket. Buckets are cut at the session's end:
// a tick at 11:00:10 has the stamp 11:01, which rounds up to 12:00 but is held at 11:30. The night
// session runs past midnight, so 23:10 may reach 00:00 of the next day.
test.each([
  ['stock', '1m', '09:30:15', at('09:31')],
  ['stock', '1m', '11:30:20', at('11:30')],
  ['stock', '5m', '09:34:59', at('09:35')],
  ['stock', '60m', '11:00:10', at('11:30')],
  ['future', '60m', '10:05:00', at('10:15')],
  ['future', '60m', '23:10:00', at('00:00', '2024-05-07')],
  ['future', '60m', '02:30:10', at('02:30')],
  ['future', '1d', '21:10:00', at('00:00', '2024-05-07')],
])('a %s tick goes into its %s bar from %s', (market, period, time, stamp) => {
  expect(bucketBarTimestamp(minuteBarTime(at(time), market)!, period, market)).toBe(stamp)
})

// The new bar gets what the day's totals have gained over the first bar: 1500 less 1200 is 300,
// and 15,300 less 12,000 is 3300. A late tick at an odd price must leave the bars alone, and a
// tick of the next day starts a list of one.
test('a stock bar holds the volume that the earlier bars do not', () => {
  const first = bar(at('09:31'), 10, { volume: 1200, turnover: 12_000 })
  const tick = quote(at('09:31:10'), 11, { cumulativeVolume: 1500, cumulativeAmount: 15_300 })
  const bars = mergeLiveTick([first], tick, undefined, 'stock')
  expect(bars).toEqual([first, bar(at('09:32'), 11, { volume: 300, turnover: 3300 })])
  expect(mergeLiveTick(bars, quote(at('09:30:50'), 99), tick, 'stock')).toEqual(bars)
  expect(mergeLiveTick(bars, quote(at('09:30:05', '2024-05-07'), 12), tick, 'stock')).toHaveLength(1)
})

// The total rises from 100 to 130, so a bar of 50 becomes 80. With the previous tick 90 seconds
// back the rise is not added, and neither is it when the response reaches up to the tick's own
// time.
test.each([
  ['adds the rise since the previous tick', '09:10:10', undefined, 80],
  ['adds nothing after a gap', '09:09:10', undefined, 50],
  ['adds nothing that a response already holds', '09:10:10', at('09:10:40'), 50],
])('a futures tick %s', (_, previousTime, as_of, volume) => {
  const series = { trading_date: TODAY, as_of, bars: [bar(at('09:11'), 10, { volume: 50 })] }
  const previous = quote(at(previousTime), 10, { cumulativeVolume: 100 })
  const { bars } = addTickToSeries(series, quote(at('09:10:40'), 12, { cumulativeVolume: 130 }), previous, FUTURE)
  expect(bars).toMatchObject([{ open: 10, high: 12, close: 12, volume }])
})

/**
 * The futures hours have to be given here. Without hours a future counts as tradable at any time,
 * and the tick at 20:59 would go to 21:00 instead of the session's first bar at 21:01.
 */
const HOURS = { future: '21:00-02:30,09:00-10:15,10:30-11:30,13:30-15:00', stock: undefined }
const traded = { volume: 500 }

// Covers ticks that fall outside the sessions. Auction ticks open the first bar of the coming
// session, those at noon or after the close join the last bar held, and a tick without a rise in
// volume changes nothing. After the close with no bar held, none is made.
test.each([
  ['future', 'before the night', '20:59:00', '2024-05-07', [], 30, [{ timestamp: at('21:01'), open: 12, volume: 30 }]],
  ['future', 'before the morning', '08:59:00', TODAY, [['02:30', 10]], 30, [{ close: 10 }, { timestamp: at('09:01') }]],
  ['stock', 'before the open', '09:25:03', TODAY, [], 30, [{ timestamp: at('09:31'), open: 12, volume: 30 }]],
  ['stock', 'at noon', '12:59:00', TODAY, [['11:30', 10]], 30, [{ timestamp: at('11:30'), close: 12, volume: 530 }]],
  ['stock', 'after the close', '15:10:00', TODAY, [['15:00', 10]], 30, [{ timestamp: at('15:00'), close: 12 }]],
  ['stock', 'after the close, with no bar', '15:10:00', TODAY, [], 30, []],
  ['stock', 'before the open, without a trade', '09:20:00', TODAY, [], 0, []],
  ['future', 'in a break, without a trade', '10:20:00', TODAY, [['10:15', 10]], 0, [{ close: 10, volume: 500 }]],
] as const)('a %s tick %s', (market, _, time, tradingDate, held, rise, expected) => {
  // The earlier total of 700 differs from the 500 that a held bar has, so the expected 530 shows
  // that only the rise of 30 between the two ticks is added.
  const earlier = quote(at(time) - 30_000, 10, { tradingDate, cumulativeVolume: 700 })
  const tick = quote(at(time), 12, { tradingDate, cumulativeVolume: 700 + rise })
  const bars = held.map(([stamp, close]) => bar(at(stamp), close, traded))
  const merged = mergeLiveTick(bars, tick, earlier, market, { trading_hours: HOURS[market] })
  expect(merged).toHaveLength(expected.length)
  expect(merged).toMatchObject(expected)
})

// The response at 09:10:30 is behind the tick at 09:10:40, so it brings its volume of 5 while the
// close of 12 and the low of 8 survive. Ten seconds after the tick, the response's close of 10
// wins.
test('a late response does not undo a tick; a newer one replaces it; one of an earlier day is ignored', () => {
  const tick = quote(at('09:10:40'), 12, { cumulativeVolume: 130 })
  const current = { trading_date: TODAY, prev_settlement: 9, bars: [bar(at('09:11'), 12, { low: 8 })] }
  const response = (time: string) => ({
    trading_date: TODAY,
    as_of: at(time),
    bars: [bar(at('09:11'), 10, { volume: 5 })],
  })
  expect(mergeDomesticSeries(current, response('09:10:30'), tick, FUTURE)).toMatchObject({
    prev_settlement: 9,
    bars: [{ high: 12, low: 8, close: 12, volume: 5 }],
  })
  expect(mergeDomesticSeries(current, response('09:10:50'), tick, FUTURE).bars[0].close).toBe(10)
  // toBe asks for the very same object, not just an equal one.
  expect(mergeDomesticSeries(current, { trading_date: '2024-05-03', bars: [] }, tick, FUTURE)).toBe(current)
})

// A tick at 21:00:01 already belongs to the 7th. It brings no settlement of its own, so the
// reference must become null rather than stay at 9.
test("a new trading day does not inherit yesterday's reference price", () => {
  const series = { trading_date: TODAY, prev_settlement: 9, bars: [bar(at('15:00'), 10)] }
  expect(addTickToSeries(series, quote(at('21:00:01'), 11), undefined, FUTURE)).toMatchObject({
    trading_date: '2024-05-07',
    prev_settlement: null,
  })
})

// The kept book carries the time of the quote it came from, so its age stays visible. On the next
// day the asks are empty instead of carried over.
test('a tick without a book keeps the last one of its day', () => {
  const previous = quote(at('09:31'), 10, { asks: [{ price: 10.1, volume: 5 }] })
  expect(withLatestBook(quote(at('09:32'), 11), previous, undefined, 'stock')).toMatchObject({
    price: 11,
    asks: previous.asks,
    bookTimestamp: at('09:31'),
  })
  expect(withLatestBook(quote(at('09:32', '2024-05-07'), 11), previous, undefined, 'stock').asks).toEqual([])
})

// The two minutes add up to 30. That replaces a served volume of 20 in the 5m and daily bars, but
// not a daily 90, which is larger. The weekly bar keeps its served volume. Open stays at the
// served 9, and the older bar is untouched.
test.each([
  ['5m', at('09:35'), 20, 30],
  ['1d', at('00:00'), 20, 30],
  ['1d', at('00:00'), 90, 90],
  ['1w', at('00:00'), 20, 20],
] as const)('the live %s bar follows the minutes (%#)', (period, stamp, served, volume) => {
  const old = bar(at('00:00', '2024-04-01'), 1)
  const minutes = [bar(at('09:31'), 13, { volume: 10 }), bar(at('09:32'), 11, { volume: 20 })]
  const bars = mergeLiveBars([old, bar(stamp, 9, { volume: served })], minutes, period, 'stock')
  expect(bars).toMatchObject([old, { timestamp: stamp, open: 9, high: 13, low: 9, close: 11, volume }])
})

// The estimate is price times volume times multiplier: 10 by 5 by 20 gives 1000. A null multiplier
// or a false third argument leaves the value out altogether.
test('a missing turnover is estimated only with a multiplier', () => {
  const missing = { close: 10, volume: 5, turnover: 0 }
  expect(resolveBarTurnover(missing, 20)).toEqual({ value: 1000, estimated: true })
  expect(resolveBarTurnover(missing, null)).toEqual({ estimated: false })
  expect(resolveBarTurnover(missing, 1, false)).toEqual({ estimated: false })
})

// The round numbers let each ratio be checked by hand: 2200 over 200 is an average of 11, a range
// of 3 over the reference of 8 is 37.5 percent, and 200 of 4000 shares is a turnover of 5 percent.
test('a quote refreshes each figure of the snapshot', () => {
  const served = {
    trading_date: TODAY,
    as_of: at('09:31'),
    last_price: 10,
    high: 10.5,
    low: 9,
    pe_ttm: 20,
    dividend_yield_ttm: 3,
    limit_up: 13,
    total_shares: 5000,
    float_shares: 4000,
    free_float_shares: 2500,
    average_volume_5d: 800,
  }
  const tick = quote(at('09:40'), 12, { cumulativeVolume: 200, cumulativeAmount: 2200 })
  expect(mergeDomesticSnapshot(served, tick, [], TODAY, 8, 'stock')).toMatchObject({
    last_price: 12,
    change: 4,
    change_pct: 50,
    high: 12,
    low: 9,
    amplitude: 37.5,
    average_price: 11,
    volume_ratio: 0.25,
    turnover: 5,
    real_turnover_rate: 8,
    total_market_cap: 60_000,
    float_market_cap: 48_000,
    pe_ttm: 24,
    dividend_yield_ttm: 2.5,
    limit_up: 13,
  })
  // A later bar takes over the price, and the totals stay the tick's.
  expect(mergeDomesticSnapshot(served, tick, [bar(at('09:43'), 11)], TODAY, 8, 'stock')).toMatchObject({
    last_price: 11,
    volume: 200,
    amount: 2200,
  })
  // The quote is a minute older than the snapshot's as_of, so the same object has to come back.
  expect(mergeDomesticSnapshot(served, { ...tick, timestamp: at('09:30') }, [], TODAY, 8, 'stock')).toBe(served)
})

// The tick at 21:01 opens the trading day after the served one, so figures tied to the old day may
// not leak into it.
test("a future's new trading day starts from its settlement and drops the old limits", () => {
  const served = {
    trading_date: TODAY,
    last_price: 100,
    limit_up: 110,
    contract_multiplier: 10,
    open_interest: 500,
    open_interest_change: 7,
  }
  const tick = quote(at('21:01'), 102, {
    previousSettlement: 99,
    cumulativeVolume: 2,
    cumulativeAmount: 2020,
    openInterest: 520,
  })
  // The old last price of 100 becomes the previous close, while the change of 3 is taken from the
  // settlement of 99. Open interest rises by 20 from 500, and the served change of 7 is dropped
  // with its day.
  expect(mergeDomesticSnapshot(served, tick, [], TODAY, null, 'future')).toMatchObject({
    prev_close: 100,
    change: 3,
    vwap: 101,
    limit_up: null,
    open_interest_change: 20,
  })
  // The auction's bar is stamped at the end of the minute that it opens.
  const auction = quote(at('20:59:10'), 102)
  // The bar closes at the auction's own price, which is what lets the older quote still count as
  // current.
  const opening = [bar(at('21:01'), 102)]
  const refreshed = mergeDomesticSnapshot(served, auction, opening, '2024-05-07', null, 'future', HOURS.future)
  // The time has to be the quote's, since the bar's stamp lies almost two minutes ahead of it.
  expect(refreshed?.as_of).toBe(auction.timestamp)
})
