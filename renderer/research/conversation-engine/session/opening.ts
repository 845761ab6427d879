/*
 * Switches the shared `state` between conversations: an existing session, a new draft, or a draft
 * that has since become a session. `leave` empties the state first; `open` then fills it from the
 * loaded page, while `newSession` prepares the composer and the route, or hands over to
 * `restoreDraft` if the draft is linked to a session. A load can end after the user has moved on,
 * so `open` touches the state afterwards only while `isCurrent` holds.
 */
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { sandboxApi } from '@/renderer/research/foundation/sandbox/sandbox-api'
import { readDraftLink, unsentDrafts } from '../drafts/composer-store'
import { normalizeActiveRun } from '../runs/normalize-run'
import type { CopyStreams } from './copy-streams'
import { errorText, withNewerActivity, type SessionCore } from './core'
import { loadSessionPage, queueBeside } from './history/loading'
import { endedTurnsOf } from './history/reload-rules'
import type { TurnPages } from './history/turn-pages'
import { beginComposer, linkedSession } from './messages/composer'
import { acceptedMessages, dropReadBack } from './messages/read-back'
import type { ReadAcknowledgement } from './read-acknowledgement'
import type { Refreshing } from './refreshing'
import type { RunStreams } from './run-streams'
import type { SessionList } from './session-list'
import { emptyConversation } from './state'

export type Opening = ReturnType<typeof createOpening>

/** Moves from one conversation to another. */
export function createOpening(
  core: SessionCore,
  sessionList: SessionList,
  turnPages: TurnPages,
  copyStreams: CopyStreams,
  runStreams: RunStreams,
  refreshing: Refreshing,
  acknowledgement: ReadAcknowledgement,
) {
  const { state } = core

  // Overwrites the fields of the existing state object, so modules that hold a reference to it
  // keep working. `loading` starts true for a session and false for a draft, which has nothing to
  // load.
  function leave(sessionId: string | null): void {
    core.reset()
    core.turnWindow.clear()
    Object.assign(state, emptyConversation(), { composerSessionId: sessionId, loading: sessionId !== null })
  }

  async function open(sessionId: string): Promise<void> {
    leave(sessionId)
    const isCurrent = core.capture()
    beginComposer(core)
    // Taken before the load, and handed to `dropReadBack` only once the turns and the queue are in
    // place.
    const accepted = acceptedMessages(state)
    // A function, not a value: the list may change during the load, and the entry is looked up
    // again afterwards.
    const findListed = () => state.sessions.find(({ id }) => id === sessionId)
    try {
      const { snapshot, page } = await loadSessionPage(sessionId, findListed())
      if (!isCurrent()) return
      state.session = withNewerActivity(snapshot.session, findListed())
      state.context = snapshot.context ?? null
      state.inputs = snapshot.user_inputs.requests
      state.isHeldForInput = snapshot.user_inputs.blocked
      state.endedTurns = endedTurnsOf(snapshot)
      turnPages.applyTurnPage(page)
      // Needs `state.turns`, so the page has to be applied first.
      state.queue = queueBeside(snapshot, state.turns)
      dropReadBack(state, accepted)
      if (snapshot.active_run) {
        const run = normalizeActiveRun(snapshot.active_run)
        state.runs = new Map(state.runs).set(run.id, run)
        runStreams.followActiveRun(run)
      }
      // A copy whose connection dropped may have finished since.
      const copy = state.operationProgress
      const isLost = copy?.sourceSessionId === sessionId && copy.state === 'unavailable'
      if (isLost) copyStreams.followCopyAgain()
      acknowledgement.acknowledgeRead()
      prewarm({ session_id: sessionId })
      sessionList.postSessionSummaries()
      refreshing.scheduleRefresh()
    } catch (error) {
      if (isCurrent()) state.error = errorText(error)
    } finally {
      // If B is opened while A loads, the late end of A must not clear the `loading` that now
      // belongs to B.
      if (isCurrent()) state.loading = false
    }
  }

  /** What was begun in a new conversation and left is never out of reach: one after the other comes back, then none. */
  function unsentDraft(): string | undefined {
    const unsent = core.userId ? unsentDrafts(core.userId) : []
    const before = unsent.indexOf(state.draftId)
    const isShown = state.composerSessionId === null
    // With drafts [a, b], a shown a leads to b, and a shown b leads past the end to undefined, so
    // a fresh id is made. From a session, a itself comes back. A draft that is not listed has
    // index -1, and both cases then give the first.
    return unsent[isShown ? before + 1 : Math.max(before, 0)]
  }

  /** From the landing, where one is shown already, the next one comes. */
  function otherUnsentDraft(): string | undefined {
    const unsent = core.userId ? unsentDrafts(core.userId) : []
    // The remainder wraps around: with [a, b] and b shown, (1 + 1) % 2 gives a. A single draft
    // leads to itself and yields undefined, and so does an empty list, where the index is NaN.
    const next = unsent[(unsent.indexOf(state.draftId) + 1) % unsent.length]
    return next === state.draftId ? undefined : next
  }

  async function newSession(wantedDraftId?: string): Promise<void> {
    // The draft may have become the session that is open.
    const begun = core.userId && wantedDraftId && readDraftLink(core.userId, wantedDraftId)
    // That session is open already, so only the route changes and nothing is loaded again.
    if (begun && begun === state.composerSessionId) return core.page.navigate(begun)
    // Has to come before `leave`, which overwrites the `composerSessionId` that `unsentDraft`
    // reads.
    const draftId = wantedDraftId ?? unsentDraft() ?? randomUuid()
    leave(null)
    // Set before the calls below, which get the draft only through `core`.
    state.draftId = draftId
    // The draft has become a session: open it and update the route.
    if (linkedSession(core)) return restoreDraft()
    beginComposer(core)
    sessionList.postSessionSummaries()
    core.page.navigate(null, draftId)
    prewarm()
  }

  async function restoreDraft(): Promise<void> {
    const linked = linkedSession(core)
    if (!linked) {
      beginComposer(core)
      return
    }
    core.page.navigate(linked)
    await open(linked)
  }

  async function removeSession(sessionId: string): Promise<void> {
    // If the request fails, the error goes to the caller and the list stays as it was.
    await sessionsApi.remove(sessionId)
    state.sessions = state.sessions.filter(({ id }) => id !== sessionId)
    if (state.composerSessionId === sessionId) await newSession()
    // Long lists take several reads, for which the next deletion need not wait.
    void sessionList.loadSessions()
  }

  return { open, otherUnsentDraft, newSession, restoreDraft, removeSession }
}

/** Prewarming is optional: the sandbox also starts on demand. */
function prewarm(request?: { session_id: string }): void {
  sandboxApi.prewarm(request).catch(() => {})
}
