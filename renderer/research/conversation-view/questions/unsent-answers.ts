import type { UserInputRequest } from '@/renderer/research/foundation/records/sessions'
import type { WorkingAnswer } from './user-input-answers'

export interface SentAnswers {
  payload: string
  requestId: string
}

interface UnsentAnswers {
  request: UserInputRequest
  form: { at: number; answers: Readonly<Record<string, WorkingAnswer>> }
  sent: SentAnswers | null
  /** The service has not responded to them yet, or not to the cancelling of their question. */
  isOnItsWay: boolean
}

/** By request and version: a question's card goes whenever the user looks at another page or conversation. */
export const unsent = new Map<string, UnsentAnswers>()

export const keyOf = ({ id, version }: UserInputRequest) => `${id}:${version}`

/** Takes what was written for questions of this session that do not await it any more, and that did not arrive. */
export function takeLostAnswers(sessionId: string, inputs: readonly UserInputRequest[]): string {
  const texts = [...unsent].flatMap(([key, { request, form, isOnItsWay }]) => {
    const now = inputs.find(({ id }) => id === request.id)
    const isAwaited = now?.status === 'pending' && keyOf(now) === key
    if (request.session_id !== sessionId || isOnItsWay || isAwaited) return []
    unsent.delete(key)
    return request.questions
      .map(({ id }) => ({ text: form.answers[id]?.text.trim(), given: now?.answers?.[id]?.custom_text?.trim() }))
      .flatMap(({ text, given }) => (text && text !== given ? text : []))
  })
  return texts.join('\n')
}
