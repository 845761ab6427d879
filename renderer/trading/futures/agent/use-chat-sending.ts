import { nextTick, ref, type Ref } from 'vue'
import { getToken, getUserId } from '@/renderer/shell/auth/session'
import type { AgentChatOptions } from '@/renderer/trading/api/live-strategy/agent-chat-api'
import { LostReplyError } from '@/renderer/trading/api/live-strategy/agent-message'
import { escapeHtml } from '@/common/html'
import type { AgentChatMessage } from './message'
import { useAgentChatStream } from './stream/use-agent-chat-stream'
import type { AgentMessages } from './use-agent-messages'

const STOPPED = '已手动停止'
/** How many characters of a message a notice has room for. */
const QUOTED_LENGTH = 20

const stoppedFields = (content: string): Partial<AgentChatMessage> => ({
  content: content ? `${content}<div class="manual-stop-hint">${STOPPED}</div>` : STOPPED,
})

const reasonOf = (error: unknown) => (error instanceof Error && error.message) || '未知错误'

const lost = (message: string) => `与智能体服务的连接已中断，${message}可能已被执行，请核对实际状态后再操作`

function failedFields(error: unknown): Partial<AgentChatMessage> {
  const isLost = error instanceof LostReplyError
  const html = isLost ? lost('消息') : `发送失败: <span>${escapeHtml(reasonOf(error))}</span>`
  return { msgType: 'error', content: `<div class="error-message">${html}</div>` }
}

const failureNotice = (error: unknown, message: string) =>
  error instanceof LostReplyError ? lost(message) : `${message}发送失败，${reasonOf(error)}`

function quoted(message: string): string {
  const characters = [...message]
  return `“${characters.length > QUOTED_LENGTH ? `${characters.slice(0, QUOTED_LENGTH).join('')}…` : message}”`
}

/**
 * Sends the input as the next turn, and stops the reply on request. `tellUnseen` takes each failure, which a user who has
 * left the chat would not see.
 */
export function useChatSending(
  store: AgentMessages,
  inputMessage: Ref<string>,
  scrollToBottom: (force?: boolean) => void,
  target: () => Pick<AgentChatOptions, 'workflowLiveTradingId' | 'isFirmofferMode'>,
  tellUnseen: (text: string) => void,
) {
  const { messages, updateMessage } = store
  const isSending = ref(false)
  /** Quotes the message that was sent last. */
  let sent = ''
  const { sendMessage, activeController: activeAbortController } = useAgentChatStream({
    ...store,
    scrollToBottom,
    onError: (reason) => tellUnseen(`智能体处理${sent}时出错，可能未全部执行：${reason}`),
  })
  let isUserPaused = false

  function pauseResponse() {
    isUserPaused = true
    activeAbortController.value?.abort()
  }

  async function sendInput() {
    if (isSending.value) return pauseResponse()
    const text = inputMessage.value.trim()
    if (!text) return
    const turn = (messages.value.at(-1)?.turnIndex ?? 0) + 1
    store.addUserMessage(text, turn)
    const placeholder = store.addAssistantMessage(turn)
    inputMessage.value = ''
    sent = quoted(text)
    isSending.value = true
    isUserPaused = false
    void nextTick(() => scrollToBottom(true))
    try {
      await sendMessage(text, { value: placeholder }, turn, { ...target(), token: getToken(), uid: getUserId() })
    } catch (error) {
      const wasStopped = isUserPaused || (error instanceof DOMException && error.name === 'AbortError')
      if (!wasStopped) tellUnseen(failureNotice(error, sent))
      const { content } = messages.value[placeholder]
      const outcome = wasStopped ? stoppedFields(content) : failedFields(error)
      // A failure follows what has arrived, whose last part would look complete.
      const index = wasStopped || !content ? placeholder : store.addAssistantMessage(turn)
      updateMessage(index, { ...outcome, wasInterrupted: true })
      // The steps that it broke off would look as if the agent still worked on them.
      for (const message of messages.value) message.loading &&= false
    }
    isSending.value = false
    await nextTick()
    scrollToBottom()
  }

  return {
    isSending,
    /** Gives no promise: Vue keeps a component in memory until its event handler's promise settles. */
    send: () => void sendInput(),
    pauseResponse,
  }
}
