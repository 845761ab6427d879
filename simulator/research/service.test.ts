/*
 * Runs the site on a local port and checks the research service over real HTTP, from the editions'
 * URLs and the login to stored settings, conversations and a planned event stream. The tests share
 * one server and one demo user, whose token `call` sends unless it is given other headers.
 * `connect` reads a run's stream until it ends or breaks, and reduces it to a status, a broken
 * mark and the payloads. The last test depends on its order, because its connections use up the
 * steps of the plan one after another.
 */
import type { FastifyInstance } from 'fastify'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSiteService } from '../site/service'
import { DEMO_LOGIN, Users } from '../users'
import type { RunPlan } from './runs/planned-runs'

const users = new Users()
const authorization = users.token(users.find(DEMO_LOGIN.countryCode, DEMO_LOGIN.phone)!)
let site: FastifyInstance
let origin: string

beforeAll(async () => {
  site = await createSiteService(users)
  // Port 0 lets the system pick a free port, so the origin is known only after `listen` returns
  // it.
  origin = await site.listen({ host: '127.0.0.1', port: 0 })
})
afterAll(() => site.close())

/**
 * Given headers replace the default ones instead of joining them, which is how a request goes out
 * without a token.
 */
async function call(method: string, path: string, body?: object, headers: Record<string, string> = { authorization }) {
  const sent = { ...headers, 'Content-Type': 'application/json' }
  const response = await fetch(`${origin}/${path}`, { method, headers: sent, body: body && JSON.stringify(body) })
  // Read as text first, because `JSON.parse` would throw on the empty body of a 204 reply.
  const text = await response.text()
  return { status: response.status, headers: response.headers, body: text && JSON.parse(text) }
}

test('each edition is served under its own URL, and only its capabilities need no login', async () => {
  // Browsers send the origin `null` for pages with an opaque origin, such as a sandboxed frame.
  const anyone = { Origin: 'null' }
  const { body, headers } = await call('GET', 'zwkApi/yune/api/capabilities', undefined, anyone)
  expect(body).toMatchObject({ edition: 'zwk', locales: ['zh-TW', 'en'] })
  expect(headers.get('access-control-allow-origin')).toBe('null')
  expect(headers.get('access-control-expose-headers')).toContain('Retry-After')
  expect((await call('GET', 'velkoApi/yune/api/auth/me', undefined, anyone)).status).toBe(401)
  expect((await call('GET', 'velkoApi/yune/api/auth/me')).body.user.id).toBe('10037')
})

test('the user keeps a configuration and a list of conversations', async () => {
  const api = 'velkoApi/yune/api'
  await call('PUT', `${api}/user/config`, { model_id: 'kimi-long' })
  await call('PUT', `${api}/user/config/compaction`, { threshold_percent: 60 })
  expect((await call('GET', `${api}/user/config`)).body).toMatchObject({
    model_id: 'kimi-long',
    compaction: { threshold_percent: 60, uses_default: false, default_threshold_percent: 80 },
  })
  expect((await call('PUT', `${api}/user/config`, { model_id: 'none' })).status).toBe(422)

  const first = (await call('GET', `${api}/sessions?limit=30`)).body
  const second = (await call('GET', `${api}/sessions?limit=30&cursor=${first.next_cursor}`)).body
  // A set as large as the list proves that no conversation came twice, neither on both pages nor
  // as pinned and unpinned.
  const ids = [...first.pinned_sessions, ...first.sessions, ...second.sessions].map(({ id }: { id: string }) => id)
  expect({ size: new Set(ids).size, idCount: ids.length, has_more: second.has_more }).toEqual({
    size: 48,
    idCount: 48,
    has_more: false,
  })
  await call('PATCH', `${api}/sessions/${ids[5]}`, { title: '改过的标题' })
  await call('DELETE', `${api}/sessions/${ids[6]}`)
  expect((await call('GET', `${api}/sessions?limit=30&q=改过`)).body.sessions).toMatchObject([{ id: ids[5] }])
  expect((await call('PATCH', `${api}/sessions/${ids[6]}`, { pinned: true })).status).toBe(404)
})

/**
 * The starting value has cursor c0, and each step with `ops` or `reset` takes the next one, up to
 * c4. The `drop` step takes none. The `lost` step still uses up c2, although no reader gets it.
 */
const plan: RunPlan = {
  collection: 'factor-analyses',
  id: 'a1',
  value: { rows: [1] },
  steps: [
    { ops: [{ op: 'append', path: ['rows'], items: [2] }] },
    { drop: 'broken', refuse: 503 },
    { after: 30, ops: [{ op: 'append', path: ['rows'], items: [3] }], lost: true },
    { ops: [{ op: 'append', path: ['rows'], items: [4] }] },
    { after: 30, reset: { id: 'a1', rows: [9] }, terminal: true },
  ],
}

async function connect(cursor?: string) {
  const query = cursor ? `&cursor=${cursor}` : ''
  const path = `velkoApi/yune/api/factor-analyses/a1/events?protocol=2${query}`
  const response = await fetch(`${origin}/${path}`, { headers: { authorization } })
  let text = ''
  try {
    // A connection cut by the server makes this loop throw. The text received so far is kept, and
    // the `!` marks the break.
    for await (const piece of response.body!.pipeThrough(new TextDecoderStream())) text += piece
  } catch {
    text += '!'
  }
  const events = text.split('\n\n').filter((block) => block.includes('"cursor"'))
  const payloads = events.map((block) => JSON.parse(block.split('data: ')[1]) as Record<string, unknown>)
  return { status: response.status, broken: text.endsWith('!'), payloads }
}

test('a planned run streams its changes, disconnects, refuses, leaves a gap and resets', async () => {
  await call('POST', 'simulator/research/corvane/runs', plan)
  const first = await connect()
  expect(first.broken).toBe(true)
  // The offset is 1 because `rows` already held one item when the 2 was appended.
  expect(first.payloads).toMatchObject([
    { cursor: 'c0', value: { rows: [1] } },
    { cursor: 'c1', base_cursor: 'c0', ops: [{ offset: 1 }] },
  ])
  expect((await connect('c1')).status).toBe(503)
  const resumed = await connect('c1')
  // The reader holds c1 but gets a change based on c2, which is how the gap shows. The reset after
  // it carries a whole value, so it needs no base.
  expect(resumed.payloads).toMatchObject([
    { cursor: 'c3', base_cursor: 'c2' },
    { cursor: 'c4', terminal: true, value: { rows: [9] } },
  ])
  // Without a cursor, a reader who comes after the end gets the final state as a single event.
  expect((await connect()).payloads).toMatchObject([{ cursor: 'c4', terminal: true }])
})
