import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { SessionSnapshot, TurnPage } from '@/renderer/research/foundation/records/sessions'
import { normalizeActiveRun } from '../runs/normalize-run'
import {
  isTerminalRunStatus,
  type ConversationRun,
  type RunSource,
} from '@/renderer/research/foundation/records/conversation-run'
import { overlay } from '../runs/values'
import { errorText, withNewerActivity, type SessionCore } from './core'
import { newerInput } from './input-rules'
import { loadSessionPage, queueBeside } from './history/loading'
import { endedTurnsOf, needsTurns } from './history/reload-rules'
import type { TurnPages } from './history/turn-pages'
import { acceptedMessages, dropReadBack } from './messages/read-back'
import type { ReadAcknowledgement } from './read-acknowledgement'
import type { RunStreams } from './run-streams'
import { isRunning, isWatched } from './state'

const BUSY_DELAY_MS = 3000
const IDLE_DELAY_MS = 15_000

export type Refreshing = ReturnType<typeof createRefreshing>

/** Reconciles the open session with the service, while run events update it independently. */
export function createRefreshing(
  core: SessionCore,
  turnPages: TurnPages,
  runStreams: RunStreams,
  acknowledgement: ReadAcknowledgement,
) {
  const { state, derived } = core
  let lastRead = 0
  /** Reads up to this one are outdated: a later one has been shown, or the session has changed since. */
  let outdated = 0
  let endedRuns = 0
  let needsReload = false
  let timer: ReturnType<typeof setTimeout> | undefined

  core.onReset(() => {
    needsReload = false
    endedRuns++
    clearTimeout(timer)
  })

  runStreams.onNews((news) => {
    if (news === 'closed') {
      scheduleRefresh()
      return
    }
    const hasRunEnded = news === 'run-ended'
    if (hasRunEnded) {
      needsReload = true
      endedRuns++
    }
    void refresh(hasRunEnded, false)
  })

  /** A failed read is repeated once at once, and then by the poll. */
  async function refresh(full = false, reportErrors = true): Promise<void> {
    if ((await read(full)) || (await read(full, reportErrors))) return
    scheduleRefresh()
  }

  /** False when it failed. A slow read is not given up for a later one, which may be as slow. */
  async function read(full: boolean, reportErrors = false): Promise<boolean> {
    const { session } = state
    if (!session) return true
    const number = ++lastRead
    const isOpen = core.captureSession()
    const isCurrent = () => isOpen() && number > outdated
    const mayReport = reportErrors && !needsReload
    // Until the turns are there, any later read that overtakes this one brings them too.
    needsReload ||= full
    const inputsBefore = core.inputChanges
    const endsBefore = endedRuns
    const accepted = acceptedMessages(state)
    try {
      let loaded = needsReload ? await loadSessionPage(session.id) : await readSnapshot(session.id)
      if (!isCurrent()) return true
      if (!loaded.page && needsTurns(loaded.snapshot, state)) {
        loaded = await loadSessionPage(session.id)
        if (!isCurrent()) return true
      }
      outdated = number
      apply(loaded.snapshot, loaded.page, inputsBefore === core.inputChanges)
      dropReadBack(state, accepted)
      // A run that ended in the meantime may be missing from the response.
      if (loaded.page && endsBefore === endedRuns) needsReload = false
      acknowledgement.acknowledgeRead()
      return true
    } catch (error) {
      if (!isCurrent()) return true
      if (mayReport) state.error = errorText(error)
      return false
    }
  }

  function apply(snapshot: SessionSnapshot, page: TurnPage | undefined, areInputsOld: boolean): void {
    const hasMoved = state.session?.path_revision !== snapshot.session.path_revision
    if (hasMoved) {
      state.connectionFailure = null
      runStreams.closeRunStreams(() => true)
    }
    state.session = withNewerActivity(snapshot.session, state.session)

    const context = snapshot.context ?? null
    const isContextNewer = context !== null && context.revision >= (state.context?.revision ?? 0)
    if (hasMoved || state.context === null || isContextNewer) state.context = context

    if (areInputsOld) {
      const { requests, blocked } = snapshot.user_inputs
      const held = new Map(hasMoved ? [] : state.inputs.map((input) => [input.id, input]))
      state.inputs = requests.map((input) => newerInput(held.get(input.id), input))
      state.isHeldForInput = blocked
    }

    const active = snapshot.active_run
    if (active) takeActiveRun(active)
    if (page) {
      state.endedTurns = endedTurnsOf(snapshot)
      turnPages.applyTurnPage(page, { activeRunId: active?.id })
    }
    state.queue = queueBeside(snapshot, state.turns)
    runStreams.closeRunStreams((runId) => isTerminalRunStatus(state.runs.get(runId)?.status))
    const failure = state.connectionFailure
    if (failure && !isWatched(state, failure.runId)) state.connectionFailure = null
    if (active) runStreams.followActiveRun(active)
  }

  function takeActiveRun(active: RunSource): void {
    const held = state.runs.get(active.id)
    if (held && !isNews(held, active)) return
    const run = normalizeActiveRun(held ? overlay<RunSource>(held, active) : active)
    state.runs = new Map(state.runs).set(run.id, run)
  }

  function scheduleRefresh(): void {
    clearTimeout(timer)
    if (core.isOver || !state.session) return
    const isActive = derived.busy || derived.busyAction || state.queue.messages.length > 0 || needsReload
    const isCurrent = core.captureSession()
    const poll = async () => {
      await read(false)
      if (isCurrent()) scheduleRefresh()
    }
    timer = setTimeout(() => void poll(), isActive ? BUSY_DELAY_MS : IDLE_DELAY_MS)
  }

  return {
    refresh,
    scheduleRefresh,
    /** Invalidates the running reads, because their data is about to change. */
    dropRefresh() {
      outdated = lastRead
    },
  }
}

const readSnapshot = async (sessionId: string): Promise<{ snapshot: SessionSnapshot; page?: TurnPage }> => ({
  snapshot: await sessionsApi.snapshot(sessionId),
})

/** A run that has ended, unless it was only suspended, never runs again. */
function isNews(held: ConversationRun, active: RunSource): boolean {
  if ((held.last_seq ?? 0) > (active.last_seq ?? 0)) return false
  return isRunning(held) || held.status === 'suspended' || isTerminalRunStatus(active.status)
}
