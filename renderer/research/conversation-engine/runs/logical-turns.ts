/*
 * Builds the rows of the conversation from messages and runs. Runs with the same root are first
 * grouped and joined into one turn record, whose steps are renumbered so that those of a later run
 * follow those of an earlier one. Joined records go through normalizeRun again and are cached by
 * their runs. The rows are then made in message order, with each turn placed by its messages or,
 * if it has none, by its start time.
 */
import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'
import { normalizeRun } from './normalize-run'
import {
  rootOf,
  type ConversationRun,
  type ImageReadAttempt,
  type ProcessItem,
  type TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import { addUsage, hasNativeUsage, sumKnown } from './usage/token-usage'
import { overlay, timeOf } from './values'

export type Runs = ReadonlyMap<string, ConversationRun>

/** One row of the conversation: a message, or everything that the agent did in one logical turn. */
export type ConversationEntry =
  { kind: 'message'; message: ConversationMessage } | { kind: 'metric'; run: ConversationRun }

/**
 * Merges each logical turn into one record, keyed by its root. A question to the user can end a run; the turn then
 * continues in another run.
 */
export function mergeTurnRuns(runs: Runs): Map<string, ConversationRun> {
  const groups = new Map<string, ConversationRun[]>()
  for (const run of runs.values()) groups.set(rootOf(run), [...(groups.get(rootOf(run)) ?? []), run])
  return new Map([...groups].map(([root, group]) => [root, turnOf(root, group)]))
}

/** Unchanged turns keep their record, so that their views do not re-render. */
const knownTurns = new WeakMap<ConversationRun, { runs: readonly ConversationRun[]; turn: ConversationRun }>()

function turnOf(root: string, group: readonly ConversationRun[]): ConversationRun {
  // A run without a start time sorts first, and the id settles ties, so the order does not depend
  // on the map.
  const runs = group.toSorted(
    (a, b) => (timeOf(a.created_at) ?? 0) - (timeOf(b.created_at) ?? 0) || a.id.localeCompare(b.id),
  )
  const latest = runs[runs.length - 1]
  if (runs.length === 1 && !latest.logical_status) return latest
  const known = knownTurns.get(latest)
  // The cache is keyed by the latest run, but an earlier run may have changed too, so each run
  // must be the same object as before.
  if (known?.runs.length === runs.length && known.runs.every((run, at) => run === runs[at])) return known.turn
  const turn = runs.length === 1 ? loneTurn(root, latest) : joinRuns(root, runs)
  knownTurns.set(latest, { runs, turn })
  return turn
}

/**
 * Setting included_run_ids makes normalizeRun treat the record as a logical turn. It then keeps
 * the read attempts under the run's own id, although the record now has the root's id.
 */
const loneTurn = (root: string, run: ConversationRun) =>
  normalizeRun({ ...run, id: root, root_turn_id: root, status: run.logical_status, included_run_ids: [run.id] })

/**
 * Fields not listed come from the latest run. Amounts that belong to single runs are added up,
 * while the session cost is taken from the latest run alone. The turn counts as loaded only if
 * every run is, but one run with more steps is enough for the turn to have more.
 */
function joinRuns(root: string, runs: readonly ConversationRun[]): ConversationRun {
  const latest = runs[runs.length - 1]
  const some = (flag: keyof ConversationRun) => runs.some((run) => run[flag])
  const every = (flag: keyof ConversationRun) => runs.every((run) => run[flag])
  const lastWith = <Field extends keyof ConversationRun>(field: Field) => runs.findLast((run) => run[field])?.[field]
  const summarizedSource = runs.some(hasNativeUsage) ? 'combined' : 'assistant_usage'
  return normalizeRun({
    ...latest,
    ...joinSteps(runs),
    id: root,
    root_turn_id: root,
    status: latest.logical_status ?? latest.status,
    created_at: runs.find((run) => run.created_at)?.created_at,
    active_segment_created_at: latest.created_at,
    finished_at: lastWith('finished_at'),
    duration_ms: sumKnown(runs.map((run) => run.duration_ms)),
    usage: addUsage(...runs.map((run) => run.usage)),
    usage_source: some('summary_usage') ? summarizedSource : latest.usage_source,
    process_count: runs.reduce((sum, run) => sum + (run.process_count ?? 0), 0),
    process_loaded: every('process_loaded'),
    process_has_more: some('process_has_more'),
    process_loading: some('process_loading'),
    cost: {
      turn_usd: sumKnown(runs.map((run) => run.cost?.turn_usd)),
      session_usd: latest.cost?.session_usd ?? null,
    },
    final_summary: lastWith('final_summary'),
    summary_usage: lastWith('summary_usage'),
    website_sources: runs.flatMap((run) => run.website_sources ?? []),
    warnings: runs.flatMap((run) => run.warnings),
    summary_usage_counted: some('summary_usage_counted'),
    message_boundaries: some('message_boundaries'),
    inherited_partial: every('inherited_partial'),
    included_run_ids: runs.map((run) => run.id),
  })
}

/** The steps of all runs, numbered consecutively. */
function joinSteps(runs: readonly ConversationRun[]) {
  const timeline = new Map<string, TimelineBlock>()
  const process: ProcessItem[] = []
  const attempts: ImageReadAttempt[] = []
  const run_offsets: Record<string, number> = {}
  let offset = 0
  for (const run of runs) {
    run_offsets[run.id] = offset
    for (const block of run.timeline) {
      const key = mergeKey(run, block)
      const earlier = timeline.get(key)
      // Step ids may repeat between runs, so the run's id is put in front.
      const moved = { ...block, id: `${run.id}:${block.id}`, seq: offset + block.seq }
      timeline.set(key, earlier ? joinBlocks(earlier, moved) : moved)
    }
    process.push(...run.process.map((item) => ({ ...item, id: `${run.id}:${item.id}` })))
    // The attempts keep their run_id, as lookups need both the run and the call.
    attempts.push(...run.image_read_attempts.map((attempt) => ({ ...attempt, seq: offset + attempt.seq })))
    // The next run starts above every number used so far. With last_seq 7 and a highest block seq
    // of 5, the offset grows by 8, so a block with seq 1 in the next run gets 9.
    offset += 1 + run.timeline.reduce((last, { seq }) => Math.max(last, seq), run.last_seq ?? 0)
  }
  return { timeline: [...timeline.values()], process, image_read_attempts: attempts, run_offsets, last_seq: offset }
}

/** Items shared by two runs of a turn: the tool call that asked the question, and a continued message. */
function mergeKey(run: ConversationRun, block: TimelineBlock): string {
  // A block without a call id gets the same key through its own id: "tool:c1" matches a block
  // whose tool_call_id is "c1".
  if (block.kind === 'tool') return `tool:${block.tool_call_id ?? block.id.replace(/^tool:/, '')}`
  if (block.kind === 'image') return `image:${block.image_run_id ?? run.id}:${block.id}`
  if (block.message_id) return `${block.kind}:${block.message_id}:${block.content_index ?? 0}`
  return `${run.id}:${block.id}`
}

/**
 * The joined block keeps the earlier id and seq, so it stays in place when the next run continues
 * it.
 */
function joinBlocks(earlier: TimelineBlock, later: TimelineBlock): TimelineBlock {
  const joined = { ...overlay(earlier, later), id: earlier.id, seq: earlier.seq }
  // The later run may hold only the beginning of a text that is already known. If the earlier
  // content is "Hello world" and the later "Hello", the longer one is kept, so the text does not
  // shrink.
  const isRest = later.kind !== 'tool' && later.content !== '' && earlier.content.startsWith(later.content)
  return isRest && earlier.content.length > later.content.length ? { ...joined, content: earlier.content } : joined
}

/** The conversation's rows: each turn follows its last message; turns without a message are placed by start time. */
export function buildConversationEntries(messages: readonly ConversationMessage[], runs: Runs): ConversationEntry[] {
  const turns = mergeTurnRuns(runs)
  const turnIds = messages.map(({ run_id }) => {
    const run = run_id ? runs.get(run_id) : undefined
    // The id of a run that is not loaded is kept, since it may be the root of a turn whose other
    // runs are loaded.
    return run ? rootOf(run) : run_id || undefined
  })
  const named = new Set(turnIds)
  const orphans = [...turns.values()]
    .filter((turn) => !named.has(rootOf(turn)))
    .map((run) => ({ run, time: timeOf(run.created_at) ?? Infinity }))
    .sort((a, b) => (a.time === b.time ? 0 : a.time - b.time))

  const entries: ConversationEntry[] = []
  const first = new Map<string | undefined, number>()
  turnIds.forEach((id, at) => {
    if (!first.has(id)) first.set(id, at)
  })
  // Later positions overwrite earlier ones: for turns a, b, a this map gives 2 for a, while the
  // one above gives 0.
  const last = new Map(turnIds.map((id, at) => [id, at]))
  messages.forEach((message, at) => {
    const id = turnIds[at]
    const turn = id === undefined ? undefined : turns.get(id)
    // Turns without messages are inserted only where a turn opens, so they never split one.
    // Without a loaded turn, a user message opens one unless it steers a turn already under way.
    const opensTurn = turn ? first.get(id) === at : message.role === 'user' && message.delivery_mode !== 'steer'
    if (opensTurn) {
      // With no known time, -Infinity holds back all waiting turns until a later opening or the
      // end.
      const opening = timeOf(turn?.created_at) ?? timeOf(message.created_at) ?? -Infinity
      while (orphans.length > 0 && orphans[0].time <= opening)
        entries.push({ kind: 'metric', run: orphans.shift()!.run })
    }
    entries.push({ kind: 'message', message })
    if (turn && last.get(id) === at) entries.push({ kind: 'metric', run: turn })
  })
  // What is left started after the last opening or has no start time.
  return [...entries, ...orphans.map(({ run }): ConversationEntry => ({ kind: 'metric', run }))]
}
