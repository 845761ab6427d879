/*
 * Tests what becomes of the message that starts a conversation: its draft turns into a session, or
 * keeps the message when sending fails. Each test mounts a session against a fake service, sets
 * the reply to `START`, submits, and checks both the visible state and the requests made. Holding
 * `START` opens the gap between sending and response, in which the tests type, switch conversation
 * or sign out. A second mount stands for a reload and shows what was stored.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { openWindow, Refusal, sessionOf, settle, turnOf, type Service } from '../testing/helpers'
import { mountReady, SEND, serveConversation, START, unsent } from '../testing/messages'

let service: Service
// The conversations can be served only after `openWindow` has supplied the service for this test.
beforeEach(async () => {
  ;({ service } = await openWindow())
  serveConversation(service, 'a')
  serveConversation(service, 'b')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe('the first message of a new conversation', () => {
  // The session has the id of the served conversation a, so opening a and creating it lead to the
  // same place.
  const started = { session: sessionOf('a'), submission: { run_id: 'r2' } }

  test('creates its session, and the draft becomes that session', async () => {
    const { session, log } = await mountReady()
    await session.newSession('d1')
    service.on(START, started)
    session.draft = 'hello'
    const sent = session.submit()
    await settle()
    await sent
    expect(session).toMatchObject({ session: { id: 'a' }, composerSessionId: 'a', draftId: 'd1', snapshots: [] })
    expect(log).toEqual(['to /chat?draft=d1', 'begin', 'to /chat/a'])
    // Counted before the draft is opened again: its link leads back to session a, which is still
    // showing, so no further read may happen.
    const reads = service.count('GET /sessions/a')
    await session.newSession('d1')
    expect({ id: session.session?.id, reads: service.count('GET /sessions/a') }).toEqual({ id: 'a', reads })
    // The new mount has nothing in memory, so it can get from d1 to a only through the stored
    // link.
    const { session: later, log: laterLog } = await mountReady()
    await later.newSession('d1')
    expect({ id: later.session?.id, laterLog }).toEqual({ id: 'a', laterLog: ['to /chat/a'] })
  })

  test.each([500, 422])(
    'that failed with %i stays in its draft when another question is asked beside it',
    async (status) => {
      const { session } = await mountReady()
      await session.newSession('d1')
      service.on(START, new Refusal(status))
      session.draft = 'one'
      await session.submit()
      const [{ request_id }] = session.snapshots
      service.on(START, started)
      // The failed message stays behind in d1. The second one moves to a draft of its own, and so
      // creates the session without taking the first along.
      session.draft = 'two'
      await session.submit()
      expect({ id: session.session?.id, unsent: unsent(session), text: service.last(START)?.body.text }).toEqual({
        id: 'a',
        unsent: [],
        text: 'two',
      })
      // Without an id, the draft that still holds an unsent message comes back. The same
      // `request_id` shows that it is the original message and not a copy.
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
      const { session } = await mountReady()
      await session.newSession('d1')
      // The first message succeeds but late, while the one sent inside conversation a is refused
      // and has to survive as a failed snapshot.
      service.on(START, started).on(SEND, new Refusal(422))
      const release = service.hold(START)
      session.draft = 'hello'
      const sent = session.submit()
      await settle()
      session.draft = 'typed in the draft'
      // Conversation a is opened before the response has linked d1 to it, so for a while both have
      // a text of their own.
      await session.open('a')
      session.draft = 'refused'
      await session.submit()
      session.draft = 'typed in the conversation'
      // Decides which of the two is showing when the response comes. The expected result is the
      // same for both.
      if (place === 'draft') await session.newSession('d1')
      await release()
      await sent
      await settle()
      // The conversation's text comes first, then the draft's after a blank line. The accepted
      // "hello" is in neither list.
      const expected = { draft: 'typed in the conversation\n\ntyped in the draft', unsent: ['refused failed'] }
      expect({ draft: session.draft, unsent: unsent(session) }).toEqual(expected)
      const { session: later } = await mountReady('a')
      expect({ draft: later.draft, unsent: unsent(later) }).toEqual(expected)
    },
  )

  test('that is sent again long after it created its conversation shows the turn as it is by now', async () => {
    const { session } = await mountReady()
    service.on(START, new Refusal(504))
    session.draft = 'hello'
    await session.submit()
    // r3 continues r1 and has completed. The turn must therefore show under the id r1 with the
    // status completed, although r1 itself is still suspended.
    const runs = [
      { id: 'r1', status: 'suspended', created_at: '2025-03-01T00:10:00Z' },
      { id: 'r3', status: 'completed', created_at: '2025-03-01T00:20:00Z', root_turn_id: 'r1' },
    ]
    service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1, { runs })] })
    service.on(START, { ...started, submission: { run_id: 'r1' } })
    // Passing the held snapshot sends that message again instead of the composer's text.
    await session.submit('queue', session.snapshots[0])
    expect(session.entries.at(-1)).toMatchObject({ run: { id: 'r1', status: 'completed' } })
    // Its events would make the first run the latest again.
    expect(service.count('GET /runs/r1/events')).toBe(0)
  })

  test('that is sent again is followed by what is sent meanwhile', async () => {
    const { session } = await mountReady()
    service.on(START, new Refusal(504)).on(SEND, {})
    session.draft = 'one'
    await session.submit()
    service.on(START, started)
    const release = service.hold(START)
    void session.submit('queue', session.snapshots[0])
    await settle()
    // Written while the repeated first message is still under way. It has to wait for the session
    // and then go out through `SEND`, since another `START` would create a second conversation.
    session.draft = 'two'
    void session.submit()
    await release()
    await settle(200)
    expect({ text: service.last(SEND)?.body.text, draft: session.draft, error: session.error }).toEqual({
      text: 'two',
      draft: '',
      error: '',
    })
  })

  test('that is unconfirmed is sent again before the one that was written after it', async () => {
    const { session } = await mountReady()
    service.on(START, new Refusal(504)).on(SEND, {})
    const release = service.hold(START)
    // Both are submitted while `START` is held, so "two" waits behind "one". When "one" ends
    // unconfirmed, "two" is marked as failed.
    for (const text of ['one', 'two']) {
      session.draft = text
      void session.submit()
    }
    await release()
    await settle()
    expect(unsent(session)).toEqual(['one uncertain', 'two failed'])
    service.on(START, started)
    const [one, two] = session.snapshots
    await session.submit('queue', two)
    // The single request is the first attempt of "one". Trying "two" ahead of it has sent nothing.
    expect(service.count(START)).toBe(1)
    await session.submit('queue', one)
    // "one" has left the list by now, so the first snapshot is "two", which goes into the created
    // session.
    await session.submit('queue', session.snapshots[0])
    expect({ id: session.session?.id, unsent: unsent(session), next: service.last(SEND)?.body.text }).toEqual({
      id: 'a',
      unsent: [],
      next: 'two',
    })
  })

  test('that are left in several drafts come back one after the other, and then an empty one', async () => {
    const { session } = await mountReady('a')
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
    // Coming from a conversation, the first press returns to the draft written last. The next
    // gives an empty one, and further presses go on with d1 and d2.
    expect(found).toEqual(['d3', '', 'd1', 'd2'])
  })

  test('is found again until it is sent, also after a reload', async () => {
    const { session } = await mountReady()
    await session.newSession('d1')
    session.draft = 'half a question'
    await session.open('a')
    const { session: later } = await mountReady('a')
    await later.newSession()
    expect({ draftId: later.draftId, draft: later.draft }).toEqual({ draftId: 'd1', draft: 'half a question' })
    service.on(START, new Refusal(422))
    await later.submit()
    await later.newSession()
    // From a draft whose message has failed, a new conversation must be a different draft without
    // that message.
    expect(later.draftId).not.toBe('d1')
    expect(later.snapshots).toEqual([])
    await later.open('a')
    // Coming from conversation a instead, the same call leads back to d1 and its failed message.
    await later.newSession()
    expect({ draftId: later.draftId, unsent: unsent(later) }).toEqual({
      draftId: 'd1',
      unsent: ['half a question failed'],
    })
  })

  test('that arrives after the page moved on only shows in the list', async () => {
    const { session, log } = await mountReady()
    service.on(START, started)
    const release = service.hold(START)
    session.draft = 'hello'
    const sent = session.submit()
    await settle()
    // Moves on while the response is pending, so the arrival finds another conversation on the
    // screen.
    await session.open('b')
    await release()
    await sent
    expect(session.session?.id).toBe('b')
    expect(session.sessions.map(({ id }) => id)).toEqual(['a'])
    // The late response adds no navigation. The user stays in b, and the new session is merely put
    // in the list.
    expect(log).toEqual(['begin'])
  })

  test('takes a file along that is still being attached in its draft, when another conversation is shown', async () => {
    const { session } = await mountReady()
    await session.newSession('d1')
    service.on(START, started)
    const release = service.hold(START)
    session.draft = 'hello'
    const sent = session.submit()
    await settle()
    // The upload keeps the scope in which it began, even after d1 has become session a.
    const scope = { userId: 'u1', sessionId: null, draftId: 'd1' }
    const file = { request_id: 'f1', name: 'a.csv', size: 1, progress: 0 }
    session.persistUploads(scope, [{ ...file, status: 'uploading' }], [])
    await session.open('b')
    await release()
    await sent
    // Reported under the old draft scope once the session exists. It must replace the uploading
    // entry in a rather than bring d1 back or add a second file.
    session.persistUploads(scope, [{ ...file, status: 'ready' }], [])
    await session.newSession()
    // The new composer belongs to no session, so the file must not turn up here.
    expect(session.composerSessionId).toBeNull()
    await session.open('a')
    expect(session.uploadDrafts).toMatchObject([{ name: 'a.csv', status: 'ready' }])
  })

  test('that arrives after the user signed out changes nothing', async () => {
    const { session, user } = await mountReady()
    service.on(START, started)
    const release = service.hold(START)
    session.draft = 'hello'
    const sent = session.submit()
    await settle()
    // Signing out clears the state and removes the user before the response comes. Listing the
    // session after that would show it to whoever signs in next.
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
