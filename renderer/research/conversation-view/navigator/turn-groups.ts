/*
 * Sorts messages into rounds, each tied to one logical turn or, without a run, to a single
 * question. Run ids are first gathered by root; one pass over the messages then opens rounds and
 * attaches answers, while steering messages are held back and appended afterwards. Message order
 * decides the order of rounds.
 */
import type { Runs } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { rootOf } from '@/renderer/research/foundation/records/conversation-run'
import type { ConversationMessage } from '@/renderer/research/foundation/records/sessions'

/** One round: the user's questions and the runs that answered them. */
export interface TurnGroup {
  id: string
  /** The logical turn; absent for a round without a run. */
  root?: string
  /** Counted from 1 over all loaded rounds. */
  ordinal: number
  /** Steering messages come last. */
  questions: ConversationMessage[]
  legacyAnswers: ConversationMessage[]
  runIds: readonly string[]
}

const MAX_ROUNDS = 50

export function groupConversationTurns(messages: readonly ConversationMessage[], runs: Runs): TurnGroup[] {
  const runIdsOf = new Map<string, string[]>()
  for (const run of runs.values()) runIdsOf.set(rootOf(run), [...(runIdsOf.get(rootOf(run)) ?? []), run.id])
  const rootOfMessage = ({ run_id }: ConversationMessage) =>
    run_id ? rootOf(runs.get(run_id) ?? { id: run_id }) : undefined

  const rounds: TurnGroup[] = []
  const byRoot = new Map<string | undefined, TurnGroup>()
  const steering: ConversationMessage[] = []
  let current: TurnGroup | undefined

  function openRound(message: ConversationMessage, root: string | undefined): TurnGroup {
    const id = root ? `turn:${root}` : `message:${message.id}`
    const runIds = root ? (runIdsOf.get(root) ?? [root]) : []
    const round = { id, root, ordinal: rounds.length + 1, questions: [], legacyAnswers: [], runIds }
    rounds.push(round)
    if (root) byRoot.set(root, round)
    return round
  }

  for (const message of messages) {
    const root = rootOfMessage(message)
    // Without a run, an answer joins the round of the latest ordinary question; with no matching
    // round it is dropped.
    if (message.role === 'assistant') (root ? byRoot.get(root) : current)?.legacyAnswers.push(message)
    if (message.role !== 'user') continue
    if (message.delivery_mode === 'steer') {
      steering.push(message)
      continue
    }
    // Rounds without a root are never stored in byRoot, so each question without a run opens its
    // own.
    current = byRoot.get(root) ?? openRound(message, root)
    current.questions.push(message)
  }
  // Done last so that a steering message that precedes its turn's first question still finds the
  // round.
  for (const message of steering) byRoot.get(rootOfMessage(message))?.questions.push(message)
  // Cut after numbering: of 60 rounds the first one kept has ordinal 11.
  return rounds.slice(-MAX_ROUNDS)
}
