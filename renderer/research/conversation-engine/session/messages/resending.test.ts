/*
 * Edits or retries an earlier message through a mounted session and compares what is posted, what
 * the page shows and where the user ends up. Responses are held and released by hand, so a test
 * can leave the page, act as the user or write another message while a request is on its way. The
 * kind of failure matters throughout: after a refusal the next attempt is a new one, while after
 * an unclear failure it repeats the old request.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { normalizeRun } from '../../runs/normalize-run'
import { mountSession, openWindow, Refusal, settle, type Service } from '../testing/helpers'
import { mountReady, SEND, serveConversation, unsent } from '../testing/messages'

/**
 * Stands for the user's presses. The function returned by the mock tells whether the counter has
 * changed since it was made, so raising the counter counts as the user having gone on. It is
 * hoisted because the mock factories run before the module's other code.
 */
const user = vi.hoisted(() => ({ acts: 0 }))
vi.mock(import('@/renderer/utils/note-press'), () => ({
  notePress() {
    const { acts } = user
    return () => user.acts !== acts
  },
}))

const info = vi.hoisted(() => vi.fn())
vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { info } }))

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

describe('sending an earlier message again', () => {
  const RESEND = 'POST /sessions/a/messages/u1/resend'
  const message = { id: 'u1', role: 'user', content: 'old' } as const

  // A 500 does not tell whether the edit was carried out, so the second attempt must equal the
  // first to the letter, with the old model and the same request id. The spaces around the text
  // are trimmed and make no difference.
  test('reuses the request while the text is unchanged, even if the model changed', async () => {
    const { session } = await mountReady('a')
    service.on(RESEND, new Refusal(500))
    expect(await session.edit(message, 'new')).toBe(false)
    session.config = { model_id: 'm2' }
    service.on(RESEND, { run_id: 'r2' })
    expect(await session.edit(message, ' new ')).toBe(true)
    const bodies = service.requests.filter(({ path }) => path.endsWith('/resend')).map(({ body }) => body)
    expect(bodies[1]).toEqual(bodies[0])
    expect(service.isFollowed('r2')).toBe(true)
  })

  test('that was a retry is another one once the run has failed again, also if its response was lost', async () => {
    const RETRY = 'POST /sessions/a/messages/u1/retry'
    const { session } = await mountReady('a')
    service.on(RETRY, new Refusal(504))
    const failed = normalizeRun({ id: 'r1', status: 'failed' })
    // The last included run names the failure being retried. It is r1 in the first two calls,
    // which share an id, and r2 in the third, which therefore gets a new one.
    const failedAgain = { ...failed, included_run_ids: ['r1', 'r2'] }
    for (const run of [failed, failed, failedAgain]) await session.edit(message, 'old', run)
    const ids = service.requests.filter(({ path }) => path.endsWith('/retry')).map(({ body }) => body.request_id)
    expect(ids).toEqual([ids[0], ids[0], expect.not.stringMatching(String(ids[0]))])
  })

  // A 402 shows that nothing was carried out, so the kept text may go out with another model.
  // Compare the 500 above, after which the model stays as it was.
  test('takes the model chosen since when the first attempt was refused', async () => {
    const { session } = await mountReady('a')
    service.on(RESEND, new Refusal(402))
    expect(await session.edit(message, 'new')).toBe(false)
    expect(session.unsentEdit(message)).toBe('new')
    session.config = { model_id: 'm2' }
    service.on(RESEND, { run_id: 'r2' })
    expect(await session.edit(message, 'new')).toBe(true)
    expect(service.last(RESEND)?.body).toMatchObject({ text: 'new', model_id: 'm2' })
  })

  test('that fails after the page was left says so on the next one, and keeps the new text', async () => {
    const { session, leave } = await mountReady('a')
    service.on(RESEND, new Refusal(500))
    const release = service.hold(RESEND)
    void session.edit(message, 'new')
    await settle()
    leave()
    // The second mount is a page of its own, so the error and the kept text can reach it only
    // through what outlives the first page.
    const { session: later } = await mountSession('u1', false)
    await later.open('a')
    await release()
    expect({ error: later.error, busyAction: later.busyAction, unsentEdit: later.unsentEdit(message) }).toEqual({
      error: expect.stringMatching(/./),
      busyAction: '',
      unsentEdit: 'new',
    })
    service.on(RESEND, { run_id: 'r2' })
    await later.edit(message, 'new')
    expect(later.unsentEdit(message)).toBeUndefined()
  })

  test('that continues in another session leaves a user who has gone on where they are', async () => {
    const { session, log } = await mountReady('a')
    service.on(RESEND, { target_session_id: 'b' })
    const release = service.hold(RESEND)
    const editing = session.edit(message, 'new')
    await settle()
    // Raised while the response is held, so the edit is no longer awaited when it comes: a toast
    // offers the new session, and the empty log shows that nothing navigated.
    user.acts++
    await release()
    expect({ isDone: await editing, open: session.session?.id, log }).toEqual({ isDone: true, open: 'a', log: [] })
    expect(info).toHaveBeenCalledWith('修改后的消息在新会话中继续。', expect.objectContaining({ label: '打开会话' }))
  })

  // Three requests of one conversation go in turn: the stop, the edit and then the next message.
  // If the edit is refused, the message written after it is not sent but left as failed, since it
  // was written on the assumption that the edit would stand.
  test.each([
    ['carried out', { run_id: 'r2' }, ['next'], []],
    ['refused', new Refusal(409), [], ['next failed']],
  ])('waits for a stop, and what is written next for its response: %s', async (_, answer, sent, left) => {
    const { session } = await mountReady('a')
    service
      .on('POST /sessions/a/abort', undefined as never)
      .on(RESEND, answer)
      .on(SEND, {})
    const abort = service.hold('POST /sessions/a/abort')
    const release = service.hold(RESEND)
    void session.stop()
    void session.edit(message, 'new')
    await settle()
    // The edit is already shown as busy although it has not been posted, because the stop is
    // unanswered.
    expect({ resent: service.count(RESEND), busyAction: session.busyAction }).toEqual({
      resent: 0,
      busyAction: 'resend',
    })
    await abort()
    session.draft = 'next'
    void session.submit()
    await settle()
    expect({ resent: service.count(RESEND), sent: service.count(SEND) }).toEqual({ resent: 1, sent: 0 })
    await release()
    await settle()
    const texts = service.requests.filter(({ path }) => path.endsWith('/messages')).map(({ body }) => body.text)
    expect({ texts, left: unsent(session) }).toEqual({ texts: sent, left })
  })

  test('can continue in another session', async () => {
    const { session, log } = await mountReady('a')
    service.on(RESEND, { target_session_id: 'b' })
    expect(await session.edit(message, 'new')).toBe(true)
    expect(session.session?.id).toBe('b')
    expect(log.at(-1)).toBe('to /chat/b')
    serveConversation(service, 'a')
    await session.open('a')
    // The edit itself succeeds and only opening its new session fails, so the error speaks of that
    // session and not of the message.
    service.on('GET /sessions/b', new Refusal(503))
    expect({ edit: await session.edit(message, 'newer'), error: session.error }).toEqual({
      edit: false,
      error: '新会话尚未准备好，请稍后从会话列表打开。',
    })
  })
})
