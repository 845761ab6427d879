import type { Edition } from '../editions'
import { DEFAULT_MODEL_ID } from '../models'
import { Conversation } from './conversation'
import type { Reply } from './script'
import { playFor } from './scripts'
import { addPastTurn } from './turns'

const HOUR_MS = 3_600_000
/** More than the client keeps of a conversation. */
const LONG = 130

/** Enough for a second page of the list; the pinned one is long. */
export function demoConversations({ subjects, questions, answer }: Edition): Conversation[] {
  const titles = questions.flatMap((question) => subjects.map((subject) => ({ subject, question })))
  return titles.map(({ subject, question }, at) => {
    const conversation = new Conversation(`${subject}：${question}`)
    const end = Date.now() - (at * 5 + 1) * HOUR_MS
    const isLong = at === 2
    const count = isLong ? LONG : 1 + (at % 2)
    for (let turn = 0; turn < count; turn++) {
      const text = `${subject}${questions[(questions.indexOf(question) + turn) % questions.length]}？`
      const { script } = playFor(text, answer)
      const from = new Date(end - (count - turn) * 0.2 * HOUR_MS)
      addPastTurn(conversation, text, script as Reply[], from, { model_id: DEFAULT_MODEL_ID })
    }
    conversation.pinned = isLong
    conversation.sourceChannel = at % 11 === 5 ? 'feishu' : null
    conversation.isContextVerified = false
    // Nobody has seen the last answer of the second newest yet.
    conversation.markSeen(at === 1 ? count - 1 : count)
    return conversation
  })
}
