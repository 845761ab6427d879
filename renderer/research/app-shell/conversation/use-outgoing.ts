import { computed } from 'vue'
import type { ConversationMessage, QueuedMessage, SessionQueue } from '@/renderer/research/foundation/records/sessions'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import type { ConversationSession, MessageSnapshot } from '@/renderer/research/conversation-engine/session/contract'

export interface Outgoing {
  snapshot: MessageSnapshot
  /** Shown with the queue: the agent is busy, an earlier message is on its way, or the last turn is not loaded. */
  isQueued: boolean
}

type Sender = Pick<ConversationSession, 'sessionUnavailable' | 'snapshots' | 'busy' | 'queue' | 'hasNewer'>

/** The sent messages that neither the loaded conversation nor its queue holds yet. */
export function useOutgoing(conversation: Sender) {
  const isQueued = ({ status, run_id, delivery_mode }: MessageSnapshot) => {
    if (status === 'waiting') return true
    if (status === 'accepted') return !run_id || delivery_mode === 'steer'
    return conversation.busy || conversation.queue.messages.length > 0 || conversation.hasNewer
  }
  return computed((): readonly Outgoing[] => {
    const { snapshots, sessionUnavailable } = conversation
    // Until the conversation is loaded, it is not known whether the agent is busy.
    const isSent = ({ status }: MessageSnapshot) =>
      status === 'waiting' || status === 'accepted' || (status === 'sending' && !sessionUnavailable)
    return snapshots.filter(isSent).map((snapshot) => ({ snapshot, isQueued: isQueued(snapshot) }))
  })
}

/** Shows them in their final positions, before the runs that they start. */
export function withOutgoing(entries: ConversationEntry[], outgoing: readonly Outgoing[]): ConversationEntry[] {
  const rows = [...entries]
  for (const { snapshot, isQueued } of outgoing) {
    if (isQueued) continue
    const { request_id, run_id, text, created_at, workspace_references, asset_references } = snapshot
    const message: ConversationMessage = {
      id: `pending:${request_id}`,
      role: 'user',
      content: text,
      created_at,
      workspace_references,
      asset_references,
    }
    const run = rows.findLastIndex((entry) => entry.kind === 'metric' && entry.run.id === run_id)
    rows.splice(run < 0 ? rows.length : run, 0, { kind: 'message', message })
  }
  return rows
}

const statusOf = ({ status }: MessageSnapshot) => (status === 'sending' ? 'dispatching' : status)

export function queueWithOutgoing(queue: SessionQueue, outgoing: readonly Outgoing[]): SessionQueue {
  const sent = outgoing.flatMap(({ snapshot, isQueued }): QueuedMessage[] =>
    isQueued ? [{ ...snapshot, id: snapshot.request_id, status: statusOf(snapshot) }] : [],
  )
  return sent.length > 0 ? { ...queue, messages: [...queue.messages, ...sent] } : queue
}
