/*
 * Sends workspace requests and returns parsed JSON, raw preview bytes or a downloaded file. All of
 * them go through `send`, which adds the token, signs out on a 401 and normalizes failures;
 * callers supply the way to read the body. Because the token or the signal may change during any
 * wait, `send` repeats its check after each one.
 */
import { abortError, UnauthorizedError } from '../errors/api-error'
import { normalizeWorkspaceError, workspaceResponseError } from '../errors/workspace-errors'
import { apiUrl } from './api-url'
import { authHeaders, emitAuthRequired, readToken, reportedFailure } from './core'
import { withRequestLimit } from './deadline'

const JSON_BODY = { 'Content-Type': 'application/json' }

/** With a `staleMessage`, an abort or a change of token wins over whatever the request itself came to. */
async function send<T>(
  path: string,
  init: RequestInit,
  read: (response: Response) => Promise<T>,
  staleMessage?: string,
): Promise<T> {
  const token = readToken()
  const check = () => {
    // Without a `staleMessage` this does nothing, so a download may finish after a change of
    // token.
    if (staleMessage && (init.signal?.aborted || readToken() !== token)) throw abortError(staleMessage)
  }
  const fail = (failure: unknown): never => {
    // Must come first: an aborted fetch would otherwise be reported as an ordinary workspace
    // failure.
    check()
    throw normalizeWorkspaceError(failure)
  }

  async function take(response: Response): Promise<T> {
    // Runs before the 401 branch, so a stale refusal ends as an abort.
    check()
    if (response.status === 401) {
      emitAuthRequired(token)
      throw new UnauthorizedError()
    }
    if (!response.ok) {
      const error = await workspaceResponseError(response)
      // Reading the error's body took time, in which the caller may have left.
      check()
      throw error
    }
    const body = await read(response).catch(fail)
    check()
    const failure = reportedFailure(body)
    // The rebuilt response has a status of at least 400, so it ends in one of the branches above
    // and is not read as a body.
    return failure ? take(failure) : body
  }

  // Set after `init` is spread, so a caller cannot override the credentials or the token.
  const options: RequestInit = { ...init, credentials: 'same-origin', headers: authHeaders(init.headers) }
  return take(await fetch(apiUrl(path), options).catch(fail))
}

/**
 * A 204 has no body, and parsing it would fail.
 */
const readJson = async (response: Response): Promise<unknown> => (response.status === 204 ? undefined : response.json())

type JsonInit = Omit<RequestInit, 'headers'>

/** A preview is made while the client waits, which may take long, so this has no time limit. */
export const previewRequest = (path: string, init: JsonInit = {}): Promise<unknown> =>
  send(path, { ...init, headers: JSON_BODY }, readJson, 'Authentication changed')

export const workspaceRequest = (path: string, init: JsonInit = {}): Promise<unknown> =>
  withRequestLimit(
    (signal) => previewRequest(path, { ...init, signal }),
    init.signal,
    () => normalizeWorkspaceError({ status: 408 }),
  )

export const fetchPreviewBytes = (kind: 'pdf' | 'docx', path: string, signal?: AbortSignal): Promise<ArrayBuffer> =>
  send(
    `workspace/files/preview/${kind}?path=${encodeURIComponent(path)}`,
    { signal },
    (response) => response.arrayBuffer(),
    'Preview request is no longer active',
  )

async function readBlob({ body, headers }: Response, onBytes: () => void): Promise<Blob> {
  const parts: BlobPart[] = []
  const reader = body?.getReader()
  // The last read has no value and ends the loop. A response without a body has no reader and
  // gives an empty blob.
  for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
    onBytes()
    parts.push(part.value)
  }
  return new Blob(parts, { type: headers.get('Content-Type') ?? '' })
}

/** Calls `onBytes` whenever a part of the file arrives. */
export const downloadWorkspaceBlob = (
  paths: readonly string[],
  signal: AbortSignal,
  onBytes: () => void,
): Promise<Blob> =>
  send(
    'workspace/download',
    { method: 'POST', body: JSON.stringify({ paths }), headers: JSON_BODY, signal },
    (response) => readBlob(response, onBytes),
  )
