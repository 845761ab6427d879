/*
 * Sets up a served conversation and a page that is ready to send. Call `serveConversation` before
 * `mountReady` opens the same id, because a route without a responder answers 404.
 */
import { sessionOf, mountSession, snapshotOf, turnOf, type Service } from './helpers'
import type { ConversationSession } from '../contract'

export const SEND = 'POST /sessions/a/messages'
export const START = 'POST /sessions/start'
export const config = { model_id: 'm1', thinking_level: 'low' }

/** The service has this conversation, with one finished turn. */
export function serveConversation(service: Service, id: string, activeRun?: object): void {
  const session = sessionOf(id, { active_run_id: activeRun ? 'r2' : null })
  // The session names `r2` as its active run, so `activeRun` should not bring another id. The
  // finished turn is `r1`.
  const active_run = activeRun && { id: 'r2', status: 'running', ...activeRun }
  service
    .on(`GET /sessions/${id}`, snapshotOf(session, { active_run }))
    .on(`GET /sessions/${id}/turns`, { path_revision: '1', turns: [turnOf(1)] })
}

/** A page with a model, and with this conversation open. */
export async function mountReady(sessionId?: string) {
  const mounted = await mountSession()
  // The config and its model are in place before the conversation opens.
  Object.assign(mounted.session, {
    config,
    models: [{ id: 'm1', name: 'M', thinking: { levels: ['low'], default: 'low' } }],
  })
  if (sessionId) await mounted.session.open(sessionId)
  return mounted
}

export const unsent = ({ snapshots }: ConversationSession) => snapshots.map(({ text, status }) => `${text} ${status}`)
