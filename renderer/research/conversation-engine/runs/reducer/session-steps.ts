/*
 * Applies events that concern the run as a whole: token usage, native statistics, compactions,
 * command results and warnings. Model reports add up in reported_usage and serve as the run's
 * usage until applyNativeStats, working from the events that addNativeEvent collected, finds a
 * usable delta. A compaction is a pair of steps with one id, in the timeline and the process list,
 * and a rejected compaction event returns false before changing anything.
 */
import { compactionNoticeMessage } from '@/renderer/research/foundation/messages/lookups'
import type { NativeEvent } from '@/renderer/research/foundation/records/native-stats'
import { isSafeCount, isRecord } from '@/renderer/utils/values'
import { summarizeNativeStats } from '../usage/native-stats'
import { skippedOutcome } from '../normalize-run'
import {
  isTerminalRunStatus,
  type ProcessItem,
  type TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import { accumulateReportedUsage, emptyTokenUsage, nativeUsage, sumKnown } from '../usage/token-usage'
import { durationBetween, filledText, oneOf, textOf } from '../values'
import { normalizeRunWarnings, workspaceWarningCode } from '../warnings'
import type { RunDraft } from './run-draft'

/** Token usage of one model response. */
export function countUsage(draft: RunDraft): void {
  const { run, event, seq } = draft
  if (isRecord(event.usage)) {
    // The sum is kept apart from run.usage, which a native delta may replace, so that it can be
    // restored when there is no delta.
    run.reported_usage = accumulateReportedUsage(event.usage, run.reported_usage ?? emptyTokenUsage)
    run.usage = run.reported_usage
    run.usage_source = 'assistant_usage'
    const { input, cacheRead, cacheWrite, output } = event.usage
    const tokens = sumKnown([input, cacheRead, cacheWrite, output].map((part) => (isSafeCount(part) ? part : null)))
    // Parts of 10, 5, 0 and 3 give a context of 18 tokens. A zero or unknown sum changes nothing,
    // and figures from the runtime are not overwritten by this estimate.
    if (tokens && run.context.source !== 'pi_rpc') {
      const { limit } = run.context
      run.context = { tokens, limit, percent: limit ? (tokens / limit) * 100 : null, source: 'last_model_usage' }
    }
  }
  draft.closeThinkingStep()
  draft.closeWriting()
  // The boundary is set even when the event carries no usage object.
  run.timeline_text_boundary_seq = seq
}

export function addNativeEvent(draft: RunDraft): void {
  const { run, event } = draft
  const phase = oneOf(['baseline', 'update', 'final'], event.phase)
  if (!phase) return
  const native: NativeEvent = {
    phase,
    stats: event.type === 'session_stats' ? event.stats : undefined,
    error: textOf(event.error),
    collected_at: textOf(event.collected_at),
  }
  // Builds a new array, because the previous record still holds the old one.
  run.native_events = [...(run.native_events ?? []), native]
  if (phase === 'baseline') draft.setStage('waiting_model')
  if (phase === 'final') draft.setStage('finalizing')
}

/** The runtime's statistics, once available, override the model's reports. */
export function applyNativeStats({ run }: RunDraft): void {
  if (!run.native_events?.length) return
  const { native_stats, usage_delta, cost, stats_status } = summarizeNativeStats(run.native_events)
  const requests = run.reported_usage?.request_count ?? 0
  run.native_stats = native_stats
  run.stats_status = stats_status
  run.cost = cost
  // The delta supplies the tokens, but the number of requests comes from the model's reports.
  run.usage = usage_delta ? nativeUsage(usage_delta, requests) : (run.reported_usage ?? emptyTokenUsage)
  const otherSource = requests > 0 ? 'assistant_usage' : 'unavailable'
  run.usage_source = usage_delta ? 'pi_rpc' : otherSource
  if (!native_stats) return
  // Missing context figures become null, yet the source still changes to the runtime, after which
  // countUsage leaves the context alone.
  const { tokens = null, contextWindow: limit = null, percent = null } = native_stats.contextUsage ?? {}
  run.context = { tokens, limit, percent, source: 'pi_rpc' }
}

export function startCompaction(draft: RunDraft): void | false {
  const { run, event, seq, at, process, timeline } = draft
  const compactionId = filledText(event.compaction_id)
  const id = `compaction:${compactionId}`
  // A missing id would still produce the text "compaction:undefined", so compactionId is tested
  // itself. A repeated start is rejected if either list already has the step.
  if (isTerminalRunStatus(run.status) || !compactionId || process.find(id) || timeline.find(id)) return false
  // Open thinking and text are closed first, so that the compaction does not appear beside a step
  // that is still streaming.
  draft.closeThinkingStep()
  draft.closeWriting()
  const step = {
    id,
    kind: 'compaction' as const,
    content: '',
    reason: oneOf(['manual', 'threshold', 'overflow'], event.reason) ?? 'unknown',
    status: 'running' as const,
    duration_ms: null,
    started_at: at,
  }
  timeline.append({ ...step, seq })
  process.append(step)
  draft.setStage('compacting')
}

export function endCompaction(draft: RunDraft): void | false {
  const { run, event, at, process, timeline } = draft
  const id = `compaction:${filledText(event.compaction_id)}`
  const status = oneOf(['completed', 'failed', 'cancelled', 'interrupted'], event.status)
  const item = process.find(id)
  const block = timeline.find(id)
  // One ended step is enough to reject the event, so a late end cannot overwrite the first
  // outcome. A step missing from one list is tolerated.
  const hasEnded = [item, block].some((step) => step && step.status !== 'running')
  if (isTerminalRunStatus(run.status) || !status || hasEnded || (!item && !block)) return false
  const endOf = ({ started_at }: ProcessItem | TimelineBlock) => ({
    status,
    finished_at: at,
    duration_ms: draft.validDuration ?? durationBetween(started_at, at),
  })
  if (item) process.change(item, endOf(item))
  if (block) timeline.change(block, endOf(block))
  draft.setStage('waiting_model')
}

export function takeCommandResult({ run, event }: RunDraft): void {
  // An unrecognized command keeps the one already recorded.
  run.command = oneOf(['clone', 'fork', 'compact'], event.command) ?? run.command
  run.target_session_id = textOf(event.target_session_id) ?? run.target_session_id
  const isSkipped = event.command === 'compact' && (event.outcome ?? event.command_outcome) === 'skipped'
  // A skip is recorded only when its notice code has a message to show.
  if (isSkipped && compactionNoticeMessage(event.notice_code)) {
    Object.assign(run, skippedOutcome(event.notice_code as string))
  }
}

export function addWarning({ run, event, seq }: RunDraft): void {
  const warnings = normalizeRunWarnings(run.warnings)
  // The id comes from the event number, so run r1 at number 7 gives r1:workspace-warning:7, and
  // the same number cannot add a second warning.
  const id = `${run.id}:workspace-warning:${seq}`
  const isKnown = warnings.some((warning) => warning.id === id)
  run.warnings = isKnown ? warnings : [...warnings, { id, code: workspaceWarningCode(event) }]
}
