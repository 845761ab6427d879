/*
 * Normalizes timeline blocks received from the service into the form the rest of the engine works
 * with. Entries without a known kind or a string id are dropped, the others are copied and
 * corrected, and several blocks of one tool call are joined into the first. For tools, a tracked
 * execution decides status and times ahead of the block's own fields.
 */
import {
  BLOCK_KINDS,
  EXECUTION_STATUSES,
  type BlockStatus,
  type ExecutionStatus,
  type TimelineBlock,
} from '@/renderer/research/foundation/records/conversation-run'
import { isRecord } from '@/renderer/utils/values'
import { oneOf, overlay } from './values'
import { workspaceRelativePath } from './workspace-path'

/** Tools that change the workspace. Their outcome comes from a tracked execution, not from their end event. */
export const isObservedTool = (name: unknown): boolean => name === 'write' || name === 'edit' || name === 'bash'

/** A timeline as the service sends it. */
export function normalizeTimeline(list: unknown): TimelineBlock[] {
  const blocks: TimelineBlock[] = []
  /** The position of each tool call; a call is a single block. */
  const calls = new Map<string, number>()
  for (const entry of Array.isArray(list) ? (list as unknown[]) : []) {
    if (!isRecord(entry) || !oneOf(BLOCK_KINDS, entry.kind) || typeof entry.id !== 'string') continue
    const block = normalizeBlock(entry as unknown as TimelineBlock)
    const callId = block.kind === 'tool' ? block.tool_call_id : undefined
    // Tool blocks without a call id are never joined, as nothing shows that they belong together.
    const place = callId ? calls.get(callId) : undefined
    if (place !== undefined) {
      blocks[place] = joinToolBlocks(blocks[place], block)
      continue
    }
    if (callId) calls.set(callId, blocks.length)
    blocks.push(block)
  }
  return blocks
}

function normalizeBlock(sent: TimelineBlock): TimelineBlock {
  // The copy lets the corrections below change and delete fields without touching the received
  // entry.
  const block = { ...sent, content: sent.content ?? '' }
  if (block.kind === 'image') {
    // A path that workspaceRelativePath does not accept is removed, not kept in its original form.
    const path = workspaceRelativePath(block.image_source_path)
    if (path) block.image_source_path = path
    else delete block.image_source_path
  }
  if (block.kind !== 'tool') return block
  const execution = oneOf(EXECUTION_STATUSES, block.execution_status)
  if (execution) {
    block.status = executedStatus(execution, block.status)
    block.started_at = block.execution_started_at || block.started_at
    block.finished_at = block.execution_finished_at || block.finished_at
  } else if (isObservedTool(block.name) && block.status === 'completed') {
    block.status = 'observed'
  }
  return block
}

/**
 * An executed call can still have failed: 'executed' with 'failed' stays 'failed', while
 * 'executed' with 'running' becomes 'completed'.
 */
function executedStatus(execution: ExecutionStatus, status: BlockStatus): BlockStatus {
  if (execution === 'executing') return 'running'
  if (execution !== 'executed') return execution
  return status === 'failed' || status === 'cancelled' ? status : 'completed'
}

/**
 * The joined block keeps the first one's place and the longer content; at equal length the later
 * content wins.
 */
function joinToolBlocks(first: TimelineBlock, later: TimelineBlock): TimelineBlock {
  return {
    ...overlay(first, later),
    id: first.id,
    seq: first.seq,
    content: first.content.length > later.content.length ? first.content : later.content,
    detail: first.detail && later.detail ? { ...first.detail, ...later.detail } : (later.detail ?? first.detail),
  }
}
