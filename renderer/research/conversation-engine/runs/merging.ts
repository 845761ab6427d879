import type { ConversationMessage, TurnProcessPage } from '@/renderer/research/foundation/records/sessions'
import { isSafeCount, mergeById } from '@/renderer/utils/values'
import type { Runs } from './logical-turns'
import {
  isTerminalRunStatus,
  rootOf,
  type ConversationRun,
  type ProcessItem,
  type TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import { normalizeTimeline } from './timeline'
import { overlay } from './values'

/** Ids of all loaded runs in the same logical turn as this run. */
function runFamily(runId: string | null | undefined, runs: Runs): Set<string> {
  if (!runId) return new Set()
  const held = runs.get(runId)
  const root = held ? rootOf(held) : runId
  const turnRuns = new Set([runId, ...(held?.included_run_ids ?? [])])
  for (const run of runs.values()) {
    if (rootOf(run) !== root) continue
    for (const id of [run.id, ...(run.included_run_ids ?? [])]) turnRuns.add(id)
  }
  return turnRuns
}

/** Messages of the running turn that the fetched page does not include yet. */
export function liveRunMessages(
  messages: readonly ConversationMessage[],
  activeRunId: string | null | undefined,
  runs: Runs,
  pageIds: ReadonlySet<string>,
): ConversationMessage[] {
  const turnRuns = runFamily(activeRunId, runs)
  return messages.filter(({ id, run_id }) => run_id && turnRuns.has(run_id) && !pageIds.has(id))
}

/** The text blocks of such a run are known to be its final messages. */
const isFinal = (run: ConversationRun) =>
  isTerminalRunStatus(run.status) && run.message_boundaries === true && run.inherited_partial !== true

/** Merges the second record's steps over the first's, without duplicating an answer that is final in the first. */
function mergeRunTimeline(
  first: ConversationRun,
  second: ConversationRun,
  base: ConversationRun = overlay(first, second),
): ConversationRun {
  const blocks = isFinal(first) ? second.timeline.filter((block) => addsTo(first, second, block)) : second.timeline
  const merged = {
    ...base,
    timeline: inOrder(mergeById(first.timeline, blocks)),
    warnings: mergeById(first.warnings, second.warnings),
  }
  if (!isFinal(first)) return merged
  const { status, message_boundaries, final_message_id, final_summary } = first
  return { ...merged, status, message_boundaries, final_message_id, final_summary }
}

function addsTo(first: ConversationRun, second: ConversationRun, block: TimelineBlock): boolean {
  if (block.kind !== 'text') return true
  // A stopped run has no final message, so its partial text must be kept from one of the two records.
  if (!first.final_message_id) return !first.timeline.some(({ kind }) => kind === 'text')
  const isFinalText = [first.final_message_id, second.final_message_id].some((id) => id && id === block.message_id)
  return !isFinalText && !first.timeline.some(({ kind, id }) => kind === 'text' && id === block.id)
}

/** Merges a fetched page with newer local state: a live run never moves backwards and loaded steps are kept. */
export function mergeRunMaps(
  held: Runs,
  page: Runs,
  activeRunId: string | null | undefined,
): Map<string, ConversationRun> {
  const merged = new Map(page)
  const turnRuns = runFamily(activeRunId, held)
  for (const [id, run] of held) {
    const fresh = page.get(id)
    if (fresh) merged.set(id, mergeRun(run, fresh, id === activeRunId))
    // Keep the live turn that the page does not include yet.
    else if (turnRuns.has(id)) merged.set(id, run)
  }
  return merged
}

function mergeRun(held: ConversationRun, page: ConversationRun, isActive: boolean): ConversationRun {
  const record = newerRecord(held, page, isActive)
  return {
    ...record,
    website_sources: page.website_sources,
    // The run may have been given its start by this computer's clock.
    duration_ms: page.duration_ms ?? record.duration_ms,
    process_loading: record.process_loading || held.process_loading,
  }
}

function newerRecord(held: ConversationRun, page: ConversationRun, isActive: boolean): ConversationRun {
  const heldSeq = held.last_seq ?? 0
  const pageSeq = page.last_seq ?? 0
  const hasSequence = isSafeCount(held.last_seq)
  const hasEnded = isTerminalRunStatus(held.status)
  const isOver = isTerminalRunStatus(page.status) || (page.status === 'unknown' && !isActive)
  const pageEnded = !hasEnded && isOver && held.status !== page.status
  if (pageEnded) return isFinal(page) ? endedUnseen(held, page) : page
  const isLoadedHere = held.process_loaded === true && !page.process_loaded
  const isAhead = isActive && hasSequence && heldSeq >= pageSeq
  const isNewer = heldSeq > pageSeq || isAhead
  const isRunning = isAhead && !hasEnded
  if (isLoadedHere || isRunning) {
    const pageKnowsEvents = !(isActive && hasSequence && typeof page.last_seq !== 'number')
    return joinRecords(held, page, { base: isNewer || isRunning ? held : page, isLoadedHere, pageKnowsEvents })
  }
  if (hasEnded && heldSeq > 0 && heldSeq >= pageSeq) return mergeRunTimeline(page, held)
  return isNewer ? held : page
}

/** The run's end was not streamed. The steps that were stay on the screen, and the others are loaded on demand. */
function endedUnseen(held: ConversationRun, page: ConversationRun): ConversationRun {
  const hasEnded = ({ status }: ProcessItem | TimelineBlock) => status !== 'running'
  const known = { ...held, timeline: held.timeline.filter(hasEnded) }
  return {
    ...mergeRunTimeline(page, known, page),
    process: mergeById(held.process.filter(hasEnded), page.process),
  }
}

interface Join {
  base: ConversationRun
  isLoadedHere: boolean
  /** Otherwise the page's steps of the running turn are older than what was streamed. */
  pageKnowsEvents: boolean
}

function joinRecords(held: ConversationRun, page: ConversationRun, { base, isLoadedHere, pageKnowsEvents }: Join) {
  const known = pageKnowsEvents ? page : undefined
  const joined = isFinal(page)
    ? mergeRunTimeline(page, held, base)
    : { ...base, timeline: inOrder(mergeById(known?.timeline ?? [], held.timeline)) }
  const process = {
    process: mergeById(known?.process ?? [], held.process),
    process_count: Math.max(held.process_count ?? 0, page.process_count ?? 0),
  }
  if (isLoadedHere) {
    const { process_has_more, process_cursor } = held
    return { ...joined, ...process, process_loaded: true, process_loading: false, process_has_more, process_cursor }
  }
  return {
    ...joined,
    ...process,
    process_loaded: held.process_loaded,
    process_has_more: held.process_has_more || page.process_has_more,
    process_cursor: held.process_cursor ?? page.process_cursor,
  }
}

/** Adds a page of steps to the runs of a logical turn. */
export function mergeProcessPage(runs: Runs, page: TurnProcessPage, isLoading = false): Map<string, ConversationRun> {
  const merged = new Map(runs)
  const state = {
    process_loaded: true,
    process_has_more: page.has_more,
    process_cursor: page.next_cursor,
    process_loading: isLoading,
  }
  for (const { run_id, timeline, process = [] } of page.segments) {
    const run = merged.get(run_id)
    if (!run) continue
    const items = mergeById(run.process, process)
    merged.set(run_id, {
      ...run,
      ...state,
      timeline: inOrder(mergeById(normalizeTimeline(timeline), run.timeline)),
      process: items,
      process_count: Math.max(run.process_count ?? 0, items.length),
    })
  }
  for (const [id, run] of merged) {
    if (id === page.root_turn_id || run.root_turn_id === page.root_turn_id) merged.set(id, { ...run, ...state })
  }
  return merged
}

function inOrder(blocks: TimelineBlock[]): TimelineBlock[] {
  return blocks.sort((a, b) => {
    if (a.seq !== b.seq) return a.seq - b.seq
    if (a.id === b.id) return 0
    return a.id < b.id ? -1 : 1
  })
}
