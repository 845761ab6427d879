/*
 * Brings run records into the one shape that the rest of the engine relies on, filling gaps with
 * defaults. The timeline is normalized first, because read attempts can be derived from it; the
 * attempts then give image blocks their source paths, and the finished timeline gives process
 * items their status. Joined logical turns pass through here as well, so records that are already
 * normalized must be accepted.
 */
import { compactionNoticeMessage } from '@/renderer/research/foundation/messages/lookups'
import { isRecord } from '@/renderer/utils/values'
import { buildImageReadAttempts, findAttempt } from './images/read-attempts'
import {
  isRunActive,
  isTerminalRunStatus,
  type ContextUsage,
  type ConversationRun,
  type ImageReadAttempt,
  type ProcessItem,
  type RunSource,
  type TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import { normalizeTimeline } from './timeline'
import { emptyTokenUsage, hasNativeUsage, parseFinalSummary, parseSummaryUsage } from './usage/token-usage'
import { normalizeRunWarnings } from './warnings'

/**
 * Frozen because all runs without context data share this one object.
 */
const UNKNOWN_CONTEXT: ContextUsage = Object.freeze({ tokens: null, limit: null, percent: null, source: 'unavailable' })

/** A word of a newer service says nothing about the run. Most likely it has ended in a new way. */
function statusOf({ status = '' }: RunSource): string {
  return isRunActive({ status }) || isTerminalRunStatus(status) ? status : 'unknown'
}

/** The service says that this run is at work, whatever it calls that. */
export function normalizeActiveRun(source: RunSource): ConversationRun {
  // Only an unrecognized status is replaced; a known one, even a terminal one, stands.
  const run = normalizeRun(source)
  return run.status === 'unknown' ? { ...run, status: 'running' } : run
}

/** Every run record is normalized here before it is stored. */
export function normalizeRun(source: RunSource): ConversationRun {
  const status = statusOf(source)
  const outcome = commandOutcome(source)
  const summaryUsage = parseSummaryUsage(source.summary_usage)
  const blocks = normalizeTimeline(source.timeline)
  const attempts = readAttemptsOf(source, blocks)
  const timeline = blocks.map((block) => withSourcePath(block, attempts, source.id))
  // The order matters: the outcome is spread after the source so that it also clears outcome
  // fields that no longer apply.
  const run: ConversationRun = {
    ...source,
    ...outcome,
    status,
    warnings: normalizeRunWarnings(source.warnings),
    duration_ms: source.duration_ms ?? null,
    usage: source.usage ?? emptyTokenUsage,
    final_summary: parseFinalSummary(source.final_summary),
    summary_usage: summaryUsage,
    summary_usage_counted: source.summary_usage_counted ?? (summaryUsage !== undefined && isTerminalRunStatus(status)),
    context: source.context ?? UNKNOWN_CONTEXT,
    image_read_attempts: attempts,
    timeline,
    process: withTimelineStatus(source.process ?? [], timeline),
  }
  // The summary's usage changes where the totals come from: "combined" if the source has native
  // usage too, otherwise the assistant's alone.
  if (summaryUsage) run.usage_source = hasNativeUsage(source) ? 'combined' : 'assistant_usage'
  // An unnecessary compaction is not a failure.
  return outcome.command_outcome && status === 'completed' ? { ...run, error: undefined, error_code: undefined } : run
}

/**
 * The keys are present with undefined values on purpose, since spreading an empty object would
 * leave old values in place.
 */
export const NO_OUTCOME = {
  command_outcome: undefined,
  command_result: undefined,
  notice_code: undefined,
  notice: undefined,
}

/** The outcome of a compaction with nothing to compact; `notice` overrides the default text. */
export function skippedOutcome(code: string, notice = compactionNoticeMessage(code) ?? '') {
  const outcome = 'skipped' as const
  return { command_outcome: outcome, command_result: { outcome, notice_code: code, notice }, notice_code: code, notice }
}

function commandOutcome({ status, command, command_outcome, command_result, notice_code }: RunSource) {
  const result: Record<string, unknown> = isRecord(command_result) ? command_result : {}
  const code = notice_code ?? result.notice_code
  // Fields on the run itself take precedence over those inside command_result.
  const isSkipped = command === 'compact' && (command_outcome ?? result.outcome) === 'skipped'
  // A failed or cancelled run keeps its error, and a code without a known message is not shown as
  // a skip.
  if (!isSkipped || status === 'failed' || status === 'cancelled' || !compactionNoticeMessage(code)) return NO_OUTCOME
  return skippedOutcome(code as string)
}

function readAttemptsOf(source: RunSource, timeline: readonly TimelineBlock[]): ImageReadAttempt[] {
  const given = Array.isArray(source.image_read_attempts) ? source.image_read_attempts : undefined
  const isLogicalTurn = Boolean(source.included_run_ids?.length)
  // A plain run's own list is used only if process_loaded is a boolean; otherwise the attempts are
  // derived from the timeline. A logical turn never derives them, because its blocks no longer
  // tell which run made a call.
  const isReported = isLogicalTurn || (typeof source.process_loaded === 'boolean' && given !== undefined)
  const attempts = buildImageReadAttempts(isReported ? (given ?? []) : undefined, source.id, timeline)
  // A plain run keeps only its own attempts, whereas a turn needs those of all its runs.
  return isLogicalTurn ? attempts : attempts.filter(({ run_id }) => run_id === source.id)
}

function withSourcePath(block: TimelineBlock, attempts: readonly ImageReadAttempt[], runId: string): TimelineBlock {
  if (block.kind !== 'image' || !block.tool_call_id || block.image_source_path) return block
  // An image may come from another run than the one holding the block, and the call id must be
  // looked up in that run.
  const path = findAttempt(attempts, block.image_run_id ?? runId, block.tool_call_id)?.path
  return path ? { ...block, image_source_path: path } : block
}

function withTimelineStatus(process: readonly ProcessItem[], timeline: readonly TimelineBlock[]): ProcessItem[] {
  const tools = new Map<string, TimelineBlock>()
  // Process items carry the call id in their own id, so a block with tool_call_id "c1" is stored
  // under "tool:c1" to match.
  for (const block of timeline)
    if (block.kind === 'tool' && block.tool_call_id) tools.set(`tool:${block.tool_call_id}`, block)
  return process.map((item) => {
    const tool = item.kind === 'tool' ? tools.get(item.id) : undefined
    // The timeline's status and duration replace the item's, so both views of a call agree. Items
    // without a matching block stay as they are.
    return tool ? { ...item, status: tool.status, duration_ms: tool.duration_ms } : item
  })
}
