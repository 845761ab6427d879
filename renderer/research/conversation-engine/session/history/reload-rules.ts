/*
 * Decides from a new session snapshot whether the loaded turns still suffice. `needsTurns`
 * compares path, count of ended turns, open questions and active runs with what is held, and one
 * difference is enough. `isActiveRunUnseen` adds the case of a running turn that has no user
 * message among the loaded ones. Nothing is changed or fetched here.
 */
import type { SessionSnapshot } from '@/renderer/research/foundation/records/sessions'
import { isRunActive, isTerminalRunStatus } from '@/renderer/research/foundation/records/conversation-run'
import { isOpenInput } from '../input-rules'
import { isSessionOperation, type SessionState } from '../state'

type Held = Pick<SessionState, 'session' | 'endedTurns' | 'messages' | 'runs'>

export const endedTurnsOf = ({ session }: SessionSnapshot): number => session.activity?.completion_seq ?? 0

/** True when a snapshot refers to turns that are not loaded. */
export function needsTurns(snapshot: SessionSnapshot, held: Held): boolean {
  return (
    snapshot.session.path_revision !== held.session?.path_revision ||
    endedTurnsOf(snapshot) > held.endedTurns ||
    isActiveRunUnseen(snapshot, held) ||
    snapshot.user_inputs.requests.some((input) => isOpenInput(input) && !held.runs.has(input.run_id)) ||
    (!snapshot.active_run && [...held.runs.values()].some(isRunActive))
  )
}

/** The service is running a turn whose user message is not loaded. */
function isActiveRunUnseen({ session, queue, active_run: active }: SessionSnapshot, held: Held): boolean {
  const runId = active?.id || session.active_run_id || queue.active_run_id
  // A run named by `active_run` alone does not count: the session or the queue must name it too.
  if (!runId || (runId !== session.active_run_id && runId !== queue.active_run_id)) return false
  const run = held.runs.get(runId)
  const reported = active ?? run
  if (isSessionOperation(reported) || reported?.command || isTerminalRunStatus(run?.status)) return false
  // A run that the held session does not name as active yet counts as unseen, without a look at
  // the messages.
  if (runId !== held.session?.active_run_id) return true
  const root = reported?.root_turn_id ?? runId
  // For r3 with root r1, a user message of r3, of r1 or of another held run with root r1 will do.
  // A steering message is no proof, as it does not begin the turn.
  return !held.messages.some(({ role, delivery_mode, run_id: id }) => {
    if (role !== 'user' || delivery_mode === 'steer' || !id) return false
    return id === runId || id === root || held.runs.get(id)?.root_turn_id === root
  })
}
