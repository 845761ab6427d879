import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import { rootOf } from '@/renderer/research/foundation/records/conversation-run'
import type { ResearchSession, SessionSnapshot, TurnPage } from '@/renderer/research/foundation/records/sessions'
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
    const isLast = attempt === MAX_ATTEMPTS
    const isSamePath = !page.path_revision || page.path_revision === session.path_revision
    if (isSamePath && (isLast || !hasLeftQueue(snapshot, page))) return { snapshot, page }
    if (isLast) throw new Error(sentence('pathChanging'))
  }
}

function isUnchanged({ activity }: ResearchSession, listed: ResearchSession | undefined): boolean {
  const revision = activity?.revision
  return revision !== undefined && revision === listed?.activity?.revision
}

/**
 * A message that was still queued in the session has begun a turn since: it would show twice. The two share no id, but
 * such a turn comes after the one that ran in the session, or had ended there last.
 */
function hasLeftQueue({ session, queue }: SessionSnapshot, { turns }: TurnPage): boolean {
  if (queue.messages.length === 0) return false
  const lastId = session.active_run_id || session.activity?.last_completion?.root_turn_id
  const last = turns.findLastIndex(({ runs }) => runs.some((run) => run.id === lastId || rootOf(run) === lastId))
  const begun = turns.slice(last + 1).flatMap(({ messages }) => messages.map(({ content }) => content))
  return queue.messages.some(({ text }) => begun.includes(text))
}
