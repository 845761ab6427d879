import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'
import type { ConversationRun, TimelineBlock } from '@/renderer/research/foundation/records/conversation-run'

/** One timeline entry: a text, an image, a steering message, or consecutive steps. */
export type TimelineGroup =
  | { kind: 'steering'; id: string; message: ConversationMessage }
  | { kind: 'text' | 'image'; id: string; block: TimelineBlock }
  | { kind: 'actions'; id: string; blocks: TimelineBlock[] }

type Turn = Pick<ConversationRun, 'id' | 'run_offsets'>

/** Where a steering message was applied; it is numbered within its own run. One without a number comes last. */
export const placeOf = ({ event_seq, run_id }: ConversationMessage, { run_offsets }: Turn): number =>
  event_seq == null ? Number.MAX_SAFE_INTEGER : event_seq + (run_offsets?.[run_id ?? ''] ?? 0)

export function buildTimelineGroups(
  turn: Turn,
  blocks: readonly TimelineBlock[],
  steering: readonly ConversationMessage[] = [],
): TimelineGroup[] {
  const groups: TimelineGroup[] = []
  const runId = turn.id
  const items = [
    ...blocks.map((item) => ({ item, at: item.seq })),
    ...steering.map((item) => ({ item, at: placeOf(item, turn) })),
  ]
  for (const { item } of items.sort((a, b) => a.at - b.at)) {
    if ('role' in item) {
      groups.push({ kind: 'steering', id: `steering:${runId}:${item.id}`, message: item })
    } else if (item.kind === 'text' || item.kind === 'image') {
      const place = item.kind === 'image' ? `${runId}:${item.image_run_id ?? runId}` : runId
      groups.push({ kind: item.kind, id: `${item.kind}:${place}:${item.id}`, block: item })
    } else {
      const last = groups.at(-1)
      if (last?.kind === 'actions') last.blocks.push(item)
      else groups.push({ kind: 'actions', id: `action-group:${runId}:${item.id}`, blocks: [item] })
    }
  }
  return groups
}

function isSameGroup(a: TimelineGroup, b: TimelineGroup): boolean {
  if (a.id !== b.id) return false
  if (a.kind === 'steering') return 'message' in b && a.message === b.message
  if (a.kind !== 'actions') return 'block' in b && a.block === b.block
  return 'blocks' in b && a.blocks.length === b.blocks.length && a.blocks.every((block, at) => block === b.blocks[at])
}

/** Keeps the objects of unchanged groups, so that a streamed event re-renders only the group that it changed. */
export const reuseGroups = (groups: readonly TimelineGroup[], known: readonly TimelineGroup[] = []): TimelineGroup[] =>
  groups.map((group, at) => (at < known.length && isSameGroup(group, known[at]) ? known[at] : group))
