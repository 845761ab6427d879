import { request } from 'node:http'
import { PassThrough } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import type { AgentMessage, AgentReplyPart } from '@/common/bridge'
import type { ClientSettings } from '@/common/settings'
import type { DesktopWindow } from '../desktop/shell'
import type { BridgeHandlers } from './handlers'

const CHAT_PATH = '/api/workflow-live-trading/chat-stream'
/** What arrives meanwhile goes to the page as one part, so that fast agents don't flood the bridge. */
const PART_GAP_MS = 20
/** After each of these, the page that reads the replies is gone. */
const ENDS_OF_PAGE = ['navigated', 'crashed', 'closed'] as const

type Replies = Map<number, ReturnType<typeof send>>

/**
 * Sends a page's messages to the agents of live strategies, each exactly once: a message may be an order, and the browser
 * engine may send a page's own POST twice. The page reads the reply part by part.
 */
export function agentMessageHandlers({ ports }: ClientSettings, isPortHeldByOthers: () => boolean) {
  const chatUrl = `http://127.0.0.1:${ports.agent}${CHAT_PATH}`
  const repliesByWindow = new WeakMap<DesktopWindow, Replies>()
  let lastId = 0

  function repliesOf(window: DesktopWindow): Replies {
    const known = repliesByWindow.get(window)
    if (known) return known
    const replies: Replies = new Map()
    const stopAll = () => replies.forEach((_reply, id) => stop(replies, id))
    for (const event of ENDS_OF_PAGE) window.on(event, stopAll)
    repliesByWindow.set(window, replies)
    return replies
  }

  function stop(replies: Replies, id: number): void {
    replies.get(id)?.stop()
    replies.delete(id)
  }

  return {
    'send-agent-message'(caller, message) {
      if (message.url !== chatUrl) throw new Error('仅允许向策略智能体发送消息')
      if (isPortHeldByOthers()) {
        throw new Error(`智能体服务端口 ${ports.agent} 被本机其他用户的程序占用，消息没有发出`)
      }
      lastId++
      repliesOf(caller).set(lastId, send(message))
      return lastId
    },
    async 'read-agent-reply'(caller, id) {
      const replies = repliesOf(caller)
      const part = (await replies.get(id)?.read()) ?? 'lost'
      // The page stays open all day, and would keep every reply that has ended.
      if (typeof part === 'string' || part.content.length === 0) replies.delete(id)
      return part
    },
    'stop-agent-reply': (caller, id) => stop(repliesOf(caller), id),
  } satisfies BridgeHandlers
}

function send({ url, headers, body }: AgentMessage) {
  // Holds little. Beyond that the service has to wait until the page has read on.
  const arrived = new PassThrough()
  const parts = arrived.iterator()
  let gap: Promise<unknown> = Promise.resolve()
  let status = 0
  let failure: 'lost' | 'unsent' | undefined = 'lost'

  // Without an agent, each message gets a connection of its own.
  const length = { 'Content-Length': Buffer.byteLength(body) }
  const sent = request(url, { method: 'POST', headers: { ...headers, ...length }, agent: false })
  sent.on('error', ({ code }: NodeJS.ErrnoException) => {
    if (code === 'ECONNREFUSED') failure = 'unsent'
    // After a response, its own end counts.
    if (status === 0) arrived.end()
  })
  sent.on('response', (response) => {
    status = response.statusCode ?? 0
    response.on('end', () => (failure = undefined)).on('close', () => arrived.end())
    response.pipe(arrived, { end: false })
  })
  sent.end(body)

  return {
    stop: () => void sent.destroy(),
    async read(): Promise<AgentReplyPart> {
      await gap
      const { value, done } = await parts.next()
      gap = sleep(PART_GAP_MS)
      if (done && failure) return failure
      // A copy, since the bridge would carry the whole memory block that the part lies in.
      return { status, content: new Uint8Array(done ? [] : value) }
    },
  }
}
