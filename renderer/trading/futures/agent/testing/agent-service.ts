/*
 * Replaces the global `desktopApi` with a stub that hands out responses piece by piece, as tests
 * of the streaming code need. Sending returns an ID, which reading and stopping then take.
 */
import { vi } from 'vitest'
import type { AgentMessage, AgentReplyPart } from '@/common/bridge'

/** Plays the main process with the agent service behind it. A response that fails is lost. */
export function playAgentService(respond: (message: AgentMessage) => Promise<Response>) {
  const replies: Promise<{ status: number; reader: ReadableStreamDefaultReader<Uint8Array> }>[] = []
  const bridge = {
    // The ID is the position in `replies`. It is returned before the response arrives; reading
    // waits for that.
    sendAgentMessage: async (message: AgentMessage) =>
      replies.push(respond(message).then(({ status, body }) => ({ status, reader: body!.getReader() }))) - 1,
    async readAgentReply(id: number): Promise<AgentReplyPart> {
      try {
        const { status, reader } = await replies[id]
        // At the end of the body there is no value, so an empty array marks the end.
        const { value = new Uint8Array() } = await reader.read()
        return { status, content: value }
      } catch {
        return 'lost'
      }
    },
    stopAgentReply: vi.fn(async (id: number) => (await replies[id]).reader.cancel()),
  }
  vi.stubGlobal('desktopApi', bridge)
  return bridge
}
