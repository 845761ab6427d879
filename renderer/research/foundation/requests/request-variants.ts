import { ApiError, tokenChangedError, UnauthorizedError } from '../errors/api-error'
import { errorCodeOf, payloadErrorMessage, type MessageOptions } from '../errors/resolve'
import { knownSessionMessage } from '../errors/session-errors'
import { DEFAULT_REQUEST_MESSAGE } from '../messages/lookups'
import { RUN_ERROR_MESSAGES } from '../messages/run-messages'
import { apiUrl } from './api-url'
import {
  abortableDelay,
  authHeaders,
  emitAuthRequired,
  errorFromResponse,
  readJsonOrError,
  readToken,
  safeFetch,
} from './core'
import { LONG_TIME_LIMIT_MS, withDeadline } from './deadline'

export interface RequestOptions {
  method?: string
  /** A JSON string. */
  body?: string
  headers?: HeadersInit
  signal?: AbortSignal
}

export const FACTOR_TEXTS = { fallback: '因子请求失败，请稍后重试。', timeoutMessage: '因子请求超时，请稍后重试。' }
export const STRATEGY_TEXTS = { fallback: '策略请求失败，请稍后重试。', timeoutMessage: '策略请求超时，请稍后重试。' }

const MAX_LIVE_RESULT_RETRIES = 3
const MAX_RETRY_WAIT_SECONDS = 10

function withAuth({ method = 'GET', body, headers, signal }: RequestOptions): RequestInit {
  const sent = authHeaders(headers)
  if (!sent.has('Content-Type')) sent.set('Content-Type', 'application/json')
  return { method, body, signal, credentials: 'same-origin', headers: sent }
}

/** Fetches with the stored token. The response is discarded if the token changed in the meantime. */
export async function fetchForLogin(path: string, options: RequestOptions, fallback: string): Promise<Response> {
  const token = readToken()
  const response = await safeFetch(apiUrl(path), withAuth(options), fallback)
  options.signal?.throwIfAborted()
  if (readToken() !== token) throw tokenChangedError()
  if (response.status !== 401) return response
  // The start-up uses this path to check the token and handles a 401 itself.
  if (!path.endsWith('/auth/me')) emitAuthRequired(token)
  throw new UnauthorizedError()
}

/** Sessions and configuration. */
export async function sessionsRequest<T = unknown>(path: string, options: RequestOptions = {}): Promise<T> {
  const response = await fetchForLogin(path, options, DEFAULT_REQUEST_MESSAGE)
  if (!response.ok) throw await sessionsError(response)
  return readResponseBody<T>(response, DEFAULT_REQUEST_MESSAGE)
}

async function sessionsError(response: Response): Promise<ApiError> {
  const error = await errorFromResponse(response, {
    fallback: DEFAULT_REQUEST_MESSAGE,
    allowBusinessDetail: false,
    messageForPayload: knownSessionMessage,
  })
  if (error.status !== 504 || knownSessionMessage(error.payload)) return error
  return new ApiError(RUN_ERROR_MESSAGES.gateway_timeout[0], 504, { error_code: 'gateway_timeout' })
}

/** A 401 signs out and a 204 gives undefined. A change of token does not discard the response. */
export async function jsonRequest<T = unknown>(
  path: string,
  options: RequestOptions,
  texts: MessageOptions & { fallback: string; unreadable?: string },
): Promise<T> {
  const token = readToken()
  const response = await safeFetch(apiUrl(path), withAuth(options), texts.fallback)
  if (response.status === 401) refuse(token)
  if (!response.ok) throw await errorFromResponse(response, texts)
  return readResponseBody<T>(response, texts.unreadable ?? texts.fallback)
}

/** A `jsonRequest` that fails like a 408 when no complete response arrives. */
export const timedJsonRequest: typeof jsonRequest = (path, options, texts) =>
  withDeadline(
    (signal) => jsonRequest(path, { ...options, signal }, texts),
    options.signal,
    () => new ApiError(payloadErrorMessage(undefined, 408, texts), 408, undefined),
    LONG_TIME_LIMIT_MS,
  )

export const factorsRequest = <T = unknown>(path: string, options: RequestOptions = {}): Promise<T> =>
  jsonRequest<T>(path, options, FACTOR_TEXTS)

/** With `retryLiveResult`, retries while a running backtest's results are not readable yet. */
export async function strategiesRequest<T = unknown>(
  path: string,
  { retryLiveResult = false, ...options }: RequestOptions & { retryLiveResult?: boolean } = {},
): Promise<T> {
  const url = apiUrl(path)
  const token = readToken()
  const init = withAuth(options)
  for (let retries = 0; ; retries++) {
    options.signal?.throwIfAborted()
    if (retryLiveResult && readToken() !== token) throw tokenChangedError()
    const response = await safeFetch(url, init, STRATEGY_TEXTS.fallback)
    if (response.status === 401) refuse(token)
    if (response.ok) return readResponseBody<T>(response, STRATEGY_TEXTS.fallback)

    const error = await errorFromResponse(response, STRATEGY_TEXTS)
    const willCome = error.status === 503 && errorCodeOf(error.payload) === 'LIVE_RESULT_UNAVAILABLE'
    const seconds = retryAfter(response)
    if (!retryLiveResult || !willCome || retries === MAX_LIVE_RESULT_RETRIES || seconds > MAX_RETRY_WAIT_SECONDS) {
      throw error
    }
    await abortableDelay(seconds * 1000, options.signal)
  }
}

function retryAfter(response: Response): number {
  const header = response.headers.get('Retry-After') ?? ''
  return /^\d+$/.test(header) ? Number(header) : 2
}

function refuse(token: string | null): never {
  emitAuthRequired(token)
  throw new UnauthorizedError()
}

const readResponseBody = async <T>(response: Response, fallback: string): Promise<T> =>
  response.status === 204 ? (undefined as T) : readJsonOrError<T>(response, fallback)

export const publicFactorAnalysisRequest = <T = unknown>(shareToken: string, signal?: AbortSignal): Promise<T> =>
  publicRequest(`public/factor-analyses/${encodeURIComponent(shareToken)}`, FACTOR_TEXTS, signal)

export const publicBacktestRequest = <T = unknown>(shareToken: string, query = '', signal?: AbortSignal): Promise<T> =>
  publicRequest(`public/strategy-backtests/${encodeURIComponent(shareToken)}${query}`, STRATEGY_TEXTS, signal)

/** Public share links: no token, cookies or referrer are sent. */
async function publicRequest<T>(path: string, texts: MessageOptions, signal?: AbortSignal): Promise<T> {
  const response = await safeFetch(
    apiUrl(path),
    { credentials: 'omit', referrerPolicy: 'no-referrer', signal },
    texts.fallback,
  )
  if (!response.ok) throw await errorFromResponse(response, texts)
  return readJsonOrError<T>(response, texts.fallback)
}
