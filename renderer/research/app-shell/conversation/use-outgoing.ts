import { computed, shallowRef, watch } from 'vue'
import type { ConversationMessage, QueuedMessage, SessionQueue } from '@/renderer/research/foundation/records/sessions'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import type { ConversationSession, MessageSnapshot } from '@/renderer/research/conversation-engine/session/contract'

export interface Outgoing {
  snapshot: MessageSnapshot
  /** Queued, because the agent was busy when it was sent. */
  isQueued: boolean
}

type Sender = Pick<ConversationSession, 'composerId' | 'loading' | 'snapshots' | 'busy' | 'queue' | 'busyAction'>

/** The message being sent, until it appears in the conversation or its queue. */
export function useOutgoing(conversation: Sender) {
  const sent = shallowRef<Outgoing>()
  watch(
    () => conversation.composerId,
    () => (sent.value = undefined),
    { flush: 'sync' },
  )
  watch(
    // A conversation that opens while its message is still being sent must load first: is its agent busy?
    () => (conversation.loading ? undefined : conversation.snapshots.find(({ status }) => status === 'sending')),
    (snapshot) => {
      const isQueued = conversation.busy || conversation.queue.messages.length > 0
      if (snapshot) sent.value = { snapshot, isQueued }
    },
    { immediate: true, flush: 'sync' },
  )
  // The controller reports sending until it has reloaded the conversation.
  return computed(() => (conversation.busyAction === 'send' ? sent.value : undefined))
}

/** Show it in its final position, before the run it starts. */
export function withOutgoing(entries: ConversationEntry[], outgoing: Outgoing | undefined): ConversationEntry[] {
  if (!outgoing || outgoing.isQueued) return entries
  const { request_id, text, created_at, workspace_references, asset_references } = outgoing.snapshot
  const message: ConversationMessage = {
    id: `pending:${request_id}`,
    role: 'user',
    content: text,
    created_at,
    workspace_references,
    asset_references,
  }
  const run = entries.findLastIndex((entry) => entry.kind === 'metric' && entry.run.created_at === created_at)
  return entries.toSpliced(run < 0 ? entries.length : run, 0, { kind: 'message', message })
}

export function queueWithOutgoing(queue: SessionQueue, outgoing: Outgoing | undefined): SessionQueue {
  if (!outgoing?.isQueued) return queue
  const message: QueuedMessage = { ...outgoing.snapshot, id: outgoing.snapshot.request_id, status: 'dispatching' }
  return { ...queue, messages: [...queue.messages, message] }
}
