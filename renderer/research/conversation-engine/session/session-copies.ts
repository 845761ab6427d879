import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { runErrorMessage } from '@/renderer/research/foundation/messages/lookups'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { changeComposer } from '../drafts/composer-store'
import type { ConversationRunEvent } from '../runs/event'
import { filledText } from '../runs/values'
import { sentence } from '../sentences'
import type { BusyActions } from './busy-actions'
import type { SessionOperationKind, SessionOperationProgress } from './contract'
import type { CopyStreams, EndedCopy } from './copy-streams'
import { errorText, isRefused, type SessionCore } from './core'
import type { Opening } from './opening'
import type { Refreshing } from './refreshing'
import type { SessionList } from './session-list'
import { isOperationOpen } from './state'

/** An operation with an unknown outcome is retried with the same request id. */
const requestIds = new Map<string, string>()

/** The last request outlives its page, and the next one waits for its response. */
let lastRequest: Promise<{ runId: string; targetSessionId: string }> | undefined

export type SessionCopies = ReturnType<typeof createSessionCopies>

/**
 * Session copies and branches. The service creates them in a separate run, which is followed in the background; the new
 * session opens only if the user is still waiting for it.
 */
export function createSessionCopies(
  core: SessionCore,
  busyActions: BusyActions,
  copyStreams: CopyStreams,
  sessionList: SessionList,
  refreshing: Refreshing,
  opening: Opening,
) {
  const { state } = core

  copyStreams.onEnd(finish)

  async function operation(
    kind: SessionOperationKind,
    turnId?: string,
    sourceSessionId = state.session?.id,
    draft?: string,
  ): Promise<boolean | undefined> {
    const { userId, conversationId } = core
    const isHeldBack = isOperationOpen(state.operationProgress) || core.derived.busyAction !== ''
    if (!sourceSessionId || !userId || (kind === 'fork' && !turnId)) return undefined
    if (isHeldBack) {
      state.error = sentence('operationRunning')
      return undefined
    }
    const isAwaited = core.captureWaiting()
    const { composerPlace: place } = core
    const { draft: typed } = state
    const key = JSON.stringify([userId, sourceSessionId, kind, turnId ?? ''])
    const request_id = requestIds.get(key) ?? randomUuid()
    requestIds.set(key, request_id)
    const progress = { sourceSessionId, kind }
    const starting: SessionOperationProgress = { ...progress, state: 'starting' }
    state.operationProgress = starting
    // False once the user has signed out or left the page, whose successor takes the response itself.
    const isShown = () => !core.isOver && state.operationProgress === starting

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
        lastRequest = request()
        const accepted = await lastRequest
        if (draft !== undefined) {
          changeComposer({ userId, sessionId: accepted.targetSessionId, draftId: null }, () => ({ draft }))
          // Unless it was edited meanwhile, only the command is gone.
          changeComposer(place, (content) => (content.draft === typed ? { draft } : {}))
        }
        if (!isShown()) return
        if (state.session?.id === sourceSessionId) state.session = { ...state.session, active_run_id: accepted.runId }
        copyStreams.followCopy({ ...accepted, sourceSessionId, kind, isAwaited })
      } catch (error) {
        if (isShown()) state.operationProgress = { ...progress, state: 'failed', error: errorText(error) }
        throw error
      }
    }
    // The source shows the operation's progress, and with it why it failed. On other pages the list of sessions says so.
    const isTold = () =>
      !core.isOver && (!core.page.isShown() || [conversationId, core.conversationId].includes(sourceSessionId))
    const title = state.sessions.find(({ id }) => id === sourceSessionId)?.title
    return busyActions.runBusyAction(kind, kind, start, { title, full: false, isTold })
  }

  async function finish(copy: EndedCopy): Promise<void> {
    const { runId, sourceSessionId, kind, targetSessionId, end, isLive } = copy
    const isShown = () => state.operationProgress?.runId === runId
    if (state.composerSessionId === sourceSessionId) await refreshing.refresh(true)
    await sessionList.loadSessions()
    if (!isLive()) return
    if (end.type !== 'completed') {
      if (isShown()) state.operationProgress = { sourceSessionId, runId, kind, ...failureOf(end) }
      return
    }
    if (isShown()) state.operationProgress = null
    if (!targetSessionId || !copy.isAwaited()) return
    await opening.open(targetSessionId)
    if (state.session?.id === targetSessionId && isLive()) core.page.navigate(targetSessionId)
  }

  /** Resumes the operation that a restored page was waiting for. */
  async function resumeOperation(): Promise<void> {
    const progress = state.operationProgress
    if (!progress || !isOperationOpen(progress)) return
    if (progress.runId) {
      copyStreams.followCopyAgain()
      return
    }
    const { sourceSessionId, kind } = progress
    const { isUntouched: isAwaited } = core
    const isShown = () => !core.isOver && state.operationProgress === progress
    try {
      const accepted = await lastRequest
      if (accepted && isShown()) copyStreams.followCopy({ ...accepted, sourceSessionId, kind, isAwaited })
    } catch {
      // The page that began it tells the conversation why.
      if (isShown()) state.operationProgress = null
    }
  }

  return { operation, resumeOperation }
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
