import type { StrategyChat } from '@/renderer/trading/api/live-strategy/agent-chat-api'
import { renderHistoryAnalysisHtml } from './analysis/render-analysis'
import type { AgentChatMessage } from './message'

/** The backend stores the whole prompt; the user's own text follows this marker. */
const USER_TEXT_MARKER = '## USER CHAT MESSAGE'
/** Stored for a run that no message started. */
const NO_USER_TEXT = 'None.'

function userTextOf({ message }: StrategyChat): string {
  const at = message.indexOf(USER_TEXT_MARKER)
  return (at >= 0 && message.slice(at + USER_TEXT_MARKER.length).trim()) || message
}

export function chatsToMessages(chats: readonly StrategyChat[], firstTurn = 1): AgentChatMessage[] {
  return chats.flatMap((chat, index): AgentChatMessage[] => {
    const turnIndex = firstTurn + index
    const content = renderHistoryAnalysisHtml(chat.analysis, chat.decisions)
    const answer: AgentChatMessage = { type: 'assistant', content, loading: false, msgType: 'analysis', turnIndex }
    const text = userTextOf(chat)
    return text && text !== NO_USER_TEXT ? [{ type: 'user', content: text, turnIndex }, answer] : [answer]
  })
}

export const shiftTurns = (messages: readonly AgentChatMessage[], by: number) =>
  messages.map((message) => ({ ...message, turnIndex: message.turnIndex + by }))

/**
 * The last of the streamed turns that `chats` hold; 0 for none. A question may be asked twice, so each chat accounts
 * for one turn, in order. A turn that broke off may never be stored, so a finished one is preferred.
 */
function lastStoredTurn(streamed: readonly AgentChatMessage[], chats: readonly StrategyChat[]): number {
  const brokeOff = (turn: number) =>
    streamed.some((message) => message.turnIndex === turn && (message.wasInterrupted || message.msgType === 'error'))
  let last = 0
  for (const chat of chats) {
    const question = userTextOf(chat).trim()
    const turns = streamed
      .filter(({ type, content, turnIndex }) => type === 'user' && content === question && turnIndex > last)
      .map(({ turnIndex }) => turnIndex)
    last = turns.find((turn) => !brokeOff(turn)) ?? turns[0] ?? last
  }
  return last
}

/**
 * Appends newly stored chats to the first `storedCount` turns. They replace the streamed turns up to the last one whose
 * question they hold; later turns are not stored yet and stay.
 */
export function withNewChats(
  messages: readonly AgentChatMessage[],
  storedCount: number,
  chats: readonly StrategyChat[],
): AgentChatMessage[] {
  const streamed = messages.filter(({ turnIndex }) => turnIndex > storedCount)
  const replacedUpTo = Math.max(storedCount, lastStoredTurn(streamed, chats))
  const unstored = streamed.filter(({ turnIndex }) => turnIndex > replacedUpTo)
  return [
    ...messages.filter(({ turnIndex }) => turnIndex <= storedCount),
    ...chatsToMessages(chats, storedCount + 1),
    ...shiftTurns(unstored, storedCount + chats.length - replacedUpTo),
  ]
}
