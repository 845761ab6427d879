import { isRecord } from '@/renderer/utils/values'
import type { ConversationRunEvent } from '../event'
import { isTerminalRunStatus, type ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import { timeOf } from '../values'
import { endOperation, startOperation } from './operation-steps'
import { followQuestion } from './question-steps'
import { RunDraft } from './run-draft'
import {
  addNativeEvent,
  addWarning,
  applyNativeStats,
  countUsage,
  endCompaction,
  startCompaction,
  takeCommandResult,
} from './session-steps'
import { endRun } from './terminal-steps'
import { addToolImages, endTool, startTool, updateTool } from './tool-steps'
import { answer, endMessage, startMessage, think } from './writing-steps'

/** A step returns false when the event changed nothing, which also skips recomputing derived fields. */
const STEPS: Record<string, (draft: RunDraft) => void | false> = {
  started: (draft) => draft.setStage(draft.event.pi_reused ? 'waiting_model' : 'starting_pi'),
  assistant_message_start: startMessage,
  assistant_message_end: endMessage,
  thinking_delta: think,
  text_delta: answer,
  tool_start: startTool,
  tool_update: updateTool,
  tool_end: endTool,
  tool_operation_started: startOperation,
  tool_operation_finished: endOperation,
  tool_operation_uncertain: endOperation,
  tool_images: addToolImages,
  usage: countUsage,
  session_stats: addNativeEvent,
  stats_unavailable: addNativeEvent,
  compaction_start: startCompaction,
  compaction_end: endCompaction,
  command_result: takeCommandResult,
  workspace_warning: addWarning,
  user_input_requested: followQuestion,
  user_input_answered: followQuestion,
  user_input_delivered: followQuestion,
  user_input_cancelled: followQuestion,
  user_input_stale: followQuestion,
}

/**
 * Applies one event to its run. An event that changes nothing returns the same object; any other, including types
 * handled elsewhere, returns a new record that shares the unchanged parts.
 */
export function applyRunEvent(run: ConversationRun, event: ConversationRunEvent, now = Date.now()): ConversationRun {
  if (event.type === 'stage' && isRecord(event.stage)) return takeStage(run, event.stage)
  const { seq, type } = event
  if (seq === undefined || !Number.isSafeInteger(seq) || seq <= (run.last_seq ?? 0)) return run
  if (type === 'command_result' && isTerminalRunStatus(run.status)) return run

  const draft = new RunDraft(run, event, seq, now)
  if (Object.hasOwn(STEPS, type) && STEPS[type](draft) === false) return draft.finish()
  applyNativeStats(draft)
  if (isTerminalRunStatus(type)) endRun(draft)
  return draft.finish()
}

/** Stage events have no sequence number, so they are ordered by time. */
function takeStage(run: ConversationRun, stage: NonNullable<ConversationRun['stage']>): ConversationRun {
  if (isTerminalRunStatus(run.status)) return run
  const next = timeOf(stage.at)
  const current = timeOf(run.stage?.at)
  const isNewer = next !== undefined && (current === undefined || next >= current)
  return !run.stage || isNewer ? { ...run, stage } : run
}
