import { computed, onScopeDispose, shallowRef } from 'vue'
import { streamAgentChat, type AgentChatOptions } from '@/renderer/trading/api/live-strategy/agent-chat-api'
import { readAgentEvent } from './events'
import { createReply, type AgentStreamContext } from './reply'

/** Sends a message to the agent and streams its reply into the message list. Disposing the scope cancels the reply. */
export function useAgentChatStream(context: AgentStreamContext) {
  const activeController = shallowRef<AbortController>()
  const isProcessing = computed(() => activeController.value !== undefined)

  /** Rejects on any failure, an abort included; the messages then stay unfinished. */
  async function sendMessage(text: string, currentIndex: { value: number }, turn: number, options: AgentChatOptions) {
    if (options.isFirmofferMode && !options.workflowLiveTradingId) throw new Error('Missing workflowLiveTradingId')
    const reply = createReply(context, currentIndex, turn)
    const controller = new AbortController()
    activeController.value = controller
    try {
      await streamAgentChat(text, options, controller.signal, (frame) => {
        const event = readAgentEvent(frame)
        if (event) reply.handle(event)
      })
      reply.finish()
    } finally {
      reply.flush()
      activeController.value = undefined
    }
  }

  onScopeDispose(() => activeController.value?.abort())
  return { sendMessage, isProcessing, activeController }
}
