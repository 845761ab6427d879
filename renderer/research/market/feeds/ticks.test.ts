import { afterEach, expect, test, vi } from 'vitest'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { at, quote } from '../testing/fixtures'
import { readCachedBook, writeCachedBook } from './book-cache'
import { parseCloseQuote } from './close-quote'
import { domesticTickTopic, parseDomesticTick } from './domestic-tick'
import { parseDomesticTime, parseMarketTime } from './market-time'
import { usableFeedUrl } from './overseas-feed'
import { mergeOverseasQuote, normalizeOverseasSymbol, parseOverseasTick } from './overseas-tick'

afterEach(() => vi.useRealTimers())

const REBAR = { symbol: 'RB_DOMINANT.SHF', dominant_id: 'RB2505.SHF' }
const TIME = '2024-05-06 09:31:00'

test.each([
  [TIME, 'domestic', '2024-05-06T01:31:00Z'],
  [1714959060, 'domestic', '2024-05-06T01:31:00Z'],
  ['soon', 'domestic', undefined],
  [TIME, 'hk', '2024-05-06T01:31:00Z'],
  [TIME, 'us', '2024-05-06T13:31:00Z'],
  ['2024-01-08 09:31', 'us', '2024-01-08T14:31:00Z'],
  ['2024-03-10 02:30:00', 'us', undefined],
  ['2024-02-30T09:00:00Z', 'us', undefined],
])('the time %s (%s)', (value, market, expected) => {
  expect(market === 'domestic' ? parseDomesticTime(value) : parseMarketTime(value, market)).toBe(
    expected && Date.parse(expected),
  )
})

test('a domestic tick puts each key into its field', () => {
  const message = {
    code: 'rb2505',
    tickTime: TIME,
    lastPrice: '3500',
    preClose: 3490,
    preSettlement: 3480,
    volume: 120,
    lastVolume: 3,
    turnover: 999,
    position: 77,
    // Without a price, exchanges send the largest number.
    openPrice: Number.MAX_VALUE,
    asks: [3501, 1.7976931348623157e308],
    ask_volumes: [8, 0],
    bid1: 3499,
    bidVol1: 9,
  }
  const tick = parseDomesticTick(message, 'future', REBAR)!
  expect(tick).toMatchObject({
    timestamp: at('09:31'),
    price: 3500,
    previousClose: 3490,
    previousSettlement: 3480,
    cumulativeVolume: 120,
    tradeVolume: 3,
    cumulativeAmount: 999,
    openInterest: 77,
    open: null,
  })
  expect(tick.asks.slice(0, 2)).toEqual([
    { price: 3501, volume: 8 },
    { price: null, volume: 0 },
  ])
  expect(tick.bids[0]).toEqual({ price: 3499, volume: 9 })
  expect(tick.bids[4]).toEqual({ price: null, volume: null })
  expect(domesticTickTopic('future', REBAR)).toBe('/topic/liveData/future_tick_RB')
})

test.each([
  ['of another contract', { code: 'RB2510' }],
  ['without a contract', { code: null }],
  ['whose first price alias is unusable', { lastPrice: 0 }],
  ['from the future', { tickTime: Date.now() + 3_600_000 }],
])('a domestic tick %s is dropped', (_, change) => {
  expect(parseDomesticTick({ code: 'RB2505', tickTime: TIME, price: 10, ...change }, 'future', REBAR)).toBeUndefined()
})

test('a close quote may hold only a book, and must be of its instrument', () => {
  const payload = { symbol: '600142.SH', updated_at: TIME, bids: [9.9], bid_volumes: [100] }
  expect(parseCloseQuote(payload, 'stock', '600142.SH')).toMatchObject({
    price: null,
    isClose: true,
    timestamp: at('09:31'),
  })
  expect(parseCloseQuote(payload, 'stock', '600102.SH')).toBeUndefined()
})

test('overseas trades and books merge within a market day', () => {
  const tick = (fields: object) => parseOverseasTick({ symbol: '700', tickTime: TIME, ...fields }, 'hk', '0700.HK')!
  const trade = mergeOverseasQuote(undefined, tick({ price: 300, volume: 5, totalVolume: 900, bid1: 299 }), 'hk')
  const merged = mergeOverseasQuote(trade, tick({ tickTime: '2024-05-06 09:32', ask1: 301 }), 'hk')
  expect(merged).toMatchObject({
    price: 300,
    tradeVolume: 5,
    totalVolume: 900,
    tradeUpdated: false,
    bookTimestamp: at('09:32'),
  })
  expect({ ask: merged.asks[0].price, bid: merged.bids[0].price }).toEqual({ ask: 301, bid: 299 })
  expect(mergeOverseasQuote(merged, tick({ tickTime: '2024-05-03 15:00', price: 1 }), 'hk')).toBe(merged)
  expect(mergeOverseasQuote(merged, tick({ tickTime: '2024-05-07 09:30', price: 310 }), 'hk').totalVolume).toBeNull()
  expect(tick({ price: 300, market: 'usa' })).toBeUndefined()
})

test('overseas symbols and feed URLs are validated', () => {
  const symbols = [
    ['hk', '00700'],
    ['hk', 'ABC'],
    ['us', 'brk.b'],
    ['us', '.X'],
  ]
  expect(symbols.map(([market, text]) => normalizeOverseasSymbol(market, text))).toEqual([
    '0700.HK',
    '',
    'BRK.B.NB',
    '',
  ])
  const urls = [
    'wss://feed.test/ws',
    '',
    'ws://feed.test/ws',
    'wss://me:secret@feed.test/ws',
    'wss://feed.test/ws?token=1',
  ]
  expect(urls.filter(usableFeedUrl)).toEqual(['wss://feed.test/ws'])
})

test.each([
  ['stock', '14:50', '14:57', true],
  ['stock', '14:50', '15:06', false],
  ['stock', '14:59', '15:06', true],
  ['future', '10:00', '21:00', true],
  ['future', '10:00', '23:00', false],
])('a %s book cached at %s and read at %s is shown: %s', (market, cached, now, isShown) => {
  stubPage()
  vi.setSystemTime(at(now))
  writeCachedBook('book', quote(at(cached), 10))
  expect(!!readCachedBook('book', market)).toBe(isShown)
})
