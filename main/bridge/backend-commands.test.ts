/*
 * Runs the backend command handler against a real HTTP server on a loopback port, so that
 * responses and broken connections are real. `sendTo` builds a handler for a given port on a fake
 * host. `seen` lists the requests that reached the server, which tells whether a command was sent
 * once, twice or not at all. A test may replace `respond`; the default is restored before each
 * one.
 */
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { BackendCommand } from '@/common/bridge'
import { settingsFrom } from '@/common/settings'
import type { DesktopWindow } from '../desktop/shell'
import { fakeHost } from '../testing/fake-host'
import { backendCommandHandlers } from './backend-commands'

const seen: string[] = []
let respond: (response: ServerResponse) => void
const server = createServer((request, response) => {
  let body = ''
  request.on('data', (piece) => (body += piece))
  request.on('end', () => {
    seen.push([request.method, request.url, request.headers.authorization, body].join(' '))
    respond(response)
  })
})
let origin = ''
let send: (command: Partial<BackendCommand>) => Promise<unknown>

function sendTo(port: number) {
  const settings = settingsFrom({ CORVANE_BACKEND_PORT: String(port) })
  const { host } = fakeHost({}, { settings })
  Object.assign(host.state, { backendListeners: [], secondsWithoutBackend: 60 })
  const handler = backendCommandHandlers(host)['send-backend-command']!
  // Async, so that a refusal thrown at once becomes a rejection. The window can be an empty object
  // because the handler ignores its caller.
  return async (command: Partial<BackendCommand>) =>
    handler({} as DesktopWindow, { method: 'POST', url: `http://127.0.0.1:${port}/buy`, headers: {}, ...command })
}

beforeAll(async () => {
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  const { port } = server.address() as AddressInfo
  origin = `http://127.0.0.1:${port}`
})
afterAll(() => server.close())
beforeEach(() => {
  seen.length = 0
  // Each test gets a new host, since delivering a command can change the host's state.
  send = sendTo(Number(new URL(origin).port))
  respond = (response) => response.writeHead(201, { 'X-Name': 'backend' }).end('已受理')
})

test('a command arrives whole, and so does its response', async () => {
  const headers = { Authorization: 'token' }
  // Only part of the response is compared, as Node adds headers of its own, such as the date.
  // Header names arrive in lower case.
  expect(await send({ url: `${origin}/buy?a=1`, headers, body: '{"名":1}' })).toMatchObject({
    status: 201,
    headers: { 'x-name': 'backend' },
    body: '已受理',
  })
  await send({ method: 'DELETE', headers, body: '{"id":7}' })
  expect(seen).toEqual(['POST /buy?a=1 token {"名":1}', 'DELETE /buy token {"id":7}'])
})

test('a command whose response is lost is sent once, and its outcome is unknown', async () => {
  // A first command succeeds, so that a connection kept open for reuse would now exist. The next
  // one then breaks without a response, the case in which a client might send it again.
  await send({})
  respond = (response) => response.destroy()
  expect(await send({})).toBe('lost')
  respond = (response) => {
    // Announces 100 bytes but sends 4. The status has arrived, yet the body breaks off, so the
    // outcome is "lost" and not a 200 with half a text.
    response.writeHead(200, { 'Content-Length': 100 }).write('half')
    setTimeout(() => response.destroy(), 20)
  }
  expect(await send({})).toBe('lost')
  // Three commands, three requests: neither break led to a second attempt.
  expect(seen).toHaveLength(3)
})

// Nothing is expected to listen on port 1. The refused connection is a result, not an error.
test('a backend that does not run has received nothing', async () => expect(await sendTo(1)({})).toBe('unsent'))

// Another port, another host, an address without an origin, and two methods that are not on the
// list.
test.each([
  { url: 'http://127.0.0.1:1/buy' },
  { url: 'https://example.com/buy' },
  { url: '/buy' },
  { method: 'GET' },
  { method: 'CONNECT' },
])('%j is refused', async (command) => {
  await expect(send(command)).rejects.toThrow('仅允许向本地服务发送操作')
  expect(seen).toEqual([])
})
