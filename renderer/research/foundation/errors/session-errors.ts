/*
 * Turns the payload of a failed sessions request into a sentence to show. The evidence is tried in
 * a fixed order: a known code, then a detail that is a list, then a server phrase or a text known
 * word for word. What stays unknown gives undefined, and sessionErrorMessage then uses the
 * localized fallback.
 */
import { ownEntry, isRecord } from '@/renderer/utils/values'
import {
  DEFAULT_REQUEST_MESSAGE,
  isRunErrorCode,
  isSessionApiCode,
  KNOWN_SESSION_TEXTS,
  localizeDefaultText,
  localizeSessionText,
  runErrorText,
  sessionApiMessage,
} from '../messages/lookups'
import { SESSION_SERVER_PHRASES } from '../messages/session-messages'

/** The message for a failed sessions request, when its code, phrase or text is known. */
export function knownSessionMessage(payload: unknown): string | undefined {
  if (!isRecord(payload)) return undefined
  const inner = isRecord(payload.detail) ? payload.detail : payload

  // Unlike elsewhere, a non-string code ends the lookup.
  const code = payload.error_code ?? inner.error_code ?? payload.code ?? inner.code
  if (isSessionApiCode(code)) return sessionApiMessage(code)
  if (isRunErrorCode(code)) return runErrorText(code)
  if (Array.isArray(payload.detail)) return sessionApiMessage('invalid_session_input')

  const reported = payload.user_message ?? inner.user_message ?? inner.message
  // A blank or non-string message gives way to payload.detail. That may be a record or missing,
  // hence the typeof test before the text lookup below.
  const sentence = typeof reported === 'string' && reported.trim() !== '' ? reported : payload.detail
  const phrase = ownEntry(SESSION_SERVER_PHRASES, sentence)
  if (phrase) return sessionApiMessage(phrase)
  return typeof sentence === 'string' && KNOWN_SESSION_TEXTS.has(sentence) ? localizeSessionText(sentence) : undefined
}

export function sessionErrorMessage(value: unknown, fallback: string = DEFAULT_REQUEST_MESSAGE): string {
  const known = isRecord(value) ? knownSessionMessage(value.payload) : undefined
  return known ?? localizeDefaultText(fallback)
}
