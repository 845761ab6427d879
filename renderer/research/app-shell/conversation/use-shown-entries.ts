import { onScopeDispose, shallowRef, watch } from 'vue'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { withOutgoing, type Outgoing } from './use-outgoing'
import { visibleEntries } from './page-rules'

/**
 * The conversation's rows. A live run can emit hundreds of events per second, so updates are batched per frame to keep
 * typing and scrolling responsive.
 */
export function useShownEntries(conversation: ConversationSession, outgoing: () => readonly Outgoing[]) {
  const entries = shallowRef<readonly ConversationEntry[]>([])
  let frame = 0

  function update(): void {
    cancelAnimationFrame(frame)
    frame = 0
    entries.value = withOutgoing(visibleEntries(conversation.entries, conversation.runs), outgoing())
  }

  watch([() => conversation.messages, outgoing], update, { immediate: true })
  watch(
    () => conversation.runs,
    () => (frame ||= requestAnimationFrame(update)),
  )
  onScopeDispose(() => cancelAnimationFrame(frame))
  return entries
}
