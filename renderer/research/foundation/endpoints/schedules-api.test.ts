/*
 * Drives schedulesApi over HTTP against one server that is started once and shared by the tests.
 * The server's handler calls `respond`, which a test replaces to choose the reply; the test then
 * checks the recorded request, the result or the error. Before each test the API origin points at
 * that server and the reply is reset to 200 with an empty object, so no test inherits another's
 * handler.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { embedModeState } from '@/renderer/shell/embed-mode'
import type { ScheduleInput } from '../records/schedules'
import { sendJson, startServer, stubPage } from '../testing/helpers'
import { schedulesApi } from './schedules-api'

let server: Awaited<ReturnType<typeof startServer>>
let respond: Parameters<typeof startServer>[0]
let page: ReturnType<typeof stubPage>

// The arrow looks up `respond` for each request. Passing `respond` itself would hand over
// undefined, because it is first assigned in beforeEach, which runs later.
beforeAll(async () => (server = await startServer((request, response) => respond(request, response))))
afterAll(() => server.close())
beforeEach(() => {
  page = stubPage({ token: 'secret' })
  embedModeState.apiOrigin = server.origin
  respond = (_request, response) => sendJson(response, 200, {})
})
afterEach(() => {
  embedModeState.apiOrigin = null
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const INPUT: ScheduleInput = {
  title: 'new',
  prompt: 'p',
  kind: 'date',
  timezone: 'Asia/Shanghai',
  model_id: null,
  providers: ['feishu'],
  run_at: '2099-01-02T04:30:00.000Z',
}

/**
 * Differs from INPUT in spelling only: 12:30 at +08:00 is 04:30 UTC, and PRC is an alias of
 * Asia/Shanghai. The model really differs, but it is not compared.
 */
const OTHERWISE_WRITTEN = { run_at: '2099-01-02T12:30:00+08:00', timezone: 'PRC', model_id: 'm1' }

test.each<[string, () => Promise<unknown>]>([
  ['PATCH /schedules/a%2Fb {"enabled":false}', () => schedulesApi.setEnabled('a/b', false)],
  ['PATCH /schedules/s {"enabled":true,"expected_version":0}', () => schedulesApi.setEnabled('s', true, 0)],
  ['GET /schedule-occurrences?limit=20 ', () => schedulesApi.occurrences({})],
  [
    'GET /schedule-occurrences?schedule_id=s&limit=57&cursor=c ',
    () => schedulesApi.occurrences({ cursor: 'c', limit: 57, schedule_id: 's' }),
  ],
  ['POST /schedule-occurrences/o%201/deliveries/..%2Fx%3F/retry {}', () => schedulesApi.retryDelivery('o 1', '../x?')],
])('sends %s', async (expected, send) => {
  await send()
  // The server outlives single tests, so the request just sent is the last one recorded. GET rows
  // above end in a space because their body is empty.
  const { method, url, body } = server.requests.at(-1)!
  expect(`${method} ${url.replace('/velkoApi/yune/api', '')} ${body}`).toBe(expected)
})

test.each<[string, typeof respond, object]>([
  ['a lost connection', (_, response) => response.destroy(), { status: 0, payload: { error_code: 'network_error' } }],
  ['an unreadable body', (_, response) => response.end('<p>'), { message: '定时任务响应暂时无法读取，请稍后重试。' }],
  ['a 504', (_, response) => sendJson(response, 504, {}), { status: 504, message: '定时任务请求超时，请稍后重试。' }],
])('%s is a ScheduleApiError', async (_name, handler, expected) => {
  respond = handler
  await expect(schedulesApi.list()).rejects.toMatchObject({ name: 'ScheduleApiError', ...expected })
})

test.each<[string, () => Promise<unknown>, object[]]>([
  ['change', () => schedulesApi.update('s', INPUT, 1), [{ ...INPUT, id: 's', ...OTHERWISE_WRITTEN }]],
  ['pause', () => schedulesApi.setEnabled('s', false, 1), [{ id: 's', enabled: false }]],
  ['deletion', () => schedulesApi.remove('s'), []],
])('a %s without a response fails only if the list lacks it', async (_name, send, schedules) => {
  // The handler reads this variable at every GET, so reassigning it changes what the follow-up
  // look-up finds after the write got its 502.
  let listed: object[] = schedules
  respond = ({ method }, response) =>
    method === 'GET' ? sendJson(response, 200, { schedules: listed }) : sendJson(response, 502, {})
  await send()
  // One record refutes all three writes: the title is not 'new', enabled is not false, and the id
  // is still listed.
  listed = [{ ...INPUT, id: 's', title: 'old', enabled: true }]
  await expect(send()).rejects.toMatchObject({ status: 502 })
})

test('a request that never ends fails with the timeout message', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  // The clock moves only once the request has arrived, and no response is sent, so the 60 seconds
  // pass while the client is waiting.
  respond = () => void vi.advanceTimersByTime(60_000)
  await expect(schedulesApi.remove('s')).rejects.toThrow('定时任务请求超时，请稍后重试。')
})

test('a task that is gone already counts as deleted', async () => {
  respond = (_request, response) => sendJson(response, 404, { detail: 'schedule not found' })
  await expect(schedulesApi.remove('s')).resolves.toBeUndefined()
  // Only remove treats a 404 as success; a change to a schedule that does not exist must still
  // fail.
  await expect(schedulesApi.setEnabled('s', true)).rejects.toMatchObject({ status: 404 })
})

test('a 401 signs out', async () => {
  respond = (_request, response) => sendJson(response, 401, {})
  // scheduleRequest renames ApiError instances only, so this error keeps its own name.
  await expect(schedulesApi.list()).rejects.toMatchObject({ name: 'UnauthorizedError' })
  expect(page.signOuts()).toBe(1)
})

test('null fields and an empty response are safe to read', async () => {
  const record = { id: 's', title: null, providers: null, deliveries: null }
  // The null entry is dropped, which leaves one schedule; its absent prompt reads as an empty
  // string.
  respond = (_request, response) => sendJson(response, 200, { schedules: [null, record], occurrences: [record] })
  expect((await schedulesApi.list()).schedules).toMatchObject([{ title: '', prompt: '', providers: [] }])
  expect((await schedulesApi.occurrences({})).occurrences).toMatchObject([{ deliveries: [] }])
  respond = (_request, response) => response.writeHead(204).end()
  expect(await schedulesApi.runNow('s', 'r')).toEqual({})
})
