/*
 * Cuts a conversation into pages: `turnPage` walks backwards through the turns, `processPage`
 * forwards through the steps of one turn. For a finished run `isShown` divides the timeline
 * between the two, so that a block held back by the first is delivered by the second. A run that
 * is still going is sent whole with its turn. Both pages carry the path revision, which ties a
 * step cursor to the turns it was made for.
 */
import type { AgentRun } from '../runs/agent-run'
import { withoutZone, type Conversation, type Turn } from '../conversation'
import { processId } from '../runs/apply-event'
import { conflict } from '../../refusal'
import type { Block } from '../runs/run-record'

/** The turns before the given one or, without it, the latest. */
export function turnPage(conversation: Conversation, before: string | undefined, limit: number) {
  const { turns } = conversation
  // The given turn itself is left out. With 50 turns, no `before` and a limit of 20, the page
  // covers indexes 30 to 49 with ordinals 31 to 50. Its next cursor is the id of the turn at index
  // 30, which then yields 10 to 29.
  const end = before === undefined ? turns.length : turns.indexOf(conversation.turn(before))
  const start = Math.max(0, end - limit)
  // At index 0 nothing comes before, so the cursor is null; this also covers a conversation
  // without turns.
  const cursor = (at: number) => (at > 0 ? turns[at].id : null)
  return {
    path_revision: String(conversation.pathRevision),
    turns: turns.slice(start, end).map((turn, at) => ({
      id: turn.id,
      ordinal: start + at + 1,
      messages: messagesOf(conversation, turn),
      runs: turn.runs.map(shownRun),
      feedback: turn.runs.flatMap(({ id }) => {
        const rating = conversation.ratings.get(id)
        return rating ? [{ run_id: id, rating }] : []
      }),
      before_cursor: cursor(start + at),
    })),
    has_more: start > 0,
    next_cursor: cursor(start),
  }
}

function messagesOf(conversation: Conversation, { messages }: Turn) {
  // At most one id is picked, the first that the context marks as editable; without one, no
  // message can be edited.
  const editable = conversation.context().messages.find(({ can_edit }) => can_edit)?.id
  return messages.map((message) => ({
    ...message,
    created_at: withoutZone(message.created_at),
    can_edit: message.id === editable,
    edit_capability_state: conversation.isContextVerified ? 'verified' : 'unverified',
  }))
}

/** A run that ended without an answer shows all that it wrote. */
function isShown({ record: { final_message_id: final } }: AgentRun, { kind, message_id }: Block): boolean {
  // Images are shown in any case, text only if it belongs to the final message or there is none.
  // Thinking, tools and compactions are left to the step pages.
  return kind === 'image' || (kind === 'text' && (!final || message_id === final))
}

/** A finished run carries only its answer; the client loads its steps on demand. */
function shownRun(run: AgentRun) {
  // A copy, so that the changed times do not end up in the run's own record.
  const record = { ...run.record, created_at: withoutZone(run.record.created_at) }
  if (record.finished_at) record.finished_at = withoutZone(record.finished_at)
  const steps = { process_count: record.process.length, process_loaded: !run.isOver, process_has_more: false }
  if (!run.isOver) return { ...record, ...steps }
  const timeline = record.timeline.filter((block) => isShown(run, block))
  // Compares timelines rather than counting `process`, because text written before the final
  // message is held back too but is not in that list.
  const hasMore = timeline.length < record.timeline.length
  return { ...record, ...steps, timeline, process: [], process_has_more: hasMore }
}

/** One page of the steps of a turn, over all its runs. */
export function processPage(
  conversation: Conversation,
  turnId: string,
  revision: string,
  cursor: number,
  limit: number,
) {
  // The cursor is an offset into a list built anew for each request, so it means the same place
  // only while the path is unchanged.
  if (revision !== String(conversation.pathRevision)) throw conflict('session_path_changed')
  const { runs } = conversation.turn(turnId)
  const steps = runs.flatMap((run) => {
    return run.record.timeline.filter((block) => !isShown(run, block)).map((block) => ({ run, block }))
  })
  // With 120 steps and a limit of 100, the first page ends with the cursor 100 and the second
  // returns the last 20 and null.
  const end = cursor + limit
  const page = steps.slice(cursor, end)
  const segments = runs.map((run) => {
    const timeline = page.filter((step) => step.run === run).map(({ block }) => block)
    // Thinking steps have another id in `process` than in the timeline, so ids go through
    // `processId` before the two are matched. Text blocks match nothing there and appear in the
    // timeline alone.
    const ids = new Set(timeline.map(processId))
    return { run_id: run.id, timeline, process: run.record.process.filter(({ id }) => ids.has(id)) }
  })
  return {
    path_revision: revision,
    root_turn_id: turnId,
    segments: segments.filter(({ timeline }) => timeline.length > 0),
    has_more: end < steps.length,
    next_cursor: end < steps.length ? String(end) : null,
  }
}
