/*
 * Checks that bars, snapshots and ticks tell the same story about an instrument, and that the feed
 * delivers it over a real socket. The market tests fix the clock, so sessions and half-finished
 * minutes come out alike on every run. The feed test runs on the real clock and drives a live
 * connection from CONNECT to its closing.
 */
import { once } from 'node:events'
import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { OVERSEAS_PATH, QuoteFeed } from './feed'
import { findInstrument } from './instruments'
import { minutePeriodBars, periodBars } from './klines'
import { Market } from './market'
import { combine } from './prices'
import { snapshotOf } from './quotes'

const marketAt = (time: string, hours: 'always' | 'exchange' = 'exchange') => new Market(hours, () => Date.parse(time))
const instrument = (symbol: string) => findInstrument(symbol)!
const GOLD = 'AU_DOMINANT.SHF'

test.each(['600142.SH', '510300.SH', GOLD, '0112.HK', 'ALDS.NB'])('every period of %s tells the same day', (symbol) => {
  // This is 10:00:20 in Shanghai, so a domestic stock's last day ends in an unfinished minute.
  const market = marketAt('2026-03-11T02:00:20Z')
  const own = instrument(symbol)
  for (const { day, ...figures } of market.days(own).slice(-3)) {
    // Equality is exact, volume and turnover included: minutes must add up to their day whatever
    // the bar size.
    for (const size of [1, 5, 60]) expect(combine(minutePeriodBars(market, own, day, size))).toEqual(figures)
  }
  // `isEnough` is not consulted for weekly bars; only minute periods gather day by day.
  const week = periodBars(market, own, '1w', { isEnough: () => true }).at(-1)!
  expect(week).toMatchObject(combine(week.period_days!))
  const { open, high, low, close, volume } = market.days(own).at(-1)!
  expect(snapshotOf(market, own)).toMatchObject({ open, high, low, last_price: close, volume })
})

test.each(['600142.SH', '510300.SH', GOLD, '0112.HK', 'ALDS.NB'])('%s trades on average within its range', (symbol) => {
  const own = instrument(symbol)
  // Steps of 47 minutes and 18 seconds stop at varying points within a minute. Each needs a new
  // market, as the extra session depends on the start time.
  for (let minute = 0; minute < 24 * 60; minute += 47.3) {
    const market = new Market('always', () => Date.parse('2026-03-11T00:00:00Z') + minute * 60_000)
    const { average_price, high, low } = snapshotOf(market, own)
    // Half a tick of slack on either side, 0.01 for gold with its tick of 0.02.
    const rounding = own.tickSize / 2
    expect(average_price).toBeGreaterThanOrEqual(low - rounding)
    expect(average_price).toBeLessThanOrEqual(high + rounding)
  }
})

// Gold's Monday begins on Friday night. Its bar from 02:00 would end at 03:00 but is stamped
// 02:30, where the session ends; the US bar is stamped at the start of its hour.
test.each([
  ['600142.SH', '+08:00', ['03-09T10:00', '03-09T11:00', '03-09T11:30']],
  [GOLD, '+08:00', ['03-06T22:00', '03-06T23:00', '03-07T00:00', '03-07T01:00', '03-07T02:00', '03-07T02:30']],
  ['ALDS.NB', '-04:00', ['03-09T09:00', '03-09T10:00']],
])('the hourly bars of a Monday are stamped as the market of %s does it', (symbol, zone, stamps) => {
  const bars = minutePeriodBars(marketAt('2026-03-11T02:00:00Z'), instrument(symbol), '2026-03-09', 60)
  expect(bars.slice(0, stamps.length).map(({ timestamp }) => timestamp)).toEqual(
    stamps.map((stamp) => Date.parse(`2026-${stamp}${zone}`)),
  )
})

test('on a Sunday the market trades on, unless it keeps to the hours of the exchanges', () => {
  const sunday = '2026-03-08T12:00:30Z'
  const datesOf = (market: Market) => ['600142.SH', GOLD].map((own) => snapshotOf(market, instrument(own)).trading_date)
  expect(datesOf(marketAt(sunday, 'always'))).toEqual(['2026-03-08', '2026-03-09'])
  expect(snapshotOf(marketAt(sunday, 'always'), instrument(GOLD)).as_of).toBe(Date.parse(sunday))
  // Without extra hours the stock falls back to Friday, while gold is already in Monday's trading
  // day through Friday's night session.
  expect(datesOf(marketAt(sunday))).toEqual(['2026-03-06', '2026-03-09'])
  expect(marketAt(sunday).isOpen(instrument(GOLD))).toBe(false)
})

test.each([
  ['/ws-native', 'future_tick_AU', GOLD],
  [OVERSEAS_PATH, 'hk_tick_0112.HK', '0112.HK'],
])('%s sends the ticks of %s until an ERROR frame ends the connection', async (path, topic, symbol) => {
  // The default hours are "always", so the instrument is open and `tick` publishes whenever the
  // test runs.
  const market = new Market()
  const feed = new QuoteFeed(market)
  const port = await feed.listen(0)
  onTestFinished(() => feed.close())
  // Stops the timer that `listen` started; its ticks could add MESSAGE frames to the exact list
  // expected below.
  feed.tickEvery(0)

  const socket = new WebSocket(`wss://127.0.0.1:${port}${path}`, ['v12.stomp'], { ca: feed.certificate.cert })
  const frames: string[] = []
  socket.on('message', (frame: Buffer) => frames.push(frame.toString()))
  await once(socket, 'open')
  socket.send('CONNECT\naccept-version:1.2\nhost:127.0.0.1\nheart-beat:10000,10000\n\n\0')
  socket.send(`SUBSCRIBE\nid:s1\ndestination:/topic/liveData/${topic}\n\n\0`)
  // The subscription arrives asynchronously, and a tick before it would reach nobody.
  await vi.waitFor(() => expect(feed.state.subscriptions).toHaveLength(1))
  market.pin(instrument(symbol), 77.7)
  feed.tick()
  feed.fail('maintenance')
  // Nothing is awaited since `fail`, so the close event cannot pass before this listens.
  await once(socket, 'close')

  expect(frames.map((frame) => frame.split('\n', 1)[0])).toEqual(['CONNECTED', 'MESSAGE', 'ERROR'])
  expect(frames[1]).toMatch(/subscription:s1\n[^]*"lastPrice":77.7,/)
  expect(snapshotOf(market, instrument(symbol)).last_price).toBe(77.7)
})
