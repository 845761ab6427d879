import { computed, shallowRef, watch } from 'vue'
import type { ConversationMessage, QueuedMessage, SessionQueue } from '@/renderer/research/foundation/records/sessions'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import type { ConversationSession, MessageSnapshot } from '@/renderer/research/conversation-engine/session/contract'

export interface Outgoing {
  snapshot: MessageSnapshot
  /** It waits its turn, for the agent was at work when it was sent. */
  isQueued: boolean
}

type Sender = Pick<ConversationSession, 'snapshots' | 'busy' | 'queue' | 'busyAction'>

/** The message on its way to the service, until the conversation or its queue holds it. */
export function useOutgoing(conversation: Sender) {
  const sent = shallowRef<Outgoing>()
  watch(
    () => conversation.snapshots.find(({ status }) => status === 'sending'),
    (snapshot) => {
      const isQueued = conversation.busy || conversation.queue.messages.length > 0
      if (snapshot) sent.value = { snapshot, isQueued }
    },
    { immediate: true, flush: 'sync' },
  )
  // The controller counts as sending until it has read the conversation anew.
  return computed(() => (conversation.busyAction === 'send' ? sent.value : undefined))
}

/** It stands where it will stand: before the run that it begins. */
export function withOutgoing(entries: ConversationEntry[], outgoing: Outgoing | undefined): ConversationEntry[] {
  if (!outgoing || outgoing.isQueued) return entries
  const { request_id, text, created_at, workspace_references, asset_references } = outgoing.snapshot
  const message: ConversationMessage = {
    ...{ id: `pending:${request_id}`, role: 'user', content: text },
    ...{ created_at, workspace_references, asset_references },
  }
  const run = entries.findLastIndex((entry) => entry.kind === 'metric' && entry.run.created_at === created_at)
  return entries.toSpliced(run < 0 ? entries.length : run, 0, { kind: 'message', message })
}

export function queueWithOutgoing(queue: SessionQueue, outgoing: Outgoing | undefined): SessionQueue {
  if (!outgoing?.isQueued) return queue
  const message: QueuedMessage = { ...outgoing.snapshot, id: outgoing.snapshot.request_id, status: 'dispatching' }
  return { ...queue, messages: [...queue.messages, message] }
}
