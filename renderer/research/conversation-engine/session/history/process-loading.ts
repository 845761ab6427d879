/*
 * Fetches the steps of runs in pages and merges them into `state.runs`. A caller can ask through
 * `loadProcess`, and a watcher asks by itself for the run that `runToLoad` picks from the state.
 * On that second path `loadUnasked` lets a request through once per user, session, path, root and
 * asking run. Runs with a common root are loaded and flagged together, because both the request
 * and the loading flag go by `rootOf(run)`.
 */
import { watch } from 'vue'
import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { mergeProcessPage } from '../../runs/merging'
import {
  isTerminalRunStatus,
  rootOf,
  type ConversationRun,
} from '@/renderer/research/foundation/records/conversation-run'
import { errorText, type SessionCore } from '../core'
import type { SessionState } from '../state'

/** Loads the steps of finished runs on demand, page by page. */
export function createProcessLoading(core: SessionCore) {
  const { state } = core
  // Guards against a second request for the same root when the caller's run object is older than
  // the one flagged as loading.
  const inFlight = new Set<string>()
  // Unlike `inFlight`, keys stay here after a request has ended or failed, so the watcher does not
  // repeat a failed load until the reset.
  const askedFor = new Set<string>()

  core.onReset(() => askedFor.clear())
  // Returns a new array on every change, so the watcher also fires for the same run under another active run.
  watch(
    () => [runToLoad(state)],
    ([run]) => loadUnasked(run),
  )

  async function loadProcess(run: ConversationRun): Promise<void> {
    const { session } = state
    if (!session || run.process_loading) return
    const root = rootOf(run)
    const key = JSON.stringify([session.id, session.path_revision, root])
    if (inFlight.has(key)) return
    inFlight.add(key)
    const isCurrent = core.captureSession()
    setLoading(root, true)
    try {
      // The session can change its path during the request. A page is merged only if the revision
      // asked for, the one held now and the one in the page agree.
      const { path_revision } = session
      const page = await sessionsApi.turnProcess(session.id, root, {
        path_revision,
        cursor: run.process_cursor,
      })
      const isSamePath = isCurrent() && state.session?.path_revision === path_revision
      if (isSamePath && page.path_revision === path_revision) state.runs = mergeProcessPage(state.runs, page)
    } catch (error) {
      if (isCurrent()) state.error = errorText(error)
    } finally {
      inFlight.delete(key)
      // The key is released in either case, but after a switch `state.runs` belongs to another
      // conversation and is left alone.
      if (isCurrent()) setLoading(root, false)
    }
  }

  function setLoading(root: string, process_loading: boolean): void {
    const runs = [...state.runs].map(
      ([id, run]) => [id, rootOf(run) === root ? { ...run, process_loading } : run] as const,
    )
    state.runs = new Map(runs)
  }

  /** Once per run and conversation. */
  function loadUnasked(run: ConversationRun | undefined): void {
    const { session } = state
    if (!run || !session || run.process_loading) return
    // The asking run is part of the key so that a continuation can fetch a further page: r1 loaded
    // under active run r2 may be loaded again once r3 is active.
    const asker = session.active_run_id ?? run.id
    const key = JSON.stringify([core.userId, session.id, session.path_revision, rootOf(run), asker])
    if (askedFor.has(key)) return
    askedFor.add(key)
    void loadProcess(run)
  }

  return { loadProcess }
}

const DELIVERING = ['rpc_sent', 'consumed', 'resuming', 'uncertain']

/** A run whose steps must be shown now: those leading to a question, or to the run that continues after it. */
function runToLoad({ session, runs, inputs }: SessionState): ConversationRun | undefined {
  if (!session) return undefined
  const active = runs.get(session.active_run_id ?? '')
  // For an active r3 with root r1, this looks for another ended run of r1 that has more pages. A
  // run that is its own root continues nothing and falls through to the question below.
  if (active?.root_turn_id && active.root_turn_id !== active.id && !isTerminalRunStatus(active.status)) {
    return [...runs.values()].find(
      (run) =>
        run !== active &&
        rootOf(run) === active.root_turn_id &&
        isTerminalRunStatus(run.status) &&
        run.process_has_more,
    )
  }
  const input = inputs.find(
    ({ status, delivery_state }) => status === 'pending' || DELIVERING.includes(delivery_state ?? ''),
  )
  const questionRun = runs.get(input?.run_id ?? '')
  const hasSteps = Boolean(questionRun?.process_count || questionRun?.process_has_more)
  return questionRun?.status === 'suspended' && !questionRun.process_loaded && hasSteps ? questionRun : undefined
}
