/*
 * Tests the research chat over HTTP, from the question to the stored turns, against one service
 * that all tests share. `start` opens a session and returns its path and first run, `until` polls
 * a session for a condition, and `listen` reads the events of a run until the stream ends. The
 * words of a question choose the script that is played, while `control` sets the speed and can
 * plan the next script. Because sessions and speed outlive a test, each one sets up what it
 * depends on.
 */
import type { FastifyInstance } from 'fastify'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { createSiteService } from '../../site/service'
import { DEMO_LOGIN, Users } from '../../users'
import { message, requestId, type Json } from '../testing/client'
import type { AgentInstructions } from './agent-control'

const users = new Users()
const authorization = users.token(users.find(DEMO_LOGIN.countryCode, DEMO_LOGIN.phone)!)
let site: FastifyInstance
let origin: string

beforeAll(async () => {
  site = await createSiteService(users)
  // Port 0 lets the system choose a free port; the address that comes back is the base of each
  // request.
  origin = await site.listen({ host: '127.0.0.1', port: 0 })
})
// Restores the fast pace that a test before may have changed. It doesn't clear planned scripts, so
// a test should use up those it plans.
beforeEach(() => control({ speed: 100 }))
afterAll(() => site.close())

async function call(method: string, path: string, body?: object): Promise<Json> {
  const headers = { authorization, 'Content-Type': 'application/json' }
  const response = await fetch(`${origin}/velkoApi/yune/api/${path}`, { method, headers, body: JSON.stringify(body) })
  const text = await response.text()
  // The fields of the body come last: one called `status` would hide the HTTP status.
  return { status: response.status, ...(text && JSON.parse(text)) }
}

/**
 * The path climbs over the three parts of the API prefix, because the controls lie at the root of
 * the site.
 */
const control = (instructions: AgentInstructions) =>
  call('POST', '../../../simulator/research/corvane/chat', instructions)

const question = (text: string, more = {}) => ({ text, ...message(), ...more })
/**
 * `JSON.stringify` leaves out undefined fields, so retries and resends carry no delivery mode at
 * all.
 */
const changed = (text: string) => question(text, { delivery_mode: undefined })

const start = async (text: string) => {
  const { session, submission } = await call('POST', 'sessions/start', question(text))
  return { at: `sessions/${session.id}`, run: submission.run_id as string }
}

/**
 * Sets no limit itself; a condition that is never met runs into the timeout of the test.
 */
async function until(at: string, condition: (snapshot: Json) => boolean): Promise<Json> {
  for (;;) {
    const snapshot = await call('GET', at)
    if (condition(snapshot)) return snapshot
    await new Promise((next) => setTimeout(next, 10))
  }
}
/**
 * Both halves are needed: a suspended run leaves no active run, but its question still blocks the
 * session.
 */
const isIdle = ({ session, user_inputs }: Json) => session.active_run_id === null && !user_inputs.blocked

async function listen(run: string, after: number) {
  const response = await fetch(`${origin}/velkoApi/yune/api/runs/${run}/events?after=${after}`, {
    headers: { authorization },
  })
  // Collected outside the `try`, so the text received before a broken connection still counts.
  let text = ''
  try {
    for await (const piece of response.body!.pipeThrough(new TextDecoderStream())) text += piece
  } catch {
    // Broken on purpose.
  }
  // What follows the last blank line is empty or an event cut short, so it is dropped.
  const blocks = text.split('\n\n').slice(0, -1)
  const events = blocks.map((block) => JSON.parse(block.replace('data: ', '')) as Json)
  // Stages carry no number and would disturb the comparisons of `seq` and of the event count.
  return { status: response.status, events: events.filter(({ type }) => type !== 'stage') }
}

test('stream, turn page and costs agree on a run, and its steps load on demand', async () => {
  const { at, run } = await start('螺纹钢所有步骤')
  expect((await call('GET', at)).active_run).toMatchObject({ id: run, status: 'running' })
  await until(at, isIdle)

  const { events } = await listen(run, 0)
  const written = events.filter(({ type }) => type === 'text_delta').map(({ delta }) => delta)
  const page = await call('GET', `${at}/turns?limit=20`)
  const [{ messages, runs }] = page.turns
  const answer = runs[0].timeline.at(-1)
  // Numbers start at 1 without gaps, so the last one equals the count of events. The page holds
  // back the steps and only says that there are more.
  expect(runs[0]).toMatchObject({ status: 'completed', last_seq: events.length, process: [], process_has_more: true })
  // The stream may hold text from before the final answer, hence "contains" and not "equals".
  expect(written.join('')).toContain(answer.content)
  expect(messages.map(({ role, content }: Json) => [role, content])).toEqual([
    ['user', '螺纹钢所有步骤'],
    ['assistant', answer.content],
  ])

  const steps = `${at}/turns/${run}/process?path_revision=${page.path_revision}`
  const first = await call('GET', `${steps}&limit=10`)
  const second = await call('GET', `${steps}&limit=10&cursor=${first.next_cursor}`)
  const ids = [first, second].flatMap(({ segments }) => segments[0].process.map(({ id }: Json) => id))
  // The set drops ids that occur twice, so its size matches the count only if the two pages
  // neither overlap nor leave a step out.
  expect({ size: new Set(ids).size, has_more: second.has_more }).toEqual({
    size: runs[0].process_count,
    has_more: false,
  })
  const [{ billing_complete, amount_compute }] = (await call('GET', `${at}/costs`)).runs
  expect(billing_complete).toBe(true)
  expect(Number(amount_compute)).toBeGreaterThan(0)
})

test('an event stream fails as planned', async () => {
  // Keyed by event number: the stream breaks before event 5 and the next connection is refused;
  // after event 9 the last two come again.
  const streamFaults = [
    { at: 5, drop: 'broken' as const, refuse: 503 },
    { at: 9, repeat: 2 },
    { at: 12, lose: true },
  ]
  await control({ speed: 1, plays: [{ streamFaults }] })
  const { run } = await start('断线')
  const numbers = async (after: number) => (await listen(run, after)).events.map(({ seq }) => seq)
  // The break comes before event 5 is delivered, so a reader goes on with `after=4`, which the
  // next line does.
  expect(await numbers(0)).toEqual([1, 2, 3, 4])
  expect((await listen(run, 4)).status).toBe(503)
  // The third connection gets past the refusal. Events 8 and 9 appear twice because of the
  // repetition, and nine entries reach up to event 11.
  expect((await numbers(4)).slice(0, 9)).toEqual([5, 6, 7, 8, 9, 8, 9, 10, 11])
  // A complete reading has as many events as the highest number, so asking from two before the end
  // must return exactly the last two.
  const last = (await numbers(0)).length
  expect(await numbers(last - 2)).toEqual([last - 1, last])
})

test('a message whose response was lost is not accepted twice', async () => {
  const { at } = await start('你好')
  await until(at, isIdle)
  const path = '/velkoApi/yune/api/sessions'
  await call('POST', '../../../simulator/faults', [{ path, method: 'POST', status: 502, times: 1, afterwards: true }])
  // Kept in a variable, because both requests must be the very same message; a new `question`
  // would be a second one.
  const sent = question('还在吗')
  expect((await call('POST', `${at}/messages`, sent)).status).toBe(502)
  expect((await call('POST', `${at}/messages`, sent)).status).toBe(200)
  await until(at, isIdle)
  // One turn for the greeting and one for the message sent twice; a third would mean that it was
  // accepted again.
  expect((await call('GET', `${at}/turns?limit=20`)).turns).toHaveLength(2)
})

test('messages wait in the queue, one is steered, a stop holds the rest back', async () => {
  // Slower than the usual 100, so the first run is still under way while the messages arrive.
  await control({ speed: 8 })
  const { at, run } = await start('沪铜波动率调仓')
  const again = question('第二个问题')
  await call('POST', `${at}/messages`, again)
  // The same message again: the queue must still hold a single entry.
  await call('POST', `${at}/messages`, again)
  expect((await call('GET', at)).queue.messages).toHaveLength(1)
  await call('POST', `${at}/messages`, question('止损改成 2 倍 ATR', { delivery_mode: 'steer' }))
  // Waits until the first run is no longer the active one; by then the steering message has its
  // place in the turn.
  await until(at, ({ session }) => session.active_run_id !== run)
  const [first] = (await call('GET', `${at}/turns?limit=20`)).turns
  // The steering message follows the question inside the first turn and opens no turn of its own.
  expect(first.messages[1]).toMatchObject({ delivery_mode: 'steer', run_id: run, event_seq: expect.any(Number) })

  await call('POST', `${at}/messages`, question('第三个问题'))
  // Stops the second question's run while the third still waits, which is what pauses the queue.
  await call('POST', `${at}/abort`)
  expect((await until(at, isIdle)).queue).toMatchObject({ paused: true, messages: [{ text: '第三个问题' }] })
  await call('POST', `${at}/queue/resume`)
  // The stopped run counts as a completion too: first question, stopped second, resumed third.
  await until(at, ({ session }) => session.activity.completion_seq === 3)
  expect(await call('POST', `${at}/abort`)).toMatchObject({ status: 409, error_code: 'session_no_active_run' })
})

/**
 * Covers both ways to respond: one option chosen, one question skipped.
 */
const answers = {
  period: { selected_option_ids: ['one'], custom_text: null },
  risk: { skipped: true, selected_option_ids: [], custom_text: null },
}

// Each row gives the question, the status of its run while the user is asked, and the number of
// runs in the turn at the end.
test.each([
  ['提问', 'running', 1],
  ['挂起', 'suspended', 2],
])('%s: the answer to a question goes on in the run or in the next one of the turn', async (text, status, runs) => {
  const { at, run } = await start(text)
  const { user_inputs } = await until(at, ({ session }) => session.activity.state === 'awaiting_approval')
  const [{ id, version }] = user_inputs.requests
  const turns = async () => (await call('GET', `${at}/turns?limit=20`)).turns
  expect((await turns())[0].runs[0].status).toBe(status)
  const answer = (fields: Json) => call('POST', `${at}/user-inputs/${id}/answer`, { version, answers, ...fields })
  // An outdated version is refused without using up the question, since the next call is still
  // accepted.
  expect((await answer({ request_id: requestId(`${text}1`), version: 7 })).status).toBe(409)
  const accepted = await answer({ request_id: requestId(`${text}2`) })
  // Repeating a request id returns the first response again, whereas a new id meets a question
  // that is already answered.
  expect(await answer({ request_id: requestId(`${text}2`) })).toEqual(accepted)
  expect((await answer({ request_id: requestId(`${text}3`) })).status).toBe(409)
  await until(at, isIdle)
  const [turn] = await turns()
  // The second run of a suspended turn also names the first as its root, so the turn stays one.
  expect(turn.runs.map(({ root_turn_id }: Json) => root_turn_id)).toEqual(Array(runs).fill(run))
  expect(turn.messages.at(-1).content).toContain('回测区间：近一年')
})

test('a rejected queued message stays in the queue and holds nothing back', async () => {
  await control({ speed: 8 })
  const { at } = await start('沪铜波动率调仓')
  for (const text of ['拒收', '第三个问题']) await call('POST', `${at}/messages`, question(text))
  // Two completions are the first question and the third; the rejected message between them starts
  // no run and doesn't pause the queue.
  const { queue } = await until(at, ({ session }) => session.activity.completion_seq === 2)
  expect(queue).toMatchObject({ paused: false, messages: [{ text: '拒收', status: 'rejected' }] })
})

test('an answer that cannot be handed back fails the run and blocks nothing', async () => {
  const { at } = await start('答案丢失')
  const { user_inputs } = await until(at, ({ session }) => session.activity.state === 'awaiting_approval')
  const [{ id, version }] = user_inputs.requests
  await call('POST', `${at}/user-inputs/${id}/answer`, { version, answers, request_id: requestId('lost') })
  const after = await until(at, isIdle)
  // The answer itself was accepted, so the request counts as answered; only its delivery failed.
  expect(after.user_inputs.requests).toMatchObject([{ status: 'answered', delivery_state: 'failed' }])
  expect(after.session.activity.last_completion.status).toBe('failed')
})

test('a failed question is tried again in its turn, a changed one takes its place', async () => {
  const { at } = await start('失败')
  await until(at, isIdle)
  const read = async () => call('GET', `${at}/turns?limit=20`)
  const before = await read()
  const [asked] = before.turns[0].messages
  // What it had written by then is all there is to show.
  expect(before.turns[0].runs[0].timeline).toMatchObject([{ kind: 'text', status: 'failed' }])
  await call('POST', `${at}/messages/${asked.id}/retry`, changed('失败'))
  await until(at, isIdle)
  // A retry adds a run to the same turn and leaves the failed one in place.
  expect((await read()).turns[0].runs.map(({ status }: Json) => status)).toEqual(['failed', 'completed'])
  await call('POST', `${at}/messages/${asked.id}/resend`, changed('换个说法'))
  await until(at, isIdle)
  const after = await read()
  // Replacing the question changes the path through the conversation, so its revision must differ;
  // the old turn is gone from the page.
  expect(after.path_revision).not.toBe(before.path_revision)
  expect(after.turns.map(({ messages }: Json) => messages[0].content)).toEqual(['换个说法'])

  const last = after.turns[0].messages[0].id
  // This resend names a target session: the new question goes there, and the old session keeps its
  // single turn.
  const { target_session_id } = await call('POST', `${at}/messages/${last}/resend`, changed('另起会话'))
  await until(`sessions/${target_session_id}`, isIdle)
  expect((await read()).turns).toHaveLength(1)
  expect((await call('GET', `sessions/${target_session_id}/turns?limit=20`)).turns).toHaveLength(1)
})

test('a long conversation is read backwards and branched; a lost context is restored', async () => {
  const [{ id }] = (await call('GET', 'sessions?limit=30')).pinned_sessions
  const latest = await call('GET', `sessions/${id}/turns?limit=20`)
  const older = await call('GET', `sessions/${id}/turns?limit=20&before=${latest.turns[0].before_cursor}`)
  // Pages run from older to newer, and the cursor excludes its own turn: before turn 111 come the
  // 20 turns 91 to 110.
  expect(latest.turns[0].ordinal).toBe(111)
  expect(older.turns.at(-1).ordinal).toBe(110)
  expect(older.turns[0].ordinal).toBe(91)
  const branch = { action: 'fork', through_turn_id: older.turns[0].id, request_id: requestId('fork') }
  const { target_session_id, run_id } = await call('POST', `sessions/${id}/operations`, branch)
  // `listen` returns when the stream ends, so the branch is finished before its turns are read.
  expect((await listen(run_id, 0)).events.at(-1)).toMatchObject({ type: 'completed' })
  // The turn named in the request is included and becomes the last one of the branch.
  expect((await call('GET', `sessions/${target_session_id}/turns?limit=20`)).turns.at(-1).id).toBe(older.turns[0].id)

  const { at } = await start('上下文丢失')
  const { context } = await until(at, isIdle)
  expect(context.state).toBe('recovery_required')
  // Until the context is restored, a new question is refused and not queued.
  expect((await call('POST', `${at}/messages`, question('在吗'))).status).toBe(409)
  await call('POST', `${at}/context/restore`, { request_id: requestId('restore'), expected_revision: context.revision })
  await until(at, (snapshot) => snapshot.context.state === 'ready')
})

test('the model decides about the context and about thinking; a copy takes the context along', async () => {
  const { session, submission } = await call('POST', 'sessions/start', {
    ...question('螺纹钢基差', { model_id: 'research-vision', thinking_level: 'off' }),
  })
  const { events } = await listen(submission.run_id, 0)
  // With thinking switched off the stream must not hold a single thinking event.
  expect(events.filter(({ type }) => type === 'thinking_delta')).toEqual([])
  const contextOf = async (id: string) =>
    (await call('GET', `sessions/${id}/turns?limit=20`)).turns.at(-1).runs[0].context
  const { tokens, limit } = await contextOf(session.id)
  expect(limit).toBe(256_000)

  const copying = { action: 'clone', request_id: requestId('clone') }
  const { run_id, target_session_id } = await call('POST', `sessions/${session.id}/operations`, copying)
  await listen(run_id, 0)
  await call('POST', `sessions/${target_session_id}/messages`, question('继续'))
  await until(`sessions/${target_session_id}`, isIdle)
  // The copy's next run counts the tokens it took over plus its own, so it must exceed the
  // original.
  expect((await contextOf(target_session_id)).tokens).toBeGreaterThan(tokens)
})

test('an image of a run is read by its id', async () => {
  const { at, run } = await start('画图')
  await until(at, isIdle)
  const [{ image }] = (await call('GET', `${at}/turns?limit=20`)).turns[0].runs[0].timeline
  const url = `${origin}/velkoApi/yune/api/runs/${run}/images/${image.image_id}`
  const bytes = Buffer.from(await (await fetch(url, { headers: { authorization } })).arrayBuffer())
  expect(bytes).toHaveLength(image.size_bytes)
  // Bytes 1 to 3 of a PNG file spell its name; the byte before them isn't a letter.
  expect(bytes.subarray(1, 4).toString()).toBe('PNG')
})
