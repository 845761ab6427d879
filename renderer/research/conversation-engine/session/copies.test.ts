/*
 * Runs a mounted session against a fake service to check how a copy or branch of a session starts,
 * is followed and ends. The setup serves sessions a, b and copy and answers a clone of a with run
 * r9, so a test mostly sends events of r9 and reads the progress, error, draft and open
 * conversation. Holding an answer fixes whether it arrives before or after the user's next move.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import {
  mountSession,
  openWindow,
  Refusal,
  sessionOf,
  settle,
  snapshotOf,
  turnOf,
  type Service,
} from './testing/helpers'

/**
 * Hoisted because the mock factory below may run before the file's ordinary constants exist. It
 * needs no reset between tests, since only a change from a captured count matters.
 */
const user = vi.hoisted(() => ({ acts: 0 }))
vi.mock(import('@/renderer/utils/note-press'), () => ({
  notePress() {
    // Takes the count at the call: captured at 0, the returned function gives false until `acts`
    // becomes 1. The core's captureWaiting negates that result.
    const { acts } = user
    return () => user.acts !== acts
  },
}))

let service: Service
beforeEach(async () => {
  ;({ service } = await openWindow())
  for (const id of ['a', 'b', 'copy']) serve(id)
  service.on(CLONE, { run_id: 'r9', target_session_id: 'copy', command: 'clone' })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const CLONE = 'POST /sessions/a/operations'
const operationRun = {
  id: 'r9',
  status: 'running',
  command: 'clone',
  session_operation: {},
  target_session_id: 'copy',
  last_seq: 3,
}

function serve(id: string, active_run?: typeof operationRun): void {
  const session = sessionOf(id, { active_run_id: active_run?.id ?? null })
  service
    .on(`GET /sessions/${id}`, snapshotOf(session, { active_run }))
    .on(`GET /sessions/${id}/turns`, { path_revision: '1', turns: [turnOf(1)] })
}

async function mount() {
  const mounted = await mountSession()
  await mounted.session.open('a')
  return mounted
}

describe('a copy', () => {
  test('opens when ready, with its prefilled text', async () => {
    const { session, log } = await mount()
    expect(await session.operation('clone', undefined, undefined, 'go on here')).toBe(true)
    expect(session).toMatchObject({ operationBusy: true, operationProgress: { runId: 'r9', state: 'running' } })
    // While the first copy runs, a second gives undefined, not the false of a refused one.
    expect(await session.operation('clone')).toBeUndefined()
    // This event names no target, so the id `copy` has to come from the answer to the clone
    // request.
    await service.send('r9', { type: 'command_result', seq: 1, command: 'clone' }, { type: 'completed', seq: 2 })
    expect(session).toMatchObject({ session: { id: 'copy' }, draft: 'go on here', operationProgress: null })
    expect(log).toEqual(['to /chat/copy'])
  })

  // The third value tells whether session.error is set as well: a is the open conversation, whose
  // progress suffices, while b is not on the screen.
  test.each([
    ['a', 'in its progress alone', false],
    ['b', 'also beside the conversation on the screen', true],
  ])('of %s that fails says so %s', async (source, _, isSaidHere) => {
    const { session } = await mount()
    service.on(`POST /sessions/${source}/operations`, new Refusal(409))
    expect(await session.operation('clone', undefined, source)).toBe(false)
    expect(session.operationProgress).toMatchObject({ state: 'failed', error: expect.stringMatching(/./) })
    expect(session.error !== '').toBe(isSaidHere)
  })

  test('that fails after its conversation was left says so there once', async () => {
    const { session } = await mount()
    service.on(CLONE, new Refusal(409))
    // Holding the refusal lets b open first, so the failure arrives when a is no longer on the
    // screen.
    const release = service.hold(CLONE)
    const copying = session.operation('clone')
    await session.open('b')
    await release()
    await copying
    await session.open('a')
    expect(session).toMatchObject({ error: '', operationProgress: { state: 'failed' } })
  })

  test('is followed to completion without affecting another open conversation', async () => {
    const { session, log } = await mount()
    await session.operation('clone')
    await session.open('b')
    // Busy concerns the open conversation alone, while the stream of r9 outlives the switch.
    expect({ operationBusy: session.operationBusy, isFollowed: service.isFollowed('r9') }).toEqual({
      operationBusy: false,
      isFollowed: true,
    })
    service.on('GET /sessions', { sessions: [sessionOf('copy')], next_cursor: null, has_more: false })
    await service.send('r9', { type: 'completed', seq: 1 })
    expect({
      id: session.session?.id,
      operationProgress: session.operationProgress,
      sessionCount: session.sessions.length,
      log,
    }).toEqual({ id: 'b', operationProgress: null, sessionCount: 1, log: [] })
  })

  test('does not open over a user who has gone on, and the next copy uses a new request', async () => {
    const { session } = await mount()
    await session.operation('clone')
    // The count now differs from the captured one, so the copy is no longer awaited and its end
    // leaves a open.
    user.acts++
    await service.send('r9', { type: 'completed', seq: 1 })
    expect(session.session?.id).toBe('a')
    const first = service.last(CLONE)?.body.request_id
    await session.operation('clone')
    expect(service.last(CLONE)?.body.request_id).not.toBe(first)
  })

  test('is recovered after a reload, from the last event on', async () => {
    const { session, leave } = await mount()
    await session.operation('clone')
    leave()
    // The new page learns of the copy from the active run in the snapshot of a. That run's
    // last_seq is 3, so the next event sent is 4.
    serve('a', operationRun)
    const { session: later } = await mount()
    expect(later).toMatchObject({ busy: false, operationProgress: { runId: 'r9', kind: 'clone', state: 'running' } })
    await service.send('r9', { type: 'completed', seq: 4 })
    expect(later.session?.id).toBe('copy')
  })

  test('whose connection drops can be resumed, even if it has finished by then', async () => {
    const { session } = await mount()
    service.on('GET /runs/r9/events', new Refusal(502))
    await session.operation('clone')
    await settle(3000)
    expect(session.operationProgress).toMatchObject({
      state: 'unavailable',
      error: expect.stringContaining('实时进度连接中断'),
    })
    // An unavailable copy still blocks a new one. Its run has had no final event, so it is not
    // among the finished runs and can be followed again.
    expect(await session.operation('clone')).toBeUndefined()
    service.forget('GET /runs/r9/events')
    await session.open('a')
    // followCopyAgain passes no target session, so a copy followed that way learns it from the
    // command_result event.
    await service.send(
      'r9',
      { type: 'command_result', seq: 1, target_session_id: 'copy' },
      { type: 'completed', seq: 2 },
    )
    expect({ id: session.session?.id, operationProgress: session.operationProgress }).toEqual({
      id: 'copy',
      operationProgress: null,
    })
  })

  // A row holds when the answer arrives, the answer, where {} keeps the accepting one of the
  // setup, the state then shown, and the draft expected in the copy.
  test.each([
    ['before', {}, { operationProgress: { state: 'running', runId: 'r9' }, error: '' }, 'go on here'],
    ['after', {}, { operationProgress: { state: 'running', runId: 'r9' }, error: '' }, 'go on here'],
    ['before', new Refusal(409), { operationProgress: null, error: '' }, ''],
    ['after', new Refusal(409), { operationProgress: null, error: expect.stringMatching(/./) }, ''],
  ])('answered %s the user returns to the page is resumed there', async (when, answer, shown, draft) => {
    const { session, leave } = await mount()
    if (answer instanceof Refusal) service.on(CLONE, answer)
    session.draft = '/clone go on here'
    const release = service.hold(CLONE)
    void session.operation('clone', undefined, undefined, 'go on here')
    await settle()
    const state = session.captureResume()!
    leave()
    if (when === 'before') await release()
    const { session: later } = await mountSession('u1', false)
    later.restoreResume(state)
    // Not awaited, because in the `after` rows the answer is still held and comes only with the
    // release below.
    void later.resume()
    await release()
    expect(later).toMatchObject(shown)
    // The refused rows have an empty draft for the copy; there the composer keeps the command as
    // typed.
    expect(later.draft).toBe(draft || '/clone go on here')
    await later.open('copy')
    expect(later.draft).toBe(draft)
  })

  // After a 500 the service may have accepted the request, so both attempts share one id. A 409 is
  // a definite refusal, so the second attempt takes a new id and the set holds two.
  test.each([
    [500, 1],
    [409, 2],
  ])('rejected with %i uses %i request ids', async (status, count) => {
    const { session } = await mount()
    service.on(CLONE, new Refusal(status))
    expect(await session.operation('clone')).toBe(false)
    expect(await session.operation('clone')).toBe(false)
    const ids = service.requests.filter(({ path }) => path.endsWith('/operations')).map(({ body }) => body.request_id)
    expect({ idCount: ids.length, size: new Set(ids).size, state: session.operationProgress?.state }).toEqual({
      idCount: 2,
      size: count,
      state: 'failed',
    })
  })

  test('that fails reports why', async () => {
    const { session } = await mount()
    await session.operation('clone')
    await service.send('r9', { type: 'failed', seq: 1, error_code: 'runtime_command_failed' })
    expect(session.operationProgress).toMatchObject({ state: 'failed', error: '会话操作执行失败，请稍后重试。' })
    expect(session.session?.id).toBe('a')
  })
})

test('a branch requires the turn it starts after', async () => {
  const { session } = await mount()
  // Without a turn id the result is undefined, not the false of a refusal.
  expect(await session.operation('fork')).toBeUndefined()
  service.on(CLONE, { run_id: 'r9', target_session_id: 'copy', command: 'fork' })
  expect(await session.operation('fork', 'r1')).toBe(true)
  expect(service.last(CLONE)?.body).toMatchObject({ action: 'fork', through_turn_id: 'r1' })
})
