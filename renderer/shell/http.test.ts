/*
 * Runs the HTTP client against four real servers on this machine, which reply with their own names
 * and record what they receive, so a test can tell where a request went. Commands for the backend
 * take another way: the stub page's bridge answers them, and no server sees them. The servers and
 * the loaded client are shared by all tests, while the page, the store and the record start afresh
 * before each one.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { inspect } from 'node:util'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { BackendReply } from '@/common/bridge'
import { settingsFrom } from '@/common/settings'
import { useGlobalLoading } from '@/renderer/ui/overlays/use-global-loading'
import { stubPage } from './testing/page'

/**
 * One request as it arrived: `at` is the name of the server, `url` the path with its query, `body`
 * the raw text.
 */
interface Seen {
  at: string
  url?: string
  headers: IncomingMessage['headers']
  body: string
}

const servers = new Map<string, Server>()
const seen: Seen[] = []
/** "/…/status/401" responds with that status; "/…/hang" never responds. */
function serve(name: string): Promise<number> {
  const server = createServer((request, response) => void respond(request, response))
  async function respond(request: IncomingMessage, response: ServerResponse) {
    let body = ''
    for await (const piece of request) body += piece
    // Recorded before the check for "/hang", so a request that never gets a response is listed
    // too.
    seen.push({ at: name, url: request.url, headers: request.headers, body })
    if (request.url?.endsWith('/hang')) return
    // "/velkoApi/status/401" gives 401; a path without a status gives 200.
    const status = Number(/\/status\/(\d+)/.exec(request.url ?? '')?.[1] ?? 200)
    response.writeHead(status, { 'Content-Type': 'application/json', 'X-Name': name })
    response.end(JSON.stringify({ code: 0, message: name }))
  }
  servers.set(name, server)
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  return new Promise((ready) => server.listen(0, '127.0.0.1', () => ready((server.address() as AddressInfo).port)))
}

let http: typeof import('./http')
let ports: Record<string, number>
beforeAll(async () => {
  const names = ['backend', 'agent', 'site', 'account']
  ports = Object.fromEntries(await Promise.all(names.map(async (name) => [name, await serve(name)])))
  // The name "agent" becomes the variable CORVANE_AGENT_PORT.
  const env = Object.fromEntries(names.map((name) => [`CORVANE_${name.toUpperCase()}_PORT`, String(ports[name])]))
  // Must be in place before the import below: the client works out its base addresses while its
  // module loads. A static import would run ahead of this.
  globalThis.corvaneSettings = {
    settings: settingsFrom(env),
    buildInfo: { buildId: '2026-01-05 08:00:00', updatesEnabled: true },
  }
  http = await import('./http')
})
afterAll(() => {
  globalThis.corvaneSettings = undefined
  vi.unstubAllGlobals()
  for (const server of servers.values()) {
    // Ends the connections that "/hang" left open, since `close` alone would wait for them.
    server.closeAllConnections()
    server.close()
  }
})

let page: ReturnType<typeof stubPage>
beforeEach(() => {
  // The theme is there to show that signing out empties the whole storage and not just the token.
  page = stubPage({ token: 'raw-token', 'app-theme': 'light' })
  setActivePinia(createPinia())
  seen.length = 0
})

// The last two reach the same server in different ways: "/velkoApi" by its prefix, "/elsewhere"
// because no prefix matches.
test.each([
  ['/api/v1/accounts', 'backend'],
  ['/agentApi/chat', 'agent'],
  ['/velkoApi/user/notification/list', 'site'],
  ['/elsewhere', 'site'],
])('%s goes to the %s with its whole path', async (path, server) => {
  expect(await http.httpGet(path)).toEqual({ code: 0, message: server })
  expect(seen).toMatchObject([{ at: server, url: path }])
})

test('an absolute URL keeps its host, and carries the same headers', async () => {
  // A null parameter is left out of the query, so only `a=1` arrives.
  await http.httpPost(`http://127.0.0.1:${ports.account}/login/pw`, { phone: '1' }, { params: { a: 1, b: null } })
  const [{ at, url, headers, body }] = seen
  expect({ at, url, body }).toEqual({ at: 'account', url: '/login/pw?a=1', body: '{"phone":"1"}' })
  expect(headers).toMatchObject({
    authorization: 'raw-token',
    'tidewheel-auth': '2',
    'content-type': 'application/json',
  })

  // The token is read again for each request; without one, the header is absent rather than empty.
  page.storage.delete('token')
  await http.httpDelete('/velkoApi/accounts', { accountId: 'A' })
  expect(seen[1].headers).not.toHaveProperty('authorization')
  expect(seen[1].body).toBe('{"accountId":"A"}')
})

test('a command for the backend goes through the main process, as a page would send it', async () => {
  const headers = { 'content-type': 'application/json' }
  page.bridge.sendBackendCommand.mockResolvedValue({ status: 200, headers, body: '{"code":0}' })
  expect(await http.httpPost('/api/v1/buy', { lots: 2 }, { params: { wait: 10, no: null } })).toEqual({ code: 0 })
  await http.httpDelete('/api/v1/units/7')
  // Neither command may reach a server directly, although the backend's is listening.
  expect(seen).toEqual([])
  const common = { Authorization: 'raw-token', 'tidewheel-auth': '2', Accept: expect.any(String) }
  const backend = `http://127.0.0.1:${ports.backend}/api/v1`
  // `flat` unwraps the argument list of each call. The address is already complete, with its
  // query, and a command without data is expected to have no content type.
  expect(page.bridge.sendBackendCommand.mock.calls.flat()).toEqual([
    {
      method: 'POST',
      url: `${backend}/buy?wait=10`,
      headers: { ...common, 'Content-Type': 'application/json' },
      body: '{"lots":2}',
    },
    { method: 'DELETE', url: `${backend}/units/7`, headers: common, body: undefined },
  ])
})

// A status of 200 is not enough: if the body is no envelope with a code, the command may or may
// not have been carried out, so its outcome is unknown. Among error responses, 409 means refused,
// while 500 leaves open how far the service got.
test.each([
  ['unsent', 'not sent', '网络异常，请检查网络连接'],
  ['lost', 'unknown', '网络异常，请检查网络连接'],
  [{ status: 200, headers: {}, body: '<html>' }, 'unknown', '网络异常，请检查网络连接'],
  [{ status: 200, headers: {}, body: '{"data":1}' }, 'unknown', '网络异常，请检查网络连接'],
  [{ status: 409, headers: {}, body: '{"message":"已停止"}' }, 'refused', '服务异常（HTTP 409）'],
  [{ status: 500, headers: {}, body: '{"message":"已停止"}' }, 'broke', '服务异常（HTTP 500）'],
] as const)('a command that ended as %j is %s', async (reply, outcome, message) => {
  page.bridge.sendBackendCommand.mockResolvedValue(reply)
  // Only the cases with an HTTP status keep a response. The service's own text stays in its data
  // and does not become the message.
  const response = message.includes('HTTP') ? { data: { message: '已停止' } } : undefined
  await expect(http.httpPut('/api/v1/stop')).rejects.toMatchObject({ outcome, message, response })
})

test('a download gets the whole response', async () => {
  // `as const` keeps `returnFullResponse` literally true, which selects the overload that returns
  // the whole response. The response type "text" keeps the JSON unparsed.
  const request = { url: '/api/log', method: 'get', responseType: 'text', returnFullResponse: true } as const
  const { status, headers, data } = await http.httpClient<string>(request)
  expect({ status, xName: headers['x-name'], message: JSON.parse(data).message }).toEqual({
    status: 200,
    xName: 'backend',
    message: 'backend',
  })
})

test('a 401 of any server signs out: saved login, local storage, logout; the login page can tell', async () => {
  const failure = http.httpGet('/velkoApi/status/401')
  await expect(failure).rejects.toMatchObject({ response: { status: 401, data: { message: 'site' } } })
  expect(page.events).toEqual(['forget saved login', 'clear storage', 'logout'])
  // The token and the theme are gone; what remains is the mark for the login page, so it has to be
  // written after the storage is cleared.
  expect([...page.storage.keys()]).toEqual(['refused-login'])
})

test.each([
  ['none', ''],
  ['an earlier one', 'new-token'],
])('a 401 of a request whose token is %s leaves the present login alone', async (_which, present) => {
  page.storage.set('token', present && 'old-token')
  const late = http.httpGet('/velkoApi/status/401')
  // Changes the login while the request is under way. The client took its token when it was
  // called, so the 401 belongs to the earlier one and must not end the present login.
  page.storage.set('token', present)
  await expect(late).rejects.toMatchObject({ response: { status: 401 } })
  expect(page.events).toEqual([])
})

// Four failures that must not sign out: a 401 whose caller opted out, a 403, a timeout after 50 ms
// and a refused connection. The last two have no response, and only the timeout has a message of
// its own.
test.each([
  ['/api/status/401', { skipAuthLogout: true }, '服务异常（HTTP 401）'],
  ['/api/status/403', {}, '服务异常（HTTP 403）'],
  ['/api/hang', { timeout: 50 }, '服务响应超时，请稍后重试'],
  ['http://127.0.0.1:1/gone', {}, '网络异常，请检查网络连接'],
])('%s with %o only rejects, with a message for the user', async (path, options, message) => {
  await expect(http.httpGet(path, undefined, options)).rejects.toMatchObject({ message })
  expect(page.events).toEqual([])
})

// One path for each way to fail: an error response, no connection, and a command sent over the
// bridge.
test.each(['/velkoApi/status/500', 'http://127.0.0.1:1/gone', '/api/v1/unsent'])(
  'a logged failure of %s leaks no secret',
  async (path) => {
    const failure = await http.httpPost(path, { password: 'broker-secret' }).catch((error) => error)
    // Unlimited depth and hidden properties make this stricter than an ordinary log, so a token or
    // password nested anywhere in the error is found.
    expect(inspect(failure, { depth: null, showHidden: true })).not.toMatch(/raw-token|broker-secret/)
  },
)

test('the overlay stays until the last of its requests ends, however it ends', async () => {
  const loading = useGlobalLoading()
  const abort = new AbortController()
  // As a command this goes to the bridge, where it stays pending until it is aborted.
  page.bridge.sendBackendCommand.mockReturnValue(new Promise(() => undefined))
  const hanging = http.httpPost('/api/hang', {}, { showLoading: '保存中…', signal: abort.signal })
  const failing = http.httpGet('/api/status/500', undefined, { showLoading: true })
  // Both shares are counted before either call first waits. The second request asks for the
  // default text but does not replace the first one's.
  expect({ count: loading.count, text: loading.text }).toEqual({ count: 2, text: '保存中…' })
  await expect(failing).rejects.toThrow()
  expect({ visible: loading.visible, text: loading.text }).toEqual({ visible: true, text: '保存中…' })
  abort.abort()
  await expect(hanging).rejects.toMatchObject({ code: 'ERR_CANCELED', name: 'CanceledError' })
  expect({ visible: loading.visible, text: loading.text }).toEqual({ visible: false, text: '处理中…' })
})

test('a request that hangs covers the page for ten seconds, and gives back its share once', async () => {
  // Comes before the request, so that its ten seconds run on the fake clock.
  vi.useFakeTimers()
  let respond = (_reply: BackendReply) => {}
  page.bridge.sendBackendCommand.mockReturnValue(new Promise((resolve) => (respond = resolve)))
  const loading = useGlobalLoading()
  const hung = http.httpPost('/api/v1/stop', {}, { showLoading: true })
  await vi.advanceTimersByTimeAsync(9999)
  expect(loading.visible).toBe(true)
  await vi.advanceTimersByTimeAsync(1)
  expect(loading.visible).toBe(false)
  // Stands for another request that needs the overlay. The late reply must not take this share
  // away: the hung request already gave up its own after ten seconds.
  loading.show()
  respond({ status: 200, headers: {}, body: '{"code":0}' })
  await hung
  expect(loading.visible).toBe(true)
  vi.useRealTimers()
})
