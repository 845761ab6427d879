import { UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { MessageSnapshot } from '../../drafts/composer-draft'
import { beginSending, claimDraftStart, linkDraftToSession, releaseDraftStart } from '../../drafts/composer-store'
import type { ResearchSession, Submission } from '@/renderer/research/foundation/records/sessions'
import { normalizeRun } from '../../runs/normalize-run'
import { holdBusy, showChange } from '../busy-actions'
import { errorText, isRefused, type SessionCore } from '../core'
import { conversationOnScreen, conversationShowing, type ShownConversation } from '../on-screen'
import { sentence } from '../../sentences'
import { composerPlace, storeComposer, type ComposerPlace } from './composer'
import { changeComposer, changeSnapshots } from './composer-changes'

interface DeliveryOptions {
  isNew: boolean
  /** The composer keeps its draft and uploads. */
  preserveDraft?: boolean
  /** The caller handles a rejected token itself. */
  throwsUnauthorized?: boolean
}

/**
 * Sends a message. Until the outcome is known it is kept as a snapshot of its session or draft, even if the user
 * navigates away.
 */
export async function deliver(
  core: SessionCore,
  snapshot: MessageSnapshot,
  { isNew, preserveDraft, throwsUnauthorized }: DeliveryOptions,
): Promise<void> {
  const place = composerPlace(core)
  if (!place) return
  const { conversationId } = core
  if (!place.sessionId && isNew) core.page.beginNewSession()
  if (isNew && !preserveDraft) changeComposer(place, () => ({ draft: '' }))
  changeSnapshots(place, (snapshots) => withSnapshot(snapshots, snapshot))
  core.state.error = ''
  const releases = [beginSending(snapshot.request_id), holdBusy(conversationId, 'send')]
  const holdSession = (sessionId: string) => releases.push(holdBusy(sessionId, 'send'))
  try {
    const { sessionId, submission } = place.sessionId
      ? { sessionId: place.sessionId, submission: await send(place.sessionId, snapshot) }
      : await start(place, snapshot, holdSession)
    const arrival = { ...place, sessionId, draftId: null }
    changeSnapshots(arrival, (snapshots) => snapshots.filter((held) => !isSame(held, snapshot)))
    await showArrival(sessionId, submission, snapshot)
  } catch (error) {
    keepFailed(error, place, snapshot)
    if (throwsUnauthorized && error instanceof UnauthorizedError) throw error
  } finally {
    for (const release of releases) release()
  }
}

function send(sessionId: string, { text, request_id, delivery_mode, ...options }: MessageSnapshot) {
  return sessionsApi.send(sessionId, text, request_id, options, delivery_mode)
}

/** The first message of a draft creates its session, and only one message may. */
async function start(
  { userId, draftId }: ComposerPlace,
  { text, request_id, delivery_mode, ...options }: MessageSnapshot,
  onStarted: (sessionId: string) => void,
): Promise<{ sessionId: string; submission: Submission | undefined }> {
  if (!draftId || !claimDraftStart(userId, draftId, request_id)) {
    throw new Error(sentence('draftSentElsewhere'))
  }
  const { session, submission } = await sessionsApi.start(text, request_id, options, delivery_mode)
  onStarted(session.id)
  const core = conversationShowing(draftId)?.core
  if (core) storeComposer(core)
  linkDraftToSession(userId, draftId, request_id, session.id)
  if (core) {
    Object.assign(core.state, { session, composerSessionId: session.id })
    core.page.navigate(session.id)
  }
  listSession(userId, session)
  return { sessionId: session.id, submission }
}

function listSession(userId: string, session: ResearchSession): void {
  const shown = conversationOnScreen()
  if (shown?.core.userId !== userId) return
  const { state } = shown.core
  const listed = [session, ...state.sessions.filter(({ id }) => id !== session.id)]
  state.sessions = listed.toSorted((a, b) => Number(b.pinned) - Number(a.pinned))
  shown.sessionList.postSessionSummaries()
}

/** Follows the message's run wherever its session is open by now. */
async function showArrival(
  sessionId: string,
  submission: Submission | undefined,
  snapshot: MessageSnapshot,
): Promise<void> {
  const shown = conversationShowing(sessionId)
  if (shown?.core.state.session && submission?.run_id) {
    followNewRun(shown, submission.run_id, submission.command, snapshot)
  }
  await showChange(sessionId)
  if (!shown || conversationShowing(sessionId) !== shown) return
  void shown.sessionList.loadSessions()
  shown.refreshing.scheduleRefresh()
}

function followNewRun(
  { core, runStreams }: ShownConversation,
  id: string,
  command: string | undefined,
  sent: MessageSnapshot,
) {
  const { state } = core
  const { created_at, model_id, thinking_level } = sent
  const placeholder = { id, status: 'queued', created_at, model_id, thinking_level, command }
  if (!state.runs.has(id)) state.runs = new Map(state.runs).set(id, normalizeRun(placeholder))
  runStreams.openRunStream(id)
}

function keepFailed(error: unknown, place: ComposerPlace, snapshot: MessageSnapshot): void {
  const isFinal = isRefused(error)
  if (isFinal && place.draftId) releaseDraftStart(place.userId, place.draftId, snapshot.request_id)
  const kept = { ...snapshot, status: isFinal ? 'failed' : 'uncertain', error: errorText(error) } as const
  changeSnapshots(place, (snapshots) => snapshots.map((held) => (isSame(held, snapshot) ? kept : held)))
}

const isSame = (a: MessageSnapshot, b: MessageSnapshot) => a.request_id === b.request_id

function withSnapshot(snapshots: readonly MessageSnapshot[], snapshot: MessageSnapshot): readonly MessageSnapshot[] {
  const isHeld = snapshots.some((held) => isSame(held, snapshot))
  return isHeld ? snapshots.map((held) => (isSame(held, snapshot) ? snapshot : held)) : [...snapshots, snapshot]
}
