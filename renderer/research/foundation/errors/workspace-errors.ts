/*
 * Builds the error that reports a failed workspace request, from whatever was thrown or received.
 * The failure's text, which may be JSON, and the failure object are both searched for a code and
 * for candidate messages, and one ordered list of choices turns these into a single sentence. The
 * result keeps the failure as its cause and is marked for the user. Responses take the same path
 * once their body is read, while operation results use just the collecting and picking steps.
 */
import { currentLocale } from '../messages/locale'
import { apiMessage, localizeKnownMessage, workspaceErrorMessage } from '../messages/lookups'
import type { PlainObject } from '../records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import { isAbortError } from './api-error'
import { sanitizeServerMessage } from './sanitize'
import { markForUser } from './user-text'

/** A failed workspace request; its message is one sentence fit for a notice. */
export interface WorkspaceError extends Error {
  status?: number
  code?: string
}

interface ErrorMessages {
  messages: string[]
  userMessages: string[]
  code?: string
}

/**
 * An entry here wins over the general rule for 500 and above in workspaceStatusMessage, so 504
 * reads as a timeout and 502 as unavailable.
 */
const STATUS_CODES: Record<number, string> = {
  0: 'workspace_http_network',
  401: 'authentication_required',
  403: 'workspace_http_forbidden',
  404: 'workspace_http_not_found',
  408: 'request_timeout',
  409: 'workspace_http_conflict',
  504: 'request_timeout',
}

/**
 * Blank text counts as missing, which lets a ?? chain move on to the next candidate.
 */
const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() || undefined : undefined)
const ownCode = (source: PlainObject) => trimmed(source.code) ?? trimmed(source.error_code)

function parseObject(text: string): PlainObject | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return isRecord(value) ? value : undefined
  } catch {
    // Plain text is expected here.
    return undefined
  }
}

function collectErrorMessages(value: unknown): ErrorMessages {
  const found: ErrorMessages = { messages: [], userMessages: [] }
  const add = (list: string[], ...values: unknown[]) => list.push(...values.flatMap((text) => trimmed(text) ?? []))
  const take = (source: PlainObject) => {
    // The first code found wins, so the reading order matters: a nested detail comes before the
    // record around it, and a payload comes last.
    found.code ??= ownCode(source)
    add(found.userMessages, source.user_message)
    add(found.messages, source.message, source.error, source.detail)
  }
  const read = (source: PlainObject) => {
    // A text detail goes ahead of message and error: { message: 'a', detail: 'b' } gives b, a, b.
    // The repeat has no effect, as the first usable entry is taken.
    if (isRecord(source.detail)) take(source.detail)
    else add(found.messages, source.detail)
    take(source)
  }

  if (typeof value === 'string') {
    const body = parseObject(value)
    if (body) read(body)
    else add(found.messages, value)
  } else if (isRecord(value)) {
    read(value)
    if (isRecord(value.payload)) read(value.payload)
  }
  return found
}

/** The sanitiser also enforces the length limit and rejects tags; a stray leading "<" is all that it lets through. */
function acceptWorkspaceText(text: unknown): string | undefined {
  const safe = sanitizeServerMessage(text)
  return safe?.startsWith('<') ? undefined : safe
}

/** The service writes in zh-CN, so other locales show only what the catalog can translate. */
function inCurrentLocale(text: unknown): string | undefined {
  const safe = acceptWorkspaceText(text)
  if (!safe) return undefined
  // One Chinese character is enough to pass untranslated; under zh-CN, an English sentence still
  // needs a catalog entry.
  const isReadable = currentLocale() === 'zh-CN' && /[\u3400-\u9fff]/.test(safe)
  return localizeKnownMessage(safe) ?? (isReadable ? safe : undefined)
}

function workspaceStatusMessage(status: number | undefined): string | undefined {
  if (status === undefined) return undefined
  return workspaceErrorMessage(STATUS_CODES[status] ?? (status >= 500 ? 'workspace_http_unavailable' : undefined))
}

/**
 * The first source that yields a sentence wins, after the maintenance code, which overrides them
 * all. Messages meant for users lead. From status 500 up, the code and status come before the
 * service's other texts; below 500 those texts come before the code.
 */
function pickWorkspaceMessage(
  { messages, userMessages, code }: ErrorMessages,
  failure: unknown,
  { status, fallback }: { status?: number; fallback?: string },
): string {
  if (code === 'PROJECT_MAINTENANCE') return apiMessage('maintenance')
  const name = isRecord(failure) ? failure.name : undefined
  const sentenceIf = (applies: boolean | undefined, key: string) => (applies ? workspaceErrorMessage(key) : undefined)
  const isServerFault = status !== undefined && status >= 500
  return (
    userMessages.find(acceptWorkspaceText) ??
    (isServerFault ? (workspaceErrorMessage(code) ?? workspaceStatusMessage(status)) : undefined) ??
    messages.map(inCurrentLocale).find(Boolean) ??
    sentenceIf(status === 0 || name === 'TypeError', 'workspace_http_network') ??
    workspaceErrorMessage(code) ??
    sentenceIf(code?.startsWith('PREVIEW_'), 'PREVIEW_UNAVAILABLE') ??
    sentenceIf(name === 'UnauthorizedError', 'authentication_required') ??
    workspaceStatusMessage(status) ??
    inCurrentLocale(fallback) ??
    apiMessage('workspace_request_failed')
  )
}

/**
 * A code on the failure itself beats one found in its text, which beats one found deeper in the
 * object. The whole text is the last candidate, so sentences inside a JSON text are tried before
 * it.
 */
export function normalizeWorkspaceError(failure: unknown): WorkspaceError {
  const fields = isRecord(failure) ? failure : {}
  const status = typeof fields.status === 'number' ? fields.status : undefined
  const text = trimmed(typeof failure === 'string' ? failure : fields.message) ?? ''
  const ofText = collectErrorMessages(text)
  const ofObject = collectErrorMessages(failure)
  const code = ownCode(fields) ?? ofText.code ?? ofObject.code
  const found = {
    messages: [...ofText.messages, ...ofObject.messages, text],
    userMessages: [...ofText.userMessages, ...ofObject.userMessages],
    code,
  }
  const ErrorType = failure instanceof TypeError ? TypeError : Error
  const error: WorkspaceError = new ErrorType(pickWorkspaceMessage(found, failure, { status }), { cause: failure })
  if (status !== undefined) error.status = status
  if (code) error.code = code
  // Just these two names are carried over; any other failure gets the name of the new error's
  // type.
  if (fields.name === 'AbortError' || fields.name === 'UnauthorizedError') error.name = fields.name
  return markForUser(error)
}

/**
 * An empty body still gives a message, such as 请求失败 (404). The status travels as a field, where
 * normalizeWorkspaceError looks for it.
 */
const workspaceStatusError = (status: number, text: string): WorkspaceError =>
  normalizeWorkspaceError(Object.assign(new Error(text || `请求失败 (${status})`), { status }))

/**
 * Resolves with the error instead of throwing it, except that an abort while the body is read
 * rejects unchanged. Other read failures keep the response's status.
 */
export async function workspaceResponseError(response: Response): Promise<WorkspaceError> {
  try {
    return workspaceStatusError(response.status, await response.text())
  } catch (cause) {
    if (isAbortError(cause)) throw cause
    const message = (cause instanceof Error && cause.message) || '响应读取失败'
    return normalizeWorkspaceError(Object.assign(new Error(message, { cause }), { status: response.status }))
  }
}

/** The sentence for an operation result that did not complete. */
export const workspaceOperationMessage = (record: unknown, fallback?: string): string =>
  pickWorkspaceMessage(collectErrorMessages(record), record, { fallback })
