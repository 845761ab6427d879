/*
 * Exercises stopping a run and handling queued or unsent messages against a fake service. A test
 * sets the answers, mounts a page and often holds a route, which freezes a request halfway so that
 * the user can type, leave or stop before the response is released. Much of it follows the status
 * of a message's local copy: uncertain while nobody knows whether the service has it, failed once
 * it is known to be unsent, and gone once the queue or the conversation shows it.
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
} from '../testing/helpers'
import { mountReady, SEND, serveConversation, unsent } from '../testing/messages'

let service: Service
beforeEach(async () => {
  ;({ service } = await openWindow())
  serveConversation(service, 'a')
  serveConversation(service, 'b')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe('a queued message', () => {
  // This one lies in the service's queue, so taking it back needs a DELETE, unlike a local copy
  // whose status is `waiting`. `editQueued` accepts it because it is `pending`.
  const waiting = {
    id: 'q1',
    text: 'later',
    model_id: 'm1',
    delivery_mode: 'queue',
    status: 'pending',
    created_at: '',
  } as const
  const asset_references = [{ kind: 'factor', id: '12345678' }] as const

  test('returns to an empty composer, or else to the unsent messages', async () => {
    const { session } = await mountReady('a')
    // The config route is served because taking a message back also saves its model, if that is
    // still offered.
    service.on('DELETE /sessions/a/queue/q1', undefined as never).on('PUT /user/config', undefined as never)
    expect(await session.editQueued({ ...waiting, asset_references })).toBe(true)
    expect(session.draft).toBe('later [Factor · 12345678](yune://factor/12345678 "yune-ref:asset")')
    // The composer now holds the first text, so this is turned down before anything is removed
    // from the queue.
    expect(await session.editQueued(waiting)).toBe(false)
    session.draft = ''
    const release = service.hold('DELETE /sessions/a/queue/q1')
    const edited = session.editQueued(waiting)
    // The composer was empty when the removal began but is checked again after it. The text typed
    // meanwhile wins, and the removed message goes to the unsent ones.
    session.draft = 'typed since'
    await release()
    expect({ edited: await edited, draft: session.draft, unsent: unsent(session) }).toEqual({
      edited: false,
      draft: 'typed since',
      unsent: ['later failed'],
    })
  })

  const DELETE = 'DELETE /sessions/a/queue/q1'
  // Changes what the service reports from the next read on; the page does not know of it until
  // then. It returns the service, so further answers can be chained.
  const queueing = (messages: object[]) =>
    service.on('GET /sessions/a', snapshotOf(sessionOf('a'), { queue: { messages, paused: false } as never }))

  test.each([
    ['left', undefined, 'later', []],
    // An earlier attempt may have removed it.
    ['left', new Refusal(409), '', ['later failed']],
    ['reloaded', undefined, '', ['later failed']],
  ])(
    'taken back from a page that is then %s keeps its text while the service does not have it',
    async (how, answer, draft, left) => {
      const { session, leave } = await mountReady('a')
      service.on(DELETE, answer as never)
      const release = service.hold(DELETE)
      void session.editQueued(waiting)
      await settle()
      leave()
      // After a reload the response never comes, so the stored copy is all that is left of the
      // text. After merely leaving, the response still arrives and puts the text into the composer
      // of `a`, although no page shows it.
      if (how === 'left') await release()
      const { session: later } = await mountSession('u1', how === 'reloaded')
      await later.open('a')
      expect({ draft: later.draft, unsent: unsent(later) }).toEqual({ draft, unsent: left })
      // The service has the message in its queue again, so a copy still listed as failed would
      // offer the same text twice.
      queueing([waiting])
      await later.refresh()
      expect(later.failedSnapshots).toEqual([])
    },
  )

  test('whose removal has no response is unsent only once neither the queue nor the conversation holds it', async () => {
    queueing([waiting])
    const { session } = await mountReady('a')
    // Neither the removal nor the read after it gives an answer, so the copy stays uncertain.
    service.on(DELETE, new Refusal(504)).on('GET /sessions/a', new Refusal(503))
    await session.editQueued(waiting)
    queueing([])
    // The queue can be read now but the turns cannot, which settles half of the question.
    service.on('GET /sessions/a/turns', new Refusal(503))
    // It has left the queue, but it may have begun: it can neither be sent again nor restored.
    const [copy] = session.snapshots
    await session.submit('queue', copy)
    expect({ isRestored: await session.restoreSnapshot(copy), count: service.count(SEND) }).toEqual({
      isRestored: false,
      count: 0,
    })
    expect(unsent(session)).toEqual(['later uncertain'])
    // Both can be read and neither holds the message, so it is certainly unsent and becomes
    // failed.
    serveConversation(service, 'a')
    await session.refresh(true)
    expect(unsent(session)).toEqual(['later failed'])
    // Even a copy already called failed disappears when its text turns up in a later turn.
    const message = { id: 'u2', role: 'user', content: 'later', run_id: 'r2' } as const
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1), turnOf(2, { messages: [message] })] })
    await session.refresh(true)
    expect(unsent(session)).toEqual([])
  })

  test('that may have begun after the turns on the screen is not called unsent', async () => {
    const turnsFrom = (first: number) =>
      Array.from({ length: 100 }, (_, at) => turnOf(first + at, { before_cursor: 'c' }))
    queueing([waiting]).on('GET /sessions/a/turns', { path_revision: '1', turns: turnsFrom(101) })
    const { session } = await mountReady('a')
    // Loading turns 1 to 100 leaves newer turns off the page. The message could be among those, so
    // its absence from the shown turns proves nothing.
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: turnsFrom(1) })
    await session.loadOlder()
    service.on(DELETE, new Refusal(504))
    queueing([])
    await session.editQueued(waiting)
    await settle()
    expect({ hasNewer: session.hasNewer, unsent: unsent(session) }).toEqual({
      hasNewer: true,
      unsent: ['later uncertain'],
    })
  })
})

test('a stop lasts until its run has ended', async () => {
  serveConversation(service, 'a', { last_seq: 0 })
  const { session } = await mountReady('a')
  service.on('POST /sessions/a/abort', undefined as never)
  expect(await session.stop()).toBe(true)
  // The accepted abort does not end the stopping state; it keeps the run's id until that run is
  // over. A second stop meanwhile returns false without a request.
  expect({ stopping: session.stopping, stop: await session.stop() }).toEqual({ stopping: true, stop: false })
  await service.send('r2', { type: 'cancelled', seq: 1 })
  expect(session.stopping).toBe(false)
})

test('a message that was refused for its model goes out, or back to the composer, with the one chosen since', async () => {
  const { session } = await mountReady('a')
  service.on(SEND, new Refusal(422, { detail: 'unknown model' })).on('PUT /user/config', {})
  for (const text of ['one', 'two']) {
    session.draft = text
    await session.submit()
  }
  // A new page finds both refused messages among the unsent ones, and the user then picks `m2`.
  const { session: later } = await mountReady('a')
  later.config = { model_id: 'm2' }
  service.on(SEND, {})
  const [one, two] = later.snapshots
  await later.submit('queue', one)
  expect(service.last(SEND)?.body).toMatchObject({ text: 'one', model_id: 'm2' })
  // Restoring normally brings back the message's own model. Here that would undo the choice of
  // `m2` with a model that was refused.
  expect({ isRestored: await later.restoreSnapshot(two), config: later.config }).toEqual({
    isRestored: true,
    config: { model_id: 'm2' },
  })
})

async function endRun(): Promise<void> {
  // The service reports the new state before the event arrives, so a read that follows the event
  // does not find the run still active.
  serveConversation(service, 'a')
  await service.send('r2', { type: 'cancelled', seq: 1 })
}

test.each([
  ['has ended', 'a', endRun],
  ['ends too late', 'a', () => settle(10_000)],
  ['ends in a conversation that was left', 'b', () => settle(10_000)],
])('what is written after a stop goes out once the run %s, and what waited before stays', async (_, place, end) => {
  const ABORT = 'POST /sessions/a/abort'
  serveConversation(service, 'a', { last_seq: 0 })
  const { session } = await mountReady('a')
  service.on(SEND, {}).on(ABORT, undefined as never)
  // Holding both routes keeps `one` on its way and the stop unconfirmed. `two` is waiting when the
  // stop comes and turns failed; `three` is written after it and keeps waiting.
  const [respond, abort] = [service.hold(SEND), service.hold(ABORT)]
  const say = async (text: string) => {
    session.draft = text
    void session.submit()
    await settle()
  }
  for (const text of ['one', 'two']) await say(text)
  void session.stop()
  await say('three')
  await respond()
  expect(unsent(session)).toEqual(['two failed', 'three waiting'])
  await abort()
  await session.open(place)
  // The response to the abort is not enough to release `three`: the run must end, or the wait for
  // it must run out.
  expect(service.count(SEND)).toBe(1)
  await end()
  const sent = service.requests.filter(({ path }) => path.endsWith('/messages')).map(({ body }) => body.text)
  expect(sent).toEqual(['one', 'three'])
})

test('what waits for a stop is neither sent nor told once somebody else has signed in', async () => {
  const { session, user } = await mountReady('a')
  const { endLogin } = await import('@/renderer/shell/auth/login-signal')
  const { toast } = await import('@/renderer/ui/overlays/toast')
  const told = vi.spyOn(toast, 'error')
  service.on(SEND, {}).on('POST /sessions/a/abort', undefined as never)
  const release = service.hold('POST /sessions/a/abort')
  void session.stop()
  session.draft = 'only for me'
  void session.submit()
  await settle()
  endLogin()
  localStorage.setItem('token', 'of somebody else')
  session.clear()
  user.value = { id: 'u2' }
  // The stop is confirmed under another login. The waiting message belongs to the previous user,
  // so it must not go out with the new token.
  await release()
  await settle(10_000)
  expect({ sent: service.count(SEND), told: told.mock.calls }).toEqual({ sent: 0, told: [] })
})

test('a stop reaches the agent while the response to its question is slow', async () => {
  const { session } = await mountReady('a')
  service.on(SEND, {}).on('POST /sessions/a/abort', undefined as never)
  const release = service.hold(SEND)
  session.draft = 'buy?'
  const sent = session.submit()
  await settle()
  serveConversation(service, 'a', { last_seq: 0 })
  await settle(3000)
  // A stop is urgent and does not queue behind the unanswered send, which remains the busy action.
  expect({ isStopped: await session.stop(), busyAction: session.busyAction }).toEqual({
    isStopped: true,
    busyAction: 'send',
  })
  await release()
  await sent
  expect(session.busyAction).toBe('')
})

test('a stop succeeds when nothing runs any more', async () => {
  const { session } = await mountReady('a')
  // This error code means there is nothing left to stop, so it counts as success. Other errors
  // still fail the stop.
  service.on('POST /sessions/a/abort', new Refusal(409, { error_code: 'session_no_active_run' }))
  expect({ isStopped: await session.stop(), error: session.error }).toEqual({ isStopped: true, error: '' })
})

test.each([
  ['is refused', 422, 'another conversation', '停止运行“a”：本次请求未完成，暂时无法确认原因，请稍后重试。'],
  ['has no response', 504, 'another page', '停止运行“a”：未收到确认，请核对是否生效。'],
])('a stop that %s after its conversation was left is told in a notice alone', async (_, status, place, text) => {
  const { session, leave } = await mountReady('a')
  const { toast } = await import('@/renderer/ui/overlays/toast')
  // Both kinds of notice are watched together, so the check below also fails if the stop is told
  // twice.
  const told = [vi.spyOn(toast, 'error'), vi.spyOn(toast, 'warning')]
  service.on('POST /sessions/a/abort', new Refusal(status))
  const release = service.hold('POST /sessions/a/abort')
  const stopped = session.stop()
  if (place === 'another page') leave()
  else await session.open('b')
  await release()
  await stopped
  expect(told.flatMap(({ mock }) => mock.calls)).toEqual([[text, expect.objectContaining({ label: '打开会话' })]])
  await session.open('a')
  expect(session.error).toBe('')
})

test('a steering message appears once in the conversation', async () => {
  serveConversation(service, 'a', { last_seq: 0 })
  const { session } = await mountReady('a')
  // The first event has no message id, so its row is named after the run and sequence number,
  // `steer:r2:1`. The other two carry `pending:u9` and `u9`, the same message before and after it
  // is stored, and share one row that keeps its first id.
  const steering = { type: 'steering_applied', seq: 1, text: 'faster' }
  await service.send(
    'r2',
    steering,
    { ...steering, seq: 2, message_id: 'pending:u9' },
    { ...steering, seq: 3, message_id: 'u9' },
  )
  expect(session.messages.slice(2).map(({ id, delivery_mode }) => [id, delivery_mode])).toEqual([
    ['steer:r2:1', 'steer'],
    ['pending:u9', 'steer'],
  ])
})

test('a stop whose response is lost is not called failed once the run has ended', async () => {
  serveConversation(service, 'a', { last_seq: 0 })
  const { session } = await mountReady('a')
  service.on('POST /sessions/a/abort', new Refusal(504))
  await session.stop()
  // The lost response is reported at first. The end of the run then shows that the stop has done
  // its work, and the error is withdrawn.
  expect(session.error).not.toBe('')
  await service.send('r2', { type: 'cancelled', seq: 1 })
  expect(session.error).toBe('')
})
