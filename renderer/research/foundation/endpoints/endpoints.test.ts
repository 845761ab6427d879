/*
 * Calls the API objects for sessions, factors and strategies against a local HTTP server, then
 * checks which requests arrived and how the calls settled. A test sets `respond` to choose the
 * answer, makes its call and reads `server.requests`. Both are shared by all tests and reset
 * before each one, so a test sees its own first request at index 0. The later tests cover refused
 * arguments, filtered counts and writes whose response is lost.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { embedModeState } from '@/renderer/shell/embed-mode'
import { sendJson, startServer, stubPage } from '../testing/helpers'
import { factorsApi } from './factors-api'
import { sessionsApi } from './sessions-api'
import { strategiesApi } from './strategies-api'

/**
 * Cut from the recorded URL so that the table holds short paths. A request outside this base keeps
 * its full URL and fails the comparison.
 */
const BASE = '/velkoApi/yune/api/'
/**
 * The negative `hk` and the unknown name `extra` are there to be dropped; `all` and `stock` must
 * remain.
 */
const counts = { all: 5, stock: 2, hk: -1, extra: 9 }
let server: Awaited<ReturnType<typeof startServer>>

/**
 * The server is started once with a wrapper that looks this variable up on every request, so a
 * test can assign another handler while the server runs.
 */
let respond: Parameters<typeof startServer>[0]

beforeAll(async () => (server = await startServer((request, response) => respond(request, response))))
afterAll(() => server.close())
beforeEach(() => {
  stubPage({ token: 'secret' })
  respond = (_request, response) => sendJson(response, 200, { counts, session: {} })
  embedModeState.apiOrigin = server.origin
  // Emptied in place, so the recording goes on in the same array.
  server.requests.length = 0
})
afterEach(() => {
  embedModeState.apiOrigin = null
  vi.unstubAllGlobals()
})

/**
 * `request_id` and both revisions must reach the body of `applyTuning` unchanged. For
 * `references`, the `start` row expects the empty list to be left out and the asset's `title` to
 * be removed.
 */
const revisions = { request_id: 'r', expected_source_revision: 3, expected_config_revision: 4 }
const references = { workspace_references: [], asset_references: [{ kind: 'factor', id: 'f', title: 'x' }] }

// A row holds the method and path, the call, and the exact body, with '' for none. The values
// probe the edges: a blank search is left out, a `limit` of 0 becomes 20, `c/1` becomes `c%2F1`,
// and a space in a query becomes a plus sign.
test.each<[string, () => Promise<unknown>, string]>([
  ['GET sessions?limit=30', () => sessionsApi.sessions(undefined, '  '), ''],
  ['GET sessions?limit=30&cursor=c%2F1&q=rb+2610', () => sessionsApi.sessions('c/1', ' rb 2610 '), ''],
  ['GET sessions/a%2Fb%3F%23', () => sessionsApi.snapshot('a/b?#'), ''],
  ['GET sessions/s/turns?before=b&limit=20', () => sessionsApi.turns('s', { before: 'b', limit: 0 }), ''],
  [
    'GET sessions/s/turns/t/process?path_revision=2&limit=100',
    () => sessionsApi.turnProcess('s', 't', { path_revision: 2 }),
    '',
  ],
  [
    'POST sessions/start',
    () => sessionsApi.start('hi', 'r', { model_id: 'm', ...references }),
    '{"text":"hi","request_id":"r","delivery_mode":"queue","model_id":"m","asset_references":[{"kind":"factor","id":"f"}]}',
  ],
  [
    'POST sessions/s/messages/m%2F1/resend',
    () => sessionsApi.resend('s', 'm/1', 'hi', 'r', { model_id: 'm', thinking_level: 'high' }),
    '{"text":"hi","request_id":"r","model_id":"m","thinking_level":"high"}',
  ],
  ['POST sessions/s/abort', () => sessionsApi.abort('s'), ''],
  [
    'POST sessions/s/abort',
    () => sessionsApi.abort('s', { user_input_id: 'i', version: 2 }),
    '{"user_input_id":"i","version":2}',
  ],
  ['PUT user/config/compaction', () => sessionsApi.updateCompaction(null), '{"threshold_percent":null}'],
  ['GET factors?limit=24', () => factorsApi.listPage(), ''],
  [
    'GET factors?limit=24&market=hk&bindable_only=true&include_counts=false',
    () => factorsApi.listPage({ market: 'hk', bindableOnly: true, includeCounts: false }),
    '',
  ],
  ['GET factors/f?include_deleted=true', () => factorsApi.get('f', true), ''],
  ['POST factor-analyses/a/cancel', () => factorsApi.cancel('a'), ''],
  [
    'POST factor-tunings/t/apply',
    () => factorsApi.applyTuning('t', { ...revisions, trial_id: 'x' }),
    '{"request_id":"r","expected_source_revision":3,"expected_config_revision":4,"trial_id":"x"}',
  ],
  ['POST strategy-backtests/b/cancel', () => strategiesApi.cancelRun('b'), '{}'],
  ['GET strategy-backtests/b/chart?max_points=2000', () => strategiesApi.runChart('b'), ''],
  [
    'GET strategy-backtests/b/result?field=trades&offset=0&limit=20&symbol=600000.SH',
    () => strategiesApi.runResult('b', 'trades', 0, 20, { q: ' ', symbol: '600000.SH' }),
    '',
  ],
  [
    'GET factor-versions?market=stock&limit=24&q=mom&factor_id=f',
    () => strategiesApi.factorVersions({ market: 'stock', query: 'mom', factorId: 'f' }),
    '',
  ],
  [
    'GET public/strategy-backtests/t?field=klines&symbol=0700.HK',
    () => strategiesApi.publicShareSymbolKlines('t', '0700.HK'),
    '',
  ],
])('%s', async (line, call, body) => {
  // The call's result is ignored here; it only has to resolve with the default response.
  await call()
  const [request] = server.requests
  expect(`${request.method} ${request.url.replace(BASE, '')}`).toBe(line)
  // Bodies are compared as text, so the order of the JSON keys counts too.
  expect(request.body).toBe(body)
})

// The refusal has to be a rejected promise: a synchronous throw would escape `rejects` and fail
// the test.
test('turns cannot be requested with both cursors', async () => {
  await expect(sessionsApi.turns('s', { before: 'a', around: 'b' })).rejects.toThrow('mutually exclusive')
  expect(server.requests).toHaveLength(0)
})

test('invalid market counts are dropped', async () => {
  expect((await strategiesApi.listPage()).counts).toEqual({ all: 5, stock: 2 })
})

// `stored` is what a read gives after the write got no response, and `isDone` whether the write
// then counts as carried out. A limit of 70 against a stored 80 does not, and neither does a
// deletion when the session can still be read.
test.each<[string, () => Promise<unknown>, object, boolean]>([
  ['a name', () => sessionsApi.update('s', { title: '新' }), { session: { title: '新' } }, true],
  ['a name', () => sessionsApi.update('s', { title: '新' }), { session: { title: '旧' } }, false],
  ['a model', () => sessionsApi.updateUserConfig({ model_id: 'm' }), { model_id: 'm', thinking_level: 'low' }, true],
  ['a limit', () => sessionsApi.updateCompaction(null), { compaction: { uses_default: true } }, true],
  ['a limit', () => sessionsApi.updateCompaction(70), { compaction: { threshold_percent: 80 } }, false],
  ['a deletion', () => sessionsApi.remove('s'), { session: {} }, false],
])('a lost response of %s is compared with what is read then', async (_, write, stored, isDone) => {
  // Reads are answered, while for other methods the connection is destroyed, so the client cannot
  // tell whether the write arrived.
  respond = ({ method }, response) => (method === 'GET' ? sendJson(response, 200, stored) : void response.destroy())
  const outcome = await write().then(
    () => true,
    () => false,
  )
  expect(outcome).toBe(isDone)
  // One write and one read. Sending the write again would raise the count.
  expect(server.requests).toHaveLength(2)
})

// There is no expectation because a rejection alone fails the test.
test('a session that is gone already counts as deleted', async () => {
  respond = (_request, response) => sendJson(response, 404, {})
  await sessionsApi.remove('s')
})
