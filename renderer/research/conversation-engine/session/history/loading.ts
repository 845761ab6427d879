import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { rootOf } from '@/renderer/research/foundation/records/conversation-run'
import type {
  ConversationTurn,
  ResearchSession,
  SessionQueue,
  SessionSnapshot,
  TurnPage,
} from '@/renderer/research/foundation/records/sessions'
import { sentence } from '../../sentences'

const MAX_ATTEMPTS = 3

/**
 * Loads the session and its latest turns at the same path revision. The turns are read after the session, because a whole
 * turn could fall between two reads side by side. Only for a session that has not changed since it was `listed`, those
 * are as good, and sooner there.
 */
export async function loadSessionPage(
  sessionId: string,
  listed?: ResearchSession,
): Promise<{ snapshot: SessionSnapshot; page: TurnPage }> {
  let beside = listed && sessionsApi.turns(sessionId).catch(() => undefined)
  for (let attempt = 1; ; attempt++) {
    const snapshot = await sessionsApi.snapshot(sessionId)
    const { session } = snapshot
    if (session.id !== sessionId) throw new Error(sentence('otherSession'))
    const early = isUnchanged(session, listed) ? await beside : undefined
    const page = early ?? (await sessionsApi.turns(sessionId))
    beside = undefined
    const isSamePath = !page.path_revision || page.path_revision === session.path_revision
    if (isSamePath) return { snapshot, page }
    if (attempt === MAX_ATTEMPTS) throw new Error(sentence('pathChanging'))
  }
}

function isUnchanged({ activity }: ResearchSession, listed: ResearchSession | undefined): boolean {
  const revision = activity?.revision
  return revision !== undefined && revision === listed?.activity?.revision
}

/**
 * The session's queue without the messages that have begun a turn since the session was read: they would show twice. The
 * two share no id, but such a turn comes after those that the session knew of.
 */
export function queueBeside(
  { session, queue, user_inputs }: SessionSnapshot,
  turns: readonly ConversationTurn[],
): SessionQueue {
  if (queue.messages.length === 0) return queue
  const asking = user_inputs.requests.map(({ run_id }) => run_id)
  const known = new Set([session.active_run_id, session.activity?.last_completion?.root_turn_id, ...asking])
  const last = turns.findLastIndex(({ runs }) => runs.some((run) => known.has(run.id) || known.has(rootOf(run))))
  if (last < 0) return queue
  const begun = turns.slice(last + 1).flatMap(({ messages }) => messages.map(({ content }) => content))
  const hasBegun = (text: string) => begun.includes(text) && begun.splice(begun.indexOf(text), 1).length > 0
  return { ...queue, messages: queue.messages.filter(({ text }) => !hasBegun(text)) }
}
