/*
 * Limits overseas reads to `MAX_IN_FLIGHT` and retries those that the service reports as busy.
 * `running` and `waiting` are shared by all calls: a read starts at once if a slot is free,
 * otherwise its `start` waits until a finished read calls it. A read holds its slot through its
 * retries and the pauses between them.
 */
import { abortError, ApiError } from '@/renderer/research/foundation/errors/api-error'
import { errorCodeOf } from '@/renderer/research/foundation/errors/resolve'
import { abortableDelay } from '@/renderer/research/foundation/requests/core'
import { MAX_IN_FLIGHT, marketHeaders, readMarketJson, sendMarketRequest } from './market-request'

const MAX_ATTEMPTS = 3
const RETRY_STEP_MS = 750

const waiting: (() => void)[] = []
let running = 0

const cancelled = () => abortError('Market read cancelled')

const isBusy = (error: unknown) =>
  error instanceof ApiError && ['market_busy', 'market_timeout'].includes(errorCodeOf(error.payload) ?? '')

async function readWithRetries<Result>(read: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
  for (let attempt = 1; ; attempt++) {
    if (signal?.aborted) throw cancelled()
    try {
      return await read()
    } catch (error) {
      // Other errors are final at once. A busy service is asked three times at most, with pauses
      // of 750 and 1500 ms.
      if (!isBusy(error) || signal?.aborted || attempt === MAX_ATTEMPTS) throw error
    }
    await abortableDelay(RETRY_STEP_MS * attempt)
  }
}

/** First come, first served. An aborted read keeps its slot until it ends, because the service is still working on it. */
function queueOverseasMarketRead<Result>(read: () => Promise<Result>, signal?: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(cancelled())

    function cancel() {
      // A running read is no longer in the list, so this just rejects its promise; the result that
      // comes later is ignored.
      const position = waiting.indexOf(start)
      if (position >= 0) waiting.splice(position, 1)
      reject(cancelled())
    }

    function start() {
      running++
      void readWithRetries(read, signal)
        .then(resolve, reject)
        .finally(() => {
          signal?.removeEventListener('abort', cancel)
          running--
          // The slot is given back before the next read takes it, so the count stays within the
          // limit.
          waiting.shift()?.()
        })
    }

    signal?.addEventListener('abort', cancel, { once: true })
    if (running < MAX_IN_FLIGHT) start()
    else waiting.push(start)
  })
}

export const fetchOverseasMarketJson = (path: string, signal?: AbortSignal): Promise<unknown> =>
  queueOverseasMarketRead(async () => {
    const headers = marketHeaders()
    return readMarketJson(await sendMarketRequest(path, headers), headers.get('Authorization'))
  }, signal)
