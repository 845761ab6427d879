import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type {
  ConversationMessage,
  ResearchSession,
  SessionSnapshot,
  TurnPage,
} from '@/renderer/research/foundation/records/sessions'
import { timeOf } from '../../runs/values'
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
 * A message that was still queued in the session has begun the last turn since: it would show twice. The two share no id.
 * The same text that had begun before it was queued is another message.
 */
function hasLeftQueue({ queue }: SessionSnapshot, { turns }: TurnPage): boolean {
  const begun = turns.at(-1)?.messages ?? []
  return queue.messages.some(({ text, created_at: queuedAt }) => {
    const isEarlier = ({ created_at }: ConversationMessage) =>
      (timeOf(created_at) ?? Infinity) < (timeOf(queuedAt) ?? 0)
    return begun.some((message) => message.content === text && !isEarlier(message))
  })
}
