/*
 * Drives the domestic and overseas market APIs against a fake `fetch` that records each call and
 * leaves it open. A test answers the calls through `respond` in the order it needs, so it can see
 * what is sent, held back or repeated. Timers are fake, which lets the retry delays be checked to
 * the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { fetchCloseQuote } from '../feeds/close-quote'
import { domesticMarketApi, overseasMarketApi } from './market-api'

let page: ReturnType<typeof stubPage>
let sent: { path: string; signal: AbortSignal; respond(body: unknown, status?: number): Promise<unknown> }[]

beforeEach(() => {
  vi.useFakeTimers()
  page = stubPage({ [STORAGE_KEYS.token]: 'first' })
  sent = []
  vi.stubGlobal(
    'fetch',
    (url: string, { signal }: { signal: AbortSignal }) =>
      new Promise((resolve, reject) => {
        // Like the real `fetch`, the fake rejects with the signal's reason once it is aborted.
        signal.addEventListener('abort', () => reject(signal.reason))
        const respond = (body: unknown, status = 200) => {
          resolve(Response.json(body, { status }))
          // Advancing by nothing still lets pending promise callbacks run, so follow-up requests
          // are in `sent` when the caller's await ends.
          return vi.advanceTimersByTimeAsync(0)
        }
        sent.push({ path: url.split('/market/')[1], signal, respond })
      }),
  )
})

afterEach(async () => {
  // Responding may start further requests, which this loop also reaches.
  for (const request of sent) await request.respond({})
  // Comes after the replies, because `respond` advances the fake timers.
  vi.useRealTimers()
})

const names = () => sent.map(({ path }) => path.split('?')[0])

test('identical domestic reads share a request until their last caller aborts; other tokens do not', async () => {
  const [first, second] = [new AbortController(), new AbortController()]
  const reads = [first, second].map(({ signal }) => domesticMarketApi.snapshot('stock', 'A', signal))
  // The token is part of the sharing key: the same path read with another token makes a second
  // request.
  page.storage.set(STORAGE_KEYS.token, 'second')
  const alone = new AbortController()
  const otherUser = domesticMarketApi.snapshot('stock', 'A', alone.signal)
  expect(sent).toHaveLength(2)

  first.abort()
  alone.abort()
  await Promise.all([reads[0], otherUser].map((read) => expect(read).rejects.toThrow('Aborted')))
  // The first request still has a caller and goes on; the second lost its only one.
  expect(sent.map(({ signal }) => signal.aborted)).toEqual([false, true])
  // The largest number stands for a missing price.
  await sent[0].respond({ last_price: 7, limit_up: Number.MAX_VALUE })
  expect(await reads[1]).toEqual({ last_price: 7 })
})

test('two domestic reads run at once; the intraday series overtakes and the context comes last', async () => {
  // Takes a free slot at once, as does the next read, so priority matters only for the three that
  // follow. The blank search text leaves no parameter in the path.
  void domesticMarketApi.instruments('etf', '  ', 0)
  void domesticMarketApi.klines('future', 'RB', '5m')
  void domesticMarketApi.context('stock', 'A')
  void domesticMarketApi.snapshot('stock', 'A')
  void domesticMarketApi.intraday('stock', 'A')
  expect(sent.map(({ path }) => path)).toEqual([
    'instruments?market=etf&offset=0&limit=50',
    'klines?market=future&symbol=RB&period=5m&limit=160',
  ])
  // Each reply frees one slot, which lets the waiting reads start one by one: 0 for intraday, 1
  // for snapshot, 2 for context.
  for (const request of sent) await request.respond({})
  expect(names().slice(2)).toEqual(['intraday', 'snapshot', 'context'])
})

test('a busy overseas read is tried three times, 750 and 1500 ms apart', async () => {
  // Caught right away, so that the rejection is handled while the timers advance and the error can
  // be examined as a value.
  const failure = overseasMarketApi.snapshot('hk', 'A').catch((error: unknown) => error)
  for (const [attempt, wait] of [750, 1500].entries()) {
    await sent[attempt].respond({ detail: { code: 'market_busy' } }, 503)
    // At 749 ms there is still one request; the last millisecond brings the second. The next round
    // does the same with 1499 and 1500.
    await vi.advanceTimersByTimeAsync(wait - 1)
    expect(sent).toHaveLength(attempt + 1)
    await vi.advanceTimersByTimeAsync(1)
  }
  // The third reply ends the read, and the caller receives its 504 instead of the earlier 503.
  await sent[2].respond({ error_code: 'market_timeout' }, 504)
  expect(await failure).toMatchObject({ status: 504 })
})

test('an aborted overseas read is rejected at once but keeps its slot', async () => {
  const controller = new AbortController()
  const aborted = overseasMarketApi.snapshot('hk', 'A', controller.signal)
  void overseasMarketApi.context('hk', 'A')
  void overseasMarketApi.fundamentals('hk', 'A')
  controller.abort()
  await expect(aborted).rejects.toThrow('Market read cancelled')
  // Two overseas reads fill the slots. The cancelled one holds its slot until its reply arrives,
  // and only then is `fundamentals` sent.
  expect(sent).toHaveLength(2)
  await sent[0].respond({})
  expect(names()[2]).toBe('fundamentals')
})

test('401 signs out, bars without prices are dropped, and a missing close quote is no error', async () => {
  const good = { timestamp: 1, open: 1, high: 1, low: 1, close: 1 }
  const outcomes = Promise.allSettled([
    domesticMarketApi.snapshot('stock', 'A'),
    domesticMarketApi.klines('stock', 'A', '1d'),
    fetchCloseQuote('stock', 'A'),
  ])
  // The HTTP status here is 200; the 401 stands in the body alone and still signs the user out.
  await sent[0].respond({ code: 401, message: '登录已过期', data: null })
  // Only `good` survives. The last bar has all its prices, but its timestamp of 1e18 lies beyond
  // the 8.64e15 ms that a JavaScript date can hold.
  await sent[1].respond({ bars: [null, good, { ...good, close: null }, { ...good, timestamp: 1e18 }] })
  await sent[2].respond({}, 404)
  expect(await outcomes).toMatchObject([
    { reason: { name: 'UnauthorizedError' } },
    { value: { bars: [good] } },
    { status: 'fulfilled', value: undefined },
  ])
  expect(page.signOuts()).toBe(1)
})
