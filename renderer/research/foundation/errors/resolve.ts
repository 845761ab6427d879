/*
 * Turns thrown values and error payloads into one sentence in the current language.
 * `resolveErrorMessage` sorts a value by its kind and passes payloads on to `payloadErrorMessage`,
 * which also works directly on a payload and its status. There a known code wins, then the
 * caller's own text, then for most 4xx statuses a sentence of the service that passes the
 * sanitizer, and last the status text or the fallback. The locale is read at each call, so
 * resolving an error again after a switch can give the new language.
 */
import { ownEntry, isRecord } from '@/renderer/utils/values'
import { API_ERROR_CODE_KEYS } from '../messages/code-keys'
import type { ApiMessageKey } from '../messages/api-messages'
import { currentLocale } from '../messages/locale'
import { apiMessage, DEFAULT_OPERATION_MESSAGE, localizeKnownMessage } from '../messages/lookups'
import { ApiError } from './api-error'
import { parseJsonInText, sanitizeServerMessage } from './sanitize'
import { knownSessionMessage } from './session-errors'
import { isMarkedForUser, isProgrammingError } from './user-text'

export interface MessageOptions {
  fallback?: string
  /** For 408 and 504. */
  timeoutMessage?: string
  /** False when the service's own message must not be shown. */
  allowBusinessDetail?: boolean
  /** A message from the caller's own catalog, in the current language. */
  messageForPayload?: (payload: unknown, status: number) => string | undefined
}

/**
 * A status that is not listed, such as 500, has no text of its own and ends in the fallback.
 */
const STATUS_KEYS: Record<number, ApiMessageKey> = {
  401: 'unauthorized',
  403: 'forbidden',
  404: 'not_found',
  408: 'timeout',
  409: 'conflict',
  413: 'payload_too_large',
  422: 'validation',
  429: 'rate_limited',
  504: 'timeout',
}

/** The error object of a response: its `detail` when that is a record. */
function innerRecord(payload: unknown) {
  if (!isRecord(payload)) return undefined
  return isRecord(payload.detail) ? payload.detail : payload
}

/**
 * Both outer fields come before the inner ones, so `{ code: 'A', detail: { error_code: 'B' } }`
 * gives `A`. Blank and non-string values are skipped.
 */
export function errorCodeOf(payload: unknown): string | undefined {
  const inner = innerRecord(payload)
  if (!isRecord(payload) || !inner) return undefined
  const code = [payload.error_code, payload.code, inner.error_code, inner.code].find(
    (value): value is string => typeof value === 'string' && value.trim() !== '',
  )
  return code?.trim()
}

export function codeMessage(payload: unknown): string | undefined {
  const key = ownEntry(API_ERROR_CODE_KEYS, errorCodeOf(payload))
  return key && apiMessage(key)
}

/**
 * Keeps the text as it is when the catalogs do not know it.
 */
const localized = (text: string) => localizeKnownMessage(text) ?? text

/** The last resort: the caller's fallback in zh-CN, the status message in other languages. */
export function statusMessage(status: number, fallback: string): string {
  if (currentLocale() === 'zh-CN') return fallback
  const key = STATUS_KEYS[status]
  return key ? apiMessage(key) : (localizeKnownMessage(fallback) ?? apiMessage('default_request'))
}

export function payloadErrorMessage(payload: unknown, status = 0, options: MessageOptions = {}): string {
  const fallback = options.fallback ?? DEFAULT_OPERATION_MESSAGE
  const known = codeMessage(payload)
  // A code says more than the status: a 409 with `PROJECT_MAINTENANCE` reads as maintenance, not
  // as a conflict.
  if (known) return known

  const ownText = options.messageForPayload?.(payload, status)
  // Only undefined means that the caller has nothing to say. An empty or unfit text counts as an
  // answer and leads to the status message, without a look at the service's own sentence.
  if (ownText !== undefined)
    return sanitizeServerMessage(ownText) ? localized(ownText) : statusMessage(status, fallback)

  if (status === 408 || status === 504) {
    const { timeoutMessage } = options
    if (!timeoutMessage) return apiMessage('timeout')
    // `timeoutMessage` also serves as the fallback here, so zh-CN still shows it when no catalog
    // has it, while other languages get the general timeout text.
    return localizeKnownMessage(timeoutMessage) ?? statusMessage(status, timeoutMessage)
  }

  // A status of 0 or 5xx goes straight to the last resort, so a sentence in such a body is not
  // shown.
  const business = options.allowBusinessDetail !== false && status >= 400 && status <= 499
  return (business && businessMessage(payload, status, fallback)) || statusMessage(status, fallback)
}

function businessMessage(payload: unknown, status: number, fallback: string): string | undefined {
  // A list in `detail` holds field errors and no sentence to show, so the general validation text
  // stands for it, whatever the status.
  if (isRecord(payload) && Array.isArray(payload.detail)) return apiMessage('validation')
  const sentence = sanitizeServerMessage(sentenceOf(payload))
  // A message that is in no catalog is Chinese, so it is only shown in zh-CN.
  if (sentence) {
    return localizeKnownMessage(sentence) ?? (currentLocale() === 'zh-CN' ? sentence : statusMessage(status, fallback))
  }
  // A 422 without a list or a sentence yields undefined, which lets zh-CN show the caller's
  // fallback instead of the general validation text.
  const key = status === 422 ? undefined : STATUS_KEYS[status]
  return key && apiMessage(key)
}

function sentenceOf(payload: unknown): unknown {
  if (!isRecord(payload)) return undefined
  // A string `detail` ends the search even when it is blank or unfit; the message fields are then
  // not read.
  if (typeof payload.detail === 'string') return payload.detail
  const inner = innerRecord(payload)
  return [inner?.user_message, inner?.message].find((text) => typeof text === 'string' && text.trim() !== '')
}

/** The one way to put a thrown value into words, in the current language. Callers handle aborts first. */
export function resolveErrorMessage(value: unknown, fallback: string = DEFAULT_OPERATION_MESSAGE): string {
  // Compares the name, so an error of that name counts even if it is not an instance of the class.
  if (isRecord(value) && value.name === 'UnauthorizedError') return apiMessage('unauthorized')
  if (value instanceof ApiError) return apiErrorMessage(value, fallback)
  // Marked text skips the sanitizer, so only text already fit for display may be marked.
  if (isMarkedForUser(value)) return localized(value.message)
  if (isProgrammingError(value)) {
    // The user sees only the fallback, so the log is where the actual error remains visible.
    console.error(value)
    return localized(fallback)
  }

  // The default of 500 lies outside the 4xx range, so without a status a payload can contribute
  // its code but not its sentence.
  const status = isRecord(value) && typeof value.status === 'number' ? value.status : 500
  const text = ownTextOf(value)
  if (text !== undefined) {
    const json = parseJsonInText(text)
    // JSON within the text replaces it: `upload: {"error_code":"insufficient_balance"}` is
    // resolved by its code.
    if (json) return payloadErrorMessage(json.value, status, { fallback })
    return localized(sanitizeServerMessage(text) ?? fallback)
  }
  // Without a `payload` the value is read as one itself, so `{ status: 403 }` gets the text for
  // 403.
  if (isRecord(value)) return payloadErrorMessage(value.payload ?? value, status, { fallback })
  return localized(fallback)
}

function ownTextOf(value: unknown): string | undefined {
  if (typeof value === 'string') return value
  const message = isRecord(value) && value.message
  return typeof message === 'string' && message.trim() !== '' ? message.trim() : undefined
}

function apiErrorMessage({ message, status, payload }: ApiError, fallback: string): string {
  const known = codeMessage(payload)
  if (known) return known
  const sentence = sanitizeServerMessage(message)
  const localizedSentence = sentence && localizeKnownMessage(sentence)
  if (localizedSentence) return localizedSentence
  // The language may have changed since the request failed, so resolve the message again.
  const resolveAgain = () => knownSessionMessage(payload) ?? payloadErrorMessage(payload, status, { fallback })
  // Without a payload there is nothing to resolve again, so a fit sentence is kept even in another
  // language.
  const stale = currentLocale() !== 'zh-CN' && payload !== undefined && payload !== null
  return !stale && sentence ? sentence : resolveAgain()
}
