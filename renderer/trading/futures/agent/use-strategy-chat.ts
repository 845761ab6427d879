import { computed, effectScope, nextTick, onScopeDispose, ref, shallowRef, type Ref } from 'vue'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import type { StrategyId } from '@/renderer/trading/api/futures-records'
import { withName } from '@/renderer/trading/shared/commands/subject'
import { toast } from '@/renderer/ui/overlays/toast'
import { useAgentMessages } from './use-agent-messages'
import type { AgentScroll } from './use-agent-scroll'
import { useChatHistory } from './use-chat-history'
import { useChatSending } from './use-chat-sending'

/** What a chat needs of the panel that shows it. */
export interface ChatView {
  inputMessage: Ref<string>
  scroll: Pick<AgentScroll, 'shouldFollowChatBottom' | 'scrollToBottom' | 'keepPosition'>
  options: Readonly<{
    isFirmofferMode: boolean
    firmofferName?: string
    workflowLiveTradingId: string
    allMessagesOnLeft: boolean
  }>
}

/** Stands in while no panel shows a chat, which would otherwise keep the last panel in memory. */
const withoutPanel = (options: ChatView['options']): ChatView => ({
  inputMessage: ref(''),
  scroll: { shouldFollowChatBottom: ref(true), scrollToBottom() {}, keepPosition: async (prepend) => prepend() },
  options: { ...options },
})

const chats = {
  /**
   * A method, since the minifier moves a function into its only caller: here the panel's setup, whose variables would
   * then live as long as the chat.
   */
  open(options: ChatView['options'], strategyId?: StrategyId) {
    const scope = effectScope(true)
    const view = shallowRef(withoutPanel(options))
    const hasHistory = options.isFirmofferMode && strategyId
    return scope.run(() => {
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
      const login = loginSignal()
      const tellUnseen = (text: string) => {
        const name = view.value.options.firmofferName
        if (strategyId !== undefined && leftBehind.has(strategyId) && !login.aborted)
          toast.error(withName({ name }, text))
      }
      const sending = useChatSending(store, input, scroll.scrollToBottom, () => view.value.options, tellUnseen)
      const history = hasHistory ? useChatHistory(strategyId, store, scroll, sending.isSending) : undefined
      return { scope, view, store, sending, history }
    })!
  },
}

type Chat = ReturnType<typeof chats.open>

/** Chats whose panel went away before their reply had ended. */
const leftBehind = new Map<StrategyId, Chat>()

/**
 * The chat with one live strategy's agent. Only the user ends a reply: it runs on while another strategy or page is
 * shown, and the next panel for its strategy takes it up again.
 */
export function useStrategyChat(panel: ChatView, strategyId?: StrategyId) {
  const known = strategyId === undefined ? undefined : leftBehind.get(strategyId)
  const chat = known ?? chats.open(panel.options, strategyId)
  // The only hold on the panel: no closure that lives as long as the chat may use it.
  chat.view.value = panel
  chat.history?.poller.start()
  if (strategyId !== undefined) leftBehind.delete(strategyId)
  if (known) void nextTick(() => chat.view.value.scroll.scrollToBottom(true))

  onScopeDispose(() => {
    if (strategyId === undefined || !chat.sending.isSending.value) return chat.scope.stop()
    chat.history?.poller.stop()
    chat.view.value = withoutPanel(chat.view.value.options)
    leftBehind.set(strategyId, chat)
  })
  return chat
}
