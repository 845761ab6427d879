/*
 * Builds the text and thinking blocks of the timeline from streamed deltas, and settles them when
 * the full message arrives. Deltas with a message id go to a block addressed by kind, message and
 * content index; those without can only extend the last open block. Thinking is also written to
 * the process list, while answer text goes to the timeline alone. Starting one kind of writing
 * closes the other.
 */
import type { BlockStatus, TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'
import { isSafeCount, isRecord } from '@/renderer/utils/values'
import { filledText, textOf } from '../values'
import type { RunDraft } from './run-draft'

type Kind = 'text' | 'thinking'

export function startMessage(draft: RunDraft): void {
  draft.closeThinkingStep()
  draft.closeWriting()
  draft.run.message_boundaries = true
}

export function think(draft: RunDraft): void {
  const delta = textOf(draft.event.delta) ?? ''
  draft.setStage('thinking')
  // Only the very last process item can grow. If a tool step came in between, the thinking
  // continues in a new item.
  const { last } = draft.process
  if (last?.kind === 'thinking' && last.status === 'running') {
    draft.process.change(last, { content: last.content + delta })
  } else {
    const id = `thinking-${draft.seq}`
    draft.process.append({ id, kind: 'thinking', content: delta, status: 'running', duration_ms: null })
  }
  draft.closeWriting('text')
  write(draft, 'thinking', delta, (block) => block.kind === 'thinking')
}

export function answer(draft: RunDraft): void {
  draft.setStage('answering')
  draft.closeThinkingStep()
  draft.closeWriting('thinking')
  // Text at or before the boundary is never extended. With a boundary of 5, an open block of seq 4
  // stays as it is and a new one begins.
  const boundary = draft.run.timeline_text_boundary_seq ?? 0
  write(draft, 'text', newText(draft), (block) => block.kind === 'text' && block.seq > boundary)
}

const newText = ({ event }: RunDraft) => textOf(event.delta) ?? textOf(event.content) ?? ''

/** Appends to the block of the event's message or, without a message id, to the last block if it is still open. */
function write(draft: RunDraft, kind: Kind, addition: string, mayGrow: (block: TimelineBlock) => boolean): void {
  const { timeline, event, seq } = draft
  const messageId = filledText(event.message_id)
  const index = isSafeCount(event.content_index) ? event.content_index : 0
  const { last } = timeline
  const growing = last?.status === 'running' && mayGrow(last) ? last : undefined
  // With a message id the block is found wherever it stands and whatever its status; the mayGrow
  // test applies only to deltas without an id.
  const open = messageId ? timeline.find(`${kind}:${messageId}:${index}`) : growing
  if (open) timeline.change(open, { content: open.content + addition })
  else {
    // The id is 'text:m1:0' for index 0 of message m1, or 'text-7' for an event of seq 7 without a
    // message id.
    const place = messageId ? messagePlace(kind, messageId, index) : { id: `${kind}-${seq}` }
    // The content must come after newBlock, whose own content is empty.
    timeline.append({ ...place, ...newBlock(draft, kind), content: newText(draft) })
  }
  if (!messageId) return
  draft.run.message_boundaries = true
  timeline.sortMessages()
}

const messagePlace = (kind: Kind, messageId: string, index: number) => ({
  id: `${kind}:${messageId}:${index}`,
  message_id: messageId,
  content_index: index,
})

const newBlock = <K extends TimelineBlock['kind']>({ seq, at }: RunDraft, kind: K) => ({
  kind,
  seq,
  content: '',
  status: 'running' as const,
  duration_ms: null,
  started_at: at,
})

/** The complete message replaces the streamed text. */
export function endMessage(draft: RunDraft): void {
  const { event, timeline } = draft
  const messageId = filledText(event.message_id)
  if (!messageId || !Array.isArray(event.blocks)) return
  draft.run.message_boundaries = true
  const finals = (event.blocks as unknown[]).filter(isFinalBlock)
  const places = finals.map(({ kind, content_index }) => messagePlace(kind, messageId, content_index))
  const ids = new Set(places.map(({ id }) => id))
  // Streamed blocks that the final message does not list are dropped. An empty list of blocks
  // therefore removes all blocks of this message.
  timeline.remove(timeline.ofMessage(messageId).filter(({ id }) => !ids.has(id)))
  const reason = textOf(event.stop_reason)
  finals.forEach(({ kind, content }, at) => {
    // A block whose deltas were never received is created here, then closed by the change below.
    const block = timeline.find(places[at].id) ?? timeline.append({ ...places[at], ...newBlock(draft, kind) })
    const stopped = reason === undefined ? undefined : { stop_reason: reason }
    timeline.change(block, { content, status: endStatus(reason), ...draft.endOf(block), ...stopped })
  })
  timeline.sortMessages()
}

/**
 * Entries that fail this check are skipped, and a streamed block at their place is removed with
 * the other unlisted ones.
 */
function isFinalBlock(value: unknown): value is { kind: Kind; content_index: number; content: string } {
  if (!isRecord(value)) return false
  const { kind, content_index, content } = value
  return (kind === 'text' || kind === 'thinking') && isSafeCount(content_index) && typeof content === 'string'
}

function endStatus(stopReason: string | undefined): BlockStatus {
  if (stopReason === 'error') return 'failed'
  return stopReason === 'aborted' ? 'cancelled' : 'completed'
}
