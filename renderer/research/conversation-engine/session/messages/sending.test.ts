import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ConversationSession } from '../contract'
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

let service: Service
beforeEach(async () => {
  ;({ service } = await openWindow())
  serve('a')
  serve('b')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function serve(id: string, activeRun?: object): void {
  const session = sessionOf(id, { active_run_id: activeRun ? 'r2' : null })
  const active_run = activeRun && { id: 'r2', status: 'running', ...activeRun }
  service
    .on(`GET /sessions/${id}`, snapshotOf(session, { active_run }))
    .on(`GET /sessions/${id}/turns`, { path_revision: '1', turns: [turnOf(1)] })
}

const SEND = 'POST /sessions/a/messages'
const START = 'POST /sessions/start'
const config = { model_id: 'm1', thinking_level: 'low' }

async function mount(sessionId?: string) {
  const mounted = await mountSession()
  Object.assign(mounted.session, {
    config,
    models: [{ id: 'm1', name: 'M', thinking: { levels: ['low'], default: 'low' } }],
  })
  if (sessionId) await mounted.session.open(sessionId)
  return mounted
}

const unsent = ({ snapshots }: ConversationSession) => snapshots.map(({ text, status }) => `${text} ${status}`)

describe('a message', () => {
  test('leaves the composer, is kept as a snapshot, and its run is followed once confirmed', async () => {
    const { session } = await mount('a')
    service.on(SEND, { run_id: 'r2' })
    const release = service.hold(SEND)
    session.draft = '  看 [c.md](./c.md "yune-ref:file") '
    const sent = session.submit()
    await settle()
    expect({ draft: session.draft, busyAction: session.busyAction, snapshotCount: session.snapshots.length }).toEqual({
      draft: '',
      busyAction: 'send',
      snapshotCount: 1,
    })
    session.draft = 'next'
    serve('a', { last_seq: 0 })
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

  test.each([
    ['refused', 'failed', new Refusal(422)],
    ['too slow', 'uncertain', new Refusal(408)],
    ['broken', 'uncertain', new Refusal(500)],
    ['unreachable', 'uncertain', new TypeError('Failed to fetch')],
  ])('that is %s is %s and is resent with the same request id, even after a reload', async (_, status, answer) => {
    const { session } = await mount('a')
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
    const { session: later } = await mount('a')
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

  test('that may have arrived is not called failed when another attempt is refused', async () => {
    const { session } = await mount()
    service.on(START, new Refusal(504))
    session.draft = 'buy?'
    await session.submit()
    service.on(START, new Refusal(429))
    await session.submit('queue', session.snapshots[0])
    expect(unsent(session)).toEqual(['buy? uncertain'])
  })

  test('that is sent again later counts the time of its run from then', async () => {
    const { session } = await mount('a')
    service.on(SEND, new Refusal(503))
    session.draft = 'buy?'
    await session.submit()
    await settle(60_000)
    const resentAt = Date.now()
    serve('a', { last_seq: 0 })
    service.on(SEND, { run_id: 'r2' })
    await session.submit('queue', session.snapshots[0])
    expect(Date.parse(session.runs.get('r2')!.created_at!)).toBeGreaterThanOrEqual(resentAt)
  })

  test.each([
    ['confirmed', 'b', { run_id: 'r2' }, []],
    ['confirmed', 'a', { run_id: 'r2' }, []],
    ['lost', 'b', new Refusal(502), ['buy? uncertain']],
  ])('that is %s after the page moved on to %s is recorded where it was written', async (_, place, answer, left) => {
    const { session } = await mount('a')
    service.on(SEND, answer)
    const release = service.hold(SEND)
    session.draft = 'buy?'
    const sent = session.submit()
    await settle()
    await session.open('b')
    expect({ unsent: unsent(session), busyAction: session.busyAction }).toEqual({ unsent: [], busyAction: '' })
    await session.open('a')
    expect({ unsent: unsent(session), busyAction: session.busyAction }).toEqual({
      unsent: ['buy? sending'],
      busyAction: 'send',
    })
    await session.open(place)
    await release()
    await sent
    expect({ unsent: unsent(session), error: session.error, isFollowed: service.isFollowed('r2') }).toEqual({
      unsent: [],
      error: '',
      isFollowed: place === 'a',
    })
    await session.open('a')
    expect(unsent(session)).toEqual(left)
  })

  test.each([
    ['follows the one that is on its way', {}, ['one', 'two'], ''],
    ['waits in the composer if that one fails', new Refusal(504), ['one'], 'two'],
  ])('%s', async (_, answer, texts, draft) => {
    const { session } = await mount('a')
    service.on(SEND, answer)
    const release = service.hold(SEND)
    for (const text of ['one', 'two']) {
      session.draft = text
      void session.submit()
      await settle()
    }
    void session.submit()
    expect(service.count(SEND)).toBe(1)
    await release()
    const sent = service.requests.filter(({ path }) => path.endsWith('/messages')).map(({ body }) => body.text)
    expect({ sent, draft: session.draft, error: session.error }).toEqual({ sent: texts, draft, error: '' })
  })

  test('is kept until the conversation was read, without a notice if the first reads fail', async () => {
    const { session } = await mount('a')
    service.on(SEND, { run_id: 'r2' }).on('GET /sessions/a', new Refusal(503))
    session.draft = 'buy?'
    const reads = service.count('GET /sessions/a')
    await session.submit()
    expect({ unsent: unsent(session), busyAction: session.busyAction, error: session.error }).toEqual({
      unsent: ['buy? accepted'],
      busyAction: '',
      error: '',
    })
    expect(service.count('GET /sessions/a') - reads).toBe(2)
    serve('a', { last_seq: 0 })
    await settle(3000)
    expect(unsent(session)).toEqual([])
  })

  test.each([
    ['on its way', undefined],
    ['lost', new Refusal(504)],
  ])('whose response is %s needs no copy once the conversation holds it', async (_, answer) => {
    const { session } = await mount('a')
    service.on(SEND, answer ?? {})
    const release = service.hold(SEND)
    session.draft = 'buy?'
    const sent = session.submit()
    await settle()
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
    await session.refresh(true)
    expect(unsent(session)).toEqual(['buy? uncertain'])
  })

  test.each([
    ['is slow', 3000],
    ['is lost', 0],
  ])('whose response %s shows its answer all the same', async (how, wait) => {
    const { session } = await mount('a')
    service.on(SEND, how === 'is lost' ? new Refusal(504) : {})
    const release = service.hold(SEND)
    session.draft = 'buy?'
    void session.submit()
    await settle()
    const message = { id: 'u2', role: 'user', content: 'buy?', run_id: 'r2' } as const
    const begun = turnOf(2, { messages: [message], runs: [{ id: 'r2', status: 'running', last_seq: 0 }] })
    serve('a', { last_seq: 0 })
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1), begun] })
    if (how === 'is lost') await release()
    await settle(wait)
    expect({ isFollowed: service.isFollowed('r2'), unsent: unsent(session) }).toEqual({ isFollowed: true, unsent: [] })
    // What is asked next need not wait for that response.
    session.draft = 'sell?'
    void session.submit()
    await settle()
    expect(service.last(SEND)?.body.text).toBe('sell?')
  })

  test('waits for its conversation to load, or says why it cannot be sent', async () => {
    const { session } = await mount()
    service.on(SEND, {})
    const load = service.hold('GET /sessions/a')
    void session.open('a')
    session.draft = 'buy?'
    const presses = [session.submit(), session.submit()]
    await settle()
    expect(service.count(SEND)).toBe(0)
    await load()
    await Promise.all(presses)
    expect({ sent: service.count(SEND), draft: session.draft }).toEqual({ sent: 1, draft: '' })

    service.on('GET /sessions/b', new Refusal(503))
    await session.open('b')
    Object.assign(session, { draft: 'sell?', error: '' })
    await session.submit()
    expect(session).toMatchObject({ draft: 'sell?', error: '会话尚未加载，请重新加载后再发送。' })
  })

  test('is dated after the last turn, even if the clock is behind', async () => {
    const turn = turnOf(1, { runs: [{ id: 'r1', status: 'completed', finished_at: '2025-03-01T02:00:00' }] })
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turn] })
    const { session } = await mount('a')
    service.on(SEND, { run_id: 'r2' }).on('GET /sessions/a', new Refusal(503))
    session.draft = 'buy?'
    await session.submit()
    const shown = session.entries.flatMap((entry) => (entry.kind === 'metric' ? [entry.run.id] : []))
    expect(shown).toEqual(['r1', 'r2'])
  })

  test.each(['before', 'while', 'after'])('confirmed %s the conversation opens again is shown there', async (when) => {
    const { session, leave } = await mount('a')
    const release = service.hold(SEND)
    const confirm = () => {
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

  test('to a run that has ended is not sent to the next one', async () => {
    serve('a', { last_seq: 0 })
    const { session } = await mount('a')
    service.on(SEND, new Refusal(500))
    session.draft = 'faster'
    await session.submit('steer')
    expect(session.snapshots).toMatchObject([{ delivery_mode: 'steer', target_run_id: 'r2' }])
    serve('a')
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
    const { session } = await mount()
    await session.submit('queue', null, { text })
    expect(session.error).toBe(error)
    expect(service.count(START)).toBe(0)
  })
})

describe('the model choice', () => {
  const choose = (session: ConversationSession) => session.setConfig({ thinking_level: 'max' })

  test('is saved before a message is sent, and text edited meanwhile is kept', async () => {
    const { session } = await mount('a')
    service.on('PUT /user/config', undefined as never).on(SEND, {})
    const release = service.hold('PUT /user/config')
    const saved = choose(session)
    expect(session.config.thinking_level).toBe('low')
    session.draft = 'buy'
    const sent = session.submit()
    session.draft = 'buy?'
    const command = session.submit('queue', null, { text: 'sell', preserveDraft: true })
    await settle()
    expect(service.count(SEND)).toBe(0)
    await release()
    await Promise.all([saved, sent, command])
    const texts = service.requests.filter(({ path }) => path.endsWith('/messages')).map(({ body }) => body.text)
    expect({ texts, draft: session.draft }).toEqual({ texts: ['sell'], draft: 'buy?' })
    const late = session.submit()
    session.draft = 'buy!'
    await late
    expect(session.error).toBe('发送前输入内容已变化，请确认后重新发送。')
  })

  test('is rolled back when saving fails, and the message is not sent', async () => {
    const { session } = await mount('a')
    service.on('PUT /user/config', new Refusal(500))
    await session.setConfig({ model_id: 'm2' })
    expect(session.config).toEqual(config)
    session.error = ''
    const save = ({ body }: { body: { model_id?: unknown } }) => (body.model_id === 'm4' ? {} : new Refusal(500))
    service.on('PUT /user/config', save)
    await Promise.all(['m3', 'm4'].map((model_id) => session.setConfig({ model_id })))
    expect({ model_id: session.config.model_id, error: session.error }).toEqual({ model_id: 'm4', error: '' })
    await session.setConfig({ model_id: 'm5' })
    session.draft = 'buy'
    await session.submit()
    expect(session).toMatchObject({ error: '模型配置尚未保存，请重新选择模型后重试。', draft: 'buy' })
    expect(service.count(SEND)).toBe(0)
    const compaction = { threshold_percent: 70, uses_default: false, default_threshold_percent: 80 }
    service.on('PUT /user/config/compaction', new Refusal(500))
    await expect(session.setConfig({ compaction })).rejects.toThrow('本次请求未完成')
  })

  test.each([
    ['PUT /user/config', { model_id: 'm1', threshold: 70 }],
    ['PUT /user/config/compaction', { model_id: 'm2', threshold: 80 }],
  ])('and the threshold are rolled back apart when only %s fails', async (failing, expected) => {
    const { session } = await mount('a')
    const compactionOf = (threshold_percent: number) => ({
      threshold_percent,
      uses_default: false,
      default_threshold_percent: 80,
    })
    session.config = { ...config, compaction: compactionOf(80) }
    service.on('PUT /user/config', {}).on('PUT /user/config/compaction', compactionOf(70))
    service.on(failing, new Refusal(422))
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

describe('the first message of a new conversation', () => {
  const started = { session: sessionOf('a'), submission: { run_id: 'r2' } }

  test('creates its session, and the draft becomes that session', async () => {
    const { session, log } = await mount()
    await session.newSession('d1')
    service.on(START, started)
    session.draft = 'hello'
    const sent = session.submit()
    await settle()
    await sent
    expect(session).toMatchObject({ session: { id: 'a' }, composerSessionId: 'a', draftId: 'd1', snapshots: [] })
    expect(log).toEqual(['to /chat?draft=d1', 'begin', 'to /chat/a'])
    const { session: later, log: laterLog } = await mount()
    await later.newSession('d1')
    expect({ id: later.session?.id, laterLog }).toEqual({ id: 'a', laterLog: ['to /chat/a'] })
  })

  test.each([500, 422])(
    'that failed with %i stays in its draft when another question is asked beside it',
    async (status) => {
      const { session } = await mount()
      await session.newSession('d1')
      service.on(START, new Refusal(status))
      session.draft = 'one'
      await session.submit()
      const [{ request_id }] = session.snapshots
      service.on(START, started)
      session.draft = 'two'
      await session.submit()
      expect({ id: session.session?.id, unsent: unsent(session), text: service.last(START)?.body.text }).toEqual({
        id: 'a',
        unsent: [],
        text: 'two',
      })
      await session.newSession()
      expect({ draftId: session.draftId, snapshots: session.snapshots }).toMatchObject({
        draftId: 'd1',
        snapshots: [{ text: 'one', request_id }],
      })
    },
  )

  test.each(['draft', 'created conversation'])(
    'whose response comes late, to the %s, leaves all that was typed in either',
    async (place) => {
      const { session } = await mount()
      await session.newSession('d1')
      service.on(START, started).on(SEND, new Refusal(422))
      const release = service.hold(START)
      session.draft = 'hello'
      const sent = session.submit()
      await settle()
      session.draft = 'typed in the draft'
      await session.open('a')
      session.draft = 'refused'
      await session.submit()
      session.draft = 'typed in the conversation'
      if (place === 'draft') await session.newSession('d1')
      await release()
      await sent
      await settle()
      const expected = { draft: 'typed in the conversation\n\ntyped in the draft', unsent: ['refused failed'] }
      expect({ draft: session.draft, unsent: unsent(session) }).toEqual(expected)
      const { session: later } = await mount('a')
      expect({ draft: later.draft, unsent: unsent(later) }).toEqual(expected)
    },
  )

  test('that is sent again long after it created its conversation shows the turn as it is by now', async () => {
    const { session } = await mount()
    service.on(START, new Refusal(504))
    session.draft = 'hello'
    await session.submit()
    const runs = [
      { id: 'r1', status: 'suspended', created_at: '2025-03-01T00:10:00Z' },
      { id: 'r3', status: 'completed', created_at: '2025-03-01T00:20:00Z', root_turn_id: 'r1' },
    ]
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1, { runs })] })
    service.on(START, { ...started, submission: { run_id: 'r1' } })
    await session.submit('queue', session.snapshots[0])
    expect(session.entries.at(-1)).toMatchObject({ run: { id: 'r1', status: 'completed' } })
    // Its events would make the first run the latest again.
    expect(service.count('GET /runs/r1/events')).toBe(0)
  })

  test('that is sent again is followed by what is sent meanwhile', async () => {
    const { session } = await mount()
    service.on(START, new Refusal(504)).on(SEND, {})
    session.draft = 'one'
    await session.submit()
    service.on(START, started)
    const release = service.hold(START)
    void session.submit('queue', session.snapshots[0])
    await settle()
    session.draft = 'two'
    void session.submit()
    await release()
    await settle()
    expect({ text: service.last(SEND)?.body.text, draft: session.draft, error: session.error }).toEqual({
      text: 'two',
      draft: '',
      error: '',
    })
  })

  test('that are left in several drafts come back one after the other, and then an empty one', async () => {
    const { session } = await mount('a')
    for (const draftId of ['d1', 'd2', 'd3']) {
      await session.newSession(draftId)
      session.draft = draftId
    }
    await session.open('a')
    const found = []
    for (let press = 0; press < 4; press++) {
      await session.newSession()
      found.push(session.draft)
    }
    expect(found).toEqual(['d3', '', 'd1', 'd2'])
  })

  test('is found again until it is sent, also after a reload', async () => {
    const { session } = await mount()
    await session.newSession('d1')
    session.draft = 'half a question'
    await session.open('a')
    const { session: later } = await mount('a')
    await later.newSession()
    expect({ draftId: later.draftId, draft: later.draft }).toEqual({ draftId: 'd1', draft: 'half a question' })
    service.on(START, new Refusal(422))
    await later.submit()
    await later.newSession()
    expect(later.draftId).not.toBe('d1')
    expect(later.snapshots).toEqual([])
    await later.open('a')
    await later.newSession()
    expect({ draftId: later.draftId, unsent: unsent(later) }).toEqual({
      draftId: 'd1',
      unsent: ['half a question failed'],
    })
  })

  test('that arrives after the page moved on only shows in the list', async () => {
    const { session, log } = await mount()
    service.on(START, started)
    const release = service.hold(START)
    session.draft = 'hello'
    const sent = session.submit()
    await settle()
    await session.open('b')
    await release()
    await sent
    expect(session.session?.id).toBe('b')
    expect(session.sessions.map(({ id }) => id)).toEqual(['a'])
    expect(log).toEqual(['begin'])
  })

  test('takes a file along that is still being attached in its draft, when another conversation is shown', async () => {
    const { session } = await mount()
    await session.newSession('d1')
    service.on(START, started)
    const release = service.hold(START)
    session.draft = 'hello'
    const sent = session.submit()
    await settle()
    const scope = { userId: 'u1', sessionId: null, draftId: 'd1' }
    const file = { request_id: 'f1', name: 'a.csv', size: 1, progress: 0 }
    session.persistUploads(scope, [{ ...file, status: 'uploading' }])
    await session.open('b')
    await release()
    await sent
    session.persistUploads(scope, [{ ...file, status: 'ready' }])
    await session.newSession()
    expect(session.composerSessionId).toBeNull()
    await session.open('a')
    expect(session.uploadDrafts).toMatchObject([{ name: 'a.csv', status: 'ready' }])
  })

  test('that arrives after the user signed out changes nothing', async () => {
    const { session, user } = await mount()
    service.on(START, started)
    const release = service.hold(START)
    session.draft = 'hello'
    const sent = session.submit()
    await settle()
    session.clear()
    user.value = null
    await release()
    await sent
    expect({ session: session.session, sessions: session.sessions, snapshots: session.snapshots }).toEqual({
      session: null,
      sessions: [],
      snapshots: [],
    })
  })
})

describe('a queued message', () => {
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
    const { session } = await mount('a')
    service.on('DELETE /sessions/a/queue/q1', undefined as never).on('PUT /user/config', undefined as never)
    expect(await session.editQueued({ ...waiting, asset_references })).toBe(true)
    expect(session.draft).toBe('later [Factor · 12345678](yune://factor/12345678 "yune-ref:asset")')
    expect(await session.editQueued(waiting)).toBe(false)
    session.draft = ''
    const release = service.hold('DELETE /sessions/a/queue/q1')
    const edited = session.editQueued(waiting)
    session.draft = 'typed since'
    await release()
    expect({ edited: await edited, draft: session.draft, unsent: unsent(session) }).toEqual({
      edited: false,
      draft: 'typed since',
      unsent: ['later failed'],
    })
  })

  const DELETE = 'DELETE /sessions/a/queue/q1'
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
      const { session, leave } = await mount('a')
      service.on(DELETE, answer as never)
      const release = service.hold(DELETE)
      void session.editQueued(waiting)
      await settle()
      leave()
      if (how === 'left') await release()
      const { session: later } = await mountSession('u1', how === 'reloaded')
      await later.open('a')
      expect({ draft: later.draft, unsent: unsent(later) }).toEqual({ draft, unsent: left })
      queueing([waiting])
      await later.refresh()
      expect(later.failedSnapshots).toEqual([])
    },
  )

  test('whose removal has no response is unsent only once neither the queue nor the conversation holds it', async () => {
    queueing([waiting])
    const { session } = await mount('a')
    service.on(DELETE, new Refusal(504)).on('GET /sessions/a', new Refusal(503))
    await session.editQueued(waiting)
    queueing([])
    service.on('GET /sessions/a/turns', new Refusal(503))
    // It has left the queue, but it may have begun: it can neither be sent again nor restored.
    const [copy] = session.snapshots
    await session.submit('queue', copy)
    expect({ isRestored: await session.restoreSnapshot(copy), count: service.count(SEND) }).toEqual({
      isRestored: false,
      count: 0,
    })
    expect(unsent(session)).toEqual(['later uncertain'])
    serve('a')
    await session.refresh(true)
    expect(unsent(session)).toEqual(['later failed'])
    const message = { id: 'u2', role: 'user', content: 'later', run_id: 'r2' } as const
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1), turnOf(2, { messages: [message] })] })
    await session.refresh(true)
    expect(unsent(session)).toEqual([])
  })

  test('that may have begun after the turns on the screen is not called unsent', async () => {
    const turnsFrom = (first: number) =>
      Array.from({ length: 100 }, (_, at) => turnOf(first + at, { before_cursor: 'c' }))
    queueing([waiting]).on('GET /sessions/a/turns', { path_revision: '1', turns: turnsFrom(101) })
    const { session } = await mount('a')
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
  serve('a', { last_seq: 0 })
  const { session } = await mount('a')
  service.on('POST /sessions/a/abort', undefined as never)
  expect(await session.stop()).toBe(true)
  expect({ stopping: session.stopping, stop: await session.stop() }).toEqual({ stopping: true, stop: false })
  await service.send('r2', { type: 'cancelled', seq: 1 })
  expect(session.stopping).toBe(false)
})

test('a stop reaches the agent while the response to its question is slow', async () => {
  const { session } = await mount('a')
  service.on(SEND, {}).on('POST /sessions/a/abort', undefined as never)
  const release = service.hold(SEND)
  session.draft = 'buy?'
  const sent = session.submit()
  await settle()
  serve('a', { last_seq: 0 })
  await settle(3000)
  expect({ isStopped: await session.stop(), busyAction: session.busyAction }).toEqual({
    isStopped: true,
    busyAction: 'send',
  })
  await release()
  await sent
  expect(session.busyAction).toBe('')
})

test('a stop succeeds when nothing runs any more', async () => {
  const { session } = await mount('a')
  service.on('POST /sessions/a/abort', new Refusal(409, { error_code: 'session_no_active_run' }))
  expect({ isStopped: await session.stop(), error: session.error }).toEqual({ isStopped: true, error: '' })
})

test('a stop that is refused after its conversation was left is told there alone', async () => {
  const { session } = await mount('a')
  service.on('POST /sessions/a/abort', new Refusal(422))
  const release = service.hold('POST /sessions/a/abort')
  const stopped = session.stop()
  await session.open('b')
  await release()
  await stopped
  expect(session.error).toBe('')
  await session.open('a')
  expect(session.error).toBe('本次请求未完成，暂时无法确认原因，请稍后重试。')
  for (const id of ['b', 'a']) await session.open(id)
  expect(session.error).toBe('')
})

test('a steering message appears once in the conversation', async () => {
  serve('a', { last_seq: 0 })
  const { session } = await mount('a')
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

describe('sending an earlier message again', () => {
  const RESEND = 'POST /sessions/a/messages/u1/resend'
  const message = { id: 'u1', role: 'user', content: 'old' } as const

  test('reuses the request while the text is unchanged, even if the model changed', async () => {
    const { session } = await mount('a')
    service.on(RESEND, new Refusal(500))
    expect(await session.edit(message, 'new')).toBe(false)
    session.config = { model_id: 'm2' }
    service.on(RESEND, { run_id: 'r2' })
    expect(await session.edit(message, ' new ')).toBe(true)
    const bodies = service.requests.filter(({ path }) => path.endsWith('/resend')).map(({ body }) => body)
    expect(bodies[1]).toEqual(bodies[0])
    expect(service.isFollowed('r2')).toBe(true)
  })

  test('takes the model chosen since when the first attempt was refused', async () => {
    const { session } = await mount('a')
    service.on(RESEND, new Refusal(402))
    expect(await session.edit(message, 'new')).toBe(false)
    expect(session.unsentEdit(message)).toBe('new')
    session.config = { model_id: 'm2' }
    service.on(RESEND, { run_id: 'r2' })
    expect(await session.edit(message, 'new')).toBe(true)
    expect(service.last(RESEND)?.body).toMatchObject({ text: 'new', model_id: 'm2' })
  })

  test('that fails after the page was left says so on the next one, and keeps the new text', async () => {
    const { session, leave } = await mount('a')
    service.on(RESEND, new Refusal(500))
    const release = service.hold(RESEND)
    void session.edit(message, 'new')
    await settle()
    leave()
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

  test('can continue in another session', async () => {
    const { session, log } = await mount('a')
    service.on(RESEND, { target_session_id: 'b' })
    expect(await session.edit(message, 'new')).toBe(true)
    expect(session.session?.id).toBe('b')
    expect(log.at(-1)).toBe('to /chat/b')
    serve('a')
    await session.open('a')
    service.on('GET /sessions/b', new Refusal(503))
    expect({ edit: await session.edit(message, 'newer'), error: session.error }).toEqual({
      edit: false,
      error: '新会话尚未准备好，请稍后从会话列表打开。',
    })
  })
})

describe('a repair request', () => {
  const request = {
    text: 'mend it',
    referenceKey: 'run:1',
    isTransitioning: () => false,
    isOnChat: () => true,
    navigate: async (guard: () => boolean) => guard(),
  }

  test('is sent once, keeps the composer, and retries an uncertain attempt unchanged', async () => {
    const { session } = await mount('a')
    service.on('GET /sessions/a/user-inputs', { requests: [], blocked: false }).on(SEND, new Refusal(500))
    session.draft = 'mine'
    await Promise.all([session.submitRepair(request), session.submitRepair(request)])
    await session.submitRepair(request)
    const ids = service.requests.filter(({ path }) => path.endsWith('/messages')).map(({ body }) => body.request_id)
    expect({ idCount: ids.length, size: new Set(ids).size, draft: session.draft }).toEqual({
      idCount: 2,
      size: 1,
      draft: 'mine',
    })
  })

  test('is refused while the agent waits for an answer, and dropped when the user moved on', async () => {
    const { session } = await mount('a')
    service.on('GET /sessions/a/user-inputs', { requests: [], blocked: true })
    await expect(session.submitRepair(request)).rejects.toThrow('请先完成会话中的选择，再发送请求。')
    await session.open('b')
    async function navigate(guard: () => boolean): Promise<boolean> {
      await session.open('a')
      return guard()
    }
    await session.submitRepair({ ...request, navigate })
    expect(service.count(SEND)).toBe(0)
  })
  test('is sent although the same text was taken back from the queue without an answer', async () => {
    const { session } = await mount('a')
    service.on('GET /sessions/a/user-inputs', { requests: [], blocked: false })
    const copy = { request_id: 'x', queue_id: 'q', text: request.text, delivery_mode: 'queue', status: 'uncertain' }
    Object.assign(session, { snapshots: [copy] })
    await session.submitRepair(request)
    expect(service.count(SEND)).toBe(1)
  })
})
