/*
 * Reports the last completed answer of the open session as read and takes the returned activity
 * into the state. `acknowledgeRead` can be called at any time, since it checks all conditions
 * itself; focus and visibility events call it too, while blur, hiding the page and a reset of
 * `core` abort the request. `inFlight` holds the one current request, so repeated calls do not
 * send it twice.
 */
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { ResearchSession, SessionActivity } from '@/renderer/research/foundation/records/sessions'
import type { Runs } from '../runs/logical-turns'
import { rootOf, type ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import { timeOf } from '../runs/values'
import { withNewerActivity, type SessionCore } from './core'
import type { SessionList } from './session-list'

export type ReadAcknowledgement = ReturnType<typeof createReadAcknowledgement>

/** Marks an answer as read, but only while the page is visible and actually shows it. */
export function createReadAcknowledgement(core: SessionCore, sessionList: SessionList) {
  const { state } = core
  let inFlight: { key: string; abort: AbortController } | null = null

  function stop(): void {
    inFlight?.abort.abort()
    inFlight = null
  }

  core.onReset(stop)

  function acknowledgeRead(): void {
    const { session, runs } = state
    // A session without activity gets 0 for both numbers and no last completion, so nothing is
    // sent. With completion 5 and read 3 a request goes out, with 5 and 5 none.
    const { completion_seq = 0, read_completion_seq = 0, last_completion: last } = session?.activity ?? {}
    if (core.isOver || !session || !isSeen() || !last || completion_seq <= read_completion_seq) return
    // Until the loaded run has the status of the completion, the page does not show the outcome
    // yet. A missing run fails this check too.
    if (latestRunOf(last.root_turn_id, runs)?.status !== last.status) return
    const key = `${session.id}:${completion_seq}`
    if (inFlight?.key === key) return
    // A request for an older completion or another session gives way to this one.
    stop()
    const own = { key, abort: new AbortController() }
    inFlight = own
    const { signal } = own.abort
    const isCurrent = core.captureSession()
    sessionsApi
      .acknowledgeSessionActivity(session.id, completion_seq, signal)
      .then((answer) => {
        // Focus or conversation may have changed while the request ran, so both are checked again.
        if (!signal.aborted && isCurrent() && answer?.activity && isSeen()) takeActivity(session.id, answer.activity)
      })
      // The next check retries.
      .catch(() => {})
      .finally(() => {
        // An aborted request ends after its successor has started and must not clear that one's
        // entry.
        if (inFlight === own) inFlight = null
      })
  }

  function takeActivity(sessionId: string, activity: SessionActivity): void {
    const withActivity = (session: ResearchSession) =>
      session.id === sessionId ? withNewerActivity({ ...session, activity }, session) : session
    // The open session and its list entry are separate fields, so both are updated.
    if (state.session) state.session = withActivity(state.session)
    state.sessions = state.sessions.map(withActivity)
    sessionList.postSessionSummaries()
  }

  function onVisibility(): void {
    if (document.visibilityState === 'visible') acknowledgeRead()
    else stop()
  }

  function watchWindow(): () => void {
    // The caller has to run the returned function, or the listeners outlive the page.
    window.addEventListener('focus', acknowledgeRead)
    window.addEventListener('blur', stop)
    document.addEventListener('visibilitychange', onVisibility)
    return () => {
      window.removeEventListener('focus', acknowledgeRead)
      window.removeEventListener('blur', stop)
      document.removeEventListener('visibilitychange', onVisibility)
    }
  }

  return { acknowledgeRead, watchWindow }
}

/**
 * A visible window without focus does not count as seen.
 */
const isSeen = () => document.visibilityState === 'visible' && document.hasFocus()

/**
 * The first known time in this order counts, so a resumed run ranks by its active segment and not
 * by its creation.
 */
const startOf = (run: ConversationRun) =>
  [run.active_segment_created_at, run.created_at, run.finished_at].map(timeOf).find((time) => time !== undefined)

/** The last run of a logical turn. A run without a timestamp never replaces another. */
function latestRunOf(root: string, runs: Runs): ConversationRun | undefined {
  // With no matching run, `first` is undefined and is returned as it is. On equal times the later
  // one in the map wins.
  const [first, ...others] = [...runs.values()].filter((run) => rootOf(run) === root)
  return others.reduce((latest, run) => {
    const time = startOf(run)
    const before = startOf(latest)
    return time !== undefined && (before === undefined || before <= time) ? run : latest
  }, first)
}
