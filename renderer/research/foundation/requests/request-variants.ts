/*
 * Sends JSON requests for sessions, factors, strategies, live backtest results and public shares,
 * and turns each outcome into a parsed body or a thrown error. The variants choose texts and token
 * rules, then share two steps: `attempt` puts one time limit on the fetch and the reading of the
 * body, and `readBody` sorts the statuses. The token is read before the fetch, so that a 401 can
 * be matched to the sign-in that was used.
 */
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
  reportedFailure,
  safeFetch,
} from './core'
import { withRequestLimit } from './deadline'

export interface RequestOptions {
  method?: string
  /** A JSON string. */
  body?: string
  headers?: HeadersInit
  signal?: AbortSignal
}

/**
 * Neither sets `unreadable`, so a successful response that is not JSON shows the fallback too.
 */
export const FACTOR_TEXTS = { fallback: '因子请求失败，请稍后重试。', timeoutMessage: '因子请求超时，请稍后重试。' }
export const STRATEGY_TEXTS = { fallback: '策略请求失败，请稍后重试。', timeoutMessage: '策略请求超时，请稍后重试。' }

/**
 * Counts retries, not attempts: at most four requests are sent.
 */
const MAX_LIVE_RESULT_RETRIES = 3
/**
 * A longer Retry-After is not waited for: 10 still leads to a retry, 11 fails at once.
 */
const MAX_RETRY_WAIT_SECONDS = 10

function withAuth({ method = 'GET', body, headers, signal }: RequestOptions): RequestInit {
  const sent = authHeaders(headers)
  if (!sent.has('Content-Type')) sent.set('Content-Type', 'application/json')
  return { method, body, signal, credentials: 'same-origin', headers: sent }
}

type FamilyTexts = MessageOptions & {
  fallback: string
  /** For a successful response that is not JSON. */
  unreadable?: string
}

/** One attempt at a JSON request, up to the end of the response's body. */
const attempt = <T>(options: RequestOptions, texts: MessageOptions, send: (limited: RequestOptions) => Promise<T>) =>
  withRequestLimit(
    (signal) => send({ ...options, signal }),
    options.signal,
    () => new ApiError(payloadErrorMessage(undefined, 408, texts), 408, undefined),
  )

/** `refuse` handles a 401; without it that is a failure like any other. */
async function readBody<T>(response: Response, texts: FamilyTexts, refuse?: () => never): Promise<T> {
  // `refuse` throws. Without it a 401 falls through to the next line and becomes an ApiError.
  if (response.status === 401) refuse?.()
  if (!response.ok) throw await errorFromResponse(response, texts)
  // There is no body to parse, so a successful DELETE would otherwise end as an invalid response.
  if (response.status === 204) return undefined as T
  const body = await readJsonOrError<T>(response, texts.unreadable ?? texts.fallback)
  const failure = reportedFailure(body)
  // The rebuilt response takes the same path, so {"code":401,"data":[]} sent with HTTP 200 still
  // reaches `refuse`. This recurses only once, because its status is at least 400.
  return failure ? readBody<T>(failure, texts, refuse) : body
}

/**
 * Bound to the token of the request: the sign-out is skipped if another is stored by now, but the
 * error is thrown either way.
 */
const refuseToken = (token: string | null) => () => {
  emitAuthRequired(token)
  throw new UnauthorizedError()
}

/** The start-up checks the token and handles a 401 itself. */
function refuseStartUp(): never {
  throw new UnauthorizedError()
}

/** The response is discarded if the token changed in the meantime. */
export const loginRequest = <T = unknown>(path: string, options: RequestOptions, texts: FamilyTexts): Promise<T> =>
  attempt(options, texts, async (limited) => {
    // Nothing is awaited between this and `withAuth`, so this is also the token that is sent.
    const token = readToken()
    const response = await safeFetch(apiUrl(path), withAuth(limited), texts.fallback)
    limited.signal?.throwIfAborted()
    // Checked before the status, so that a 401 for the old token is not treated as a refusal of
    // the new one.
    if (readToken() !== token) throw tokenChangedError()
    return readBody<T>(response, texts, path.endsWith('/auth/me') ? refuseStartUp : refuseToken(token))
  })

const SESSION_TEXTS = {
  fallback: DEFAULT_REQUEST_MESSAGE,
  allowBusinessDetail: false,
  messageForPayload: knownSessionMessage,
}

/** Sessions and configuration. */
export async function sessionsRequest<T = unknown>(path: string, options: RequestOptions = {}): Promise<T> {
  try {
    return await loginRequest<T>(path, options, SESSION_TEXTS)
  } catch (error) {
    // A 504 with a known session code, such as session_busy, keeps its own message. Any other gets
    // the gateway text and a new payload.
    if (!(error instanceof ApiError) || error.status !== 504 || knownSessionMessage(error.payload)) throw error
    throw new ApiError(RUN_ERROR_MESSAGES.gateway_timeout[0], 504, { error_code: 'gateway_timeout' })
  }
}

/** A change of token does not discard the response. */
export const jsonRequest = <T = unknown>(path: string, options: RequestOptions, texts: FamilyTexts): Promise<T> =>
  attempt(options, texts, async (limited) => {
    const token = readToken()
    const response = await safeFetch(apiUrl(path), withAuth(limited), texts.fallback)
    return readBody<T>(response, texts, refuseToken(token))
  })

export const factorsRequest = <T = unknown>(path: string, options: RequestOptions = {}): Promise<T> =>
  jsonRequest<T>(path, options, FACTOR_TEXTS)

export const strategiesRequest = <T = unknown>(path: string, options: RequestOptions = {}): Promise<T> =>
  jsonRequest<T>(path, options, STRATEGY_TEXTS)

/** Retries while a running backtest's results are not readable yet. */
export async function liveResultRequest<T = unknown>(path: string, options: RequestOptions = {}): Promise<T> {
  // Read once for all attempts, so a retry never continues under another sign-in.
  const token = readToken()
  for (let retries = 0; ; retries++) {
    options.signal?.throwIfAborted()
    if (readToken() !== token) throw tokenChangedError()
    // Stays infinite when no response arrives, which is above the cap and rules out a wait.
    let seconds = Infinity
    try {
      return await attempt(options, STRATEGY_TEXTS, async (limited) => {
        const response = await safeFetch(apiUrl(path), withAuth(limited), STRATEGY_TEXTS.fallback)
        seconds = retryAfter(response)
        return readBody<T>(response, STRATEGY_TEXTS, refuseToken(token))
      })
    } catch (error) {
      // Any other 503 is thrown at once.
      const willCome =
        error instanceof ApiError && error.status === 503 && errorCodeOf(error.payload) === 'LIVE_RESULT_UNAVAILABLE'
      if (!willCome || retries === MAX_LIVE_RESULT_RETRIES || seconds > MAX_RETRY_WAIT_SECONDS) throw error
    }
    // Outside `attempt`, so the wait does not use up a time limit; an abort ends it early.
    await abortableDelay(seconds * 1000, options.signal)
  }
}

/**
 * Takes whole seconds only: "5" gives 5, while a missing header or an HTTP date gives 2.
 */
function retryAfter(response: Response): number {
  const header = response.headers.get('Retry-After') ?? ''
  return /^\d+$/.test(header) ? Number(header) : 2
}

export const publicFactorAnalysisRequest = <T = unknown>(shareToken: string, signal?: AbortSignal): Promise<T> =>
  publicRequest(`public/factor-analyses/${encodeURIComponent(shareToken)}`, FACTOR_TEXTS, signal)

/**
 * `query` is appended as it is, so it must bring its own "?" and encoding.
 */
export const publicBacktestRequest = <T = unknown>(shareToken: string, query = '', signal?: AbortSignal): Promise<T> =>
  publicRequest(`public/strategy-backtests/${encodeURIComponent(shareToken)}${query}`, STRATEGY_TEXTS, signal)

/** Public share links: no token, cookies or referrer are sent. */
const publicRequest = <T>(path: string, texts: FamilyTexts, signal?: AbortSignal): Promise<T> =>
  attempt({ signal }, texts, async (limited) => {
    const init: RequestInit = { credentials: 'omit', referrerPolicy: 'no-referrer', signal: limited.signal }
    // No `refuse` is passed: a 401 for a share must not sign the visitor out.
    return readBody<T>(await safeFetch(apiUrl(path), init, texts.fallback), texts)
  })
