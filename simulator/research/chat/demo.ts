import type { UserData } from '../user-data'
import { showcase } from './scripts/showcase'

const HOUR_MS = 3_600_000
/** More turns than the client keeps of a conversation. */
const LONG = 130

/** Enough for a second page of the list; the pinned one is long. */
export function addDemoConversations(user: UserData): void {
  const { subjects, questions, capabilities } = user.edition
  // Every pair occurs once. After the first three subjects the questions rotate, so that neighbours differ.
  const topics = questions.flatMap((_, row) =>
    subjects.map((subject, at) => ({ subject, question: questions[(row + Math.max(0, at - 2)) % questions.length] })),
  )
  // Oldest first, so that a later turn's files replace an earlier one's.
  for (const [at, { subject, question }] of [...topics.entries()].reverse()) {
    const isLong = at === 2
    const rounds = Array.from({ length: isLong ? LONG : 1 + (at % 2) }, (_, turn) => ({
      text: `${subject}${questions[(questions.indexOf(question) + turn) % questions.length]}？`,
      ...(at === 1 && turn === 1 && { billing: 'pending' as const }),
    }))
    const plan = (at === 0 && showcase(user)) || { title: `${subject}：${question}`, rounds }
    const conversation = user.conversations.addFinished(plan.title, plan.rounds, Date.now() - (at * 5 + 1) * HOUR_MS)
    conversation.pinned = isLong
    conversation.sourceChannel = at % 11 === 5 && capabilities.edition === 'corvane' ? 'feishu' : null
    conversation.isContextVerified = false
    // The last answer of the second newest is unread.
    conversation.markSeen(plan.rounds.length - (at === 1 ? 1 : 0))
  }
}
