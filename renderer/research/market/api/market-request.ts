/*
 * Sends one market request and turns its response into JSON or an error. The caller makes the
 * headers first and later passes their token back with the response, so that a 401 is reported for
 * the token that was sent, even if another has replaced it since. Queueing and retries are left to
 * the callers.
 */
import { UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { apiUrl } from '@/renderer/research/foundation/requests/api-url'
import {
  authHeaders,
  emitAuthRequired,
  errorFromResponse,
  readJsonOrError,
  reportedFailure,
  safeFetch,
} from '@/renderer/research/foundation/requests/core'
import { timeRequest } from './market-clock'

const REQUEST_FAILED = '行情请求失败，请稍后重试。'

/** Without it, two responses that never end would block their queue for good. */
const TIMEOUT_MS = 30_000

/** Each market family sends at most this many requests at once. */
export const MAX_IN_FLIGHT = 2

export const marketHeaders = (): Headers => authHeaders({ Accept: 'application/json' })

export async function sendMarketRequest(path: string, headers: Headers, abort?: AbortSignal): Promise<Response> {
  const signal = AbortSignal.any([AbortSignal.timeout(TIMEOUT_MS), ...(abort ? [abort] : [])])
  // The span has to start before the fetch, because the clock uses it as the bound for its error.
  const setClock = timeRequest()
  const init: RequestInit = { credentials: 'same-origin', cache: 'no-store', headers, signal }
  const response = await safeFetch(apiUrl(path), init, REQUEST_FAILED)
  setClock(response)
  return response
}

export function rejectIfUnauthorized(response: Response, sentToken: string | null): void {
  if (response.status !== 401) return
  emitAuthRequired(sentToken)
  throw new UnauthorizedError()
}

export async function readMarketJson(response: Response, sentToken: string | null): Promise<unknown> {
  rejectIfUnauthorized(response, sentToken)
  if (!response.ok) throw await errorFromResponse(response, { fallback: REQUEST_FAILED, allowBusinessDetail: false })
  const body = await readJsonOrError(response, REQUEST_FAILED)
  const failure = reportedFailure(body)
  // A body can report a failure under a successful status. It then passes through the same checks
  // as a real response, including the one for 401.
  return failure ? readMarketJson(failure, sentToken) : body
}
