/*
 * Applies the events of a tool's tracked workspace change to the steps of the call that made it.
 * Both exported handlers go through enterOperation, which finds or creates the process item and
 * the timeline block under the id tool:<call id>, and then write the running or final state to
 * both. They return false, before touching either list, when the event lacks a call id or an
 * operation id. The execution fields live on the timeline block alone; the process item gets only
 * status, duration, name and detail.
 */
import type { TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import { mergeToolDetail } from '../tool-detail'
import { durationBetween, filledText, isSet, textOf } from '../values'
import type { RunDraft } from './run-draft'
import { toolStage } from './tool-steps'

/**
 * A tool's change to the workspace is tracked separately from the call. Without a reported outcome it stays uncertain.
 */
export function startOperation(draft: RunDraft): void | false {
  const operation = enterOperation(draft)
  if (!operation) return false
  const { item, block, name } = operation
  // A repeated start keeps the first execution time.
  const started = block.execution_started_at ?? draft.at
  draft.process.change(item, { status: 'running' })
  // The outcome fields are reset explicitly, because change() spreads these values over the block
  // and an omitted key would keep the result of an earlier end.
  draft.timeline.change(block, {
    status: 'running',
    execution_status: 'executing',
    execution_started_at: started,
    execution_finished_at: undefined,
    execution_success: undefined,
    execution_is_error: undefined,
    execution_error: undefined,
    execution_error_code: undefined,
    started_at: block.started_at ?? started,
    finished_at: undefined,
    duration_ms: null,
  })
  draft.setStage(toolStage(name))
}

export function endOperation(draft: RunDraft): void | false {
  const operation = enterOperation(draft)
  if (!operation) return false
  const { item, block } = operation
  const { event, at } = draft
  const isFinished = event.type === 'tool_operation_finished'
  const outcome = isFinished ? finished(event, block) : uncertain(event)
  const duration_ms = draft.validDuration ?? durationBetween(block.started_at, at)
  // A bare error code serves as the error text only for an uncertain event or a failed operation;
  // next to any other outcome it is kept in execution_error_code alone.
  const showsErrorCode = !isFinished || outcome.execution_status === 'failed'
  const error = filledText(event.error) ?? (showsErrorCode ? filledText(event.error_code) : undefined)
  const reported = error && { error }
  // Merged separately for each step, since the item and the block may hold different earlier
  // details.
  const detailOf = (step: typeof item | typeof block) => mergeToolDetail(reported, step.detail)
  draft.process.change(item, { status: outcome.status, duration_ms, detail: detailOf(item) })
  draft.timeline.change(block, {
    ...outcome,
    execution_error_code: filledText(event.error_code),
    execution_finished_at: at,
    finished_at: at,
    duration_ms,
    detail: detailOf(block),
  })
  draft.setStage('waiting_model')
}

type Outcome = Partial<TimelineBlock> & Pick<TimelineBlock, 'status'>

const uncertain = ({ error }: Record<string, unknown>): Outcome => ({
  status: 'uncertain',
  execution_status: 'uncertain',
  execution_error: textOf(error) ?? null,
})

/**
 * One boolean flag or a string error is enough to count as a report; with none, the outcome is
 * uncertain. Failure signals outweigh success, so success true together with the error "no space"
 * gives failed.
 */
function finished({ success, is_error, error }: Record<string, unknown>, block: TimelineBlock): Outcome {
  const isReported = typeof is_error === 'boolean' || typeof success === 'boolean' || typeof error === 'string'
  const hasFailed = is_error === true || success === false || Boolean(error)
  const reported = hasFailed ? 'failed' : 'completed'
  const result = isReported ? reported : 'uncertain'
  // A successful change does not clear a call that has already failed or been cancelled: a failed
  // block with success true stays failed, with execution_status executed.
  const hadFailed = block.status === 'failed' || block.status === 'cancelled'
  return {
    status: result === 'completed' && hadFailed ? block.status : result,
    execution_status: result === 'completed' ? 'executed' : result,
    execution_success: typeof success === 'boolean' ? success : undefined,
    execution_is_error: typeof is_error === 'boolean' ? is_error : undefined,
    execution_error: isSet(error) ? textOf(error) : (error as null | undefined),
  }
}

/** The call's item and block, updated with this event's operation; undefined when the event has no operation. */
function enterOperation(draft: RunDraft) {
  const { event, seq, at, callId, process, timeline } = draft
  const operationId = filledText(event.operation_id)
  if (!callId || !operationId) return undefined
  const id = `tool:${callId}`
  const name = textOf(event.tool) ?? textOf(event.name)
  // Spread only when the event has a name, so that an unnamed event does not erase the known one.
  const named = name ? { name } : undefined
  const reported = draft.detailOver()
  const step = { id, kind: 'tool' as const, content: '', name, status: 'running' as const, duration_ms: null }

  const knownItem = process.find(id)
  const item = knownItem
    ? process.change(knownItem, { ...named, detail: mergeToolDetail(reported, knownItem.detail) })
    : process.append({ ...step, detail: reported })
  const known = timeline.find(id) ?? timeline.append({ ...step, seq, started_at: at })
  const fingerprint = textOf(event.fingerprint)
  const block = timeline.change(known, {
    ...named,
    detail: mergeToolDetail(reported, known.detail),
    tool_call_id: callId,
    operation_id: operationId,
    ...(fingerprint !== undefined && { fingerprint }),
    // Null means that the file does not exist.
    ...(event.file_fingerprint !== undefined && { file_fingerprint: event.file_fingerprint }),
    ...(event.post_file_fingerprint !== undefined && { post_file_fingerprint: event.post_file_fingerprint }),
  })
  return { item, block, name }
}
