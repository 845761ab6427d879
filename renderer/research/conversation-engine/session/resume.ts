/*
 * Carries the controller's state from one page to the next and wipes it when asked. Capture and
 * restore are two synchronous halves: each refuses without a user and a current token, and the
 * restore also refuses another owner's capture. Resuming is the slow half that catches up with the
 * service, so it works on whatever state a restore has left.
 */
import type { ConversationResumeState } from './contract'
import type { SessionCore } from './core'
import type { Opening } from './opening'
import type { Refreshing } from './refreshing'
import type { SessionCopies } from './session-copies'
import type { SessionList } from './session-list'
import { emptyState } from './state'

/** Captures and restores state across remounts, and clears it when the user changes. */
export function createResume(
  core: SessionCore,
  sessionList: SessionList,
  refreshing: Refreshing,
  opening: Opening,
  copies: SessionCopies,
) {
  const { state, derived, turnWindow } = core

  function captureResume(): ConversationResumeState | null {
    if (!core.userId || state.loading || !core.isTokenCurrent) return null
    // The draft text is left out, as it lives in the composer store; the ids find it again.
    return {
      ownerId: core.userId,
      sessions: state.sessions,
      listCursor: state.listCursor,
      listPages: state.listPages,
      listHasMore: state.listHasMore,
      search: state.search,
      session: state.session,
      composerSessionId: state.composerSessionId,
      draftId: state.draftId,
      turns: state.turns,
      messages: state.messages,
      queue: state.queue,
      context: state.context,
      inputs: state.inputs,
      feedback: state.feedback,
      runs: new Map([...state.runs].map(([id, run]) => [id, { ...run, process_loading: false }])),
      userInputBlocked: state.isHeldForInput,
      history: turnWindow.getSnapshot(),
      operation: state.operationProgress,
    }
  }

  function restoreResume(saved: ConversationResumeState): boolean {
    if (!core.userId || saved.ownerId !== core.userId || !core.isTokenCurrent) return false
    // Before the fields are filled: the reset listeners stop streams and the poll, and would wipe
    // a restored connectionFailure.
    core.reset()
    const { ownerId: _, userInputBlocked, history, operation, ...fields } = saved
    // An operation saved as running becomes unavailable, which isOperationOpen still counts as
    // open, so resumeOperation picks it up.
    Object.assign(state, fields, {
      isHeldForInput: userInputBlocked,
      // Its stream is not connected yet.
      operationProgress: operation?.state === 'running' ? { ...operation, state: 'unavailable' } : operation,
      hasOlder: history.hasMore,
      hasNewer: history.hasNewer,
      loading: false,
      loadingOlder: false,
      loadingLatest: false,
    })
    turnWindow.clear()
    if (history.scope) {
      const { scope, turns, hasNewer } = history
      turnWindow.activate(scope.userId, scope.sessionId, scope.pathRevision)
      const page = { turns, path_revision: scope.pathRevision }
      if (hasNewer) turnWindow.installAround(scope, page)
      else turnWindow.installLatest(scope, page)
    }
    void opening.restoreDraft()
    sessionList.postSessionSummaries()
    return true
  }

  async function resume(): Promise<void> {
    // Not awaited, since it may wait for the previous page's request.
    void copies.resumeOperation()
    // It had failed to load, and would stay empty without a word.
    if (derived.sessionUnavailable) return opening.open(state.composerSessionId!)
    await refreshing.refresh(true)
    // A successful refresh schedules nothing itself, so polling starts here.
    refreshing.scheduleRefresh()
  }

  function clear(): void {
    core.reset()
    core.forgetAccount()
    // emptyState has no composer fields, so stored drafts survive this.
    Object.assign(state, emptyState())
    turnWindow.clear()
  }

  return { captureResume, restoreResume, resume, clear }
}
