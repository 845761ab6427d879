/*
 * Runs the agent message handlers against a real HTTP server on a loopback port, so that lost
 * connections, refused ports and full buffers are those of real sockets. A test sets `respond`,
 * sends a message through the handlers and reads the reply part by part, while `seen` records what
 * reached the server. The handlers are built once the server has its port and are shared by the
 * tests. The window is new for each test, and since replies are kept per window, none carry over.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { AgentMessage, AgentReplyPart } from '@/common/bridge'
import { settingsFrom } from '@/common/settings'
import { FakeShell, type FakeWindow } from '../desktop/testing/fake-shell'
import { agentMessageHandlers } from './agent-messages'

const seen: string[] = []
let respond: (response: ServerResponse, request: IncomingMessage) => void
const server = createServer((request, response) => {
  let body = ''
  request.on('data', (piece) => (body += piece))
  request.on('end', () => {
    // The Connection header is recorded because "close" shows that the message had a connection of
    // its own, which no later request reuses.
    seen.push([request.method, request.headers.authorization, request.headers.connection, body].join(' '))
    respond(response, request)
  })
})
let url = ''
let isPortHeldByOthers = false
let window: FakeWindow
let handlers: ReturnType<typeof handlersFor>

const handlersFor = (port: number) =>
  agentMessageHandlers(settingsFrom({ CORVANE_AGENT_PORT: String(port) }), () => isPortHeldByOthers)
/**
 * Async, so that an error the handler throws at once becomes a rejection that `rejects` can check.
 */
const send = async (message: Partial<AgentMessage> = {}) =>
  handlers['send-agent-message'](window, { url, headers: { Authorization: 'token' }, body: '平仓', ...message })
const read = async (id: number) => handlers['read-agent-reply'](window, id)
const textOf = (part: AgentReplyPart) => (typeof part === 'string' ? part : Buffer.from(part.content).toString())

/**
 * Reads to the end of a reply: a text part ("lost" or "unsent") or an empty one. That last part is
 * included, so a reply broken after one piece gives ['half', 'lost'].
 */
async function readAll(id: number): Promise<string[]> {
  const part = await read(id)
  return typeof part === 'string' || part.content.length === 0 ? [textOf(part)] : [textOf(part), ...(await readAll(id))]
}

beforeAll(async () => {
  // Port 0 lets the system choose a free port. It is known only once the server listens, so the
  // address and the handlers follow here.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const { port } = server.address() as AddressInfo
  url = `http://127.0.0.1:${port}/api/workflow-live-trading/chat-stream`
  handlers = handlersFor(port)
})
afterAll(() => server.close())
beforeEach(() => {
  seen.length = 0
  window = new FakeShell().createWindow({ width: 1, height: 1, frame: 'frameless', bridge: true })
})

test('the page reads a reply as it arrives, whatever its status', async () => {
  let reply!: ServerResponse
  respond = (response) => {
    reply = response
    reply.writeHead(503).write('甲')
  }
  const id = await send()
  expect(await read(id)).toEqual({ status: 503, content: new Uint8Array(Buffer.from('甲')) })
  // This read starts before the second piece is written, so it has to wait for it.
  const next = read(id)
  reply.write('乙')
  expect(textOf(await next)).toBe('乙')
  reply.end()
  // A complete reply ends with empty content under its own status, not with "lost".
  expect(await read(id)).toEqual({ status: 503, content: new Uint8Array() })
  expect(seen).toEqual(['POST token close 平仓'])
})

test('a message whose reply is lost is sent once, and what has arrived is kept', async () => {
  // No response arrives and the error is not ECONNREFUSED, so the service may have received the
  // message: "lost", not "unsent".
  respond = (response) => response.destroy()
  expect(await readAll(await send())).toEqual(['lost'])
  respond = (response) => {
    response.write('half')
    setTimeout(() => response.destroy(), 20)
  }
  const id = await send()
  // Piece and break have both arrived before the first read, which must still deliver the piece.
  await new Promise((later) => setTimeout(later, 100))
  expect(await readAll(id)).toEqual(['half', 'lost'])
  expect(seen).toHaveLength(2)
})

test('a service that does not run has received nothing', async () => {
  // These handlers are built for port 1, where nothing is expected to listen. Those of the test
  // server would refuse the address before connecting.
  const { 'send-agent-message': sendTo, 'read-agent-reply': readFrom } = handlersFor(1)
  const id = sendTo(window, { url: url.replace(/:\d+/, ':1'), headers: {}, body: '' })
  expect(await readFrom(window, id)).toBe('unsent')
})

test('a reply that nobody reads waits at the service; many small pieces arrive together', async () => {
  let written = 0
  respond = (response) => {
    const writeOn = () => {
      // `write` returns false once the response's buffer is full, and 'drain' then resumes the
      // loop. The upper bound ends it should nothing ever hold the service back.
      while (written < 100_000_000 && response.write('.'.repeat(1000))) written += 1000
    }
    response.on('drain', writeOn)
    writeOn()
  }
  const id = await send()
  await expect.poll(() => written).toBeGreaterThan(0)
  await new Promise((later) => setTimeout(later, 300))
  // Unread, the reply fills the client's small buffer and then those of the sockets, and the
  // service stalls far below its 100 million bytes.
  expect(written).toBeLessThan(20_000_000)
  // The service writes pieces of 1000 bytes, so more than 5000 in one part shows that they were
  // joined.
  expect(textOf(await read(id)).length).toBeGreaterThan(5000)
  handlers['stop-agent-reply'](window, id)
})

test.each<[string, (id: number) => unknown]>([
  ['the user stops the reply', (id) => handlers['stop-agent-reply'](window, id)],
  ['the page reloads or navigates away', () => window.events.emit('navigated', undefined)],
  ['the page crashes', () => window.events.emit('crashed', { reason: '' })],
  ['the window closes', () => window.destroy()],
])('the connection closes when %s', async (_, end) => {
  // Set when the request reaches the server. The first read below returns only after that, so it
  // is known before `end` runs.
  let connection!: Promise<unknown>
  respond = (response, { socket }) => {
    connection = once(socket, 'close')
    response.write('甲')
  }
  const id = await send()
  await read(id)
  // Pending when the reply is stopped: it must settle as "lost" and not leave the page waiting for
  // ever.
  const waiting = read(id)
  end(id)
  await connection
  expect(await waiting).toBe('lost')
})

test('a message to any other address is refused', async () => {
  // Another port, a path that leads out of the chat address, and another host. The handler
  // compares the whole text, so the second fails without being resolved.
  for (const other of [url.replace(/:\d+/, ':1'), `${url}/../media`, 'https://example.com/']) {
    await expect(send({ url: other })).rejects.toThrow('仅允许向策略智能体发送消息')
  }
  expect(seen).toEqual([])
})

test('a message is held back while another person’s program has the port', async () => {
  isPortHeldByOthers = true
  await expect(send()).rejects.toThrow('消息没有发出')
  // The flag is shared by the tests and `beforeEach` does not reset it.
  isPortHeldByOthers = false
  expect(seen).toEqual([])
})
