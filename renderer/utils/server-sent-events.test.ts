/*
 * Feeds byte streams to readServerSentEvents and checks the events, how they are batched, and how
 * reading stops. The helper read flattens the batches, so the batch test loops by itself.
 */
import { expect, test } from 'vitest'
import { readServerSentEvents, type ServerSentEvent } from './server-sent-events'

/**
 * An id with a null character is ignored, and a block without data gives no event. A bare "data"
 * counts as one empty line of data. The last block has no empty line after it and is completed by
 * the end of the body.
 */
const STREAM = [
  ': comment',
  'event: patch',
  'id: 1',
  'data: 涨',
  'data:  b',
  'retry: 5',
  '',
  'id: x\0y',
  '',
  'data',
  'id',
  '',
  'event: end',
  'data: {"last":true}',
]
/**
 * Only one space after the colon is dropped, so " b" keeps its second. The last id is null because
 * ids do not carry over between events.
 */
const EVENTS: ServerSentEvent[] = [
  { event: 'patch', id: '1', data: '涨\n b' },
  { event: 'message', id: '', data: '' },
  { event: 'end', id: null, data: '{"last":true}' },
]

async function read(pieces: Uint8Array[]): Promise<ServerSentEvent[]> {
  const body = new ReadableStream<Uint8Array>({
    start(controller) {
      for (const piece of pieces) controller.enqueue(piece)
      controller.close()
    },
  })
  const events: ServerSentEvent[] = []
  for await (const arrived of readServerSentEvents(body)) events.push(...arrived)
  return events
}

test.each(['\n', '\r', '\r\n'])('chunk boundaries do not affect the events (lines end in %j)', async (end) => {
  const bytes = new TextEncoder().encode(STREAM.join(end))
  // The cuts also fall within the three bytes of 涨 and between CR and LF.
  for (let cut = 0; cut <= bytes.length; cut++) {
    expect(await read([bytes.slice(0, cut), bytes.slice(cut)])).toEqual(EVENTS)
  }
  expect(await read(Array.from(bytes, (byte) => Uint8Array.of(byte)))).toEqual(EVENTS)
})

test('events that arrive together are delivered in one batch', async () => {
  const body = new Response('data: 1\n\ndata: 2\n\ndata: 3').body!
  const batches: string[][] = []
  for await (const arrived of readServerSentEvents(body)) batches.push(arrived.map(({ data }) => data))
  expect(batches).toEqual([['1', '2'], ['3']])
})

test('leaving early cancels the body, and an abort stops reading', async () => {
  let cancelled = 0
  const endless = () =>
    new ReadableStream<Uint8Array>({
      pull: (controller) => controller.enqueue(new TextEncoder().encode('data: 1\n\n')),
      cancel: () => void cancelled++,
    })
  for await (const [event] of readServerSentEvents(endless())) {
    expect(event.data).toBe('1')
    break
  }
  const ending = new AbortController()
  const reading = (async () => {
    // The abort takes effect before the next read, where its reason is thrown.
    for await (const _ of readServerSentEvents(endless(), ending.signal)) ending.abort(new Error('left'))
  })()
  await expect(reading).rejects.toThrow('left')
  // One cancel comes from the break, one from the abort.
  expect(cancelled).toBe(2)
})
