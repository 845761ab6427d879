/*
 * Holds the message list as the single source from which the flow view is computed. Writers change
 * `messages` through the returned functions; the filtered list, the flow, its themes and its
 * linked pairs then follow by themselves.
 */
import { computed, ref, type Ref } from 'vue'
import { buildFlow, linkedPairGroups } from './flow/flow-items'
import { assignSliceThemes } from './flow/slice-look'
import type { AgentChatMessage } from './message'

export type AgentMessages = ReturnType<typeof useAgentMessages>

/** The panel's message list and the flow view derived from it. */
export function useAgentMessages(allMessagesOnLeft: Readonly<Ref<boolean>>) {
  const messages = ref<AgentChatMessage[]>([])
  // Hides assistant messages that ended up empty. Positions in this list may therefore differ from
  // those in `messages`, which `updateMessage` expects.
  const filteredMessages = computed(() =>
    messages.value.filter(({ type, content, loading }) => type === 'user' || content || loading),
  )
  const flow = computed(() => buildFlow(filteredMessages.value, allMessagesOnLeft.value))

  return {
    messages,
    allMessagesOnLeft,
    leftDisplayItems: computed(() => flow.value.leftDisplayItems),
    executionBoxes: computed(() => flow.value.executionBoxes),
    sliceThemeMap: computed(() => assignSliceThemes(flow.value.cards)),
    linkedPairGroupKeySet: computed(() => linkedPairGroups(flow.value.cards)),
    addUserMessage(content: string, turnIndex: number) {
      messages.value.push({ type: 'user', content, turnIndex })
    },
    /** Adds the placeholder of a reply and returns its index. */
    addAssistantMessage: (turnIndex: number) =>
      messages.value.push({ type: 'assistant', content: '', loading: true, turnIndex }) - 1,
    updateMessage(index: number, fields: Partial<AgentChatMessage>) {
      // An index past the end is ignored, as can happen when `setMessages` has put a shorter list
      // in place.
      const message = messages.value[index]
      if (message) Object.assign(message, fields)
    },
    setMessages(list: AgentChatMessage[]) {
      // Indexes handed out earlier now point into the new list.
      messages.value = list
    },
  }
}
