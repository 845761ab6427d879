/*
 * Carries workspace files to the service: one JSON request registers an upload, a separate PUT
 * sends its bytes, and further JSON requests read the limits or the status or delete the record.
 * The JSON calls share a sender with a deadline, while the byte transfer sets none itself and
 * reports progress instead. Aborts keep their own error; other failures of a request become one
 * error type with a code, the HTTP status of a refusal and a flag for an unknown outcome, on which
 * callers can choose between asking for the status and sending again.
 */
import { parseJson, isRecord } from '@/renderer/utils/values'
import { abortError, isAbortError } from '../errors/api-error'
import { uploadErrorText } from '../messages/upload-messages'
import type { UploadLimits, UploadRequest, WorkspaceUpload } from '../records/uploads'
import { apiUrl } from '../requests/api-url'
import { authHeaders, emitAuthRequired, readToken } from '../requests/core'
import { withRequestLimit } from '../requests/deadline'
import { DELETE, path, post } from './endpoint-helpers'

/**
 * Fills in whatever the service leaves out of its limits. Sizes are in bytes: 50 * 2 ** 20 is
 * 52,428,800, so the batch size already stops a fifth file of the largest size although ten files
 * are allowed by count.
 */
export const DEFAULT_UPLOAD_LIMITS: UploadLimits = {
  max_file_bytes: 50 * 2 ** 20,
  max_batch_files: 10,
  max_batch_bytes: 200 * 2 ** 20,
  max_parallel: 2,
  max_references: 20,
}

/** Its message is always in zh-CN; `uploadErrorText` gives the code's text in another locale. */
export class WorkspaceUploadError extends Error {
  /**
   * Undefined for connection failures and timeouts, and for limits that fail validation.
   */
  readonly status?: number
  /** The service may have stored the file despite the failure, so query its status before sending it again. */
  readonly uncertain: boolean

  constructor(
    readonly code: string | undefined,
    { status, uncertain = false }: { status?: number; uncertain?: boolean } = {},
  ) {
    super(uploadErrorText(code))
    this.name = 'WorkspaceUploadError'
    this.status = status
    this.uncertain = uncertain
  }
}

/**
 * Tries `error_code` at both levels before `code` at either. `??` passes over null and undefined
 * only, so a value of another type ends the search: `{ error_code: 7, code: 'UPLOAD_BUSY' }` gives
 * undefined.
 */
function uploadErrorCode(body: unknown): string | undefined {
  if (!isRecord(body)) return undefined
  const detail = isRecord(body.detail) ? body.detail : body
  const code = body.error_code ?? detail.error_code ?? body.code ?? detail.code
  return typeof code === 'string' ? code : undefined
}

/** Everything about an upload but its bytes, which take as long as they need. */
const uploadJsonRequest = <T>(endpoint: string, init: RequestInit): Promise<T | null> =>
  withRequestLimit(
    (signal) => sendJson<T>(endpoint, { ...init, signal }),
    init.signal,
    () => new WorkspaceUploadError('UPLOAD_CONNECTION_TIMEOUT', { uncertain: true }),
  )

async function sendJson<T>(endpoint: string, init: RequestInit): Promise<T | null> {
  // Read before the request leaves, so that a 401 is reported for the token current at that moment
  // and not for one stored in the meantime.
  const token = readToken()
  const options: RequestInit = { ...init, credentials: 'same-origin', headers: authHeaders(init.headers) }
  const response = await fetch(apiUrl(endpoint), options).catch((error: unknown) => {
    // An abort passes unchanged so that callers can tell cancelling from failing. After any other
    // rejection nobody knows whether the service received the request.
    throw isAbortError(error) ? error : new WorkspaceUploadError('UPLOAD_CONNECTION_FAILED', { uncertain: true })
  })
  const { status } = response
  if (status === 401) {
    emitAuthRequired(token)
    throw new WorkspaceUploadError('UPLOAD_AUTH_REQUIRED', { status })
  }
  // An empty body or a gateway's HTML page becomes null, so a successful call can resolve to null
  // and callers must expect it. An abort during reading is rethrown, or a cancelled request would
  // look like an answer without a body.
  const body: unknown = await response.json().catch((error: unknown) => {
    if (isAbortError(error)) throw error
    return null
  })
  if (response.ok) return body as T | null
  const code = uploadErrorCode(body)
  // Here a 5xx status alone does not make the outcome uncertain, unlike in `uploadFileContent`.
  throw new WorkspaceUploadError(code, { status, uncertain: code === 'UPLOAD_PUBLISH_UNCERTAIN' })
}

export async function fetchUploadLimits(signal?: AbortSignal): Promise<UploadLimits> {
  const given = await uploadJsonRequest<Partial<UploadLimits>>('workspace/uploads/limits', { signal })
  // Spreading a null answer adds nothing, so the defaults stay whole. A field sent as null does
  // replace its default and then fails the check below.
  const limits = { ...DEFAULT_UPLOAD_LIMITS, ...given }
  const atLeast = (minimum: number) => (value: number) => Number.isSafeInteger(value) && value >= minimum
  const isValid =
    [limits.max_file_bytes, limits.max_batch_bytes].every(atLeast(0)) &&
    [limits.max_batch_files, limits.max_parallel, limits.max_references].every(atLeast(1))
  if (!isValid) throw new WorkspaceUploadError('UPLOAD_CONFIG_INVALID')
  return limits
}

export const createUpload = (body: UploadRequest, signal?: AbortSignal) =>
  uploadJsonRequest<WorkspaceUpload>('workspace/uploads', {
    ...post(body),
    headers: { 'Content-Type': 'application/json' },
    signal,
  })

export const fetchUpload = (id: string, signal?: AbortSignal) =>
  uploadJsonRequest<WorkspaceUpload>(path`workspace/uploads/${id}`, { signal })

/** Begins anew when the service no longer has the upload's record. */
export const ifForgotten =
  <Result>(begin: () => Result) =>
  (error: unknown): Result => {
    // Tests the code and not the status, so a 404 with another code is thrown on.
    if (error instanceof WorkspaceUploadError && error.code === 'UPLOAD_NOT_FOUND') return begin()
    throw error
  }

/** Succeeds also when its record has expired. */
export async function deleteUpload(id: string): Promise<void> {
  try {
    await uploadJsonRequest(path`workspace/uploads/${id}`, DELETE)
  } catch (error) {
    // Any 404 counts as deleted, whatever its code.
    if (!(error instanceof WorkspaceUploadError && error.status === 404)) throw error
  }
}

/** The browser reports a file that it cannot read like a broken connection. */
async function transferError(file: Blob): Promise<WorkspaceUploadError> {
  // Reading a single byte tells the causes apart: if it succeeds, `failure` stays undefined and
  // the connection gets the blame. A rejection becomes a value here, so the returned promise still
  // resolves to an error that `onerror` can reject with.
  const failure = await file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => undefined,
      ({ name }: DOMException) => (name === 'NotFoundError' ? 'UPLOAD_FILE_MISSING' : 'UPLOAD_FILE_CHANGED'),
    )
  return new WorkspaceUploadError(failure ?? 'UPLOAD_CONNECTION_INTERRUPTED', { uncertain: true })
}

/** Uses XMLHttpRequest because fetch reports no upload progress. */
export function uploadFileContent(
  id: string,
  file: Blob,
  onProgress: (sent: number, total: number) => void,
  onRequest?: (request: XMLHttpRequest) => void,
): Promise<WorkspaceUpload | null> {
  return new Promise((resolve, reject) => {
    const token = readToken()
    const request = new XMLHttpRequest()
    // Lets the caller keep the request: calling its abort() during the transfer rejects the
    // promise through `onabort`.
    onRequest?.(request)
    request.open('PUT', apiUrl(path`workspace/uploads/${id}/content`))
    request.withCredentials = true
    // setRequestHeader throws unless it is called after open() and before send(), which fixes the
    // order of these steps.
    authHeaders({ 'Content-Type': 'application/octet-stream' }).forEach((value, name) =>
      request.setRequestHeader(name, value),
    )
    // `event.total` is 0 when the length is not computable, so the file's size takes its place.
    request.upload.onprogress = (event) => onProgress(event.loaded, event.lengthComputable ? event.total : file.size)
    request.onload = () => {
      const { status } = request
      const body = parseJson(request.responseText)
      if (status >= 200 && status < 300) {
        // No JSON text parses to undefined, so only an unreadable body fails here, while a literal
        // null resolves. The status says that the bytes were accepted, hence the uncertain outcome
        // below.
        if (body !== undefined) return resolve(body as WorkspaceUpload | null)
        return reject(new WorkspaceUploadError('UPLOAD_RESPONSE_UNCERTAIN', { status, uncertain: true }))
      }
      if (status === 401) emitAuthRequired(token)
      const code = uploadErrorCode(body)
      // The service may have received the bytes by now, so a 5xx leaves open whether it stored
      // them.
      reject(
        new WorkspaceUploadError(code, { status, uncertain: code === 'UPLOAD_PUBLISH_UNCERTAIN' || status >= 500 }),
      )
    }
    request.onerror = () => void transferError(file).then(reject)
    request.ontimeout = () => reject(new WorkspaceUploadError('UPLOAD_CONNECTION_TIMEOUT', { uncertain: true }))
    request.onabort = () => reject(abortError('Upload cancelled'))
    // The file itself could be sent with another size than the service was told: a slice never is.
    request.send(file.slice())
  })
}
