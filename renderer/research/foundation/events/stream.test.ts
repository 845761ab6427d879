/*
 * Runs the event subscription against a real local HTTP server with a faked clock, to check its
 * reconnects, cursors and errors. A test queues one handler per expected connection; the server
 * takes them in order and answers 500 once none is left. The follow helper subscribes, collects
 * values and error messages, and steps the clock from timer to timer. Server, queue and page are
 * shared, so a test must fill the queue before it subscribes.
 */
import type { ServerResponse } from 'node:http'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { embedModeState } from '@/renderer/shell/embed-mode'
import { startServer, stubPage } from '../testing/helpers'
import type { ResearchEvent } from './research-event'
import type { ResearchEventStreamOptions } from './stream'
import { subscribeFactorAnalysisEvents } from './subscriptions'

type Connection = (response: ServerResponse) => void

let server: Awaited<ReturnType<typeof startServer>>
let connections: Connection[]
let page: ReturnType<typeof stubPage>

beforeAll(async () => {
  server = await startServer((_request, response) => {
    const connection = connections.shift()
    if (connection) connection(response)
    else response.writeHead(500).end()
  })
})
afterAll(() => server.close())
beforeEach(() => {
  // setImmediate stays real, because the until loop needs it to let network traffic through.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  page = stubPage({ token: 'secret' })
  embedModeState.apiOrigin = server.origin
  server.requests.length = 0
})
afterEach(() => {
  embedModeState.apiOrigin = null
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * The fields are spread last, so a test can override a default such as the protocol. The slash in
 * the id must reach the server as %2F.
 */
const block = (event: string, cursor: string, fields: object) =>
  `event: ${event}\r\nid: ${cursor}\r\ndata: ${JSON.stringify({ protocol: 2, id: 'a/1', kind: 'factor_analysis', base_cursor: null, ...fields })}\r\n\r\n`
const snapshot = (cursor: string, value: object, more = {}) => block('snapshot', cursor, { value, ...more })
/**
 * The offset is the number of rows before the append, which the patch must match exactly.
 */
const patch = (base: string, cursor: string, items: number[], offset: number, more = {}) =>
  block('patch', cursor, { base_cursor: base, ops: [{ op: 'append', path: ['rows'], items, offset }], ...more })
const sends =
  (...texts: string[]): Connection =>
  (response) =>
    response.writeHead(200, { 'Content-Type': 'text/event-stream' }).end(texts.join(''))

async function follow(options: Partial<ResearchEventStreamOptions> = {}) {
  const seen: { value: unknown; event: ResearchEvent }[] = []
  const errors: string[] = []
  const stream = subscribeFactorAnalysisEvents('a/1', {
    // A fixed draw makes the jittered delays predictable: 0.5 gives 1000 ms for the first one.
    random: () => 0.5,
    onValue: (value, event) => seen.push({ value, event }),
    onError: (error) => errors.push((error as Error).message),
    ...options,
  })
  /** The clock only advances during the stream's delays, so each delay can be asserted exactly. */
  const until = async (isDone: () => boolean) => {
    while (!isDone()) {
      // Responses arrive outside the faked timers, so a real turn of the event loop comes before
      // each step of the clock.
      await new Promise((next) => setImmediate(next))
      if (vi.getTimerCount() > 0) await vi.advanceTimersToNextTimerAsync()
    }
  }
  return { stream, seen, errors, until }
}

const cursors = () => server.requests.map(({ url }) => new URL(url, 'http://x').searchParams.get('cursor'))

test('a run is followed to its end through a dropped connection, a duplicate, a reset and a gap', async () => {
  connections = [
    (response) => {
      response.writeHead(200)
      response.write(snapshot('c1', { status: 'running', rows: [1] }))
      // The connection drops in the middle of an event.
      response.write(patch('c1', 'c2', [2], 1) + 'event: patch\r\ndata: {"pro', () => response.destroy())
    },
    sends(patch('c1', 'c2', [2], 1), patch('c2', 'c3', [3], 2), block('reset', 'c4', { value: { rows: [7] } })),
    // The patch on c5 was never sent.
    sends(patch('c5', 'c6', [9], 2)),
    sends(snapshot('c7', { rows: [7, 8, 9] }), patch('c7', 'c8', [10], 3, { terminal: true })),
  ]
  const { seen, errors, until } = await follow({ initialValue: { id: 'a/1', title: 'T' } })
  await until(() => seen.at(-1)?.event.terminal === true)
  // The repeated c2 is delivered once. c6 is missing because its base c5 does not match c4, which
  // makes the stream lose its place. The snapshot c7 ends that recovery and is therefore marked as
  // a reset.
  expect(seen.map(({ event }) => [event.cursor, event.event, event.reset ?? false])).toEqual([
    ['c1', 'snapshot', false],
    ['c2', 'patch', false],
    ['c3', 'patch', false],
    ['c4', 'reset', true],
    ['c7', 'snapshot', true],
    ['c8', 'patch', false],
  ])
  // The title comes from the initial value and survives both resets; the rows are those of c7 plus
  // the appended 10.
  expect(seen.at(-1)?.value).toEqual({ id: 'a/1', title: 'T', rows: [7, 8, 9, 10] })
  // A reconnect resumes after the last applied event, and after the gap it asks without a cursor
  // to get a snapshot.
  expect(cursors()).toEqual([null, 'c2', 'c4', null])
  // Three reconnects, but a single report.
  expect(errors).toHaveLength(1)
  expect(server.requests[0]).toMatchObject({
    url: '/velkoApi/yune/api/factor-analyses/a%2F1/events?protocol=2',
    headers: { accept: 'text/event-stream', authorization: 'secret' },
  })
})

test('the third connection in a row without a usable event ends it', async () => {
  const broken = sends(snapshot('c1', {}, { protocol: 1 }))
  connections = [sends('data: no json\n\n'), broken, broken, broken]
  const { seen, errors, until, stream } = await follow({ cursor: 'c0' })
  await until(() => errors.length > 0)
  expect(errors).toEqual(['Unable to recover research event cursor'])
  // Unreadable data keeps the cursor, so c0 is sent again. The event with the wrong protocol then
  // clears it, and the third failure stops the stream with the fourth handler unused.
  expect(cursors()).toEqual(['c0', 'c0', null])
  expect(seen).toEqual([])
  expect(stream.getCursor()).toBeNull()
})

test('failures are reported and retried with growing delays', async () => {
  const unavailable: Connection = (response) => response.writeHead(503).end()
  connections = [...Array<Connection>(6).fill(unavailable), sends(snapshot('c1', {}, { terminal: true }))]
  const waits: number[] = []
  let waitsSince: number | undefined
  // The jitter is drawn when a delay starts; the next request marks its end.
  const random = () => {
    waitsSince = performance.now()
    return 0.5
  }
  // Taken before the stub is installed, so that the wrapper can call it without calling itself.
  const connect = globalThis.fetch
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) => {
    // The first request follows no delay and is not measured: seven requests give six waits.
    if (waitsSince !== undefined) waits.push(performance.now() - waitsSince)
    return connect(...request)
  })
  const { seen, errors, until } = await follow({ random })
  await until(() => seen.length > 0)
  expect(errors).toEqual(Array(6).fill('Research event stream returned 503'))
  // Doubling from 1000 would give 16,000 for the fifth wait, but the delay stops growing at
  // 15,000.
  expect(waits).toEqual([1000, 2000, 4000, 8000, 15_000, 15_000])
})

test.each([
  [401, 1],
  [403, 0],
])('HTTP %i ends it', async (status, signOuts) => {
  connections = [(response) => response.writeHead(status).end()]
  const { errors, until } = await follow()
  await until(() => errors.length > 0)
  // Far longer than the longest retry delay of 15 seconds, so a retry would show up as a second
  // request.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(errors).toEqual([`Research event stream returned ${status}`])
  expect(server.requests).toHaveLength(1)
  // Both statuses are final, but just 401 also signs the user out.
  expect(page.signOuts()).toBe(signOuts)
})

test('closing from within a callback ends it silently', async () => {
  connections = [sends(snapshot('c1', { rows: [] }), patch('c1', 'c2', [1], 0))]
  const values: unknown[] = []
  const caller = new AbortController()
  const { errors, until } = await follow({
    signal: caller.signal,
    onValue: (value) => {
      values.push(value)
      caller.abort()
    },
  })
  await until(() => values.length > 0)
  await vi.advanceTimersByTimeAsync(60_000)
  // The patch c2 came in the same response, yet it must not be delivered after the abort.
  expect(values).toEqual([{ rows: [] }])
  expect(errors).toEqual([])
  expect(server.requests).toHaveLength(1)
})

test('a callback that throws ends it and the error is reported', async () => {
  connections = [sends(snapshot('c1', {}), snapshot('c2', {}))]
  const { errors, until } = await follow({
    onValue: () => {
      throw new Error('cannot draw')
    },
  })
  await until(() => errors.length > 0)
  await vi.advanceTimersByTimeAsync(60_000)
  // Both snapshots arrive in one response; had the second been delivered too, the callback would
  // have thrown again and left a second entry.
  expect(errors).toEqual(['cannot draw'])
  expect(server.requests).toHaveLength(1)
})
