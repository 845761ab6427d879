import { computed, effectScope, nextTick, onScopeDispose, shallowRef, type EffectScope, type Ref } from 'vue'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { useAgentMessages } from './use-agent-messages'
import type { AgentScroll } from './use-agent-scroll'
import { useChatHistory } from './use-chat-history'
import { useChatSending } from './use-chat-sending'

/** What a chat needs of the panel that shows it. */
export interface ChatView {
  inputMessage: Ref<string>
  scroll: Pick<AgentScroll, 'shouldFollowChatBottom' | 'scrollToBottom' | 'keepPosition'>
  options: Readonly<{ isFirmofferMode: boolean; workflowLiveTradingId: string; allMessagesOnLeft: boolean }>
}

/** Chats whose panel went away before their reply had ended. */
const leftBehind = new Map<StrategyId, Chat>()

type Chat = ReturnType<typeof openChat>

function openChat(scope: EffectScope, firstView: ChatView, strategyId?: StrategyId) {
  const view = shallowRef(firstView)
  const scroll: ChatView['scroll'] = {
    get shouldFollowChatBottom() {
      return view.value.scroll.shouldFollowChatBottom
    },
    scrollToBottom: (force) => view.value.scroll.scrollToBottom(force),
    keepPosition: (prepend) => view.value.scroll.keepPosition(prepend),
  }
  const store = useAgentMessages(computed(() => view.value.options.allMessagesOnLeft))
  const input = computed({
    get: () => view.value.inputMessage.value,
    set: (text) => (view.value.inputMessage.value = text),
  })
  const sending = useChatSending(store, input, scroll.scrollToBottom, () => view.value.options)
  const hasHistory = firstView.options.isFirmofferMode && strategyId
  const history = hasHistory ? useChatHistory(strategyId, store, scroll, sending.isSending) : undefined
  return { scope, view, store, sending, history }
}

/**
 * The chat with one live strategy's agent. Only the user ends a reply: it runs on while another strategy or page is
 * shown, and the next panel for its strategy takes it up again.
 */
export function useStrategyChat(view: ChatView, strategyId?: StrategyId) {
  const known = strategyId === undefined ? undefined : leftBehind.get(strategyId)
  const scope = known?.scope ?? effectScope(true)
  const chat = known ?? scope.run(() => openChat(scope, view, strategyId))!
  chat.view.value = view
  chat.history?.poller.start()
  if (strategyId !== undefined) leftBehind.delete(strategyId)
  if (known) void nextTick(() => view.scroll.scrollToBottom(true))

  onScopeDispose(() => {
    if (strategyId === undefined || !chat.sending.isSending.value) return scope.stop()
    chat.history?.poller.stop()
    leftBehind.set(strategyId, chat)
  })
  return chat
}
