import type { UserInputAnswer, UserInputQuestion } from '@/renderer/research/foundation/records/sessions'

/** What the user has chosen or written so far for one question. */
export interface WorkingAnswer {
  readonly selected: readonly string[]
  readonly text: string
  readonly skipped?: boolean
}

export const EMPTY_ANSWER: WorkingAnswer = { selected: [], text: '' }

export const hasContent = ({ selected, text }: WorkingAnswer): boolean => selected.length > 0 || text.trim() !== ''

export const isAnswered = (answer: WorkingAnswer): boolean => Boolean(answer.skipped) || hasContent(answer)

export function toSentAnswer({ selected, text, skipped }: WorkingAnswer): UserInputAnswer {
  if (skipped) return { selected_option_ids: [], custom_text: null, skipped: true }
  return { selected_option_ids: selected, custom_text: text.trim() || null }
}

/** In a single-choice question, an option and custom text are mutually exclusive. */
export function chooseOption({ multi_select }: UserInputQuestion, answer: WorkingAnswer, id: string): WorkingAnswer {
  if (!multi_select) return { selected: [id], text: '' }
  const { selected, text } = answer
  return { selected: selected.includes(id) ? selected.filter((other) => other !== id) : [...selected, id], text }
}

export const writeText = ({ multi_select }: UserInputQuestion, answer: WorkingAnswer, text: string): WorkingAnswer => ({
  selected: multi_select ? answer.selected : [],
  text,
})

const RECOMMENDED = /\s*(?:\((?:推荐|recommended)\)|（(?:推荐|推薦)）)$/i

/** The mark at the end of a label becomes a badge. */
export function readOptionLabel(label: string): { text: string; isRecommended: boolean } {
  const text = label.replace(RECOMMENDED, '')
  return { text, isRecommended: text !== label }
}

/** Options in question order, then the custom text. */
export function summaryParts(question: UserInputQuestion, answer: UserInputAnswer | undefined) {
  const chosen = question.options.filter(({ id }) => answer?.selected_option_ids.includes(id))
  return { labels: chosen.map(({ label }) => readOptionLabel(label).text), text: answer?.custom_text?.trim() || '' }
}
