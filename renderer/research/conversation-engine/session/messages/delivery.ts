import { ApiError, UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { MessageSnapshot } from '../../drafts/composer-draft'
import { claimDraftStart, linkDraftToSession, releaseDraftStart } from '../../drafts/composer-store'
import type { Submission } from '@/renderer/research/foundation/records/sessions'
import { normalizeRun } from '../../runs/normalize-run'
import { errorText, type ComposerPlace, type Delivery, type SessionCore } from '../core'
import { sentence } from '../../sentences'

/**
 * Sends a message. Until the outcome is known it is kept as a snapshot of its session or draft, even if the user
 * navigates away.
 */
export function createDelivery(core: SessionCore) {
  const { state } = core

  async function deliver(
    snapshot: MessageSnapshot,
    { isNew, preserveDraft, throwsUnauthorized }: Delivery,
  ): Promise<void> {
    const place = core.operations.composerPlace()
    if (!place) return
    const isCurrent = core.capture()
    const isSameAccount = core.captureAccount()
    const { session } = state
    if (!session && isNew) core.page.beginNewSession()
    if (isNew && !preserveDraft) Object.assign(state, { draft: '', uploadDrafts: [] })
    core.operations.changeSnapshots(place, (snapshots) => withSnapshot(snapshots, snapshot))
    const release = core.operations.takeBusyAction('send')
    try {
      const submission = session
        ? await send(session.id, snapshot)
        : await start(place, snapshot, isCurrent, isSameAccount)
      if (!isSameAccount()) return
      const arrival = isCurrent() ? core.operations.composerPlace()! : place
      core.operations.changeSnapshots(arrival, (snapshots) => snapshots.filter((held) => !isSame(held, snapshot)))
      if (!isCurrent()) return
      if (submission?.run_id) followNewRun(submission.run_id, submission.command, snapshot)
      await core.operations.refresh(true)
      void core.operations.loadSessions()
      core.operations.scheduleRefresh()
    } catch (error) {
      if (!isSameAccount()) return
      keepFailed(error, place, snapshot)
      if (isCurrent()) state.error = errorText(error)
      if (throwsUnauthorized && error instanceof UnauthorizedError) throw error
    } finally {
      release()
    }
  }

  function send(sessionId: string, { text, request_id, delivery_mode, ...options }: MessageSnapshot) {
    return sessionsApi.send(sessionId, text, request_id, options, delivery_mode)
  }

  /** The first message of a draft creates its session, and only one message may. */
  async function start(
    { userId, draftId }: ComposerPlace,
    { text, request_id, delivery_mode, ...options }: MessageSnapshot,
    isCurrent: () => boolean,
    isSameAccount: () => boolean,
  ): Promise<Submission | undefined> {
    if (!draftId || !claimDraftStart(userId, draftId, request_id)) {
      throw new Error(sentence('draftSentElsewhere'))
    }
    const { session, submission } = await sessionsApi.start(text, request_id, options, delivery_mode)
    if (!isSameAccount()) return undefined
    linkDraftToSession(userId, draftId, request_id, session.id)
    const listed = [session, ...state.sessions.filter(({ id }) => id !== session.id)]
    state.sessions = listed.toSorted((a, b) => Number(b.pinned) - Number(a.pinned))
    if (isCurrent()) {
      state.session = session
      state.composerSessionId = session.id
      core.page.navigate(session.id)
    }
    core.operations.postSessionSummaries()
    return submission
  }

  function followNewRun(runId: string, command: string | undefined, snapshot: MessageSnapshot): void {
    const { created_at, model_id, thinking_level } = snapshot
    const placeholder = { id: runId, status: 'queued', created_at, model_id, thinking_level, command }
    if (!state.runs.has(runId)) state.runs = new Map(state.runs).set(runId, normalizeRun(placeholder))
    core.operations.openRunStream(runId)
  }

  function keepFailed(error: unknown, place: ComposerPlace, snapshot: MessageSnapshot): void {
    const isRefused = isDefinite(error)
    if (isRefused && place.draftId) releaseDraftStart(place.userId, place.draftId, snapshot.request_id)
    const kept = { ...snapshot, status: isRefused ? 'failed' : 'uncertain', error: errorText(error) } as const
    core.operations.changeSnapshots(place, (snapshots) => withSnapshot(snapshots, kept))
  }

  return { deliver }
}

const isSame = (a: MessageSnapshot, b: MessageSnapshot) => a.request_id === b.request_id

export function withSnapshot(
  snapshots: readonly MessageSnapshot[],
  snapshot: MessageSnapshot,
): readonly MessageSnapshot[] {
  const isHeld = snapshots.some((held) => isSame(held, snapshot))
  return isHeld ? snapshots.map((held) => (isSame(held, snapshot) ? snapshot : held)) : [...snapshots, snapshot]
}

/** The service definitely rejected the message; after any other failure it may have accepted it. */
const isDefinite = (error: unknown) =>
  error instanceof ApiError && error.status > 0 && error.status < 500 && error.status !== 408
