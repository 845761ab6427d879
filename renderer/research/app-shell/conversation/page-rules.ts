import { appendReferences } from '@/renderer/research/conversation-engine/references/message-references'
import { isOnItsWay } from '@/renderer/research/conversation-engine/session/input-rules'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import type {
  ConversationMessage,
  SessionContext,
  UserInputRequest,
} from '@/renderer/research/foundation/records/sessions'
import type { ConversationEntry, Runs } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { rootOf, type ConversationRun } from '@/renderer/research/foundation/records/conversation-run'

/** An answer of a legacy run without text blocks; newer answers are part of their run's record. */
function isLegacyAssistantMessage({ role, run_id }: ConversationMessage, runs: Runs): boolean {
  const run = run_id ? runs.get(run_id) : undefined
  const hasTexts = run?.message_boundaries || run?.timeline.some(({ kind }) => kind === 'text') || run?.final_summary
  return role === 'assistant' && !hasTexts
}

const hasContent = ({ content, workspace_references = [], asset_references = [] }: ConversationMessage) =>
  content.trim() !== '' || workspace_references.length > 0 || asset_references.length > 0

/** The rows of the conversation: steering messages show inside the run that they steered. */
export function visibleEntries(entries: readonly ConversationEntry[], runs: Runs): ConversationEntry[] {
  return entries.filter((entry) => {
    if (entry.kind === 'metric') return true
    const { message } = entry
    if (message.delivery_mode === 'steer') return false
    return message.role === 'user' || (hasContent(message) && isLegacyAssistantMessage(message, runs))
  })
}

export const lastTurn = (entries: readonly ConversationEntry[]): ConversationRun | undefined =>
  entries.findLast((entry) => entry.kind === 'metric')?.run

/** The agent question shown above the composer: an open one first, then one whose answer is in delivery or failed. */
export function shownUserInput(
  conversation: Pick<ConversationSession, 'inputs' | 'entries'>,
  isDismissed: (request: UserInputRequest) => boolean,
): UserInputRequest | undefined {
  const { inputs } = conversation
  // The entries change with every streamed delta, so they are read only for a failed delivery.
  const isOfLastTurn = ({ root_turn_id }: UserInputRequest) => {
    const turn = lastTurn(conversation.entries)
    return turn !== undefined && root_turn_id === rootOf(turn)
  }
  return (
    inputs.find(({ status }) => status === 'pending') ??
    inputs.find(isOnItsWay) ??
    inputs.find(
      (request) =>
        request.status === 'answered' &&
        request.delivery_state === 'failed' &&
        isOfLastTurn(request) &&
        !isDismissed(request),
    )
  )
}

type Availability = Pick<ConversationSession, 'busy' | 'queue' | 'blocked' | 'contextBlocked'>

/** Nothing is running, queued or recovering, so earlier messages may be resent. */
export const isAtRest = ({ busy, queue, blocked, contextBlocked }: Availability): boolean =>
  !busy && queue.messages.length === 0 && !blocked && !contextBlocked

export function canEditMessage(
  conversation: Availability & Pick<ConversationSession, 'messages'>,
  message: ConversationMessage,
): boolean {
  const { inherited_partial, can_edit, edit_capability_state } = message
  const last = conversation.messages.findLast(({ role }) => role === 'user')
  const isEditable = can_edit === true || edit_capability_state === 'unverified'
  return isAtRest(conversation) && !inherited_partial && last?.id === message.id && isEditable
}

/** Its content, with a link for each thing that it refers to. */
export const editableText = ({ content, workspace_references, asset_references }: ConversationMessage): string =>
  appendReferences(content, workspace_references, asset_references)

export const isEditableInContext = ({ id }: ConversationMessage, { state, messages }: SessionContext): boolean =>
  !['recovering', 'recovery_required', 'unavailable'].includes(state) &&
  (messages ?? []).some((entry) => entry.id === id && entry.can_edit)

/** The user message to resend when retrying a failed run of the latest turn. */
export function findResendMessage(
  run: ConversationRun,
  messages: readonly ConversationMessage[],
  latest: ConversationRun | undefined,
): ConversationMessage | undefined {
  if (run.status !== 'failed' || run.command || run.inherited_partial) return undefined
  if (latest && rootOf(latest) !== rootOf(run)) return undefined
  const turnRuns = new Set([run.id, rootOf(run), ...(run.included_run_ids ?? [])])
  const isOfRun = ({ run_id }: ConversationMessage) => Boolean(run_id) && turnRuns.has(run_id!)
  const questions = messages.filter(({ role }) => role === 'user')
  const last = questions.at(-1)
  if (!last || !isOfRun(last)) return undefined
  return questions.find(
    (message) => message.delivery_mode !== 'steer' && isOfRun(message) && message.content.trim() !== '',
  )
}
