/*
 * Drives a mounted session controller against a fake service and checks the state that a page
 * would render. A fresh window and service are made before each test; a test sets the responses
 * per route, calls the session's methods, and compares state or the number of requests. Tests of
 * races hold one response with `service.hold`, let something newer happen, then release it and
 * expect the newer state to stand. `settle` lets time pass, which is how the periodic reads are
 * counted. A later `service.on` for a route takes the place of the earlier one.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { isReactive } from 'vue'
import type { ResearchSession, SessionSnapshot } from '@/renderer/research/foundation/records/sessions'
import type { ConversationSession } from './contract'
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

let page: Awaited<ReturnType<typeof openWindow>>
let service: Service
beforeEach(async () => {
  page = await openWindow()
  service = page.service
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** A session on the fake service; changes apply from the next request. */
function serve(id: string, fields: Partial<ResearchSession> = {}, rest: Partial<SessionSnapshot> = {}) {
  // The handlers look into `served` when a request arrives, so a test may replace `session`,
  // `rest` or `turns` on it later. Both routes take the path revision from the same session and so
  // agree, unless a test overrides one of them.
  const served = { session: sessionOf(id, fields), rest, turns: [turnOf(1)] }
  service
    .on(`GET /sessions/${id}`, () => snapshotOf(served.session, served.rest))
    .on(`GET /sessions/${id}/turns`, () => ({ path_revision: served.session.path_revision, turns: served.turns }))
  return served
}

const running = { id: 'r2', status: 'running', last_seq: 0 }

/** One page after the other. */
function serveList(...pages: string[][]) {
  // The order of requests alone picks the page; the cursor sent is not looked at. Three pages are
  // served as 0, 1, 2 and then 0 again, with `has_more` false on the third. A test that stopped
  // halfway must call `serveList` again before it reads from the start.
  let next = 0
  service.on('GET /sessions', () => {
    const [sessions, has_more] = [pages[next].map((id) => sessionOf(id)), next < pages.length - 1]
    next = has_more ? next + 1 : 0
    return { sessions, has_more, next_cursor: has_more ? 'n' : null }
  })
}

const listed = ({ sessions }: ConversationSession) => sessions.map(({ id }) => id).join()

describe('the list', () => {
  test('deduplicates sessions, keeps newer activity and ignores stale responses', async () => {
    const { session, reports } = await mountSession()
    // `b` comes both as pinned and as a plain row. It must appear once, in the pinned place, with
    // the title `B` of the plain row.
    const list = (...sessions: ResearchSession[]) => ({
      pinned_sessions: [sessionOf('b')],
      sessions,
      next_cursor: 'n',
      has_more: true,
    })
    service.on(
      'GET /sessions',
      list(sessionOf('a', { activity: { revision: 3, completion_seq: 2 } }), sessionOf('b', { title: 'B' })),
    )
    await session.loadSessions()
    expect(session.sessions.map(({ title }) => title)).toEqual(['B', 'a'])
    // The read that starts first ends last and is dropped. The read that counts brings the title
    // `new` but activity revision 1, so the row ends up with that title and with revision 3 from
    // the first load: activity only moves forward, other fields follow the accepted response.
    service.on('GET /sessions', list(sessionOf('a', { activity: { revision: 2 } })))
    const release = service.hold('GET /sessions')
    const late = session.loadSessions()
    service.on('GET /sessions', list(sessionOf('a', { title: 'new', activity: { revision: 1 } })))
    await session.loadSessions(true)
    await release()
    await late
    expect(session.sessions.map(({ title, activity }) => [title, activity?.revision])).toEqual([
      ['b', undefined],
      ['new', 3],
    ])
    // `a` is reported as unread because its kept activity has completion 2 and no read mark.
    expect(reports.at(-1)).toMatchObject({
      type: 'corvane:sessions',
      loading: false,
      hasMore: true,
      items: [{ id: 'b' }, { unreadCompletion: true }],
    })
  })

  test('shows what changed elsewhere once the user is back, with the pages that were loaded on', async () => {
    const { session } = await mountSession()
    // Two pages are open when the user returns, so the refresh reads two: `new,a` and `c,d`. `b`
    // is on neither of them and disappears. The third page stays unread, hence `hasMore` is still
    // true.
    serveList(['a', 'b'], ['c', 'd'], ['e'])
    await session.loadSessions()
    await session.loadSessions(true)
    serveList(['new', 'a'], ['c', 'd'], ['e'])
    await session.refreshSessions()
    expect({ shown: listed(session), hasMore: session.listHasMore }).toEqual({ shown: 'new,a,c,d', hasMore: true })
    service.on('PATCH /sessions/d', {})
    serveList(['d', 'new'], ['a', 'c'], ['e'])
    await session.updateSession('d', { pinned: true })
    expect(listed(session)).toBe('d,new,a,c')

    // A refresh in the background fails silently: the rows stay and no failure is shown, unlike
    // after a failed `loadSessions`.
    service.on('GET /sessions', new Refusal(500))
    await session.refreshSessions()
    expect({ shown: listed(session), failure: session.listReads.failure }).toEqual({ shown: 'd,new,a,c', failure: '' })

    // A load that starts during a refresh wins, so the refresh that ends after it must not bring
    // its own rows back.
    const release = service.hold('GET /sessions')
    const late = session.refreshSessions()
    serveList(['newest'])
    await session.loadSessions()
    await release()
    await late
    expect(listed(session)).toBe('newest')
  })

  test('grows by the pages that the reader opens, not by what begins here', async () => {
    const { session, leave } = await mountSession()
    serveList(['a', 'b'], ['c', 'd'], ['e'])
    await session.loadSessions()
    // The local row makes three rows out of one opened page. The next load must still read one
    // page and show `new,a`; a count taken from the rows would read further.
    session.sessions = [sessionOf('new'), ...session.sessions]
    const pages = [
      ['new', 'a'],
      ['b', 'c'],
      ['d', 'e'],
    ]
    serveList(...pages)
    await session.loadSessions()
    expect(listed(session)).toBe('new,a')

    // It is read again before the next page has come.
    const opened = session.loadSessions(true)
    // Asking for more counts as opening a page at once, before its response is there. This reload
    // therefore reads two pages, `new,a` and `b,c`, and the older request must not add its rows to
    // them.
    serveList(...pages)
    await session.loadSessions()
    await opened
    expect(listed(session)).toBe('new,a,b,c')

    // The number of opened pages travels in the captured state: the new mount never asks for more,
    // yet its refresh reads two pages.
    const state = session.captureResume()!
    leave()
    const { session: returned } = await mountSession()
    returned.restoreResume(state)
    serveList(...pages)
    await returned.refreshSessions()
    expect(listed(returned)).toBe('new,a,b,c')
  })

  test('keeps a conversation that begins here while the list is read again', async () => {
    const { session } = await mountSession()
    service.on('GET /sessions', { sessions: [sessionOf('a')], has_more: false })
    await session.loadSessions()
    const release = service.hold('GET /sessions')
    const late = session.refreshSessions()
    // The response on its way does not know `begun`. Taking it as the whole list would make the
    // new conversation vanish until the next read.
    session.sessions = [sessionOf('begun'), ...session.sessions]
    await release()
    await late
    expect(session.sessions.map(({ id }) => id)).toEqual(['begun', 'a'])
  })

  test('a deletion does not wait for the list, which may take several reads', async () => {
    const { session } = await mountSession()
    service.on('GET /sessions', { sessions: [sessionOf('a'), sessionOf('b')], has_more: false })
    service.on('DELETE /sessions/a', undefined as never)
    await session.loadSessions()
    // The list read stays held until after the deletion. If `removeSession` waited for it, the
    // next line would never finish.
    const release = service.hold('GET /sessions')
    await session.removeSession('a')
    expect(session.sessions.map(({ id }) => id)).toEqual(['b'])
    await release()
  })

  test('a failure keeps the current list', async () => {
    const { session } = await mountSession()
    service.on('GET /sessions', new Refusal(500))
    await session.loadSessions()
    // The list has a failure text of its own, and `error` stays empty.
    expect({ failure: session.listReads.failure, loading: session.listReads.loading, error: session.error }).toEqual({
      failure: '本次请求未完成，暂时无法确认原因，请稍后重试。',
      loading: false,
      error: '',
    })
  })
})

describe('the list after a failure', () => {
  test('a retry repeats the search that failed, and does not append to the rows from before', async () => {
    const { session } = await mountSession()
    service.on('GET /sessions', { sessions: [sessionOf('a')], next_cursor: 'n', has_more: true })
    await session.loadSessions()
    service.on('GET /sessions', new Refusal(500))
    // The new search fails while the old rows still have a next page. `retry` must start the
    // search for `gold` from its first page, giving `b` alone; a retry that loaded more would give
    // `a,b`.
    session.search = 'gold'
    await session.loadSessions()
    service.on('GET /sessions', { sessions: [sessionOf('b')], next_cursor: null, has_more: false })
    await session.listReads.retry()
    expect(session.sessions.map(({ id }) => id)).toEqual(['b'])
  })
})

describe('opening', () => {
  test('shows the turns and follows the active run, applying each event once', async () => {
    const { session, log } = await mountSession()
    serve('a', { active_run_id: 'r2' }, { active_run: { ...running, created_at: '2025-03-01T00:59:00Z' } })
    await session.open('a')
    // Turn 1 supplies both messages and the finished run. `r2` is in no turn yet; it comes from
    // the snapshot's `active_run` and stands last.
    expect(session.entries.map((entry) => (entry.kind === 'message' ? entry.message.id : entry.run.id))).toEqual([
      'u1',
      'a1',
      'r1',
      'r2',
    ])
    expect(session.entries[2]).toMatchObject({
      run: { timeline: [{ id: 'text-snapshot:r1', content: 'assistant 1' }] },
    })
    // The values are plain objects that get replaced as a whole, not deep proxies, so changing one
    // in place would not update the page. Text deltas replace `runs` only, which is why `messages`
    // must still be the same object below.
    expect(isReactive(session.messages)).toBe(false)
    expect(isReactive(session.runs)).toBe(false)
    const { messages } = session
    await service.send('r2', { type: 'text_delta', seq: 1, delta: '涨' }, { type: 'text_delta', seq: 2, delta: '了' })
    expect(session.runs.get('r2')?.timeline[0].content).toBe('涨了')
    expect(session.messages).toBe(messages)
    expect(log).toEqual(['r2 text_delta 1', 'r2 text_delta 2'])
    expect(session.busy).toBe(true)
    // Even a full refresh keeps the open event stream; a second request here would mean that it
    // had reconnected.
    await session.refresh(true)
    expect(service.count('GET /runs/r2/events')).toBe(1)
  })

  test('another session ignores late responses for the first', async () => {
    const { session } = await mountSession()
    serve('a', { active_run_id: 'r2' }, { active_run: running })
    serve('b')
    await session.open('a')
    expect(service.isFollowed('r2')).toBe(true)
    // `a` is opened again with its response held, and `b` is opened meanwhile. The late response
    // must not bring `a` back, leave `loading` on or follow `r2` again.
    const release = service.hold('GET /sessions/a')
    const first = session.open('a')
    await session.open('b')
    await release()
    await first
    expect({ id: session.session?.id, loading: session.loading, isFollowed: service.isFollowed('r2') }).toEqual({
      id: 'b',
      loading: false,
      isFollowed: false,
    })
  })

  test('that fails keeps the stored draft and can be retried', async () => {
    const { session } = await mountSession()
    serve('a')
    await session.open('a')
    session.draft = 'half a thought'
    // Leaving `a` stores its text and gives the new conversation an empty composer. The second
    // mount finds the text again although `a` now answers 404, so a draft does not depend on its
    // session being readable.
    await session.newSession()
    expect(session.draft).toBe('')
    const { session: later } = await mountSession()
    service.on('GET /sessions/a', new Refusal(404, { error_code: 'session_not_found' }))
    await later.open('a')
    expect(later).toMatchObject({ sessionUnavailable: true, draft: 'half a thought', loading: false })
    expect(later.error).toBe('会话不存在或已被删除，请返回会话列表。')
  })

  test.each([
    ['is listed as it is', 1, 1],
    ['has changed since it was listed', 2, 2],
  ])('reads the turns of a session that %s %i times, and misses none', async (_, count, revision) => {
    const { session } = await mountSession()
    const served = serve('a', { activity: { revision: 1, completion_seq: 1 } })
    // The list knows `a` at revision 1. If the session's own response says the same, one read of
    // the turns is enough. If it says 2, a turn may have ended after the turns were read, so they
    // are read once more and turn 2 appears.
    service.on('GET /sessions', { sessions: [served.session], next_cursor: null, has_more: false })
    await session.loadSessions()
    service.on('GET /sessions/a', async () => {
      await Promise.resolve()
      // While the session is being read, the agent has answered another message.
      if (revision === 2) served.turns = [turnOf(1), turnOf(2)]
      return snapshotOf({ ...served.session, activity: { revision, completion_seq: revision } })
    })
    await session.open('a')
    expect(service.count('GET /sessions/a/turns')).toBe(count)
    expect(session.turns).toHaveLength(revision)
  })

  test('shows a queued message once that begins meanwhile, and the same text that still waits', async () => {
    const { session } = await mountSession()
    const served = serve('a', { active_run_id: 'r2' })
    served.turns = [turnOf(1), turnOf(2)]
    // Turns 3 and 4 arrive during the read, while the queue holds `user 3`, `user 2` and `user 3`
    // again. `q0` has become turn 3 and is dropped. `q1` only shares its text with turn 2, which
    // was there before, and `q2` repeats a text whose turn is already matched to `q0`, so both
    // still wait.
    const messages = ['user 3', 'user 2', 'user 3'].map((text, at) => ({ id: `q${at}`, text }))
    service.on('GET /sessions/a', () => {
      served.turns = [turnOf(1), turnOf(2), turnOf(3), turnOf(4)]
      return snapshotOf(served.session, { queue: { messages, paused: false } as never })
    })
    await session.open('a')
    expect(session.turns).toHaveLength(4)
    expect(session.queue.messages.map(({ id }) => id)).toEqual(['q1', 'q2'])
  })

  test('is done with once the conversation is deleted, even if it could not be loaded', async () => {
    const { session } = await mountSession()
    service.on('GET /sessions/a', new Refusal(503)).on('DELETE /sessions/a', undefined as never)
    await session.open('a')
    // Deletion has to end the composer's tie to `a` and also remove the error that the failed load
    // left.
    await session.removeSession('a')
    expect({ id: session.composerSessionId, error: session.error }).toEqual({ id: null, error: '' })
  })

  test('gives up when the path keeps changing', async () => {
    const { session } = await mountSession()
    serve('a')
    // The revision `other` never equals the session's, so the turns always seem to belong to
    // another path. After three reads the opening ends with an error instead of trying forever.
    service.on('GET /sessions/a/turns', { path_revision: 'other', turns: [] })
    await session.open('a')
    expect(session.error).toBe('会话路径正在变化，请稍后重试。')
    expect(service.count('GET /sessions/a/turns')).toBe(3)
  })
})

describe('a refresh', () => {
  type Served = ReturnType<typeof serve>
  // Both marks are equal, so nothing is unread and marking as read does not interfere with the
  // counts.
  const activity = (completion_seq: number) => ({ completion_seq, read_completion_seq: completion_seq })

  // The number is how often the turns are read after the change. A new path, a new completion or a
  // different active run makes the loaded turns stale; an unchanged session or a running copy does
  // not.
  test.each<[string, number, (served: Served, session: ConversationSession) => unknown]>([
    ['nothing new', 0, () => {}],
    ['the whole is asked for', 1, (_, session) => session.refresh(true)],
    ['another path', 1, (served) => (served.session = { ...served.session, path_revision: '2' })],
    ['a turn finished elsewhere', 1, (served) => (served.session = { ...served.session, activity: activity(2) })],
    [
      'the active run is gone',
      1,
      (served) => Object.assign(served, { session: { ...served.session, active_run_id: null }, rest: {} }),
    ],
    [
      'another run began',
      1,
      (served) => {
        served.session = { ...served.session, active_run_id: 'r3' }
        served.rest = { active_run: { id: 'r3', status: 'running' } }
      },
    ],
    ['a copy is being made', 0, (served) => (served.rest = { active_run: { ...running, session_operation: 'clone' } })],
  ])('%s: turns are read %i times', async (_, count, change) => {
    const { session } = await mountSession()
    const served = serve('a', { active_run_id: 'r2', activity: activity(1) }, { active_run: running })
    served.turns = [turnOf(1), turnOf(2, { runs: [running] })]
    await session.open('a')
    const before = service.count('GET /sessions/a/turns')
    await (change(served, session) as Promise<void> | undefined)
    // The row that calls `refresh(true)` has read the turns by now, and another refresh would blur
    // its count. The rows that only change the service's data need this call.
    if (service.count('GET /sessions/a/turns') === before) await session.refresh()
    expect(service.count('GET /sessions/a/turns') - before).toBe(count)
  })

  test('after a run ended reloads the turns until it succeeds', async () => {
    const { session } = await mountSession()
    serve('a', { active_run_id: 'r2' }, { active_run: running })
    await session.open('a')
    // The reload that follows the run's end fails here. It reports no error and remains due, so
    // the periodic reads try again.
    service.on('GET /sessions/a', new Refusal(503))
    await service.send('r2', { type: 'text_delta', seq: 1, delta: 'x' }, { type: 'completed', seq: 2 })
    expect({ status: session.runs.get('r2')?.status, error: session.error, turnCount: session.turns.length }).toEqual({
      status: 'completed',
      error: '',
      turnCount: 1,
    })
    // The service may take a moment to notice.
    serve('a', { active_run_id: 'r2' }, { active_run: { ...running, last_seq: 2 } })
    await settle(3000)
    // The service still calls `r2` running. The status from the `completed` event must not go
    // back, and the turns do not yet count as reloaded.
    expect({ turnCount: session.turns.length, status: session.runs.get('r2')?.status }).toEqual({
      turnCount: 1,
      status: 'completed',
    })
    // Without an active run and with completion 2, the next read brings turn 2, and only then is
    // the session no longer busy.
    serve('a', { activity: { completion_seq: 2 } }).turns = [turnOf(1), turnOf(2)]
    await settle(3000)
    expect({ turnCount: session.turns.length, busy: session.busy }).toEqual({ turnCount: 2, busy: false })
  })

  test('keeps the newer value of each field', async () => {
    const question = {
      id: 'q',
      session_id: 'a',
      path_id: 'p',
      run_id: 'r2',
      version: 2,
      status: 'answered' as const,
      questions: [],
    }
    const context = (revision: number) => ({ state: `state ${revision}`, revision })
    const user_inputs = { requests: [question], blocked: false }
    const rest = { active_run: running, user_inputs, context: context(5) }
    const served = serve('a', { active_run_id: 'r2', activity: { revision: 4 } }, rest)
    const { session } = await mountSession()
    await session.open('a')
    await service.send(
      'r2',
      { type: 'text_delta', seq: 1, delta: 'live' },
      { type: 'steering_applied', seq: 2, text: 'go' },
    )
    // This response is older in parts: activity 3 against 4, context 4 against 5, and a question
    // still pending that is known as answered in the same version. Those keep the value already
    // held, while the new title and `blocked` are taken over.
    served.session = { ...served.session, title: 'new', activity: { revision: 3 } }
    served.rest = {
      ...rest,
      context: context(4),
      user_inputs: { requests: [{ ...question, status: 'pending' }], blocked: true },
    }
    await session.refresh()
    expect(session).toMatchObject({
      session: { title: 'new', activity: { revision: 4 } },
      context: { revision: 5 },
      inputs: [{ status: 'answered' }],
      blocked: true,
    })
    // The snapshot's run stands at event 0, behind the two applied ones, so it must not replace
    // the live timeline.
    expect(session.runs.get('r2')).toMatchObject({ last_seq: 2, timeline: [{ content: 'live' }] })
    // Two messages belong to turn 1; the third is the steering text `go`, which no served turn
    // contains and a refresh must not lose.
    expect(session.messages.length).toBe(3)
    // Versions compare only within one path. After the path changes, the served values win
    // although they are lower: context 4 replaces 5, and the question is pending again.
    served.session = { ...served.session, path_revision: '2' }
    await session.refresh()
    expect(session).toMatchObject({ context: { revision: 4 }, inputs: [{ status: 'pending' }], needsInputAnswer: true })
    expect(session.messages.length).toBe(3)
  })

  test('is superseded by a later refresh and by user actions', async () => {
    const { session } = await mountSession()
    const served = serve('a', { title: 'old' })
    await session.open('a')
    service.on('POST /sessions/a/queue/resume', {})
    // In both rounds the held refresh starts first and ends last. The competing call, be it a
    // refresh or a user action, reads the session as well, and its title must remain.
    for (const [title, next] of [
      ['second', () => session.refresh()],
      ['third', () => session.resumeQueue()],
    ] as const) {
      const release = service.hold('GET /sessions/a')
      const refresh = session.refresh()
      service.on('GET /sessions/a', () => snapshotOf({ ...served.session, title }))
      await next()
      await release()
      await refresh
      expect(session.session?.title).toBe(title)
    }
  })

  test('that started before an answer does not overwrite the questions', async () => {
    const { session } = await mountSession()
    serve('a', { active_run_id: 'r2' }, { active_run: running })
    await session.open('a')
    const release = service.hold('GET /sessions/a')
    const refresh = session.refresh()
    // The question arrives by event while a snapshot without it is on its way. Applying that
    // snapshot's questions would remove the card that the user has to answer.
    const input = { id: 'q', version: 1, status: 'pending', questions: [] }
    await service.send('r2', { type: 'user_input_requested', seq: 1, user_input: input })
    await release()
    await refresh
    expect(session.inputs).toMatchObject([{ id: 'q', status: 'pending' }])
  })

  test('runs every 3 s while busy, every 15 s otherwise, and never after unmount', async () => {
    const { session, leave } = await mountSession()
    serve('a')
    await session.open('a')
    const reads = () => service.count('GET /sessions/a')
    expect(reads()).toBe(1)
    // Nothing is read up to 14.9 s; the next read falls between that and 15.1 s.
    await settle(14_900)
    expect(reads()).toBe(1)
    await settle(200)
    expect(reads()).toBe(2)
    serve('a', { active_run_id: 'r2' }, { active_run: running }).turns = [turnOf(2, { runs: [running] })]
    // The page is still on the slow interval and learns of `r2` only with its next read. The count
    // taken after this wait is therefore the base for the 3 s interval.
    await settle(15_000)
    const busy = reads()
    await settle(3100)
    expect(reads() - busy).toBe(1)
    expect(session.busy).toBe(true)
    // Unmounting must end both the timer and the event stream; a minute later there is no further
    // read.
    leave()
    await settle(60_000)
    expect(reads() - busy).toBe(1)
    expect(service.isFollowed('r2')).toBe(false)
  })
})

// Neither value is one of the usual final statuses. Since the session names no active run, the run
// still counts as ended; otherwise the page would stay busy and read the turns again and again.
test.each(['expired', undefined])('an old run that ended as %s keeps nobody waiting', async (status) => {
  const { session } = await mountSession()
  const served = serve('a', { active_run_id: 'r2' }, { active_run: running })
  await session.open('a')
  served.session = sessionOf('a')
  served.rest = {}
  served.turns = [turnOf(1), turnOf(2, { runs: [{ id: 'r2', status }] })]
  await session.refresh()
  expect(session.busy).toBe(false)
  const turnReads = service.count('GET /sessions/a/turns')
  await settle(60_000)
  expect(service.count('GET /sessions/a/turns')).toBe(turnReads)
})

test('an active run is at work, whatever the service calls that', async () => {
  const { session } = await mountSession()
  // Being the session's active run decides, not the status text: `thinking` is shown as `running`.
  serve('a', { active_run_id: 'r2' }, { active_run: { ...running, status: 'thinking' } })
  await session.open('a')
  expect({ busy: session.busy, status: session.runs.get('r2')?.status }).toEqual({ busy: true, status: 'running' })
})

test('a lost connection is shown on its run until it recovers, and then goes on after the last event', async () => {
  const { session } = await mountSession()
  // The snapshot already covers events up to 5, so event 6 is the next one to apply after the
  // connection returns.
  serve('a', { active_run_id: 'r2' }, { active_run: { ...running, last_seq: 5 } })
  service.on('GET /runs/r2/events', new Refusal(502))
  await session.open('a')
  await settle(3000)
  expect(session.connectionError).toBe('实时消息暂时无法读取，请稍后重新打开会话查看；任务仍可能在后台执行。')
  // The stream answers again from here. The message must go away through the automatic
  // reconnection, without the user dismissing it.
  service.forget('GET /runs/r2/events')
  await settle(3000)
  expect(session.connectionError).toBe('')
  await service.send('r2', { type: 'text_delta', seq: 6, delta: '涨' })
  expect(session.runs.get('r2')?.timeline.at(-1)?.content).toBe('涨')
})

describe('an answer counts as read', () => {
  test('and a turn that ended at that moment is still loaded', async () => {
    const read = { revision: 1, completion_seq: 1, last_completion: { status: 'completed', root_turn_id: 'r1' } }
    const { session } = await mountSession()
    const served = serve('a', { activity: read })
    // The response to the read mark already tells of completion 2, whose turn is not loaded. If
    // the activity were merely stored, the next refresh would see no difference and skip the
    // turns, and turn 2 would stay missing.
    const next = { ...read, revision: 3, completion_seq: 2, read_completion_seq: 1 }
    service.on('POST /sessions/a/read', { activity: next })
    await session.open('a')
    await settle()
    Object.assign(served, { session: { ...served.session, activity: next }, turns: [turnOf(1), turnOf(2)] })
    await session.refresh()
    expect(session.turns).toHaveLength(2)
  })

  // Completion 4 is unread because the read mark stands at 3.
  const activity = { revision: 1, completion_seq: 4, read_completion_seq: 3 }
  const finished = (status: string) => ({ ...activity, last_completion: { status, root_turn_id: 'r1' } })

  test('while it is visible and matches the displayed result', async () => {
    service.on('POST /sessions/a/read', { activity: { ...finished('completed'), revision: 2, read_completion_seq: 4 } })
    const { session } = await mountSession()
    const served = serve('a', { activity: finished('failed') })
    // One condition is missing at a time. First the window has focus, but the last completion says
    // `failed` and does not match the result on display. Then they match, but the focus is gone.
    // Only when both hold is the mark sent.
    await session.open('a')
    served.session = { ...served.session, activity: finished('completed') }
    page.focus(false)
    await session.refresh(true)
    expect(service.count('POST /sessions/a/read')).toBe(0)
    page.focus(true)
    await settle()
    expect(service.last('POST /sessions/a/read')?.body).toEqual({ completion_seq: 4 })
    expect(session.session?.activity?.read_completion_seq).toBe(4)
    // The read mark has reached 4, so regaining focus has nothing left to send.
    page.focus(true)
    expect(service.count('POST /sessions/a/read')).toBe(1)
  })
})

test('older turns are prepended; jumping to the latest takes one step', async () => {
  const { session } = await mountSession()
  const served = serve('a')
  // The cursor on the first turn tells that older ones exist. Turn 20 comes without one, so
  // `hasOlder` turns false.
  served.turns = [turnOf(21, { before_cursor: 'b21' })]
  await session.open('a')
  service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(20)] })
  await session.loadOlder()
  expect(session.turns.map(({ ordinal }) => ordinal)).toEqual([20, 21])
  expect(session.hasOlder).toBe(false)
  // Turn 30 does not adjoin 20 and 21. The window is replaced, because appending would hide the
  // gap from 22 to 29.
  serve('a').turns = [turnOf(30)]
  await session.jumpLatest()
  expect(session.turns.map(({ ordinal }) => ordinal)).toEqual([30])
})

test('the steps before a question are loaded automatically, once', async () => {
  const { session } = await mountSession()
  const question = { id: 'q', session_id: 'a', run_id: 'r1', version: 1, status: 'pending' as const, questions: [] }
  const served = serve('a', {}, { user_inputs: { requests: [question], blocked: true } })
  served.turns = [turnOf(1, { runs: [{ id: 'r1', status: 'suspended', process_count: 2 }] })]
  const step = { id: 'thinking-1', kind: 'thinking', content: 'hm', status: 'completed', duration_ms: null }
  // `has_more` false ends the loading, although one step came and `process_count` says 2.
  const segments = [{ run_id: 'r1', timeline: [], process: [step] }]
  service.on('GET /sessions/a/turns/r1/process', { path_revision: '1', root_turn_id: 'r1', segments, has_more: false })
  await session.open('a')
  // This spans a periodic refresh, which must not request the steps a second time.
  await settle(20_000)
  expect(session.runs.get('r1')).toMatchObject({
    process: [{ content: 'hm' }],
    process_loaded: true,
    process_loading: false,
  })
  expect(service.count('GET /sessions/a/turns/r1/process')).toBe(1)
})

test('a remounted page resumes its state; another user gets none of it', async () => {
  const first = await mountSession()
  serve('a', { active_run_id: 'r2' }, { active_run: running })
  await first.session.open('a')
  await service.send('r2', { type: 'text_delta', seq: 1, delta: 'one' })
  const state = first.session.captureResume()!
  first.leave()
  const { session } = await mountSession()
  // A state of another owner is refused before anything is taken from it.
  expect(session.restoreResume({ ...state, ownerId: 'u2' })).toBe(false)
  expect(session.restoreResume(state)).toBe(true)
  expect(session.runs.get('r2')?.timeline[0].content).toBe('one')
  await session.resume()
  // Event 1 is delivered again after the reconnection. The resumed run has already applied it, so
  // only ` two` is added; applying both would give `oneone two`.
  await service.send('r2', { type: 'text_delta', seq: 1, delta: 'one' }, { type: 'text_delta', seq: 2, delta: ' two' })
  expect(session.runs.get('r2')?.timeline[0].content).toBe('one two')
})

test('a page that is remounted without the conversation that failed to load tries it again', async () => {
  const first = await mountSession()
  service.on('GET /sessions/a', new Refusal(503))
  await first.session.open('a')
  // Capturing has to work after a failed load too: the state keeps which conversation was wanted,
  // and `resume` opens it on the next mount.
  const state = first.session.captureResume()!
  first.leave()
  const { session } = await mountSession()
  session.restoreResume(state)
  serve('a')
  await session.resume()
  expect(session.session?.id).toBe('a')
})

test('signing out clears all state and ignores pending responses', async () => {
  const { session } = await mountSession()
  serve('a', { active_run_id: 'r2' }, { active_run: running })
  await session.open('a')
  // The full refresh is still pending when the state is cleared; its response must not fill the
  // page again for whoever comes next.
  const release = service.hold('GET /sessions/a')
  const refresh = session.refresh(true)
  session.clear()
  await release()
  await refresh
  expect(session).toMatchObject({ session: null, messages: [], sessions: [], draft: '', busy: false, error: '' })
  expect(service.isFollowed('r2')).toBe(false)
})

test('what the last window left unsent also comes back where a conversation opened before it could be read', async () => {
  const message = { sessionId: 'a', draftId: null, record: { draft: 'half a question' } }
  // The mock reads this variable at the time of the call: the first read finds nothing, a read
  // after the reassignment below finds the message.
  let kept = new Map<string, unknown>()
  let open = (_isLate: boolean) => {}
  const isLate = new Promise<boolean>((resolve) => (open = resolve))
  // `vi.doMock` is not hoisted and affects only modules imported after it, which is why the
  // composer store is imported dynamically below.
  vi.doMock('@/renderer/research/foundation/unsaved-texts', () => ({
    keepUnsavedText() {},
    dropUnsavedText() {},
    readUnsavedTexts: async () => kept,
    unsavedTextsCameLate: () => isLate,
  }))
  onTestFinished(() => void vi.doUnmock('@/renderer/research/foundation/unsaved-texts'))
  serve('a')
  const { session } = await mountSession()
  const { restoreUnsentMessages } = await import('../drafts/composer-store')
  await restoreUnsentMessages('u1')
  await session.open('a')
  // The text turns up when `a` is already open with an empty composer. Resolving the promise with
  // true announces it, and the draft must then appear without `a` being opened again.
  kept = new Map([['message:u1:a', message]])
  open(true)
  await settle()
  expect(session.draft).toBe('half a question')
})
