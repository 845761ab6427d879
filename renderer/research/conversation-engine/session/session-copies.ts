import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { runErrorMessage } from '@/renderer/research/foundation/messages/lookups'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { updateComposerDraft } from '../drafts/composer-store'
import type { ConversationRunEvent } from '../runs/event'
import { streamRunEvents } from '../runs/event-stream'
import { isTerminalRunStatus } from '@/renderer/research/foundation/records/conversation-run'
import { filledText } from '../runs/values'
import type { SessionOperationKind, SessionOperationProgress } from './contract'
import { errorText, isRefused, type SessionCore, type WatchedOperation } from './core'
import { changeComposer } from './messages/composer'
import { isOperationOpen } from './state'
import { sentence } from '../sentences'

/** An operation with an unknown outcome is retried with the same request id. */
const requestIds = new Map<string, string>()

/** The last request outlives its page, and the next one waits for its response. */
let lastRequest: Promise<{ runId: string; targetSessionId: string }> | undefined

/**
 * Session copies and branches. The service creates them in a separate run, which is followed in the background; the new
 * session opens only if the user is still waiting for it.
 */
export function createSessionCopies(core: SessionCore) {
  const { state } = core
  const streams = new Map<string, AbortController>()
  const finished = new Set<string>()

  core.onClear(() => {
    closeOperationStreams()
    finished.clear()
  })

  function closeOperationStreams(): void {
    for (const stream of streams.values()) stream.abort()
    streams.clear()
  }

  async function operation(
    kind: SessionOperationKind,
    turnId?: string,
    sourceSessionId = state.session?.id,
    draft?: string,
  ): Promise<boolean | undefined> {
    const { userId } = core
    const isHeldBack = isOperationOpen(state.operationProgress) || core.derived.busyAction !== ''
    if (!sourceSessionId || !userId || (kind === 'fork' && !turnId)) return undefined
    if (isHeldBack) {
      state.error = sentence('operationRunning')
      return undefined
    }
    const isHere = core.capture()
    const place = core.operations.composerPlace()
    const { draft: typed } = state
    const routeKey = core.page.routeKey()
    const key = JSON.stringify([userId, sourceSessionId, kind, turnId ?? ''])
    const request_id = requestIds.get(key) ?? randomUuid()
    requestIds.set(key, request_id)
    const progress = { sourceSessionId, kind }
    const starting: SessionOperationProgress = { ...progress, state: 'starting' }
    state.operationProgress = starting
    // False once the user has signed out or left the page, whose successor takes the response itself.
    const isAwaited = () => !core.isOver && state.operationProgress === starting

    const request = async () => {
      const through = kind === 'fork' ? { through_turn_id: turnId } : undefined
      try {
        const accepted = await sessionsApi.sessionOperation(sourceSessionId, { action: kind, request_id, ...through })
        const { run_id: runId, target_session_id: targetSessionId, command } = accepted ?? {}
        if (!runId || !targetSessionId || command !== kind) throw new Error(sentence('operationUnreadable'))
        requestIds.delete(key)
        return { runId, targetSessionId }
      } catch (error) {
        if (isRefused(error)) requestIds.delete(key)
        throw error
      }
    }
    const start = async () => {
      try {
        const accepted = await (lastRequest = request())
        if (draft !== undefined && place) {
          updateComposerDraft(userId, accepted.targetSessionId, (record) => ({ ...record, draft }))
          // Unless it was edited meanwhile, only the command is gone.
          changeComposer(place, (content) => (content.draft === typed ? { draft } : {}))
        }
        if (!isAwaited()) return
        if (state.session?.id === sourceSessionId) state.session = { ...state.session, active_run_id: accepted.runId }
        watchOperation({ ...accepted, sourceSessionId, kind, isHere, routeKey })
      } catch (error) {
        if (isAwaited()) state.operationProgress = { ...progress, state: 'failed', error: errorText(error) }
        throw error
      }
    }
    return core.operations.runBusyAction(kind, start, { full: false })
  }

  function watchOperation(watched: WatchedOperation): void {
    const { runId } = watched
    if (streams.has(runId) || finished.has(runId) || !core.userId) return
    const stream = new AbortController()
    streams.set(runId, stream)
    void follow(watched, stream).finally(() => {
      if (streams.get(runId) === stream) streams.delete(runId)
    })
  }

  async function follow(watched: WatchedOperation, stream: AbortController): Promise<void> {
    const { runId, sourceSessionId, kind, isHere, after, routeKey = core.page.routeKey() } = watched
    const isLive = () => core.isTokenCurrent && !stream.signal.aborted
    const progress = { sourceSessionId, runId, kind }
    const isShown = () => state.operationProgress?.runId === runId
    let target = watched.targetSessionId
    let end: ConversationRunEvent | undefined
    state.operationProgress = { ...progress, state: 'running' }

    const onEvent = (event: ConversationRunEvent) => {
      if (event.type === 'command_result') target = filledText(event.target_session_id) ?? target
      if (isTerminalRunStatus(event.type)) end = event
    }
    const fetchEvents = (url: string, init: RequestInit) => fetch(url, init)
    try {
      await streamRunEvents(runId, onEvent, stream.signal, fetchEvents, after)
    } catch {
      if (isLive() && isShown())
        state.operationProgress = { ...progress, state: 'unavailable', error: sentence('operationLineLost') }
    }
    if (!end || !isLive()) return

    finished.add(runId)
    if (state.composerSessionId === sourceSessionId) await core.operations.refresh(true)
    await core.operations.loadSessions()
    if (!isLive()) return
    if (end.type !== 'completed') {
      if (isShown()) state.operationProgress = { ...progress, ...failureOf(end) }
      return
    }
    if (isShown()) state.operationProgress = null
    if (!target || !isHere() || core.page.routeKey() !== routeKey) return
    await core.operations.open(target)
    if (state.session?.id === target && isLive()) core.page.navigate(target)
  }

  /** Resumes the operation that a restored page was waiting for. */
  async function resumeOperation(): Promise<void> {
    const progress = state.operationProgress
    if (!progress || !isOperationOpen(progress)) return
    const { sourceSessionId, runId, kind } = progress
    const isHere = core.capture()
    if (runId) return watchOperation({ runId, sourceSessionId, kind, isHere })
    const isAwaited = () => !core.isOver && state.operationProgress === progress
    try {
      const accepted = await lastRequest
      if (accepted && isAwaited()) watchOperation({ ...accepted, sourceSessionId, kind, isHere })
    } catch (error) {
      if (isAwaited()) state.operationProgress = { ...progress, state: 'failed', error: errorText(error) }
    }
  }

  return { operation, watchOperation, closeOperationStreams, resumeOperation }
}

function failureOf({
  type,
  error_code: code,
  error,
}: ConversationRunEvent): Pick<SessionOperationProgress, 'state' | 'error'> {
  const isCancelled = type === 'cancelled'
  const reported = code ? runErrorMessage(code, error) : filledText(error)
  const text = reported ?? (isCancelled ? sentence('operationCancelled') : sentence('operationFailed'))
  return { state: isCancelled ? 'cancelled' : 'failed', error: text }
}
