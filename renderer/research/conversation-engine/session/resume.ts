import { clearUserMessageIntents } from '../drafts/message-intents'
import type { ConversationResumeState } from './contract'
import type { SessionCore } from './core'
import { emptyState } from './state'

/** Captures and restores state across remounts, and clears it when the user changes. */
export function createResume(core: SessionCore) {
  const { state, turnWindow } = core

  function captureResume(): ConversationResumeState | null {
    if (!core.userId || state.loading || !core.isTokenCurrent) return null
    core.operations.storeComposer()
    const { sessions, listCursor, listHasMore, search, session, composerSessionId, draftId } = state
    const { turns, messages, queue, context, inputs, feedback } = state
    return {
      ownerId: core.userId,
      ...{ sessions, listCursor, listHasMore, search, session, composerSessionId, draftId },
      ...{ turns, messages, queue, context, inputs, feedback },
      runs: new Map([...state.runs].map(([id, run]) => [id, { ...run, process_loading: false }])),
      userInputBlocked: state.isHeldForInput,
      history: turnWindow.getSnapshot(),
      operation: state.operationProgress,
    }
  }

  function restoreResume(saved: ConversationResumeState): boolean {
    if (!core.userId || saved.ownerId !== core.userId || !core.isTokenCurrent) return false
    core.reset()
    const { ownerId: _, userInputBlocked, history, operation, ...fields } = saved
    Object.assign(state, fields, {
      isHeldForInput: userInputBlocked,
      // Its stream is not connected yet.
      operationProgress: operation?.state === 'running' ? { ...operation, state: 'unavailable' } : operation,
      hasOlder: history.hasMore,
      hasNewer: history.hasNewer,
      loading: false,
      loadingOlder: false,
    })
    turnWindow.clear()
    if (history.scope) {
      const { scope, turns, hasNewer } = history
      turnWindow.activate(scope.userId, scope.sessionId, scope.pathRevision)
      const page = { turns, path_revision: scope.pathRevision }
      if (hasNewer) turnWindow.installAround(scope, page)
      else turnWindow.installLatest(scope, page)
    }
    void core.operations.restoreDraft()
    core.operations.postSessionSummaries()
    return true
  }

  async function resume(): Promise<void> {
    void core.operations.resumeOperation()
    await core.operations.refresh(true)
    core.operations.scheduleRefresh()
  }

  function clear(): void {
    core.operations.storeComposer()
    if (core.userId) clearUserMessageIntents(core.userId)
    core.reset()
    core.forgetAccount()
    Object.assign(state, emptyState())
    turnWindow.clear()
  }

  return { captureResume, restoreResume, resume, clear }
}
