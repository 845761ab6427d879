/*
 * Follows a server-sent event stream over as many HTTP connections as it takes. One loop opens a
 * connection, hands each received block to a shared follower, and passes the follower's updated
 * value to the caller. The follower outlives the connections, so each new request resumes from its
 * cursor. A terminal event, a throwing callback, a 401 or 403, repeated cursor problems or closing
 * ends the loop; other failures are reported and retried after a growing delay.
 */
import type { PlainObject } from '../records/plain-object'
import { abortableDelay, emitAuthRequired } from '../requests/core'
import { ResearchEventFollower } from './follower'
import type { ResearchEvent } from './research-event'
import { readServerSentEvents } from '@/renderer/utils/server-sent-events'

/**
 * Waits before reconnecting; the last one repeats from the fifth wait on.
 */
const RECONNECT_DELAYS_MS = [1000, 2000, 4000, 8000, 15_000]
/** A connection that lasted this long resets the backoff. */
const STEADY_CONNECTION_MS = 30_000
const MAX_FAILED_RECOVERIES = 3

/** After so long without an event the network may have dropped the connection without closing it. */
export const STREAM_SILENCE_MS = 30_000

export interface ResearchEventStreamOptions<Value extends object = PlainObject> {
  /** Resume after this event. */
  cursor?: string
  /** The run as last loaded. */
  initialValue?: Value
  expectedId?: string
  expectedKind?: string
  headers?: HeadersInit
  signal?: AbortSignal
  /**
   * If this or `onCursor` throws, the error goes to `onError` and the stream ends without a retry.
   */
  onValue(value: Value, event: ResearchEvent): void
  onCursor?(cursor: string): void
  /**
   * May be called many times, because a failed connection is reported and then retried.
   */
  onError?(error: unknown): void
  /** Uniform numbers in [0, 1) for reconnect jitter. */
  random?: () => number
  fetcher?(url: string, init: RequestInit): Promise<Response>
}

export interface ResearchEventStream {
  close(): void
  getCursor(): string | null
}

class ResearchStreamError extends Error {
  constructor(readonly status: number) {
    super(`Research event stream returned ${status}`)
    this.name = 'ResearchStreamError'
  }

  /** Retrying cannot fix an authorization failure. */
  get isFinal(): boolean {
    return this.status === 401 || this.status === 403
  }
}

/** Follows a run until it ends, reconnecting as needed. */
export function openResearchEventStream<Value extends object = PlainObject>(
  url: string,
  options: ResearchEventStreamOptions<Value>,
): ResearchEventStream {
  const { signal, expectedId, expectedKind, onError = () => {}, random = Math.random } = options
  const follower = new ResearchEventFollower(
    options.initialValue as PlainObject | undefined,
    options.cursor,
    expectedId,
    expectedKind,
  )
  const ending = new AbortController()
  const close = () => {
    signal?.removeEventListener('abort', close)
    ending.abort()
  }
  // A signal that has already aborted fires no further event, so this case must close directly.
  if (signal?.aborted) close()
  else signal?.addEventListener('abort', close)

  let failedRecoveries = 0
  /** Returns true when the stream is finished. */
  const connect = async (): Promise<boolean> => {
    // Cleared for each connection, so that the check after it judges this attempt alone.
    follower.hasCursorProblem = false
    const response = await (options.fetcher ?? fetch)(streamRequestUrl(url, follower.cursor), {
      credentials: 'same-origin',
      headers: options.headers,
      signal: ending.signal,
    })
    if (response.status === 401) emitAuthRequired(new Headers(options.headers).get('Authorization'))
    if (!response.ok) throw new ResearchStreamError(response.status)
    if (!response.body) throw new Error('Research event stream has no response body')

    for await (const blocks of readServerSentEvents(response.body, ending.signal)) {
      for (const block of blocks) {
        // A callback may close the stream in the middle of a batch; the remaining blocks are then
        // dropped.
        if (ending.signal.aborted) return true
        const taken = follower.take(block)
        // Ends only this connection: the loop waits and asks again from the follower's cursor.
        if (taken === 'lost') return false
        if (taken === 'skipped') continue
        failedRecoveries = 0
        try {
          options.onCursor?.(taken.event.cursor)
          options.onValue(follower.value as Value, taken.event)
        } catch (error) {
          onError(error)
          return true
        }
        if (taken.event.terminal === true) return true
      }
    }
    return false
  }

  const follow = async () => {
    let waits = 0
    while (!ending.signal.aborted) {
      const startedAt = performance.now()
      try {
        if (await connect()) return
        if (performance.now() - startedAt >= STEADY_CONNECTION_MS) waits = 0
      } catch (error) {
        // Closing makes the pending request or read fail, which is no error to report.
        if (ending.signal.aborted) return
        onError(error)
        if (error instanceof ResearchStreamError && error.isFinal) return
      }
      // Counts attempts that end with a cursor problem. Any event taken in between resets the
      // count, so the third in a row without one gives up.
      if (follower.hasCursorProblem && ++failedRecoveries >= MAX_FAILED_RECOVERIES) {
        return onError(new Error('Unable to recover research event cursor'))
      }
      // Jitter scales the wait by 0.8 to 1.2, so the first is 800 to 1200 ms and the longest 12 to
      // 18 seconds.
      const delay = RECONNECT_DELAYS_MS[Math.min(waits++, RECONNECT_DELAYS_MS.length - 1)]
      // Only closing interrupts the delay, and the loop checks for that.
      await abortableDelay(Math.round(delay * (0.8 + 0.4 * random())), ending.signal).catch(() => {})
    }
  }
  void follow().finally(close)

  return { close, getCursor: () => follower.cursor }
}

function streamRequestUrl(url: string, cursor: string | null): string {
  const target = new URL(url, window.location.href)
  target.searchParams.set('protocol', '2')
  // The given URL may already carry a cursor, which must not survive when the follower has none.
  if (cursor === null) target.searchParams.delete('cursor')
  else target.searchParams.set('cursor', cursor)
  return target.href
}
