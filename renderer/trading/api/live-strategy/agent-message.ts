import type { AgentMessage } from '@/common/bridge'

/** Whether the agent has acted on the message is unknown: its reply never came, or broke off. */
export class LostReplyError extends Error {}

/**
 * Sends a message through the main process, which never sends it twice. Resolves when the reply begins; aborting closes
 * its connection.
 */
export async function sendAgentMessage(message: AgentMessage, signal: AbortSignal): Promise<Response> {
  const api = globalThis.desktopApi!
  const id = await api.sendAgentMessage(message)
  const stop = () => void api.stopAgentReply(id)
  signal.addEventListener('abort', stop)
  if (signal.aborted) stop()

  async function read() {
    const part = await api.readAgentReply(id)
    signal.throwIfAborted()
    if (part === 'unsent') throw new Error('无法连接智能体服务')
    if (part === 'lost') throw new LostReplyError()
    return part
  }

  const { status, content: beginning } = await read()
  if (beginning.length === 0) return new Response(null, { status })
  const body = new ReadableStream<Uint8Array>({
    start: (controller) => controller.enqueue(beginning),
    async pull(controller) {
      const { content } = await read()
      if (content.length > 0) controller.enqueue(content)
      else controller.close()
    },
    cancel: stop,
  })
  return new Response(body, { status })
}
