import type { MessageSnapshot, SentAfter } from '../../drafts/composer-draft'
import { loadSessionPage, queueBeside } from '../history/loading'
import type { SessionState } from '../state'

// The service names no request in the conversation. So a message is recognized there by its text, which then stands once
// more in the last turn or after it, or in the queue, than before it was sent.

type Conversation = Pick<SessionState, 'turns' | 'messages' | 'queue' | 'hasNewer'>

/** The messages begin with those of the turns, and go on with live ones. */
function countText(text: string, sinceTurn: number, { turns, messages, queue }: Conversation): number {
  const earlier = turns.filter(({ ordinal }) => ordinal < sinceTurn).flatMap((turn) => turn.messages)
  const later = messages.slice(earlier.length).filter(({ role, content }) => role === 'user' && content === text)
  return later.length + queue.messages.filter((queued) => queued.text === text).length
}

/** Undefined while the last turn is not loaded: the message cannot be recognized then. */
export function sentAfter(text: string, state: Conversation & Pick<SessionState, 'snapshots'>): SentAfter | undefined {
  if (state.hasNewer) return undefined
  const turn = state.turns.at(-1)?.ordinal ?? 0
  const isComing = (sent: MessageSnapshot) => sent.text === text && sent.status === 'accepted'
  return { turn, copies: countText(text, turn, state) + state.snapshots.filter(isComing).length }
}

/** The same for a conversation that is not on the screen. */
export async function readSentAfter(text: string, sessionId: string): Promise<SentAfter | undefined> {
  const load = () => loadSessionPage(sessionId)
  const read = await load()
    .catch(load)
    .catch(() => undefined)
  if (!read) return undefined
  const { turns } = read.page
  const messages = turns.flatMap((turn) => turn.messages)
  return sentAfter(text, { turns, messages, queue: queueBeside(read.snapshot, turns), hasNewer: false, snapshots: [] })
}

/** Messages that the service has accepted; whatever is read from it from now on includes them. */
export const acceptedMessages = ({ snapshots }: SessionState): ReadonlySet<string> =>
  new Set(snapshots.filter(({ status }) => status === 'accepted').map(({ request_id }) => request_id))

/** The conversation needs no copies of the messages that it holds. `acceptedBefore`: those accepted before it was read. */
export function dropReadBack(state: SessionState, acceptedBefore: ReadonlySet<string> = new Set()): void {
  const { snapshots } = state
  const left = snapshots
    .filter(({ request_id }) => !acceptedBefore.has(request_id))
    .flatMap((snapshot) => whatIsLeft(snapshot, state))
  const isChanged = left.length < snapshots.length || left.some((snapshot) => !snapshots.includes(snapshot))
  if (isChanged) state.snapshots = left
}

function whatIsLeft(snapshot: MessageSnapshot, conversation: Conversation): MessageSnapshot | [] {
  const { text, queue_id, sent_after } = snapshot
  // It may yet be removed, so the copy stays until the message has begun.
  if (isQueued(snapshot, conversation)) return snapshot
  // It may have begun one of the turns that are not loaded.
  if (!sent_after || conversation.hasNewer) return snapshot
  if (countText(text, sent_after.turn, conversation) > sent_after.copies) return []
  return queue_id && snapshot.status === 'uncertain' ? { ...snapshot, status: 'failed', error: undefined } : snapshot
}

/** Taken back, but the service still has it in the queue. */
export const isQueued = ({ queue_id }: MessageSnapshot, { queue }: Pick<SessionState, 'queue'>): boolean =>
  queue_id !== undefined && queue.messages.some(({ id }) => id === queue_id)
