/*
 * Runs streamRunEvents against scripted responses and compares what happens with one shared log.
 * The log takes requests with their cursor and time, delivered events and connection changes, so a
 * single comparison checks both order and timing. Fake timers make the retry delays pass at once.
 * The cases cover resuming, giving up, failing event handlers, stage events and the conditions
 * that end the stream without another attempt.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { streamRunEvents } from './event-stream'
import type { ConversationRunEvent } from './event'

/** The response of one connection: a status, or the chunks of its body. */
type ScriptedResponse = number | string[]

/**
 * The blank line at the end completes the server-sent event; without it the data is still pending.
 */
const block = (seq: number, type = 'text_delta') => `data: ${JSON.stringify({ type, seq, delta: '涨' })}\n\n`

let page: ReturnType<typeof stubPage>
beforeEach(() => {
  page = stubPage({ token: 'secret' })
  // Starting the clock at 0 makes the logged times equal the milliseconds since the stream began.
  vi.useFakeTimers({ now: 0 })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Serves the responses in order and repeats the last one. */
async function play(
  responses: ScriptedResponse[],
  { start, onEvent }: { start?: number; onEvent?: (signal: AbortController) => void } = {},
) {
  const log: (string | number)[] = []
  const ending = new AbortController()
  let connections = 0
  const fetchEvents = async (url: string, init: RequestInit) => {
    const response = responses[Math.min(connections, responses.length - 1)]
    connections++
    log.push(`${url.split('?')[1]} at ${Date.now()}`)
    expect(new Headers(init.headers).get('Authorization')).toBe('secret')
    if (typeof response === 'number') return new Response(null, { status: response })
    return new Response(bodyOf(response))
  }
  const take = (event: ConversationRunEvent) => {
    // Events with a sequence number are logged as that number, others by their type.
    log.push(event.seq ?? event.type)
    onEvent?.(ending)
  }
  const connection = (isConnected: boolean) => void log.push(isConnected ? 'up' : 'down')
  // Turning a rejection into a value lets the test inspect the error, and keeps it from counting
  // as unhandled while the timers run.
  const ended = streamRunEvents(
    'r/1',
    take,
    ending.signal,
    fetchEvents,
    start,
    () => log.push('again'),
    connection,
  ).then(
    () => 'done',
    (error: Error) => error,
  )
  // This has to come before awaiting the result, since the retry delays do not elapse by
  // themselves under fake timers.
  await vi.runAllTimersAsync()
  return { log, ended: await ended }
}

function bodyOf(pieces: string[]): ReadableStream<Uint8Array> {
  return new ReadableStream({
    start(controller) {
      // Each piece is a chunk of its own, so a test can split an event between two reads.
      for (const piece of pieces) controller.enqueue(new TextEncoder().encode(piece))
      controller.close()
    },
  })
}

test('a dropped connection resumes after the last event, and each event is delivered once', async () => {
  // Event 17 equals the start and is skipped, 18 arrives in two chunks, and 21 after 19 is a gap
  // that ends the attempt undelivered. The last response repeats 19, which is skipped, and
  // contains a block without data. Event 21 completes the run, so 22 is not delivered.
  const responses: ScriptedResponse[] = [
    [block(17), block(18).slice(0, 20), block(18).slice(20) + block(19), block(21)],
    503,
    [block(19), block(20), 'event: end\nid: 7\n\n', block(21, 'completed') + block(22)],
  ]
  const { log, ended } = await play(responses, { start: 17 })
  // The waits are 200 and 400 ms, hence requests at 0, 200 and 600. The 503 response logs neither
  // "up" nor "down".
  expect(log).toEqual([
    'after=17 at 0',
    'up',
    18,
    19,
    'down',
    'after=19 at 200',
    'after=19 at 600',
    'up',
    'again',
    20,
    21,
    'down',
  ])
  expect(ended).toBe('done')
})

test('it gives up after five connections, even if each delivered events', async () => {
  // The waits double from 200 to 1600 ms, which puts the requests at 0, 200, 600, 1400 and 3000.
  // The fourth body breaks off inside its data, so the fifth request still asks for events after
  // 3.
  const { log, ended } = await play([[block(1)], [block(2)], [block(3)], ['data: {"type"'], [block(4)]])
  const attempts = log.filter((entry) => String(entry).startsWith('after'))
  expect(attempts).toEqual(['after=0 at 0', 'after=1 at 200', 'after=2 at 600', 'after=3 at 1400', 'after=3 at 3000'])
  expect(ended).toMatchObject({ status: 0, payload: { error_code: 'session_live_unavailable' } })
  expect((ended as Error).message).toBe('实时消息暂时无法读取，请稍后重新打开会话查看；任务仍可能在后台执行。')
})

test('an event that the page fails on is reported and does not hold up the next one', async () => {
  const failure = new Error('no such row')
  const report = vi.fn()
  vi.stubGlobal('reportError', report)
  // The cursor moves before delivery, so a failing event is not requested again, and "completed"
  // ends the run even though its handler throws.
  const onEvent = () => {
    throw failure
  }
  const { log, ended } = await play([[block(1), block(2, 'completed')]], { onEvent })
  expect({ log, ended }).toEqual({ log: ['after=0 at 0', 'up', 1, 2, 'down'], ended: 'done' })
  expect(report.mock.calls).toEqual([[failure], [failure]])
})

test('stage events have no sequence number and do not move the cursor', async () => {
  // The tab and the CRLF line ends check that the reader accepts these variants of the format too.
  const stage = (value: object) => `data:\t${JSON.stringify({ type: 'stage', seq: 5, stage: value })}\r\n\r\n`
  // The second stage lacks its time and is dropped. Event 1 is still accepted after a stage
  // carrying seq 5, which shows that the cursor stayed at 0.
  const pieces = [stage({ code: 'queued', at: '2025-03-01' }), stage({ code: 'queued' }), block(1, 'suspended')]
  expect((await play([pieces])).log).toEqual(['after=0 at 0', 'up', 5, 1, 'down'])
})

describe('ends immediately on', () => {
  test('a rejected token', async () => {
    // The 503 is retried but the 401 is not, so the log holds just the two requests.
    const { log, ended } = await play([503, 401])
    expect({ logLength: log.length, name: (ended as Error).name, signOuts: page.signOuts() }).toEqual({
      logLength: 2,
      name: 'UnauthorizedError',
      signOuts: 1,
    })
  })

  test('a changed token', async () => {
    // The token changes while event 1 is handled. The check before the next event then stops the
    // stream, although event 2 arrived in the same chunk.
    const signIn = () => page.storage.set('token', 'other')
    const { log, ended } = await play([[block(1) + block(2)]], { onEvent: signIn })
    expect(log).toEqual(['after=0 at 0', 'up', 1, 'down'])
    expect(ended).toMatchObject({ name: 'AbortError', message: 'Authentication changed' })
  })

  test('an abort, during a chunk or a retry delay', async () => {
    const reason = new Error('left')
    const { log, ended } = await play([[block(1) + block(2)]], { onEvent: (ending) => ending.abort(reason) })
    expect({ log, ended }).toEqual({ log: ['after=0 at 0', 'up', 1, 'down'], ended: reason })
    // 150 ms falls within the first wait of 200 ms. The log keeps its four entries because no
    // second request is made.
    const later = (ending: AbortController) => void setTimeout(() => ending.abort(reason), 150)
    expect(await play([[block(1)]], { onEvent: later })).toMatchObject({ ended: reason, log: { length: 4 } })
  })
})
