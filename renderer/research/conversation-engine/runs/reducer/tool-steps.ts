/*
 * Turns tool events into steps, kept twice: as an item in the process list and as a block in the
 * timeline. Start and end events share enterTool, which finds or creates both records, so an end
 * whose start never arrived still leaves a step. Updates take a stricter path and are refused once
 * the run or the step is over. Each of these three also passes the call's state on to the image
 * read attempts, from which images sent later take their source path.
 */
import { findAttempt, readAttemptStatus } from '../images/read-attempts'
import {
  isTerminalRunStatus,
  type BlockStatus,
  type ProcessItem,
  type TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import { isObservedTool } from '../timeline'
import { parseToolImages } from '../images/tool-images'
import { textOf } from '../values'
import type { BlockList } from './block-list'
import type { RunDraft } from './run-draft'

const FETCH_TOOL = 'yune_web_fetch'

export const toolStage = (name: string | undefined): string => `tool:${name || 'tool'}`

export function startTool(draft: RunDraft): void {
  const { block, name } = enterTool(draft)
  draft.updateReadAttempt(name, block.detail, 'running')
}

export function endTool(draft: RunDraft): void {
  const { event, timeline, process } = draft
  const { item, block, name, isFetch } = enterTool(draft)
  const status = endStatus(draft, block)
  const duration_ms = draft.validDuration ?? null
  // The output of a fetch is not stored, so the item keeps the content it had.
  const content = isFetch ? undefined : outputOf(event)
  process.change(item, { status, duration_ms, content: content ?? item.content })
  timeline.change(block, { status, duration_ms, finished_at: draft.at })
  // This must follow the change above, or the call that just ended could be found as still
  // running. If other tools are open, the stage returns to the one latest in the timeline.
  const running = timeline.running().findLast(({ kind }) => kind === 'tool')
  draft.setStage(running ? toolStage(running.name) : 'waiting_model')
  draft.updateReadAttempt(name, block.detail, readAttemptStatus(status))
}

/** The call's item and block, created if this is the call's first event. */
function enterTool(draft: RunDraft) {
  const { event, seq, at, callId, toolName: name, process, timeline } = draft
  draft.setStage(toolStage(name))
  draft.closeThinkingStep()
  draft.closeWriting()

  const isEnd = event.type === 'tool_end'
  function known<T extends ProcessItem | TimelineBlock>(steps: BlockList<T>): T | undefined {
    // With a call id only an exact match counts. A start without one finds nothing and therefore
    // opens a new step.
    if (callId) return steps.find(`tool:${callId}`)
    // An end without a call id ends the latest call of that tool.
    if (isEnd) return steps.running().findLast((step) => step.kind === 'tool' && (!name || step.name === name))
  }
  const knownItem = known(process)
  const knownBlock = known(timeline)

  const step = { kind: 'tool' as const, content: '', name, status: 'running' as const, duration_ms: null }
  // Without a call id the new detail starts from nothing, so it cannot inherit fields from another
  // call.
  const detail = draft.detailOver(callId ? knownBlock?.detail : undefined)
  // Without a call id, an event with seq 12 creates the item 'tool:tool-12' and the block
  // 'tool:seq-12'.
  const item = knownItem
    ? process.change(knownItem, { detail: draft.detailOver(knownItem.detail) })
    : process.append({ id: `tool:${callId ?? `tool-${seq}`}`, ...step, detail })
  // A block created by an end event has no started_at, since the real start was not seen.
  let block = knownBlock
    ? timeline.change(knownBlock, { detail: draft.detailOver(knownBlock.detail) })
    : timeline.append({
        id: `tool:${callId ?? `seq-${seq}`}`,
        ...step,
        seq,
        detail,
        started_at: isEnd ? undefined : at,
      })

  // An end event may omit the name, so the stored names and the detail's kind are checked as well.
  const isFetch = [name, item.name, block.name].includes(FETCH_TOOL) || block.detail?.kind === 'fetch'
  const content = isFetch ? undefined : outputOf(event)
  const call = callId ? { tool_call_id: callId } : undefined
  if (call || content !== undefined) block = timeline.change(block, { ...call, content: content ?? block.content })
  return { item, block, name: name ?? item.name ?? block.name, isFetch }
}

const outputOf = ({ content, message, error }: Record<string, unknown>) =>
  textOf(content) ?? textOf(message) ?? textOf(error)

/**
 * A tracked call keeps the status its execution gave it, except that an error reported after
 * 'executed' makes it 'failed'. Untracked calls are judged by is_error alone, and a
 * workspace-changing tool that reports no error is 'observed', not 'completed'.
 */
function endStatus({ event, toolName }: RunDraft, block: TimelineBlock): BlockStatus {
  const hasFailed = event.is_error === true
  // A tracked execution has already reported the call's outcome.
  if (block.operation_id || block.execution_status) {
    return hasFailed && block.execution_status === 'executed' ? 'failed' : block.status
  }
  if (hasFailed) return 'failed'
  return isObservedTool(toolName) ? 'observed' : 'completed'
}

/**
 * Returns false when the event is ignored: it has no call id, the run is over, or either record of
 * the step has stopped running. A late update therefore cannot reopen a finished call.
 */
export function updateTool(draft: RunDraft): void | false {
  const { run, seq, callId, toolName: name, process, timeline } = draft
  if (!callId || isTerminalRunStatus(run.status)) return false
  const id = `tool:${callId}`
  const item = process.find(id)
  const block = timeline.find(id)
  if ((item && item.status !== 'running') || (block && block.status !== 'running')) return false
  const detail = draft.detailOver(item?.detail ?? block?.detail)
  if (item) process.change(item, { detail })
  if (block) timeline.change(block, { detail })
  // New records are made only if both lists lack the call. If one list has it, just that one is
  // updated.
  if (!item && !block) {
    const step = { id, kind: 'tool' as const, content: '', name, status: 'running' as const, duration_ms: null, detail }
    process.append(step)
    timeline.append({ ...step, seq })
  }
  draft.updateReadAttempt(name ?? item?.name ?? block?.name, detail, 'running')
}

export function addToolImages(draft: RunDraft): void {
  const { run, seq, event, timeline } = draft
  const sent = parseToolImages(event)
  if (!sent) return
  const path = findAttempt(run.image_read_attempts, run.id, sent.tool_call_id)?.path
  for (const image of sent.images) {
    const id = `image:${sent.tool_call_id}:${image.content_index}`
    // The id is built from call and position, such as 'image:c1:0', so an event delivered twice
    // adds each image once.
    if (timeline.find(id)) continue
    timeline.append({
      id,
      kind: 'image',
      seq,
      content: '',
      name: sent.tool,
      status: 'completed',
      duration_ms: null,
      tool_call_id: sent.tool_call_id,
      content_index: image.content_index,
      image_run_id: run.id,
      ...(path && { image_source_path: path }),
      image,
    })
  }
}
