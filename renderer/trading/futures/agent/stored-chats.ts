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
 * Appends newly stored chats to the first `storedCount` turns. They replace the streamed turns up to the last one whose
 * question they hold; later turns are not stored yet and stay.
 */
export function withNewChats(
  messages: readonly AgentChatMessage[],
  storedCount: number,
  chats: readonly StrategyChat[],
): AgentChatMessage[] {
  const questions = new Set(chats.map((chat) => userTextOf(chat).trim()))
  const lastStored = messages.findLast(({ type, content }) => type === 'user' && questions.has(content))
  const replacedUpTo = Math.max(storedCount, lastStored?.turnIndex ?? 0)
  const unstored = messages.filter(({ turnIndex }) => turnIndex > replacedUpTo)
  return [
    ...messages.filter(({ turnIndex }) => turnIndex <= storedCount),
    ...chatsToMessages(chats, storedCount + 1),
    ...shiftTurns(unstored, storedCount + chats.length - replacedUpTo),
  ]
}
