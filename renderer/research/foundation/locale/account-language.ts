/*
 * Saves a language on the account site with one POST request under a deadline. The token and the
 * base path are checked before anything is sent. Whatever then goes wrong in the request reaches
 * the caller as one of three errors: cancelled, timed out or failed.
 */
import { settings } from '@/renderer/utils/settings'
import { abortError } from '../errors/api-error'
import type { ResearchLocale } from '../messages/locale'
import { isRecord } from '@/renderer/utils/values'
import { withApiOrigin } from '../requests/api-url'
import { authHeaders, emitAuthRequired, readToken } from '../requests/core'
import { withDeadline } from '../requests/deadline'

/** The account site's API path on the client's own origin, without a trailing slash. */
export function validateAccountApiBase(base: unknown): string {
  const path = typeof base === 'string' ? base.trim().replace(/\/+$/, '') : ''
  // Trailing slashes are already gone, so '/' arrives here empty and fails. The second test
  // refuses '.' and '..' segments, which the first would let through.
  const isPath = /^(?:\/[\w.~-]+)+$/.test(path) && !/\/\.{1,2}(?:\/|$)/.test(path)
  if (!isPath) throw new Error('YUNE_ACCOUNT_API_BASE must be a configured same-origin absolute path')
  return path
}

/** Saves the user's language on the overseas edition's account site. */
export async function syncAccountLanguage(locale: ResearchLocale, signal?: AbortSignal): Promise<void> {
  const cancelled = () => abortError('主站语言同步已取消。')
  if (signal?.aborted) throw cancelled()
  const token = readToken()
  if (!token) throw syncFailure()
  const base = validateAccountApiBase(settings.researchAccountApiBase || settings.overseasAccountApiBase)
  // Created before the request so that the catch block can recognise the deadline by identity.
  const timeout = new DOMException('主站语言同步超时，请稍后重试。', 'TimeoutError')
  try {
    await withDeadline(
      (child) => sendLanguage(base, locale, token, child),
      signal,
      () => timeout,
    )
  } catch (error) {
    // The caller's abort is checked first, whatever error the request ended with.
    if (signal?.aborted) throw cancelled()
    throw error === timeout ? timeout : syncFailure()
  }
}

const syncFailure = () => new Error('主站语言同步失败，请稍后重试。')

async function sendLanguage(base: string, locale: ResearchLocale, token: string, signal: AbortSignal): Promise<void> {
  const response = await fetch(withApiOrigin(`${base}/user/language/update`), {
    method: 'POST',
    credentials: 'same-origin',
    headers: authHeaders({ Accept: 'application/json', 'Content-Type': 'application/json' }),
    body: JSON.stringify({ language: locale === 'en' ? 2 : 3 }),
    signal,
  })
  // An unreadable body is treated as empty.
  const body: unknown = await response.json().catch(() => undefined)
  const code = isRecord(body) ? String(body.code) : ''
  if (response.status === 401 || code === '401' || code === '403') emitAuthRequired(token)
  // A 200 response can still carry a failure in its code. An unreadable body gives an empty code
  // and fails too.
  if (!response.ok || code !== '0') throw syncFailure()
}
