/*
 * Checks how requests to the agent wait for texts that are still being saved. Each test gets a new
 * window and a fake service, mounts conversation `a`, registers a slow save through
 * `mountWithText`, and then moves time on with `settle` while counting what reached the service. A
 * request is held until the save ends or ten seconds pass, and a stop or a cancel can end that
 * wait. The last test covers the opposite direction, where the texts are held back until the fate
 * of a message is known.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ConversationSession } from '../contract'
import { openWindow, Refusal, sessionOf, settle, snapshotOf, turnOf, type Service } from '../testing/helpers'
import { mountReady, SEND, serveConversation, START, unsent } from '../testing/messages'

const ABORT = 'POST /sessions/a/abort'
const RESEND = 'POST /sessions/a/messages/u1/resend'
const ANSWER = 'POST /sessions/a/user-inputs/q/answer'
const message = { id: 'u1', role: 'user', content: 'old' } as const
const question = { id: 'q', session_id: 'a', path_id: 'p', run_id: 'r1', version: 3, questions: [] }

/**
 * The three kinds of request that must wait, each with the route it ends up on, so the shared
 * tests can count arrivals there.
 */
const REQUESTS: [string, string, (session: ConversationSession) => Promise<unknown>][] = [
  [
    'a message',
    SEND,
    (session) => {
      session.draft = 'buy?'
      return session.submit()
    },
  ],
  ['an edited message', RESEND, (session) => session.edit(message, 'new')],
  ['an answer', ANSWER, (session) => session.answer({ ...question, status: 'pending' }, {}, 'id')],
]

let service: Service
beforeEach(async () => {
  ;({ service } = await openWindow())
  serveConversation(service, 'a')
  serveConversation(service, 'b')
  service
    .on(SEND, {})
    .on(RESEND, {})
    .on(ANSWER, { request: { ...question, status: 'answered' } })
    .on(ABORT, undefined as never)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** A page with a text whose save takes this long. */
async function mountWithText(saveMs: number, route: string) {
  // An answer needs a pending question in the conversation, and the service must report it before
  // the page mounts and reads it.
  if (route === ANSWER) {
    const user_inputs = { requests: [{ ...question, status: 'pending' as const }], blocked: true }
    service
      .on('GET /sessions/a', snapshotOf(sessionOf('a'), { user_inputs }))
      .on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1)] })
  }
  const { session } = await mountReady('a')
  const { isAgentAsked, saveForAgent } = await import('@/renderer/research/foundation/open-texts')
  // The save rejects when its time is up, so a request that goes out afterwards also shows that a
  // failed save does not block it.
  saveForAgent(() => new Promise((_, fail) => setTimeout(fail, saveMs)))
  return { session, isAgentAsked }
}

test.each(REQUESTS)('%s goes out once the open texts are saved, also when it was left', async (_, route, ask) => {
  const { session, isAgentAsked } = await mountWithText(4000, route)
  const done = ask(session)
  await settle(3900)
  // Leaving at 3900 ms falls inside the 4000 ms wait. The request must still go to conversation
  // `a` after the next 200 ms.
  await session.open('b')
  expect({ sent: service.count(route), isHeld: isAgentAsked() }).toEqual({ sent: 0, isHeld: true })
  await settle(200)
  await done
  expect({ sent: service.count(route), isHeld: isAgentAsked() }).toEqual({ sent: 1, isHeld: false })
})

test('a save that hangs holds a message back for ten seconds, unless it is taken back', async () => {
  const { session, isAgentAsked } = await mountWithText(60_000, SEND)
  session.draft = 'sell?'
  void session.submit()
  // The message is still waiting, so it is dropped on the page and stops holding the texts.
  await session.cancelQueued(session.snapshots[0].request_id)
  await settle()
  expect(isAgentAsked()).toBe(false)
  session.draft = 'buy?'
  void session.submit()
  // 9900 ms is just short of the limit and the next 200 ms pass it, while the save itself would
  // take 60 seconds.
  await settle(9900)
  expect(unsent(session)).toEqual(['buy? waiting'])
  await settle(200)
  expect(service.count(SEND)).toBe(1)
})

test.each(REQUESTS)('%s that still waits for them does not follow a stop', async (_, route, ask) => {
  const { session } = await mountWithText(4000, route)
  void ask(session)
  await settle()
  await session.stop()
  expect(service.count(ABORT)).toBe(1)
  // This is well past both the 4-second save and the ten-second limit, so a request that was
  // merely delayed would show up here.
  await settle(20_000)
  expect(service.count(route)).toBe(0)
  if (route === RESEND) expect(session.unsentEdit(message)).toBe('new')
})

test('a new conversation that was left while its message waited, and is opened before the response, shows it once', async () => {
  const { session } = await mountWithText(1000, SEND)
  service
    .on(START, { session: sessionOf('b'), submission: { run_id: 'r1' } })
    .on('GET /sessions/b/turns', { path_revision: '1', turns: [turnOf(1)] })
  const respond = service.hold(START)
  await session.newSession('d1')
  session.draft = 'user 1'
  void session.submit()
  await session.open('a')
  await settle(1000)
  await session.open('b')
  // Further reads of `b` get no answer, so the message has to be matched with the turns already
  // read when the response to the start arrives.
  service.hold('GET /sessions/b')
  await respond()
  expect({ sent: service.count(START), left: session.snapshots }).toEqual({ sent: 1, left: [] })
})

test('a message that may have arrived stays so when a stop ends its wait for another attempt', async () => {
  const { session } = await mountWithText(4000, SEND)
  service.on(SEND, new Refusal(504))
  session.draft = 'buy?'
  void session.submit()
  await settle(5000)
  const [uncertain] = session.snapshots
  // The second attempt waits for the texts again, but its copy counts as sending, not waiting.
  // That is why the cancel below leaves it in place.
  void session.submit('queue', uncertain)
  await settle()
  await session.cancelQueued(uncertain.request_id)
  expect(unsent(session)).toEqual(['buy? sending'])
  await session.stop()
  await settle(5000)
  // The stop restores the uncertain copy instead of marking it failed, because the first attempt
  // may have arrived.
  expect({ left: session.snapshots, sent: service.count(SEND) }).toEqual({ left: [uncertain], sent: 1 })
})

test('texts are held back until the conversation shows what has come of a message, whatever its response', async () => {
  const { session, isAgentAsked } = await mountWithText(0, SEND)
  const isHeldAfter = async (ms: number) => {
    await settle(ms)
    return isAgentAsked()
  }
  const say = (text: string) => {
    session.draft = text
    void session.submit()
  }
  service.on(SEND, new Refusal(504))
  const read = service.hold('GET /sessions/a')
  say('the response is lost')
  // The 504 alone does not release the texts; the read of the conversation does.
  expect(await isHeldAfter(2000)).toBe(true)
  await read()
  expect(await isHeldAfter(0)).toBe(false)

  service.hold(SEND)
  say('no response')
  expect(await isHeldAfter(2000)).toBe(true)
  // The content equals the text just sent, which lets the refresh recognise the message while its
  // own request is still unanswered.
  const said = { id: 'u2', role: 'user', content: 'no response' } as const
  service.on('GET /sessions/a/turns', { path_revision: '1', turns: [turnOf(1), turnOf(2, { messages: [said] })] })
  await session.refresh(true)
  expect(await isHeldAfter(0)).toBe(false)
})
