/*
 * Checks that a page of turns arriving late does not wipe text already streamed from a run. Both
 * tests hold the turns request, stream a first delta, release the page and then stream a second
 * delta, which must join the first.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ConversationSession } from '../contract'
import { mountSession, openWindow, sessionOf, settle, snapshotOf, turnOf, type Service } from '../testing/helpers'

let service: Service
beforeEach(async () => {
  ;({ service } = await openWindow())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const TURNS = 'GET /sessions/a/turns'

/** The service has just started this run, on a new path. */
function serveRun(id: string, path_revision: string): void {
  // With last_seq 0 and no messages, the page knows nothing of the streamed text, so applying it
  // blindly would lose that text.
  const run = { id, status: 'running', last_seq: 0, process_loaded: true }
  service
    .on('GET /sessions/a', snapshotOf(sessionOf('a', { active_run_id: id, path_revision }), { active_run: run }))
    .on(TURNS, { path_revision, turns: [turnOf(1, { id, runs: [run], messages: [] })] })
}

/**
 * Gives one string for each timeline entry, so a single joined string also shows that the second
 * delta extended the first entry.
 */
const textOf = ({ runs }: ConversationSession, id: string) => runs.get(id)?.timeline.map(({ content }) => content)

test('a late first page of turns leaves the steps that were streamed meanwhile', async () => {
  const { session } = await mountSession()
  session.config = { model_id: 'm1' }
  serveRun('r1', '1')
  service.on('POST /sessions/start', { session: sessionOf('a', { active_run_id: 'r1' }), submission: { run_id: 'r1' } })
  const release = service.hold(TURNS)
  session.draft = 'buy?'
  const sent = session.submit()
  // Lets the start request finish, so that the run is being followed before its first event is
  // sent.
  await settle()
  await service.send('r1', { type: 'text_delta', seq: 1, delta: '涨' })
  await release()
  await sent
  await service.send('r1', { type: 'text_delta', seq: 2, delta: '了' })
  expect(textOf(session, 'r1')).toEqual(['涨了'])
})

test('an edit replaces the steps of the old run, not those already streamed from the new one', async () => {
  const { session } = await mountSession()
  session.config = { model_id: 'm1' }
  service.on('GET /sessions/a', snapshotOf(sessionOf('a'))).on(TURNS, { path_revision: '1', turns: [turnOf(1)] })
  await session.open('a')
  // Registered only after a has opened at revision 1, so the edit finds run r2 on path 2.
  serveRun('r2', '2')
  service.on('POST /sessions/a/messages/u1/resend', { run_id: 'r2' })
  const release = service.hold(TURNS)
  const edited = session.edit(session.messages[0], 'sell?')
  await settle()
  await service.send('r2', { type: 'text_delta', seq: 1, delta: '跌' })
  await release()
  await edited
  // The turn from path 1 is gone together with its run, while r2 keeps its first delta.
  expect([...session.runs.keys()]).toEqual(['r2'])
  await service.send('r2', { type: 'text_delta', seq: 2, delta: '了' })
  expect(textOf(session, 'r2')).toEqual(['跌了'])
})
