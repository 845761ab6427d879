import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { sandboxApi } from '@/renderer/research/foundation/sandbox/sandbox-api'
import { unsentDrafts } from '../drafts/composer-store'
import { normalizeRun } from '../runs/normalize-run'
import { errorText, withNewerActivity, type SessionCore } from './core'
import { loadSessionPage } from './history/loading'
import { takeQueue } from './messages/queue'
import { emptyConversation } from './state'

export function createOpening(core: SessionCore) {
  const { state } = core

  function leave(sessionId: string | null): void {
    core.operations.storeComposer()
    core.reset()
    core.turnWindow.clear()
    Object.assign(state, emptyConversation(), { composerSessionId: sessionId, loading: sessionId !== null })
  }

  async function open(sessionId: string): Promise<void> {
    leave(sessionId)
    const isCurrent = core.capture()
    core.operations.showStoredDraft()
    try {
      const { snapshot, page } = await loadSessionPage(sessionId)
      if (!isCurrent()) return
      const listed = state.sessions.find(({ id }) => id === sessionId)
      state.session = withNewerActivity(snapshot.session, listed)
      takeQueue(core, snapshot.queue)
      state.context = snapshot.context ?? null
      state.inputs = snapshot.user_inputs.requests
      state.isHeldForInput = snapshot.user_inputs.blocked
      core.operations.applyTurnPage(page)
      if (snapshot.active_run) {
        const run = normalizeRun(snapshot.active_run)
        state.runs = new Map(state.runs).set(run.id, run)
        core.operations.followActiveRun(run)
      }
      // A copy whose connection dropped may have finished since.
      const copy = state.operationProgress
      const isLost = copy?.sourceSessionId === sessionId && copy.state === 'unavailable'
      if (isLost) void core.operations.resumeOperation()
      core.operations.acknowledgeRead()
      prewarm({ session_id: sessionId })
      core.operations.postSessionSummaries()
      core.operations.scheduleRefresh()
    } catch (error) {
      if (isCurrent()) state.error = errorText(error)
    } finally {
      if (isCurrent()) state.loading = false
    }
  }

  /** What was begun in a new conversation and left is never out of reach. */
  function unsentDraft(): string | undefined {
    const before = state.draftId
    const isShown = state.composerSessionId === null
    const unsent = core.userId ? unsentDrafts(core.userId) : []
    return isShown || !unsent.includes(before) ? unsent.find((id) => id !== before) : before
  }

  async function newSession(wantedDraftId?: string): Promise<void> {
    const draftId = wantedDraftId ?? unsentDraft() ?? randomUuid()
    leave(null)
    Object.assign(state, { draftId, draft: '', snapshots: [], uploadDrafts: [] })
    // The draft has become a session: open it and update the route.
    if (core.operations.linkedSession()) return core.operations.restoreDraft()
    core.operations.showStoredDraft()
    core.operations.postSessionSummaries()
    core.page.navigate(null, draftId)
    prewarm()
  }

  return { open, newSession }
}

/** Prewarming is optional: the sandbox also starts on demand. */
function prewarm(request?: { session_id: string }): void {
  sandboxApi.prewarm(request).catch(() => {})
}
