/*
 * Applies the events that end or suspend a run to the draft's run record. The status and times are
 * written first, and then the same draft passes through the answer, the outcome, the open steps
 * and the image read attempts. The order counts at the end: read attempts take their status from
 * timeline blocks, so those blocks must be closed before they are read. Process items and timeline
 * blocks are closed by one shared rule, which keeps the two lists in agreement about a tool call.
 */
import { compactionNoticeMessage, runFailureMessage } from '@/renderer/research/foundation/messages/lookups'
import { NO_OUTCOME, skippedOutcome } from '../normalize-run'
import { readAttemptStatus } from '../images/read-attempts'
import type {
  BlockStatus,
  ConversationRun,
  ProcessItem,
  TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import { isObservedTool } from '../timeline'
import { addSummaryUsage, hasNativeUsage, parseFinalSummary, parseSummaryUsage } from '../usage/token-usage'
import { durationBetween, filledText, textOf } from '../values'
import type { RunDraft } from './run-draft'

type EndStatus = 'completed' | 'failed' | 'cancelled' | 'suspended'

export function endRun(draft: RunDraft): void {
  const { run, event, at } = draft
  // The cast is unchecked: whatever type the event has is stored as the run's status, so callers
  // must pass only the four end events.
  const status = event.type as EndStatus
  run.status = status
  run.finished_at = at
  run.duration_ms = durationBetween(run.created_at, draft.stageTime)
  takeAnswer(draft)
  takeOutcome(draft, status)
  closeSteps(draft, status)
  // A run with included_run_ids keeps its read attempts untouched.
  if (!run.included_run_ids) run.image_read_attempts = endedAttempts(draft)
}

function takeAnswer({ before, run, event, timeline }: RunDraft): void {
  const final = textOf(event.final_message_id)
  const hasAnswer = (event.type === 'completed' || event.type === 'failed') && final !== undefined
  // The id is adopted only if that message has a text block that is not blank; otherwise the run
  // keeps the final_message_id it had.
  if (hasAnswer && timeline.ofMessage(final).some(({ kind, content }) => kind === 'text' && content.trim() !== '')) {
    run.final_message_id = final
  }
  run.final_summary = parseFinalSummary(event.final_summary) ?? run.final_summary
  const summary = parseSummaryUsage(event.summary_usage)
  if (!summary) return
  run.summary_usage = summary
  // Summary usage is added to the totals once. A repeated event still refreshes summary_usage but
  // does not raise run.usage again.
  if (run.summary_usage_counted) return
  run.usage = addSummaryUsage(run.usage, summary)
  // This asks the record from before the event, because run.usage already contains the summary's
  // tokens here.
  run.usage_source = hasNativeUsage(before) ? 'combined' : 'assistant_usage'
  run.summary_usage_counted = true
}

function takeOutcome({ run, event }: RunDraft, status: EndStatus): void {
  const code = textOf(event.error_code)
  const skipped = status === 'completed' ? skippedCompaction(run, event) : undefined
  if (skipped) {
    Object.assign(run, skipped, { command: 'compact', error: undefined, error_code: undefined })
    return
  }
  if (status === 'failed' || status === 'cancelled') Object.assign(run, NO_OUTCOME)
  if (status === 'failed') {
    run.error_code = code
    // The service's error text is never shown; it only selects between two messages of one code.
    run.error = runFailureMessage({ error_code: code, error: event.user_message ?? event.error ?? event.message })
    return
  }
  // Completed, cancelled and suspended runs get here. Without a new code the run keeps the one it
  // holds, but an error text is cleared.
  run.error_code = code ?? run.error_code
  run.error = undefined
}

function skippedCompaction(run: ConversationRun, event: Record<string, unknown>) {
  const outcome = event.command_outcome ?? event.outcome
  const isCompaction = event.command === 'compact' || run.command === 'compact'
  const code = filledText(event.notice_code) ?? run.notice_code
  // A compaction whose notice code has no known message counts as an ordinary completion.
  if (outcome !== 'skipped' || !isCompaction || !code || !compactionNoticeMessage(code)) return undefined
  return skippedOutcome(code, textOf(event.notice) ?? run.notice)
}

/** No step stays running after its run has ended. */
function closeSteps(draft: RunDraft, end: EndStatus): void {
  const { at, process, timeline } = draft
  // Process items go first because their status depends on the block's execution_status. The next
  // loop turns 'executing' into 'uncertain', after which endOfStep would return the run's end
  // status instead.
  for (const item of process.running()) {
    const block = timeline.find(item.id)
    const times = item.kind === 'compaction' ? draft.endOf(item) : undefined
    process.change(item, { status: endOfStep(item, block, end), ...times })
  }
  for (const block of timeline.running()) {
    const isExecuting = block.kind === 'tool' && block.execution_status === 'executing'
    timeline.change(block, {
      status: endOfStep(block, block, end),
      finished_at: at,
      ...(block.kind !== 'tool' && draft.endOf(block)),
      ...(isExecuting && { execution_status: 'uncertain', execution_finished_at: at }),
    })
  }
}

/**
 * For example, when a run completes, an open 'bash' block without an execution_status becomes
 * 'observed', one that is 'executing' becomes 'uncertain', and an open text block becomes
 * 'completed'.
 */
function endOfStep(step: ProcessItem | TimelineBlock, block: TimelineBlock | undefined, end: EndStatus): BlockStatus {
  if (step.kind === 'compaction') return end === 'cancelled' ? 'cancelled' : 'interrupted'
  if (step.kind !== 'tool' || !block) return end
  if (block.execution_status === 'executing') return 'uncertain'
  return isObservedTool(block.name) && !block.execution_status && end === 'completed' ? 'observed' : end
}

function endedAttempts({ run, timeline }: RunDraft): ConversationRun['image_read_attempts'] {
  if (run.image_read_attempts.length === 0) return run.image_read_attempts
  const calls = new Map<string, TimelineBlock>()
  for (const block of timeline.all) {
    if (block.kind !== 'tool' || block.name !== 'read') continue
    // Blocks without a tool_call_id are keyed by their id, so 'tool:c1' is found as 'c1'.
    calls.set(block.tool_call_id ?? block.id.replace(/^tool:/, ''), block)
  }
  return run.image_read_attempts.map((attempt) => {
    const call = attempt.run_id === run.id ? calls.get(attempt.tool_call_id) : undefined
    return call ? { ...attempt, status: readAttemptStatus(call.status) } : attempt
  })
}
