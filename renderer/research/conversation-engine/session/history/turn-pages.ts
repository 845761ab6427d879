/*
 * Puts a fetched page of turns into the turn window and rebuilds the visible conversation from the
 * result. `applyTurnPage` first brings the window to the page's scope, then prepends, installs or
 * merges the page, and finally derives runs, messages, ratings and paging flags from the window's
 * whole content. Messages and runs that are live but not yet part of a turn are carried over from
 * the previous state. The runs of a turn are normalized once and cached by the turn object.
 */
import type { ConversationTurn, Rating, TurnPage } from '@/renderer/research/foundation/records/sessions'
import type { Runs } from '../../runs/logical-turns'
import { liveRunMessages, mergeRunMaps } from '../../runs/merging'
import { normalizeRun } from '../../runs/normalize-run'
import {
  isTerminalRunStatus,
  type ConversationRun,
  type TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import type { SessionCore } from '../core'
import type { Feedback } from '../feedback'
import type { ReadAcknowledgement } from '../read-acknowledgement'

interface TurnPageOptions {
  isOlder?: boolean
  /** The fetched page replaces the loaded turns. */
  forceLatest?: boolean
  /** The active run, for when the session does not name it yet. */
  activeRunId?: string
}

export type TurnPages = ReturnType<typeof createTurnPages>

/** The open session's loaded turns. */
export function createTurnPages(core: SessionCore, feedback: Feedback, acknowledgement: ReadAcknowledgement) {
  const { state, turnWindow } = core

  function applyTurnPage(
    page: TurnPage,
    { isOlder = false, forceLatest = false, activeRunId }: TurnPageOptions = {},
  ): void {
    const { session } = state
    const { userId } = core
    if (!session || !userId) return
    const scope = { userId, sessionId: session.id, pathRevision: page.path_revision || session.path_revision || '' }
    // The window rejects a page whose revision differs from the scope's, so a page without one
    // gets the revision that was chosen for the scope.
    const scoped = { ...page, path_revision: scope.pathRevision }
    // Has to be read before `activate`, which sets the scope and empties the window. It tells a
    // changed path from a conversation that had no scope yet.
    const hadTurns = turnWindow.getSnapshot().scope !== null
    const isNewScope = turnWindow.activate(userId, session.id, scope.pathRevision)
    const isEmpty = turnWindow.getSnapshot().turns.length === 0
    // The order of the cases matters: an older page is prepended even if the window is empty,
    // where a latest page would be installed.
    if (isOlder) turnWindow.prependOlder(scope, scoped)
    else if (isNewScope || forceLatest || isEmpty) turnWindow.installLatest(scope, scoped)
    else turnWindow.mergeLatest(scope, scoped)

    const { turns, hasMore, hasNewer } = turnWindow.getSnapshot()
    const messages = turns.flatMap((turn) => turn.messages)
    const known = new Set(messages.map(({ id }) => id))
    const activeId = session.active_run_id || activeRunId
    // An edit replaces the earlier turns, but not the run that it has started.
    const held = isNewScope && hadTurns ? onlyRun(state.runs, activeId) : state.runs
    const live = liveRunMessages(state.messages, activeId, held, known)
    // If two loaded turns name the same run, the one from the later turn is kept.
    const pageRuns = new Map(turns.flatMap(runsOf).map((run) => [run.id, run]))
    state.runs = mergeRunMaps(held, pageRuns, activeId)
    state.turns = turns
    state.messages = [...messages, ...live]
    state.feedback = feedback.withPendingRatings(ratingsOf(turns))
    state.hasOlder = hasMore
    state.hasNewer = hasNewer
    acknowledgement.acknowledgeRead()
  }

  return { applyTurnPage }
}

function onlyRun(runs: Runs, id: string | undefined): Runs {
  const run = id === undefined ? undefined : runs.get(id)
  // Without a run the argument is `undefined`, which gives an empty map.
  return new Map(run && [[run.id, run]])
}

/** Each page is applied together with all loaded turns; unchanged turns are only processed once. */
const runsOfTurn = new WeakMap<ConversationTurn, ConversationRun[]>()

/**
 * The cache goes by object identity, so a turn must be replaced rather than changed in place, or
 * its old runs would still be returned.
 */
function runsOf(turn: ConversationTurn): ConversationRun[] {
  let runs = runsOfTurn.get(turn)
  if (!runs) {
    runs = turn.runs.map((source) => withTimeline(normalizeRun(source), turn))
    runsOfTurn.set(turn, runs)
  }
  return runs
}

/** Legacy runs have no timeline, so it is built from their steps and answer. */
function withTimeline(run: ConversationRun, turn: ConversationTurn): ConversationRun {
  if (run.timeline.length > 0 || run.message_boundaries) return run
  // Numbering starts at 1: three steps get 1, 2 and 3, and an answer without `last_seq` follows as
  // 4.
  const steps = run.process.map((item, at): TimelineBlock => ({ ...item, seq: at + 1 }))
  const answers = turn.messages.filter(({ role, run_id }) => role === 'assistant' && run_id === run.id)
  const content = answers.map((message) => message.content).join('')
  if (content === '') return { ...run, timeline: steps }
  const answer: TimelineBlock = {
    id: `text-snapshot:${run.id}`,
    kind: 'text',
    seq: run.last_seq ?? steps.length + 1,
    content,
    status: isTerminalRunStatus(run.status) ? 'completed' : 'running',
    duration_ms: null,
  }
  return { ...run, timeline: [...steps, answer] }
}

function ratingsOf(turns: readonly ConversationTurn[]): Map<string, Rating> {
  const ratings = new Map<string, Rating>()
  for (const { run_id, message_id, rating } of turns.flatMap((turn) => turn.feedback ?? [])) {
    // The run's id goes before the message's. Entries without an id or a rating are skipped, and
    // for a repeated id the later turn wins.
    const id = run_id ?? message_id
    if (id && rating) ratings.set(id, rating)
  }
  return ratings
}
