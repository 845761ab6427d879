import { apiMessage } from '../messages/lookups'

const TIME_LIMIT_MS = 10_000
/** For each attempt of a JSON request. Streams, uploads, downloads, previews and images may take longer. */
const REQUEST_LIMIT_MS = 60_000

class AuthRequestTimeoutError extends Error {
  constructor() {
    super(apiMessage('sign_in_check_timeout'))
    this.name = 'AuthRequestTimeoutError'
  }
}

/** Rejects and cancels the request on timeout or when the caller aborts. */
export async function withDeadline<T>(
  task: (signal: AbortSignal) => Promise<T>,
  signal: AbortSignal | undefined,
  timeoutError: () => unknown,
  limitMs = TIME_LIMIT_MS,
): Promise<T> {
  signal?.throwIfAborted()
  const child = new AbortController()
  const giveUp = () => child.abort(signal?.reason)
  signal?.addEventListener('abort', giveUp)
  const timer = setTimeout(() => child.abort(timeoutError()), limitMs)
  const interruption = new Promise<never>((_, reject) => {
    child.signal.addEventListener('abort', () => reject(child.signal.reason))
  })
  const result = Promise.resolve().then(() => {
    child.signal.throwIfAborted()
    return task(child.signal)
  })
  try {
    return await Promise.race([interruption, result])
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', giveUp)
  }
}

/** Fails like a 408 when no complete response arrives: whether a write was carried out is then unknown. */
export const withRequestLimit = <T>(
  send: (signal: AbortSignal) => Promise<T>,
  signal: AbortSignal | null | undefined,
  timeoutError: () => unknown,
): Promise<T> => withDeadline(send, signal ?? undefined, timeoutError, REQUEST_LIMIT_MS)

/** For start-up checks, which must not hang. */
export const withAuthTimeout = <T>(task: (signal: AbortSignal) => Promise<T>, signal?: AbortSignal): Promise<T> =>
  withDeadline(task, signal, () => new AuthRequestTimeoutError())
