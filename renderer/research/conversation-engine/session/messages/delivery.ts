import { UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { MessageSnapshot } from '../../drafts/composer-draft'
import { beginSending, linkDraftToSession } from '../../drafts/composer-store'
import type { ResearchSession, Submission } from '@/renderer/research/foundation/records/sessions'
import { normalizeRun } from '../../runs/normalize-run'
import { holdBusy, showChange } from '../busy-actions'
import { errorText, isRefused, type SessionCore } from '../core'
import { conversationOnScreen, conversationShowing, type ShownConversation } from '../on-screen'
import { composerPlace, showStoredContent, storeComposer, type ComposerPlace } from './composer'
import { changeComposer, changeSnapshots, withDraft } from './composer-changes'
import { dropReadBack } from './read-back'

interface DeliveryOptions {
  isNew: boolean
  /** An earlier attempt has had no response. A refusal of this one, such as for too many requests, changes nothing. */
  mayHaveArrived: boolean
  /** The composer keeps its draft and uploads. */
  preserveDraft?: boolean
  /** The caller handles a rejected token itself. */
  throwsUnauthorized?: boolean
}

/**
 * Sends a message. Until the conversation has been seen to hold it, it is kept as a snapshot of its session or draft, even
 * if the user navigates away.
 */
export async function deliver(
  core: SessionCore,
  snapshot: MessageSnapshot,
  { isNew, mayHaveArrived, preserveDraft, throwsUnauthorized }: DeliveryOptions,
): Promise<void> {
  const place = composerPlace(core)
  if (!place) return
  const { conversationId } = core
  if (!place.sessionId && isNew) core.page.beginNewSession()
  if (isNew && !preserveDraft) changeComposer(place, () => ({ draft: '' }))
  changeSnapshots(place, (snapshots) => withSnapshot(snapshots, snapshot))
  core.state.error = ''
  const releases = [beginSending(snapshot.request_id), holdBusy(conversationId, 'send')]
  let arrival: Arrival
  try {
    arrival = place.sessionId
      ? { sessionId: place.sessionId, submission: await send(place.sessionId, snapshot) }
      : await start(place, snapshot, isNew)
  } catch (error) {
    const status = isRefused(error) && !mayHaveArrived ? 'failed' : 'uncertain'
    changeSnapshots(place, (snapshots) => withChange(snapshots, snapshot, { status, error: errorText(error) }))
    // The service may have taken it all the same.
    if (place.sessionId) void conversationShowing(place.sessionId)?.refreshing.refresh(true, false)
    else void conversationOnScreen()?.sessionList.loadSessions()
    if (throwsUnauthorized && error instanceof UnauthorizedError) throw error
    return
  } finally {
    for (const release of releases) release()
  }
  const { sessionId, submission } = arrival
  const accepted = { status: 'accepted', run_id: submission?.run_id } as const
  changeSnapshots({ ...place, sessionId, draftId: null }, (snapshots) => withChange(snapshots, snapshot, accepted))
  await showArrival(arrival, snapshot)
}

/** What the service has made of a message. */
interface Arrival {
  sessionId: string
  submission: Submission | undefined
}

function send(sessionId: string, { text, request_id, delivery_mode, ...options }: MessageSnapshot) {
  return sessionsApi.send(sessionId, text, request_id, options, delivery_mode)
}

/**
 * The first message of a draft creates its session. One that is sent again may have done so long ago, so that session is
 * loaded like any other.
 */
async function start(
  { userId, draftId }: ComposerPlace,
  { text, request_id, delivery_mode, ...options }: MessageSnapshot,
  isNew: boolean,
): Promise<Arrival> {
  const { session, submission } = await sessionsApi.start(text, request_id, options, delivery_mode)
  const core = conversationShowing(draftId!)?.core
  if (core) storeComposer(core)
  const draft = linkDraftToSession(userId, draftId!, session.id)
  changeComposer({ userId, sessionId: session.id, draftId: null }, (content) => withDraft(content, draft))
  if (core) {
    const shown = isNew ? { session } : { session: null, loading: true }
    Object.assign(core.state, { ...shown, composerSessionId: session.id })
    showStoredContent(core)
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
async function showArrival({ sessionId, submission }: Arrival, snapshot: MessageSnapshot): Promise<void> {
  const shown = conversationShowing(sessionId)
  if (shown?.core.state.session) {
    // A conversation that was opened from the list may hold its first message before the response comes.
    dropReadBack(shown.core.state)
    if (submission?.run_id) followNewRun(shown, submission.run_id, submission.command, snapshot)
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

const isSame = (a: MessageSnapshot, b: MessageSnapshot) => a.request_id === b.request_id

function withSnapshot(snapshots: readonly MessageSnapshot[], snapshot: MessageSnapshot): readonly MessageSnapshot[] {
  const isHeld = snapshots.some((held) => isSame(held, snapshot))
  return isHeld ? withChange(snapshots, snapshot, snapshot) : [...snapshots, snapshot]
}

/** Nothing changes once the conversation holds the message, even if its response says that it failed. */
const withChange = (
  snapshots: readonly MessageSnapshot[],
  snapshot: MessageSnapshot,
  change: Partial<MessageSnapshot>,
): readonly MessageSnapshot[] => snapshots.map((held) => (isSame(held, snapshot) ? { ...snapshot, ...change } : held))
