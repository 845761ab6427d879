import { UnauthorizedError } from '@/renderer/research/foundation/errors/api-error'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { holdTexts } from '@/renderer/research/foundation/open-texts'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import type { ComposerPlace, MessageSnapshot } from '../../drafts/composer-draft'
import { changeMessage, linkDraftToSession } from '../../drafts/composer-store'
import type { ResearchSession, Submission } from '@/renderer/research/foundation/records/sessions'
import type { Runs } from '../../runs/logical-turns'
import { normalizeRun } from '../../runs/normalize-run'
import { timeOf } from '../../runs/values'
import { holdBusy, showChange } from '../busy-actions'
import { errorText, isRefused } from '../core'
import { conversationOnScreen, conversationShowing, type ShownConversation } from '../on-screen'
import type { SessionState } from '../state'
import { idOf } from './composer'
import { isModelRefused } from './message-rules'
import { dropReadBack, sentAfter } from './read-back'
import { joinLines } from './turns'
import { tellUnsent } from './unsent-notice'

interface DeliveryOptions {
  isNew: boolean
  /** An earlier attempt has had no response. A refusal of this one, such as for too many requests, changes nothing. */
  mayHaveArrived: boolean
  /** The caller handles a rejected token itself. */
  throwsUnauthorized?: boolean
}

/**
 * Sends a message. Until the conversation has been seen to hold it, it is kept as a snapshot of its session or draft, even
 * if the user navigates away. Returns nothing when it failed.
 */
export async function deliver(
  place: ComposerPlace,
  written: MessageSnapshot,
  { isNew, mayHaveArrived, throwsUnauthorized }: DeliveryOptions,
): Promise<Arrival | undefined> {
  const core = conversationShowing(idOf(place))?.core
  const snapshot = outgoing(written, mayHaveArrived, core?.derived.sessionUnavailable ? undefined : core?.state)
  changeMessage(place, snapshot, snapshot)
  const release = holdBusy(idOf(place), 'send')
  const login = loginSignal()
  try {
    const arrival = place.sessionId
      ? { sessionId: place.sessionId, submission: await send(place.sessionId, snapshot), snapshot }
      : await start(place, snapshot, isNew)
    const here = { ...place, sessionId: arrival.sessionId, draftId: null }
    changeMessage(here, snapshot, { status: 'accepted', run_id: arrival.submission?.run_id })
    return arrival
  } catch (error) {
    const status = isRefused(error) && !mayHaveArrived ? 'failed' : 'uncertain'
    const reason = errorText(error)
    changeMessage(place, snapshot, { status, error: reason, ...(isModelRefused(reason) && { model_id: '' }) })
    tellUnsent(place, snapshot.text, reason, login)
    // The service may have taken it all the same.
    if (place.sessionId) void holdTexts(conversationShowing(place.sessionId)?.refreshing.refresh(true, false))
    else void conversationOnScreen()?.sessionList.loadSessions()
    if (throwsUnauthorized && error instanceof UnauthorizedError) throw error
    return undefined
  } finally {
    release()
  }
}

/**
 * The time is that of this attempt: the run is placed and its duration counted by it. One that may have arrived before is
 * recognized by the conversation as it was then.
 */
function outgoing(
  written: MessageSnapshot,
  mayHaveArrived: boolean,
  /** If it is loaded. */
  conversation: SessionState | undefined,
): MessageSnapshot {
  const created_at = timeAfter(conversation?.runs ?? new Map())
  const known = mayHaveArrived || !conversation ? written.sent_after : undefined
  const sent_after = known ?? (conversation && sentAfter(written.text, conversation))
  return { ...written, status: 'sending', error: undefined, created_at, sent_after }
}

/** Now, but after everything that has run, even if this computer's clock is behind the service's. */
function timeAfter(runs: Runs): string {
  const times = [...runs.values()].flatMap((run) => [timeOf(run.created_at) ?? 0, timeOf(run.finished_at) ?? 0])
  return new Date(Math.max(Date.now(), ...times.map((time) => time + 1))).toISOString()
}

/** What the service has made of a message. */
export interface Arrival {
  sessionId: string
  submission: Submission | undefined
  snapshot: MessageSnapshot
}

function send(sessionId: string, { text, request_id, delivery_mode, ...options }: MessageSnapshot) {
  return sessionsApi.send(sessionId, text, request_id, options, delivery_mode)
}

/**
 * The first message of a draft creates its session. One that is sent again may have done so long ago, so that session is
 * loaded like any other.
 */
async function start({ userId, draftId }: ComposerPlace, snapshot: MessageSnapshot, isNew: boolean): Promise<Arrival> {
  const { text, request_id, delivery_mode, ...options } = snapshot
  const { session, submission } = await sessionsApi.start(text, request_id, options, delivery_mode)
  const core = conversationShowing(draftId!)?.core
  linkDraftToSession(userId, draftId!, session.id)
  joinLines(draftId!, session.id)
  if (core) {
    const shown = isNew ? { session } : { session: null, loading: true }
    Object.assign(core.state, { ...shown, composerSessionId: session.id })
    core.page.navigate(session.id)
  }
  listSession(userId, session)
  return { sessionId: session.id, submission, snapshot }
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
export async function showArrival({ sessionId, submission, snapshot }: Arrival): Promise<void> {
  const shown = conversationShowing(sessionId)
  if (shown?.core.state.session) {
    // A conversation that was opened from the list may hold its first message before the response comes.
    dropReadBack(shown.core.state)
    if (submission?.run_id) followNewRun(shown, submission.run_id, submission.command, snapshot)
  }
  // One that waits in the queue changes nothing else, so what is being read still counts.
  const isQueued = submission && !submission.run_id
  if (isQueued && shown?.core.state.session) await shown.refreshing.refresh(true, false)
  else await showChange(sessionId)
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
