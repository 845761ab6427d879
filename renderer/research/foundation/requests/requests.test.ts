/*
 * Runs the request functions against an HTTP server and a stubbed page, so that headers, statuses,
 * broken connections and time limits pass through the real fetch code. A test that sends requests
 * first sets `respond`, directly or through `always`, then checks the result, the requests the
 * server recorded and the number of sign-outs. The hooks reset the page, the API origin and the
 * recorded requests around each test, because these are shared.
 */
import type { ServerResponse } from 'node:http'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { embedModeState } from '@/renderer/shell/embed-mode'
import { sendJson, startServer, stubPage, type SeenRequest } from '../testing/helpers'
import { apiMessage } from '../messages/lookups'
import { apiUrl, researchAppUrl } from './api-url'
import { abortableDelay } from './core'
import {
  factorsRequest,
  liveResultRequest,
  publicFactorAnalysisRequest,
  sessionsRequest,
  strategiesRequest,
} from './request-variants'
import { previewRequest, workspaceRequest } from './workspace-requests'

let respond: (request: SeenRequest, response: ServerResponse) => void
let server: Awaited<ReturnType<typeof startServer>>
let page: ReturnType<typeof stubPage>

// The wrapper looks up `respond` on each request, so a test can replace it at any time; passed
// directly, it would still be undefined here.
beforeAll(async () => (server = await startServer((request, response) => respond(request, response))))
afterAll(() => server.close())
// Tests count requests and sign-outs from zero, and some change the origin or the token.
beforeEach(() => {
  page = stubPage({ token: 'secret' })
  embedModeState.apiOrigin = server.origin
  server.requests.length = 0
})
// This state outlives a test, so an override left here would redirect the requests of the next
// one.
afterEach(() => {
  embedModeState.apiOrigin = null
  embedModeState.apiBaseOverride = null
  vi.unstubAllGlobals()
})

/**
 * Gives the same answer to every request until `respond` is set again.
 */
const always = (status: number, body: unknown = {}, headers = {}) => {
  respond = (_request, response) => sendJson(response, status, body, headers)
}
/**
 * Turns the rejection into a value, so that several of its fields can be checked. An unexpected
 * success still fails the test, because the second handler does not catch what the first one
 * throws.
 */
const failureOf = (request: Promise<unknown>) =>
  request.then(
    () => expect.unreachable('the request succeeded'),
    (error: { name: string; message: string; status?: number; payload?: unknown }) => error,
  )

test('URL parts are joined with exactly one slash, whatever the base', () => {
  embedModeState.apiOrigin = 'https://site.example/'
  expect(apiUrl('//sessions?limit=30')).toBe('https://site.example/velkoApi/yune/api/sessions?limit=30')
  // The override wins although the origin is still set, and the usual API path is not added to it.
  embedModeState.apiBaseOverride = 'https://other.example/base/'
  expect(apiUrl('/capabilities')).toBe('https://other.example/base/capabilities')
  // With neither set, the URL stays relative to the page's own host.
  embedModeState.apiOrigin = null
  embedModeState.apiBaseOverride = null
  expect(apiUrl('capabilities')).toBe('/velkoApi/yune/api/capabilities')
})

// A page on the site itself is returned with its query, and a file page leads to the site's app.
// Without an origin the root resolves to a file URL, so only the bare path is left.
test.each([
  ['https://site.example', 'https://site.example/yune/chat?x=1', 'https://site.example/yune/chat?x=1'],
  ['https://site.example', 'file:///app/index.html', 'https://site.example/yune/'],
  [null, 'file:///app/index.html', '/yune/'],
])('with the API at %s, %s leads back to %s', (origin, from, to) => {
  embedModeState.apiOrigin = origin
  expect(researchAppUrl(from)).toBe(to)
})

test("a request sends the stored token, overriding the caller's header", async () => {
  always(200, { ok: 1 })
  // Header names ignore case, so the stored token replaces this value instead of joining it.
  await factorsRequest('factors', { headers: { authorization: 'other', 'X-Trace': '7' } })
  // An empty stored token counts as none: the header is left out, not sent empty.
  page.storage.set('token', '')
  await sessionsRequest('/sessions')
  const [first, second] = server.requests.map(({ headers }) => headers)
  expect(first).toMatchObject({ authorization: 'secret', 'x-trace': '7', 'content-type': 'application/json' })
  expect(second).not.toHaveProperty('authorization')
})

test('a 401 signs out once, except for the start-up check or after a token change', async () => {
  always(401)
  for (const request of [sessionsRequest, factorsRequest, strategiesRequest]) {
    expect(await failureOf(request('/anything'))).toMatchObject({ name: 'UnauthorizedError', message: '登录已失效' })
  }
  // The stub keeps its token after a sign-out event, so each of the three refusals matches it and
  // counts.
  expect(page.signOuts()).toBe(3)
  expect((await failureOf(sessionsRequest('/auth/me'))).name).toBe('UnauthorizedError')

  // The token is replaced while the request is under way, before its 401 arrives.
  respond = (_request, response) => {
    page.storage.set('token', 'new login')
    sendJson(response, 401, {})
  }
  // Factor requests keep the late response, so the 401 is thrown, but "secret" no longer matches
  // the stored token and no event follows.
  expect((await failureOf(factorsRequest('factors'))).name).toBe('UnauthorizedError')
  // Put back so that the next request also starts with the old token.
  page.storage.set('token', 'secret')
  // Session requests compare tokens before they look at the status, hence an abort instead of a
  // refusal.
  expect(await failureOf(sessionsRequest('/sessions'))).toMatchObject({
    name: 'AbortError',
    message: 'Authentication changed',
  })
  // Still three: neither the start-up check nor the two late refusals added one.
  expect(page.signOuts()).toBe(3)
})

describe('a failure that is sent with HTTP 200', () => {
  // Covers both readers of responses, the shared one for JSON requests and the separate one for
  // the workspace.
  test.each([sessionsRequest, factorsRequest, workspaceRequest])('counts as one with its status', async (request) => {
    always(200, { code: 503, message: '系统繁忙，请稍后再试', data: null })
    expect(await failureOf(request('lists'))).toMatchObject({ status: 503 })
    always(200, { code: 401, message: '登录已过期', data: [] })
    expect((await failureOf(request('lists'))).name).toBe('UnauthorizedError')
    expect(page.signOuts()).toBe(1)
  })

  // Each body misses a condition for a failure report: no numeric code, a success code (0 or 200),
  // a list beside the code, or no data or message at all.
  test.each([
    {},
    { code: 0, data: null },
    { code: 200, message: 'ok' },
    { code: 206, message: 'partial', sessions: [] },
    { id: 'f1', title: 'A factor', code: 7 },
  ])('is not seen in %j', async (body) => {
    always(200, body)
    expect(await factorsRequest('factors')).toEqual(body)
  })
})

// A known code keeps its payload, an unknown 504 gets a new one, and a business detail stays in
// the payload but is not shown.
test.each([
  ['a known refusal', 504, { error_code: 'session_busy' }, 504, { error_code: 'session_busy' }, 'session_busy'],
  ['a silent gateway', 504, { trace: 'abc' }, 504, { error_code: 'gateway_timeout' }, '模型网关响应超时，请稍后重试。'],
  [
    'a business detail',
    400,
    { message: '标题太长' },
    400,
    { message: '标题太长' },
    '本次请求未完成，暂时无法确认原因，请稍后重试。',
  ],
])('sessions: %s', async (_, status, body, shownStatus, payload, message) => {
  always(status, body)
  const error = await failureOf(sessionsRequest('/sessions'))
  expect(error).toMatchObject({ name: 'ApiError', status: shownStatus, payload })
  if (message !== 'session_busy') expect(error.message).toBe(message)
  else expect(error.message).toBe('请等待当前任务和消息队列处理完成，再执行此操作。')
})

test('network failures and unreadable responses', async () => {
  const fallback = '因子请求失败，请稍后重试。'
  // The status is 200, so this fails only when the body is parsed; status 0 marks an error made by
  // the client.
  respond = (_request, response) => response.end('<html>')
  expect(await failureOf(factorsRequest('factors'))).toMatchObject({
    message: fallback,
    status: 0,
    payload: { error_code: 'invalid_response', fallback_message: fallback },
  })
  // Closing the connection without an answer makes fetch itself reject.
  respond = (_request, response) => response.destroy()
  expect(await failureOf(factorsRequest('factors'))).toMatchObject({
    status: 0,
    payload: { error_code: 'network_error' },
  })
  respond = (_request, response) => response.writeHead(204).end()
  expect(await factorsRequest('factors/f1', { method: 'DELETE' })).toBeUndefined()
})

test.each([
  ['sessions', () => sessionsRequest('/models')],
  ['factors', () => factorsRequest('factors')],
  ['strategies', () => strategiesRequest('strategies')],
  ['live results', () => liveResultRequest('strategy-backtests/b')],
  ['workspace', () => workspaceRequest('workspace/files/content', { method: 'PUT', body: '{}' })],
  ['shares', () => publicFactorAnalysisRequest('t')],
])('%s: a response that never ends fails after a minute as uncertain', async (_, request) => {
  // Only these two are faked, so the real network traffic still runs.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // The headers arrive, the body never does.
  respond = (_request, response) => {
    response.writeHead(200).write('{')
    // One millisecond short of the limit, the timer must still be pending; the next step fires it.
    vi.advanceTimersByTime(59_999)
    expect(vi.getTimerCount()).toBe(1)
    vi.advanceTimersByTime(1)
  }
  expect(await failureOf(request())).toMatchObject({ status: 408 })
})

test('a preview may take longer', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  respond = (_request, response) => {
    // Ten minutes pass before the answer, far beyond the limit of a minute for other JSON
    // requests.
    vi.advanceTimersByTime(600_000)
    sendJson(response, 200, { type: 'image' })
  }
  expect(await previewRequest('workspace/files/preview')).toEqual({ type: 'image' })
})

test('an abort is rethrown unchanged', async () => {
  const caller = new AbortController()
  // No answer is ever sent, so the abort is what ends the request.
  respond = () => caller.abort()
  const request = failureOf(strategiesRequest('strategies', { signal: caller.signal }))
  expect((await request).name).toBe('AbortError')
  // The signal is already aborted, so this rejects at once with the same reason object.
  await expect(abortableDelay(1000, caller.signal)).rejects.toBe(caller.signal.reason)
})

test('live backtest results are retried three times, with a capped delay', async () => {
  const later = { error_code: 'LIVE_RESULT_UNAVAILABLE' }
  // A Retry-After of 0 keeps the retries from slowing the test.
  always(503, later, { 'Retry-After': '0' })
  expect(await failureOf(liveResultRequest('strategy-backtests/b'))).toMatchObject({
    status: 503,
    message: apiMessage('live_result_unavailable'),
  })
  // The first attempt and three retries.
  expect(server.requests).toHaveLength(4)

  // 11 seconds is above the cap of 10, and the plain strategy request does not retry even when
  // told to wait 0 seconds.
  for (const [request, seconds] of [
    [liveResultRequest, '11'],
    [strategiesRequest, '0'],
  ] as const) {
    server.requests.length = 0
    always(503, later, { 'Retry-After': seconds })
    await failureOf(request('strategy-backtests/b'))
    expect(server.requests).toHaveLength(1)
  }

  // A date is not read as seconds, so the default wait of two seconds applies, long enough for the
  // abort after 50 ms to interrupt it.
  always(503, later, { 'Retry-After': 'Wed, 21 Oct 2026 07:28:00 GMT' })
  const caller = new AbortController()
  const waiting = failureOf(liveResultRequest('strategy-backtests/b', { signal: caller.signal }))
  setTimeout(() => caller.abort(new Error('left the page')), 50)
  expect((await waiting).message).toBe('left the page')
})

test('a shared result is requested without credentials', async () => {
  // A token is stored, yet it must neither be sent nor be signed out by this 401.
  always(401, { message: 'x' })
  expect(await failureOf(publicFactorAnalysisRequest('a/b'))).toMatchObject({ name: 'ApiError', status: 401 })
  expect(page.signOuts()).toBe(0)
  const [{ url, headers }] = server.requests
  // The slash is encoded, so the share token stays a single path segment.
  expect(url).toBe('/velkoApi/yune/api/public/factor-analyses/a%2Fb')
  expect(headers).not.toHaveProperty('authorization')
  expect(headers).not.toHaveProperty('content-type')
})
