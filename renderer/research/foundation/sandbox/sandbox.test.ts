/*
 * Checks the response validation by itself, the sandbox calls over real HTTP, and the random ids.
 * One server runs for the whole file and hands each request to whatever function result holds at
 * that time, so a test sets result before it calls the API. The page stubs, the API origin and the
 * list of seen requests are renewed for each test.
 */
import type { ServerResponse } from 'node:http'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { embedModeState } from '@/renderer/shell/embed-mode'
import { sendJson, startServer, stubPage } from '../testing/helpers'
import { randomUuid } from '../random-uuid'
import { sandboxApi } from './sandbox-api'
import { isSandboxInfo } from './sandbox-info'

const info = {
  state: 'idle',
  configuration: { cpu_cores: 2, memory_bytes: null },
  metrics: null,
  idle_seconds: 30,
  idle_deadline_at: null,
  server_time: '2026-03-01T09:00:00Z',
  billing: {
    mode: 'enforced',
    state: 'active',
    rate_per_minute: '0.05',
    rounding: 'ceil_minute',
    billed_minutes: 3,
    amount: '0.15',
    started_at: null,
    paid_until: null,
  },
}
/**
 * The table's changes are merged into info one level deep, so a change within billing has to bring
 * the whole object.
 */
const billing = (change: object) => ({ billing: { ...info.billing, ...change } })

// 2024 is a leap year, so its 29 February passes. 2026-02-30 does not exist, 2026-02-03T00:00:00
// lacks a zone, and 3601 is one above the limit.
test.each<[boolean, object]>([
  [true, {}],
  [
    true,
    { prewarm_until: '2024-02-29T23:59:59.5+08:00', storage: { state: 'ready', used_bytes: 1, sampled_at: null } },
  ],
  [false, { prewarm_until: '2026-02-30T00:00:00Z' }],
  [false, { prewarm_until: '2026-02-03T00:00:00' }],
  [false, { idle_seconds: 3601 }],
  [false, { idle_seconds: 12.5 }],
  [false, { server_time: undefined }],
  [false, billing({ rate_per_minute: '.5' })],
  [false, billing({ rounding: 'floor' })],
])('valid: %s, with %o', (valid, change) => expect(isSandboxInfo({ ...info, ...change })).toBe(valid))

let result: (response: ServerResponse) => void
let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => (server = await startServer((_request, response) => result(response))))
afterAll(() => server.close())
beforeEach(() => {
  stubPage({ token: 'secret' })
  embedModeState.apiOrigin = server.origin
  // Emptied in place, because the server goes on pushing into this same array.
  server.requests.length = 0
})
afterEach(() => {
  embedModeState.apiOrigin = null
  vi.unstubAllGlobals()
})

test('the displayed idle time is at least a minute', async () => {
  result = (response) => sendJson(response, 200, info)
  expect(await sandboxApi.get()).toEqual({ ...info, idle_seconds: 60 })
  await expect(sandboxApi.updateIdleSeconds(59)).rejects.toThrow('空闲时间必须是 60 到 3600 秒的整数。')
  await sandboxApi.updateIdleSeconds(3600)
  // The refused 59 has left no request, and the GET entry is the bare method because its body is
  // empty.
  expect(server.requests.map(({ method, body }) => method + body)).toEqual(['GET', 'PUT{"idle_seconds":3600}'])
})

test('a malformed response is rejected', async () => {
  result = (response) => sendJson(response, 200, { accepted: 'yes' })
  await expect(sandboxApi.prewarm({ session_id: undefined })).rejects.toThrow('沙箱响应格式无效。')
  // JSON.stringify leaves out a property that is undefined.
  expect(server.requests[0].body).toBe('{}')
  result = (response) => sendJson(response, 504, {})
  await expect(sandboxApi.get()).rejects.toMatchObject({ status: 504, message: '沙箱请求超时，请稍后重试。' })
})

test('ids are random UUIDs, even without randomUUID', () => {
  const uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/
  expect(randomUuid()).toMatch(uuid)
  // Bound, because the native method rejects any receiver but a real crypto object.
  const getRandomValues = crypto.getRandomValues.bind(crypto)
  vi.stubGlobal('crypto', { getRandomValues })
  expect(randomUuid()).toMatch(uuid)
  vi.stubGlobal('crypto', undefined)
  expect(randomUuid).toThrow('A secure random number generator is not available')
})
