/*
 * Reads the signed-in user's profile and wallet from the account service and turns loosely typed
 * answers into checked records. A fetch first settles the edition, which picks the base path and
 * the success code, then sends the request under a deadline, unwraps the envelope and passes its
 * data to readProfile or readWallet. Failed requests and malformed answers surface as
 * AccountRequestError with a kind that callers can branch on, while aborts stay abort errors. The
 * token and edition travel with the result, so that a caller can tell which login it belongs to.
 */
import { validateAccountApiBase } from '@/renderer/research/foundation/locale/account-language'
import { abortError, isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { loadCapabilities } from '@/renderer/research/foundation/locale/locale-state'
import { isRecord } from '@/renderer/utils/values'
import { withApiOrigin } from '@/renderer/research/foundation/requests/api-url'
import {
  authHeaders,
  emitAuthRequired,
  errorFromResponse,
  readToken,
} from '@/renderer/research/foundation/requests/core'
import { withDeadline } from '@/renderer/research/foundation/requests/deadline'
import { settings } from '@/renderer/utils/settings'

export class AccountRequestError extends Error {
  constructor(
    /** A network failure, an expired login or a malformed response. */
    readonly kind: 'network' | 'unauthorized' | 'invalid',
    message: string,
  ) {
    super(message)
    this.name = 'AccountRequestError'
  }
}

export interface AccountProfile {
  id: string
  username: string
  image: string | null
}

export interface WalletBalance {
  computingPower: number
  bonus: number
}

/** A response together with the token and edition it was fetched for. */
export interface AccountResponse<T> {
  value: T
  token: string | null
  edition: string
}

/**
 * The envelope code that means success in each edition; the keys are also the editions that
 * accountApiBase accepts.
 */
const SUCCESS_CODES: Record<string, string> = { corvane: '200', zwk: '0' }

function accountApiBase(edition: string): string {
  if (!Object.hasOwn(SUCCESS_CODES, edition)) throw new Error('Yune edition must be corvane or zwk')
  const isOverseas = edition === 'zwk'
  // The general setting wins over the overseas one, which counts only for zwk; with neither, the
  // edition's built-in path is used.
  const configured = settings.researchAccountApiBase || (isOverseas && settings.overseasAccountApiBase)
  return withApiOrigin(validateAccountApiBase(configured || (isOverseas ? '/zwkApi' : '/velkoApi')))
}

async function fetchAccountJson(url: string, edition: string, signal?: AbortSignal, expectedToken?: string) {
  // The caller may have aborted while the capabilities were loading, so this is checked before
  // anything is sent.
  if (signal?.aborted) throw abortError('The operation was aborted')
  const token = readToken()
  // A caller that passes a token wants data for that login only; a changed one ends as an abort,
  // not as a failure to show.
  if (expectedToken !== undefined && token !== expectedToken) throw abortError('The account token changed')
  const body = await withDeadline(
    (child) => readBody(url, token, child),
    signal,
    () => new AccountRequestError('network', '账户信息请求失败'),
  )
  return { value: unwrapAccountEnvelope(body, edition), token }
}

async function readBody(url: string, token: string | null, signal: AbortSignal): Promise<unknown> {
  let response: Response
  try {
    response = await fetch(url, {
      credentials: 'same-origin',
      headers: authHeaders({ Accept: 'application/json' }),
      signal,
    })
  } catch (error) {
    throw isAbortError(error) ? error : new AccountRequestError('network', '账户信息请求失败')
  }
  if (response.status === 401) throw refusedLogin(token)
  if (!response.ok) {
    const { message } = await errorFromResponse(response, { fallback: '账户信息暂时无法加载，请稍后重试。' })
    throw new AccountRequestError('network', message)
  }
  let body: unknown
  try {
    body = await response.json()
  } catch (error) {
    throw isAbortError(error) ? error : new AccountRequestError('invalid', '账户接口返回格式错误')
  }
  // A refused login can also arrive inside an ok response, as a code in the envelope; String makes
  // 401 and '401' equal.
  if (isRecord(body) && ['401', '403'].includes(String(body.code))) throw refusedLogin(token)
  return body
}

function refusedLogin(token: string | null): AccountRequestError {
  emitAuthRequired(token)
  return new AccountRequestError('unauthorized', '登录已失效')
}

function unwrapAccountEnvelope(body: unknown, edition: string): unknown {
  // A code may be a number or a string: 0 passes for zwk and fails for corvane, which needs 200.
  // The data may still be null here.
  if (isRecord(body) && String(body.code) === SUCCESS_CODES[edition]) return body.data
  throw new AccountRequestError('invalid', '账户接口返回失败')
}

/** Fetches one account resource; the edition must still match the caller's. */
async function fetchAccount<T>(
  path: string,
  read: (value: unknown, edition: string) => T,
  signal?: AbortSignal,
  expectedEdition?: string,
  expectedToken?: string,
): Promise<AccountResponse<T>> {
  const { edition } = await loadCapabilities()
  if (expectedEdition !== undefined && edition !== expectedEdition) {
    throw new AccountRequestError('invalid', '账户版别已变化')
  }
  const { value, token } = await fetchAccountJson(accountApiBase(edition) + path, edition, signal, expectedToken)
  return { value: read(value, edition), token, edition }
}

export const fetchAccountProfile = (signal?: AbortSignal, edition?: string, token?: string) =>
  fetchAccount('/user/info', readProfile, signal, edition, token)

export const fetchAccountWallet = (signal?: AbortSignal, edition?: string, token?: string) =>
  fetchAccount('/userWallet/myWallet', readWallet, signal, edition, token)

export function readProfile(value: unknown): AccountProfile {
  const { id, username, image, avatarUrl } = isRecord(value) ? value : {}
  const isNumber = Number.isSafeInteger(id) && (id as number) > 0
  // Leading zeros are refused so that an id has one spelling, since ids are compared as strings:
  // 123 and '123' both give '123', while '0123' throws.
  const isText = typeof id === 'string' && /^[1-9]\d*$/.test(id)
  if ((!isNumber && !isText) || (typeof username !== 'string' && username !== null)) {
    throw new AccountRequestError('invalid', '用户信息格式错误')
  }
  const picture = image ?? avatarUrl
  return { id: String(id), username: username ?? '', image: typeof picture === 'string' ? picture : null }
}

export function readWallet(value: unknown, edition: string): WalletBalance {
  // For corvane a null wallet goes on to the lines below, where computingPower is undefined and
  // readAmount throws.
  if (edition === 'zwk' && value === null) return { computingPower: 0, bonus: 0 }
  const { computingPower, bonus } = isRecord(value) ? value : {}
  return { computingPower: readAmount(computingPower), bonus: readAmount(bonus ?? 0) }
}

function readAmount(value: unknown): number {
  // Number('') is 0, so a blank string is left as it is and fails the check below, while '12.50'
  // becomes 12.5. Number.isFinite converts nothing, so null and objects fail too.
  const amount = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
  if (Number.isFinite(amount)) return amount as number
  throw new AccountRequestError('invalid', '余额格式错误')
}

/** Allows only site-relative and http(s) image URLs. */
export function safeImageUrl(text: string | null): string | null {
  const href = text?.trim()
  if (!href) return null
  // One leading slash is a path on the API origin; two would name another host, so that form goes
  // through the protocol check below.
  if (/^\/(?!\/)/.test(href)) return withApiOrigin(href)
  try {
    const url = new URL(href, location.href)
    // A relative text such as 'x.png' takes the page's protocol, so on a file: page it gives null.
    return ['http:', 'https:'].includes(url.protocol) ? url.href : null
  } catch {
    return null // Not an href at all.
  }
}
