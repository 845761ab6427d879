/*
 * Applies the events of a question that a tool call put to the user. followQuestion looks up the
 * event type in STATES, collects the question ids the event mentions, updates the tool block that
 * matches each id, and finally adjusts the run's stage. An id without a matching block is passed
 * over, but the stage is still adjusted.
 */
import type { BlockStatus, TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import { isRecord } from '@/renderer/utils/values'
import { mergeToolDetail } from '../tool-detail'
import { filledText } from '../values'
import type { RunDraft } from './run-draft'

/** Maps each event to the question's status and to the status of the tool call that asked it. */
const STATES: Record<string, { state: string; status: BlockStatus }> = {
  user_input_requested: { state: 'pending', status: 'waiting_user_input' },
  user_input_answered: { state: 'answered', status: 'answered' },
  user_input_delivered: { state: 'resumed', status: 'completed' },
  user_input_cancelled: { state: 'cancelled', status: 'cancelled' },
  user_input_stale: { state: 'stale', status: 'stale' },
}

export function followQuestion(draft: RunDraft): void {
  const { run, event, timeline } = draft
  // The event type must be a key of STATES; destructuring a missing entry would throw.
  const { state, status } = STATES[event.type]
  const record = isRecord(event.user_input) ? event.user_input : undefined
  for (const id of requestIds(event, record)) {
    const isRecord = id === record?.id
    const callId = filledText(isRecord ? record?.tool_call_id : event.tool_call_id)
    const block = timeline.all.find((candidate) => asks(candidate, id, callId))
    if (!block) continue
    // Only the question described by the event's record takes its status from there. Any other id
    // gets the mapped state, so user_input_delivered with just an id yields "resumed".
    const reported = isRecord ? record : { request_id: id, status: state, answers: event.answers }
    const { status: reportedStatus, questions, answers } = reported as Record<string, unknown>
    const detail = { kind: 'user_input', request_id: id, status: reportedStatus, questions, answers }
    timeline.change(block, { detail: mergeToolDetail(detail, block.detail), status, user_input_id: id })
  }

  // An answer leaves the stage alone until delivery. Cancelled and stale questions clear it only
  // while it still waits for the user, so a later stage survives.
  if (state === 'pending') draft.setStage('waiting_user_input')
  else if (state === 'resumed') draft.setStage('waiting_model')
  else if (state !== 'answered' && run.stage?.code === 'waiting_user_input') run.stage = undefined
}

function requestIds(event: Record<string, unknown>, record: Record<string, unknown> | undefined): Set<string> {
  const more = Array.isArray(event.user_input_ids) ? (event.user_input_ids as unknown[]) : []
  const ids = [record?.id, event.user_input_id, ...more].map(filledText)
  return new Set(ids.filter((id) => id !== undefined))
}

/**
 * The first match stores the question id on the block, which lets later events find it without a
 * call id.
 */
const asks = (block: TimelineBlock, id: string, callId: string | undefined) =>
  block.kind === 'tool' &&
  (block.user_input_id === id ||
    block.detail?.request_id === id ||
    (callId !== undefined && block.id === `tool:${callId}`))
