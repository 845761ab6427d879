/*
 * Follows messages and model choices from the composer to the service and back, checking the
 * posts, the kept snapshots and what the page shows. Most tests hold a response, change something
 * meanwhile, such as the page, the draft or the served turns, and then release it. A snapshot
 * moves between waiting, sending, accepted, uncertain and failed, and goes once the conversation
 * is seen to hold the message. Mounting the same conversation a second time stands for a reload,
 * so whatever the later session knows must have been stored.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ConversationSession } from '../contract'
import { mountSession, openWindow, Refusal, settle, turnOf, type Service } from '../testing/helpers'
import { config, mountReady, SEND, serveConversation, START, unsent } from '../testing/messages'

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

describe('a message', () => {
  test('leaves the composer, is kept as a snapshot, and its run is followed once confirmed', async () => {
    const { session } = await mountReady('a')
    service.on(SEND, { run_id: 'r2' })
    const release = service.hold(SEND)
    // The outer spaces are trimmed from the posted text. The link stays in it and is listed a
    // second time as a file reference, with ./c.md shortened to c.md.
    session.draft = '  看 [c.md](./c.md "yune-ref:file") '
    const sent = session.submit()
    await settle()
    expect({ draft: session.draft, busyAction: session.busyAction, snapshotCount: session.snapshots.length }).toEqual({
      draft: '',
      busyAction: 'send',
      snapshotCount: 1,
    })
    // Typed while the first message is on its way, so its confirmation must not clear the
    // composer.
    session.draft = 'next'
    serveConversation(service, 'a', { last_seq: 0 })
    await release()
    await sent
    expect(service.last(SEND)?.body).toEqual({
      text: '看 [c.md](./c.md "yune-ref:file")',
      delivery_mode: 'queue',
      ...config,
      request_id: expect.any(String),
      workspace_references: [{ kind: 'file', path: 'c.md' }],
    })
    expect(service.count(SEND)).toBe(1)
    expect(session).toMatchObject({ snapshots: [], busyAction: '', draft: 'next' })
    expect(service.isFollowed('r2')).toBe(true)
  })

  // Only an answer that clearly turns the message down makes it failed. After a timeout, a server
  // error or a broken connection it may have arrived, so it is uncertain. The request id is kept
  // in both cases, so that sending it again cannot create a second message.
  test.each([
    ['refused', 'failed', new Refusal(422)],
    ['too slow', 'uncertain', new Refusal(408)],
    ['broken', 'uncertain', new Refusal(500)],
    ['unreachable', 'uncertain', new TypeError('Failed to fetch')],
  ])('that is %s is %s and is resent with the same request id, even after a reload', async (_, status, answer) => {
    const { session } = await mountReady('a')
    service.on(SEND, answer)
    session.draft = 'buy?'
    await session.submit()
    const [{ error }] = session.snapshots
    // Said beside the message alone, so that it cannot be taken for another action's failure.
    expect({ unsent: unsent(session), error, notice: session.error }).toEqual({
      unsent: [`buy? ${status}`],
      error: expect.stringMatching(/./),
      notice: '',
    })
    const { session: later } = await mountReady('a')
    expect(unsent(later)).toEqual([`buy? ${status}`])
    service.on(SEND, {})
    await later.submit('queue', later.snapshots[0])
    const ids = service.requests
      .filter(({ path }) => path === '/sessions/a/messages')
      .map(({ body }) => body.request_id)
    expect({ idCount: ids.length, size: new Set(ids).size, snapshots: later.snapshots }).toEqual({
      idCount: 2,
      size: 1,
      snapshots: [],
    })
  })

  // The 429 speaks for the second attempt alone. The first ended in a 504 and may still have
  // arrived, so the weaker status stays.
  test('that may have arrived is not called failed when another attempt is refused', async () => {
    const { session } = await mountReady()
    service.on(START, new Refusal(504))
    session.draft = 'buy?'
    await session.submit()
    service.on(START, new Refusal(429))
    await session.submit('queue', session.snapshots[0])
    expect(unsent(session)).toEqual(['buy? uncertain'])
  })

  test('that is sent again later counts the time of its run from then', async () => {
    const { session } = await mountReady('a')
    service.on(SEND, new Refusal(503))
    session.draft = 'buy?'
    await session.submit()
    // A minute lies between the attempts. A run dated by the first one would seem to have been
    // running for that minute already.
    await settle(60_000)
    const resentAt = Date.now()
    serveConversation(service, 'a', { last_seq: 0 })
    service.on(SEND, { run_id: 'r2' })
    await session.submit('queue', session.snapshots[0])
    expect(Date.parse(session.runs.get('r2')!.created_at!)).toBeGreaterThanOrEqual(resentAt)
  })

  // The rows give the outcome, the conversation that is open when the response comes, and what is
  // left in a afterwards.
  test.each([
    ['confirmed', 'b', { run_id: 'r2' }, []],
    ['confirmed', 'a', { run_id: 'r2' }, []],
    ['lost', 'b', new Refusal(502), ['buy? uncertain']],
  ])('that is %s after the page moved on to %s is recorded where it was written', async (_, place, answer, left) => {
    const { session } = await mountReady('a')
    service.on(SEND, answer)
    const release = service.hold(SEND)
    session.draft = 'buy?'
    const sent = session.submit()
    await settle()
    await session.open('b')
    // Both the snapshot and the busy state belong to a, so b shows neither, and both are back when
    // a is opened again.
    expect({ unsent: unsent(session), busyAction: session.busyAction }).toEqual({ unsent: [], busyAction: '' })
    await session.open('a')
    expect({ unsent: unsent(session), busyAction: session.busyAction }).toEqual({
      unsent: ['buy? sending'],
      busyAction: 'send',
    })
    await session.open(place)
    await release()
    await sent
    // The lost message leaves no error here, because b is on the screen and the failure is not its
    // own. It shows up in a below. The run is followed only where its conversation is open.
    expect({ unsent: unsent(session), error: session.error, isFollowed: service.isFollowed('r2') }).toEqual({
      unsent: [],
      error: '',
      isFollowed: place === 'a',
    })
    await session.open('a')
    expect(unsent(session)).toEqual(left)
  })

  // Messages go out one at a time in the order they were written. When the first is lost, those
  // behind it are not sent, as they may build on it, and they become failed because they certainly
  // never left.
  test.each([
    ['follow one another, also when their conversation is left', {}, ['one', 'two', 'three'], []],
    ['stay unsent if one before them fails', new Refusal(504), ['one'], ['two failed', 'three failed']],
  ])('those written while one is on its way %s', async (_, answer, texts, left) => {
    const { session } = await mountReady('a')
    service.on(SEND, answer).on('PUT /user/config', {})
    const release = service.hold(SEND)
    for (const text of ['one', 'two', 'cancelled', 'three', 'edited']) {
      session.draft = text
      void session.submit()
      expect(session.draft).toBe('')
      await settle()
    }
    // Snapshots stand in the order of writing, so the third and the fifth are picked here.
    const [, , cancelled, , edited] = session.snapshots
    // A waiting message is not in the service's queue yet and has no id there. Its request id
    // serves instead, for cancelling and for editing, which puts the text back into the composer.
    await session.cancelQueued(cancelled.request_id)
    await session.editQueued({ ...edited, id: edited.request_id })
    expect({ waiting: unsent(session), draft: session.draft }).toEqual({
      waiting: ['one sending', 'two waiting', 'three waiting'],
      draft: 'edited',
    })
    expect(service.count(SEND)).toBe(1)
    // The conversation is left before the first response, so the waiting messages must go out
    // without their page.
    await session.open('b')
    await release()
    await settle()
    const sent = service.requests.filter(({ path }) => path.endsWith('/messages')).map(({ body }) => body.text)
    await session.open('a')
    // The first message is left out, since it is gone in one row and uncertain in the other.
    expect({ sent, left: unsent(session).filter((text) => !text.startsWith('one')) }).toEqual({ sent: texts, left })
  })

  test('leads to the end of the conversation when it is written, not when its turn comes', async () => {
    const { session, showEnd } = await mountReady('a')
    service.on(SEND, {})
    const release = service.hold(SEND)
    for (const text of ['one', 'two']) {
      session.draft = text
      void session.submit()
    }
    // Both calls come at the press, while the second message still waits. The count is still 2
    // after both were sent, so a reader who has scrolled up meanwhile is not pulled down again.
    expect(showEnd).toHaveBeenCalledTimes(2)
    await release()
    await settle()
    expect({ sent: service.count(SEND), shown: showEnd.mock.calls.length }).toEqual({ sent: 2, shown: 2 })
  })

  // The first message was posted and never answered, so after the reload it is uncertain. The
  // second had not left the page, so it is failed and goes out only if the user sends it again.
  test('that waited when the page was reloaded does not go out by itself', async () => {
    const { session } = await mountReady('a')
    service.on(SEND, {})
    service.hold(SEND)
    for (const text of ['one', 'two']) {
      session.draft = text
      void session.submit()
    }
    await settle()
    const { session: later } = await mountReady('a')
    expect(unsent(later)).toEqual(['one uncertain', 'two failed'])
  })

  // The service has accepted the message but the conversation cannot be read, so the copy is all
  // there is to show. It stays as accepted, without an error, until a later read succeeds.
  test('is kept until the conversation was read, without a notice if the first reads fail', async () => {
    const { session } = await mountReady('a')
    service.on(SEND, { run_id: 'r2' }).on('GET /sessions/a', new Refusal(503))
    session.draft = 'buy?'
    const reads = service.count('GET /sessions/a')
    await session.submit()
    expect({ unsent: unsent(session), busyAction: session.busyAction, error: session.error }).toEqual({
      unsent: ['buy? accepted'],
      busyAction: '',
      error: '',
    })
    // The read after the confirmation and one repeat, both answered with 503.
    expect(service.count('GET /sessions/a') - reads).toBe(2)
    serveConversation(service, 'a', { last_seq: 0 })
    await settle(3000)
    expect(unsent(session)).toEqual([])
  })

  test.each([
    ['on its way', undefined],
    ['lost', new Refusal(504)],
  ])('whose response is %s needs no copy once the conversation holds it', async (_, answer) => {
    const { session } = await mountReady('a')
    service.on(SEND, answer ?? {})
    const release = service.hold(SEND)
    session.draft = 'buy?'
    const sent = session.submit()
    await settle()
    // The served turns do not hold the message yet, so this refresh must leave the copy in place.
    await session.refresh(true)
    expect(unsent(session)).toEqual(['buy? sending'])
    const message = { id: 'u2', role: 'user', content: 'buy?', run_id: 'r2' } as const
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1), turnOf(2, { messages: [message] })] })
    await session.refresh(true)
    expect(unsent(session)).toEqual([])
    await release()
    await sent
    expect({ unsent: unsent(session), error: session.error }).toEqual({ unsent: [], error: '' })
    // The same words again are another message.
    service.on(SEND, new Refusal(504))
    session.draft = 'buy?'
    await session.submit()
    // Turn 2 already holds these words, so one copy was counted before this sending. The refresh
    // finds one again, which is not more than before, and the snapshot stays. The first time none
    // was counted and one was found, so that copy went.
    await session.refresh(true)
    expect(unsent(session)).toEqual(['buy? uncertain'])
  })

  // The answer is found by reading the conversation, not through the response to the post. In the
  // slow row that response is never released, and three seconds pass for the page to look by
  // itself; in the lost row its failure is enough.
  test.each([
    ['is slow', 3000],
    ['is lost', 0],
  ])('whose response %s shows its answer all the same', async (how, wait) => {
    const { session } = await mountReady('a')
    service.on(SEND, how === 'is lost' ? new Refusal(504) : {})
    const release = service.hold(SEND)
    session.draft = 'buy?'
    void session.submit()
    await settle()
    const message = { id: 'u2', role: 'user', content: 'buy?', run_id: 'r2' } as const
    const begun = turnOf(2, { messages: [message], runs: [{ id: 'r2', status: 'running', last_seq: 0 }] })
    serveConversation(service, 'a', { last_seq: 0 })
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1), begun] })
    if (how === 'is lost') await release()
    await settle(wait)
    expect({ isFollowed: service.isFollowed('r2'), unsent: unsent(session) }).toEqual({ isFollowed: true, unsent: [] })
    // What is asked next need not wait for that response.
    session.draft = 'sell?'
    void session.submit()
    await settle()
    // In the slow row the first post is still unanswered. Once its message was found in the
    // conversation, it no longer holds up the next one.
    expect(service.last(SEND)?.body.text).toBe('sell?')
  })

  test('waits for its conversation to load, or says why it cannot be sent', async () => {
    const { session } = await mountReady()
    service.on(SEND, {})
    const load = service.hold('GET /sessions/a')
    void session.open('a')
    session.draft = 'buy?'
    // Both presses come while the conversation loads and find the same draft, yet they must end in
    // a single post.
    const presses = [session.submit(), session.submit()]
    await settle()
    expect(service.count(SEND)).toBe(0)
    await load()
    await settle(200)
    await Promise.all(presses)
    expect({ sent: service.count(SEND), draft: session.draft }).toEqual({ sent: 1, draft: '' })

    service.on('GET /sessions/b', new Refusal(503))
    await session.open('b')
    // Opening b has failed and may have left an error of its own. It is cleared, so that the one
    // checked below comes from the press.
    Object.assign(session, { draft: 'sell?', error: '' })
    await session.submit()
    expect(session).toMatchObject({ draft: 'sell?', error: '会话尚未加载，请重新加载后再发送。' })
  })

  test('is dated after the last turn, even if the clock is behind', async () => {
    const turn = turnOf(1, { runs: [{ id: 'r1', status: 'completed', finished_at: '2025-03-01T02:00:00' }] })
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turn] })
    const { session } = await mountReady('a')
    // The read fails on purpose: the run of the new message is then dated on this side and not by
    // the service, and must still come after r1.
    service.on(SEND, { run_id: 'r2' }).on('GET /sessions/a', new Refusal(503))
    session.draft = 'buy?'
    await session.submit()
    const shown = session.entries.flatMap((entry) => (entry.kind === 'metric' ? [entry.run.id] : []))
    expect(shown).toEqual(['r1', 'r2'])
  })

  // The page that sent the message is gone in all three cases. The response may come before the
  // next page opens the conversation, during its load or after it, and each time the new turn must
  // be shown and the copy dropped.
  test.each(['before', 'while', 'after'])('confirmed %s the conversation opens again is shown there', async (when) => {
    const { session, leave } = await mountReady('a')
    const release = service.hold(SEND)
    const confirm = () => {
      // The turns change together with the release, so a read made before the confirmation has one
      // turn and a read after it has two.
      service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1), turnOf(2)] })
      return release()
    }
    session.draft = 'buy?'
    void session.submit()
    await settle()
    leave()
    if (when === 'before') await confirm()
    const { session: later } = await mountSession('u1', false)
    const load = service.hold('GET /sessions/a')
    const opened = later.open('a')
    await settle()
    if (when === 'while') await confirm()
    await load()
    await opened
    if (when === 'after') await confirm()
    expect({ unsent: unsent(later), busyAction: later.busyAction, turnCount: later.turns.length }).toEqual({
      unsent: [],
      busyAction: '',
      turnCount: 2,
    })
  })

  // A steering message is meant for the run that was going on when it was written, here r2. Once
  // that run is no longer the current one, sending it again is refused on this side, and the count
  // of posts stays at 1.
  test('to a run that has ended is not sent to the next one', async () => {
    serveConversation(service, 'a', { last_seq: 0 })
    const { session } = await mountReady('a')
    service.on(SEND, new Refusal(500))
    session.draft = 'faster'
    await session.submit('steer')
    expect(session.snapshots).toMatchObject([{ delivery_mode: 'steer', target_run_id: 'r2' }])
    serveConversation(service, 'a')
    await session.refresh(true)
    await session.submit('steer', session.snapshots[0])
    expect(session.error).toBe('原目标运行已结束或已切换，请恢复原文另发。')
    expect(service.count(SEND)).toBe(1)
  })

  test.each([
    ['/compact now', '请先完成当前对话并恢复上下文，再使用压缩命令。'],
    ['/create_skill', '请描述需求，再发送以创建个人技能'],
    ['[x](./Skills/YuneSkills/yune-skill-creator/SKILL.md "yune-ref:skill")', '请描述需求，再发送以创建个人技能'],
  ])('%s is not sent as it is', async (text, error) => {
    const { session } = await mountReady()
    // The text is given directly and not typed, so these refusals do not depend on the composer.
    await session.submit('queue', null, { text })
    expect(session.error).toBe(error)
    expect(service.count(START)).toBe(0)
  })
})

describe('the model choice', () => {
  const choose = (session: ConversationSession) => session.setConfig({ thinking_level: 'max' })

  test('is saved before a message is sent', async () => {
    const { session } = await mountReady('a')
    service.on('PUT /user/config', undefined as never).on(SEND, {})
    const release = service.hold('PUT /user/config')
    const saved = choose(session)
    expect(session.config.thinking_level).toBe('low')
    session.draft = 'buy'
    const sent = session.submit()
    session.draft = 'hold'
    // Written while the first message still waits for the model to be saved. It brings its own
    // text and keeps the draft, so the composer still says hold after both have gone out in order.
    const command = session.submit('queue', null, { text: 'sell', preserveDraft: true })
    await settle()
    expect(service.count(SEND)).toBe(0)
    await release()
    await Promise.all([saved, sent, command])
    const texts = service.requests.filter(({ path }) => path.endsWith('/messages')).map(({ body }) => body.text)
    expect({ texts, draft: session.draft }).toEqual({ texts: ['buy', 'sell'], draft: 'hold' })
  })

  test('is rolled back when saving fails, and the message is not sent', async () => {
    const { session } = await mountReady('a')
    service.on('PUT /user/config', new Refusal(500))
    await session.setConfig({ model_id: 'm2' })
    expect(session.config).toEqual(config)
    session.error = ''
    // Answers by model, so that of two choices made at once m3 fails and m4 is saved. The failure
    // of the overtaken choice must neither undo the later one nor show an error.
    const save = ({ body }: { body: { model_id?: unknown } }) => (body.model_id === 'm4' ? {} : new Refusal(500))
    service.on('PUT /user/config', save)
    await Promise.all(['m3', 'm4'].map((model_id) => session.setConfig({ model_id })))
    expect({ model_id: session.config.model_id, error: session.error }).toEqual({ model_id: 'm4', error: '' })
    await session.setConfig({ model_id: 'm5' })
    // The choice of m5 was not saved, so the message is held back and its text stays in the
    // composer. Sent anyway, it would run with a model the user did not choose.
    session.draft = 'buy'
    await session.submit()
    expect(session).toMatchObject({ error: '模型配置尚未保存，请重新选择模型后重试。', draft: 'buy' })
    expect(service.count(SEND)).toBe(0)
    const compaction = { threshold_percent: 70, uses_default: false, default_threshold_percent: 80 }
    service.on('PUT /user/config/compaction', new Refusal(500))
    // Unlike a failed model choice, which shows in the session's error, a failed threshold also
    // rejects, so its caller has to handle it.
    await expect(session.setConfig({ compaction })).rejects.toThrow('本次请求未完成')
  })

  // The model and the threshold are saved by separate requests. Starting from m1 and 80, a failed
  // model request leaves m1 with the new 70, and a failed threshold request leaves m2 with the old
  // 80.
  test.each([
    ['PUT /user/config', { model_id: 'm1', threshold: 70 }],
    ['PUT /user/config/compaction', { model_id: 'm2', threshold: 80 }],
  ])('and the threshold are rolled back apart when only %s fails', async (failing, expected) => {
    const { session } = await mountReady('a')
    const compactionOf = (threshold_percent: number) => ({
      threshold_percent,
      uses_default: false,
      default_threshold_percent: 80,
    })
    session.config = { ...config, compaction: compactionOf(80) }
    service.on('PUT /user/config', {}).on('PUT /user/config/compaction', compactionOf(70))
    service.on(failing, new Refusal(422))
    // The model choice lies between two threshold changes, so undoing one kind must not bring back
    // an older value of the other. The calls that reject are expected, hence the wait for all to
    // settle.
    await Promise.allSettled([
      session.setConfig({ compaction: compactionOf(70) }),
      session.setConfig({ model_id: 'm2' }),
      session.setConfig({ compaction: compactionOf(70) }),
    ])
    const { model_id, compaction } = session.config
    expect({ model_id, threshold: compaction?.threshold_percent, error: session.error }).toEqual({
      ...expected,
      error: expect.stringMatching(/./),
    })
  })
})
