/*
 * Runs the market data composable against a stubbed `fetch`, mocked feeds and fake timers, and
 * checks what is shown and what is requested when. Each test starts it inside a fresh effect
 * scope, moves the clock or calls the handlers given to the mocked stream, and then compares state
 * or recorded requests. The shared variables are reset before each test, and a test changes them
 * midway to make the service fail or answer slowly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref, shallowRef, type EffectScope } from 'vue'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import type { MarketInstrument, MarketKind } from '../api/records'
import { openDomesticQuoteStream } from '../feeds/domestic-stream'
import { subscribeOverseasQuote } from '../feeds/overseas-feed'
import { at, bar, quote } from '../testing/fixtures'
import { useMarketData } from './use-market-data'

vi.mock('../feeds/domestic-stream')
vi.mock('../feeds/overseas-feed')

let scope: EffectScope
let page: ReturnType<typeof stubPage>
let requests: string[]
let failing: string | undefined
let snapshotDelay: number
const closeFeed = vi.fn()
/**
 * The async variant also lets pending promises settle, so a wait of 0 is enough for responses
 * without a delay.
 */
const wait = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds)
/**
 * Emptying the list makes each call return only what was requested since the previous one. Sorting
 * removes the order of parallel requests from the comparison.
 */
const takeRequests = () =>
  requests
    .splice(0)
    .map((path) => path.split('?')[0])
    .sort()
/**
 * The options of the stream opened last; after a reopen these are the handlers of the new one.
 */
const feed = () => vi.mocked(openDomesticQuoteStream).mock.lastCall![0]

beforeEach(() => {
  vi.useFakeTimers({ now: at('09:31:30') })
  // Resetting clears call counts and return values, so the latter are set again below.
  vi.resetAllMocks()
  page = stubPage()
  scope = effectScope()
  requests = []
  failing = undefined
  snapshotDelay = 0
  vi.mocked(openDomesticQuoteStream).mockReturnValue(closeFeed)
  vi.mocked(subscribeOverseasQuote).mockReturnValue(closeFeed)
  // The callback is never run, so a tick alone does not write the book cache.
  vi.stubGlobal('requestAnimationFrame', () => 1)
  vi.stubGlobal('cancelAnimationFrame', () => {})
  vi.stubGlobal('fetch', async (url: string) => {
    const path = url.split('/market/')[1]
    requests.push(path)
    if (path.includes('symbol=SLOW')) await new Promise((resolve) => setTimeout(resolve, 500))
    // The volume doubles as the time of reading. It is taken before the snapshot delay, so a slow
    // snapshot arrives with an old stamp.
    const volume = Date.now()
    if (snapshotDelay && path.startsWith('snapshot')) await new Promise((resolve) => setTimeout(resolve, snapshotDelay))
    const stamp = path.startsWith('intraday') ? at('09:31') : at('00:00')
    const name = path.split('symbol=')[1]
    const body = { trading_date: '2024-05-06', prev_close: 8, name, volume, bars: [bar(stamp, 10)] }
    // Failure goes by prefix: `klines` also fails `klines/updates`.
    return Response.json(body, { status: failing && path.startsWith(failing) ? 500 : 200 })
  })
})

afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

async function start(market: MarketKind, { symbol = 'A', endDate = '' } = {}) {
  const instrument = shallowRef<MarketInstrument>({ symbol })
  const data = scope.run(() => useMarketData(market, instrument, '1d', ref(endDate)))!
  await wait()
  return { data, instrument }
}

test('a tick moves the bar and the snapshot, and turns stale after 15 s', async () => {
  const { data } = await start('stock')
  // The change is the tick's 12 less the previous close of 8, which gives 4.
  feed().onQuote(quote(at('09:31:30'), 12))
  expect({
    close: data.bars.value.at(-1)?.close,
    change: data.snapshot.value?.change,
    stale: data.stale.value,
  }).toEqual({ close: 12, change: 4, stale: false })
  // At 16 s the tick is past the domestic limit of 15 s; its price stays on the bar all the same.
  await wait(16_000)
  expect({ close: data.bars.value.at(-1)?.close, stale: data.stale.value }).toEqual({ close: 12, stale: true })
})

test('without ticks the volume is read in every round, and a slow snapshot is waited for', async () => {
  const { data } = await start('hk')
  const volumeAge = () => Date.now() - data.snapshot.value!.volume!
  await wait(10_000)
  // An age of 0 means that the snapshot was read in the round that has just run.
  expect(volumeAge()).toBe(0)
  takeRequests()
  snapshotDelay = 15_000
  await wait(20_000)
  // Counted from the start, the slow snapshot is asked for at 20 s and due at 35 s. At 30 s the
  // volume is still the one read at 10 s, hence an age of 20 s, and the round at 30 s has sent no
  // second request.
  expect(volumeAge()).toBe(20_000)
  expect(takeRequests().filter((path) => path === 'snapshot')).toHaveLength(1)
  await wait(5000)
  // At 35 s the response arrives with its stamp from 20 s, hence 15 s.
  expect(volumeAge()).toBe(15_000)
})

test('only a reconnect catches up; a hidden or closed page neither listens nor polls', async () => {
  await start('stock')
  takeRequests()
  feed().onConnect!()
  await wait()
  // The initial load has already read everything, so the first connect adds no request.
  expect(takeRequests()).toEqual([])
  feed().onConnect!()
  await wait()
  expect(takeRequests()).toEqual(['close-quote', 'intraday', 'klines/updates', 'snapshot'])

  const setHidden = (hidden: boolean) =>
    Object.assign(page.document, { hidden }).dispatchEvent(new Event('visibilitychange'))
  setHidden(true)
  await wait(30_000)
  expect({ takeRequests: takeRequests(), callCount: closeFeed.mock.calls.length }).toEqual({
    takeRequests: [],
    callCount: 1,
  })
  setHidden(false)
  await wait()
  // The close quote is absent here because the mocked stream, opened anew, has not reported a
  // reconnect.
  expect(takeRequests()).toEqual(['intraday', 'klines/updates', 'snapshot'])
  scope.stop()
  // The feed was closed once on hiding and again now; no timer left means that the clock and the
  // polling have ended, too.
  expect({ timerCount: vi.getTimerCount(), callCount: closeFeed.mock.calls.length }).toEqual({
    timerCount: 0,
    callCount: 2,
  })
})

test('a late response of the previous instrument changes nothing, and a new name does not reload', async () => {
  const { data, instrument } = await start('hk', { symbol: 'SLOW' })
  instrument.value = { symbol: 'B' }
  // The response for SLOW takes 500 ms, so it falls due within this wait, after B is already
  // shown.
  await wait(1000)
  expect({ name: data.snapshot.value?.name, error: data.error.value, loading: data.loading.value }).toEqual({
    name: 'B',
    error: '',
    loading: false,
  })
  takeRequests()
  // A new object with the same symbol gives the same load key, so the watcher does not fire.
  instrument.value = { symbol: 'B', name: 'Renamed' }
  await wait()
  expect(takeRequests()).toEqual([])
})

test('overseas daily bars are read again every 30 s, or at once after a failure', async () => {
  failing = 'klines'
  const { data } = await start('hk')
  expect(data.error.value).toBe('行情请求失败，请稍后重试。')
  failing = undefined
  // The failed first read left no bars, which makes the read due in the next round instead of
  // after 30 s.
  await wait(10_000)
  expect({ error: data.error.value, barCount: data.bars.value.length }).toEqual({ error: '', barCount: 1 })
  takeRequests()
  await wait(30_000)
  // Several rounds pass in 30 s, but only one of them reads the daily bars.
  expect(takeRequests().filter((path) => path === 'klines')).toHaveLength(1)
})

test('after a pause the minutes are read on from the last one that the service has sent', async () => {
  await start('stock')
  failing = 'intraday'
  // The tick opens a minute that the service has not sent, while its own last bar stays at 09:31.
  feed().onQuote(quote(at('10:40:30'), 12))
  await wait(10_000)
  failing = undefined
  requests = []
  await wait(10_000)
  // 09:31 less the 5 minutes that are read again gives 09:26. Counting from the tick would skip
  // the minutes between.
  expect(requests).toContainEqual(expect.stringContaining(`since=${at('09:26')}`))
})

test('a retry repeats the read that failed and keeps what is shown', async () => {
  const { data } = await start('hk')
  failing = 'klines'
  await wait(30_000)
  expect({ error: data.error.value, barCount: data.bars.value.length }).toEqual({
    error: '行情请求失败，请稍后重试。',
    barCount: 1,
  })
  takeRequests()
  data.retryBars()
  // With a bar on hand, a retry does not go back to the loading state.
  expect({ loading: data.loading.value, barCount: data.bars.value.length }).toEqual({ loading: false, barCount: 1 })
  await wait()
  expect({ error: data.error.value, requests: takeRequests() }).toEqual({
    error: '行情请求失败，请稍后重试。',
    requests: ['intraday', 'klines'],
  })
})

test('a failed snapshot is read again by itself', async () => {
  failing = 'snapshot'
  const { data } = await start('stock')
  expect(data.snapshotError.value).toBe('行情请求失败，请稍后重试。')
  failing = undefined
  await wait(10_000)
  expect({ error: data.snapshotError.value, name: data.snapshot.value?.name }).toEqual({ error: '', name: 'A' })
})

test('with an end date there is only history', async () => {
  await start('stock', { endDate: '2024-01-31' })
  await wait(30_000)
  expect(requests[0]).toContain('end_date=2024-01-31')
  // These three are all requests since the start, so 30 s have brought no polling.
  expect(takeRequests()).toEqual(['context', 'klines', 'snapshot'])
  expect(openDomesticQuoteStream).not.toHaveBeenCalled()
})
