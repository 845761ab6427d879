/*
 * Derives from run events whether the agent is executing. nextExecutingState classifies each event
 * and returns either the held state or a new one, so the caller has to store the result and pass
 * it in again. isRunExecuting answers the same question from a run record, without any history.
 */
import type { ConversationRunEvent } from '@/renderer/research/conversation-engine/runs/event'
import { serverTime } from '@/renderer/research/foundation/server-time'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'

const PREPARING_STAGES = [
  'queued',
  'preparing_sandbox',
  'creating_sandbox',
  'starting_runtime',
  'starting_pi',
  'waiting_user_input',
]
/**
 * Codes that begin with "tool:" count as working too, without being listed here.
 */
const WORKING_STAGES = ['waiting_model', 'thinking', 'compacting', 'tool', 'answering', 'finalizing']
const RESTING_EVENTS = ['completed', 'failed', 'cancelled', 'suspended', 'user_input_requested']
const WORKING_EVENTS = ['started', 'tool_start', 'tool_update', 'thinking_delta', 'text_delta', 'user_input_delivered']

/** Whether the agent may be touching the workspace after this event; undefined when the event does not tell. */
function classifyRunEventActivity({ type, stage }: ConversationRunEvent): boolean | undefined {
  if (RESTING_EVENTS.includes(type)) return false
  if (WORKING_EVENTS.includes(type)) return true
  // Other event types get an empty code, which matches no list, so they end as undefined.
  const code = type === 'stage' ? String(stage?.code) : ''
  if (PREPARING_STAGES.includes(code)) return false
  return WORKING_STAGES.includes(code) || code.startsWith('tool:') ? true : undefined
}

/**
 * A running run without a stage counts as executing.
 */
export const isRunExecuting = (run: Pick<ConversationRun, 'status' | 'stage'> | undefined): boolean =>
  run?.status === 'running' && !PREPARING_STAGES.includes(run.stage?.code ?? '')

export interface ExecutingState {
  sessionId: string
  runId: string
  executing: boolean
  at: number
}

export function nextExecutingState(
  held: ExecutingState | null,
  event: ConversationRunEvent,
  place: { sessionId: string; runId: string },
): ExecutingState | null {
  const executing = classifyRunEventActivity(event)
  if (executing === undefined) return held
  // A missing time becomes 0, so an undated stage event loses against any dated state of the same
  // run.
  const at = serverTime(event.stage?.at ?? event.at) || 0
  // Stage events have no sequence number and may arrive late.
  const isLate = event.type === 'stage' && held?.runId === place.runId && at < held.at
  // If the state held for this run is from 2000, a stage event from 1500 is ignored, but one from
  // exactly 2000 is taken. Other event types and other runs replace the state whatever their time.
  return isLate ? held : { ...place, executing, at }
}
