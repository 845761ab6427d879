import { STORAGE_KEYS } from '@/common/storage-keys'
import { isRecord } from '@/renderer/utils/values'
import { ApiError, isAbortError } from '../errors/api-error'
import { payloadErrorMessage, type MessageOptions } from '../errors/resolve'
import { API_MESSAGES } from '../messages/api-messages'
import { apiMessage, DEFAULT_OPERATION_MESSAGE } from '../messages/lookups'

export function readToken(): string | null {
  try {
    return localStorage.getItem(STORAGE_KEYS.token) || null
  } catch {
    // Unreadable storage means no token.
    return null
  }
}

/** The given headers plus the raw stored token. */
export function authHeaders(fields?: HeadersInit): Headers {
  const headers = new Headers(fields)
  const token = readToken()
  if (token) headers.set('Authorization', token)
  return headers
}

/** Signs the research app out, unless the rejected token has been replaced since. */
export function emitAuthRequired(sentToken: string | null): void {
  if (readToken() === sentToken) window.dispatchEvent(new Event('yune-auth-required'))
}

const clientError = (code: string, fallback: string) =>
  new ApiError(fallback, 0, { error_code: code, fallback_message: fallback })

/** For a successful response whose body has the wrong shape. */
export const invalidResponseError = (): ApiError => clientError('invalid_response', apiMessage('invalid_response'))

/**
 * Resolves with the response, whatever its status. The browser's cache is left out: there the same request would wait for
 * an earlier one that is slow.
 */
export async function safeFetch(
  url: string,
  init?: RequestInit,
  fallback: string = DEFAULT_OPERATION_MESSAGE,
): Promise<Response> {
  try {
    return await fetch(url, { cache: 'no-store', ...init })
  } catch (error) {
    throw isAbortError(error) ? error : clientError('network_error', fallback)
  }
}

export async function readJsonOrError<T = unknown>(
  response: Response,
  fallback: string = API_MESSAGES.invalid_response[0],
): Promise<T> {
  try {
    return (await response.json()) as T
  } catch (error) {
    throw isAbortError(error) ? error : clientError('invalid_response', fallback)
  }
}

const SUCCESS_CODES = [0, 200]

/**
 * A gateway may report a failure with HTTP 200, as in {"code":500,"message":"…","data":null}, which would pass for an
 * empty list. Gives the response that it should have sent. A record that has a numeric code is no such report.
 */
export function reportedFailure(body: unknown): Response | undefined {
  if (!isRecord(body) || typeof body.code !== 'number' || SUCCESS_CODES.includes(body.code)) return undefined
  const { code, data, message, msg, ...content } = body
  const isReport = data !== undefined || message !== undefined || msg !== undefined
  if (!isReport || Object.values(content).some((value) => typeof value === 'object' && value)) return undefined
  return Response.json(body, { status: code >= 400 && code <= 599 ? code : 500 })
}

export async function errorFromResponse(response: Response, options?: MessageOptions): Promise<ApiError> {
  const payload = await readPayload(response)
  return new ApiError(payloadErrorMessage(payload, response.status, options), response.status, payload)
}

async function readPayload(response: Response): Promise<unknown> {
  let text: string
  try {
    text = await response.text()
  } catch (error) {
    if (isAbortError(error)) throw error
    // The status alone is enough for a message.
    return undefined
  }
  try {
    return JSON.parse(text) as unknown
  } catch {
    // For example a proxy's error page.
    return text
  }
}

export function abortableDelay(milliseconds: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(signal.reason)
    const abort = () => {
      clearTimeout(timer)
      reject(signal?.reason)
    }
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', abort)
      resolve()
    }, milliseconds)
    signal?.addEventListener('abort', abort, { once: true })
  })
}
