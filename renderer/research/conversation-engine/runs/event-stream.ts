import { ApiError, tokenChangedError, UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { readServerSentEvents } from '@/renderer/utils/server-sent-events'
import { SESSION_API_MESSAGES } from '@/renderer/research/foundation/messages/session-messages'
import { apiUrl } from '@/renderer/research/foundation/requests/api-url'
import { abortableDelay, authHeaders, emitAuthRequired, readToken } from '@/renderer/research/foundation/requests/core'
import { isSafeCount, isRecord } from '@/renderer/utils/values'
import type { ConversationRunEvent } from './event'
import { isTerminalRunStatus } from '@/renderer/research/foundation/records/conversation-run'

const MAX_ATTEMPTS = 5
const FIRST_WAIT_MS = 200
const LONGEST_WAIT_MS = 2000

type Fetch = (url: string, init: RequestInit) => Promise<Response>

/**
 * Delivers a run's events once and in order until the run ends. A dropped connection resumes after the last event. The
 * attempt count is never reset, so a connection that keeps dropping ends in an error for the caller to handle.
 */
export async function streamRunEvents(
  runId: string,
  onEvent: (event: ConversationRunEvent) => void,
  signal?: AbortSignal,
  fetchEvents: Fetch = (url, init) => fetch(url, init),
  start = 0,
  onReconnect?: () => void,
  onConnection?: (isConnected: boolean) => void,
): Promise<void> {
  const token = readToken()
  let cursor = isSafeCount(start) ? start : 0

  const check = () => {
    signal?.throwIfAborted()
    if (readToken() !== token) throw tokenChangedError()
  }

  /** Returns true when the run's last event arrived. */
  async function readOnce(attempt: number): Promise<boolean> {
    const url = apiUrl(`/runs/${encodeURIComponent(runId)}/events?after=${cursor}`)
    const response = await fetchEvents(url, { headers: authHeaders(), signal })
    check()
    if (response.status === 401) {
      emitAuthRequired(token)
      throw new UnauthorizedError()
    }
    if (!response.ok || !response.body) return false
    onConnection?.(true)
    try {
      if (attempt > 0) onReconnect?.()
      for await (const arrived of readServerSentEvents(response.body, signal)) {
        for (const { data } of arrived) {
          check()
          if (data.trim() !== '' && take(JSON.parse(data) as ConversationRunEvent)) return true
        }
      }
      return false
    } finally {
      onConnection?.(false)
    }
  }

  /** An event that the page fails on must not keep it from the following ones. */
  function deliver(event: ConversationRunEvent): void {
    try {
      onEvent(event)
    } catch (error) {
      reportError(error)
    }
  }

  function take(event: ConversationRunEvent): boolean {
    if (event.type === 'stage') {
      const { stage } = event
      if (isRecord(stage) && typeof stage.code === 'string' && typeof stage.at === 'string') deliver(event)
      return false
    }
    const { seq } = event
    // The service may repeat events after a reconnect.
    if (!isSafeCount(seq) || seq <= cursor) return false
    if (seq > cursor + 1) throw new Error('The stream has a gap')
    cursor = seq
    deliver(event)
    return isTerminalRunStatus(event.type)
  }

  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    if (attempt > 0) await abortableDelay(Math.min(FIRST_WAIT_MS * 2 ** (attempt - 1), LONGEST_WAIT_MS), signal)
    check()
    try {
      if (await readOnce(attempt)) return
    } catch (error) {
      const isOver = signal?.aborted || readToken() !== token || error instanceof UnauthorizedError
      if (isOver) throw error
      // Any other failure only ends this attempt.
    }
  }
  const code = 'session_live_unavailable'
  throw new ApiError(SESSION_API_MESSAGES[code], 0, { error_code: code })
}
