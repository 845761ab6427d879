/*
 * Keeps the state of a card that asks questions one after another: the position, the working
 * answers, a running action and its error. An edit replaces the answer and stores the draft in
 * `unsent`; going on from the last question sends everything once no answer is missing. `sent`
 * ties a payload to its request id, and `generation` keeps late responses out of a form that has
 * moved on to another request or been disposed of. Methods that edit do nothing while the form is
 * busy.
 */
import { computed, onScopeDispose, shallowReactive, watch } from 'vue'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import type { UserInputAnswer, UserInputRequest } from '@/renderer/research/foundation/records/sessions'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import {
  chooseOption,
  EMPTY_ANSWER,
  hasContent,
  isAnswered,
  toSentAnswer,
  writeText,
  type WorkingAnswer,
} from './user-input-answers'
import { keyOf, unsent, type SentAnswers } from './unsent-answers'

export interface UserInputFormOptions {
  request(): UserInputRequest
  /** The page is already submitting or cancelling. */
  isParentBusy(): boolean
  onSubmit(request: UserInputRequest, answers: Record<string, UserInputAnswer>, requestId: string): Promise<unknown>
  onCancel?(request: UserInputRequest): Promise<unknown>
}

export type FormError = { kind: 'conflict' | 'submit' | 'cancel' } | { kind: 'message'; text: string }

/**
 * `reset` copies these over the form, so a field that is missing here would carry its value into
 * the next request.
 */
const emptyForm = () => ({
  at: 0,
  answers: {} as Readonly<Record<string, WorkingAnswer>>,
  submitting: false,
  cancelling: false,
  error: null as FormError | null,
})

function errorOf(error: unknown, otherwise: 'submit' | 'cancel'): FormError {
  if (error instanceof ApiError && error.status === 409) return { kind: 'conflict' }
  const text = resolveErrorMessage(error, '')
  return text ? { kind: 'message', text } : { kind: otherwise }
}

/** Leads the user through the agent's questions and sends the answers. */
export function useUserInputForm({ request, isParentBusy, onSubmit, onCancel }: UserInputFormOptions) {
  const form = shallowReactive(emptyForm())
  /** Resent answers keep their request id, so that the service can deduplicate them. */
  let sent: SentAnswers | null = null
  /** Detects stale responses for an earlier request. */
  let generation = 0

  const question = computed(() => request().questions.at(form.at))
  const answerOf = (id: string | undefined) => (id !== undefined && form.answers[id]) || EMPTY_ANSWER
  const answer = computed(() => answerOf(question.value?.id))
  const isBusy = computed(() => isParentBusy() || form.submitting || form.cancelling)
  const isLast = computed(() => form.at === request().questions.length - 1)
  const canSkip = computed(() => Boolean(request().allow_skip) && !hasContent(answer.value) && !answer.value.skipped)
  const isReady = computed(() => isAnswered(answer.value))
  const isRetry = computed(() => form.error !== null && sent !== null)

  function reset(): void {
    generation++
    const left = unsent.get(keyOf(request()))
    sent = left?.sent ?? null
    Object.assign(form, emptyForm(), left?.form)
  }
  // Synchronous, so that no method can run with the new request's questions and the old one's
  // answers.
  watch(() => keyOf(request()), reset, { flush: 'sync', immediate: true })

  // Moving between questions does not store the draft by itself, so the position is added here.
  // After a successful submission the draft is gone and there is nothing to update.
  onScopeDispose(() => {
    generation++
    const left = unsent.get(keyOf(request()))
    if (left) left.form.at = form.at
  })

  function keep(isOnItsWay = false): void {
    const { at, answers } = form
    unsent.set(keyOf(request()), { request: request(), form: { at, answers }, sent, isOnItsWay })
  }

  function change(next: WorkingAnswer): void {
    const { id } = question.value!
    // Choosing the same option again in a single-choice question leaves the answer equal, so the
    // request id stays valid.
    if (JSON.stringify(next) !== JSON.stringify(answerOf(id))) sent = null
    // The form is only shallowly reactive: a write into the existing object would go unnoticed.
    form.answers = { ...form.answers, [id]: next }
    keep()
  }

  function choose(optionId: string): void {
    if (!question.value || isBusy.value) return
    change(chooseOption(question.value, answer.value, optionId))
    if (!question.value.multi_select) goOn()
  }

  function write(text: string): void {
    if (question.value && !isBusy.value) change(writeText(question.value, answer.value, text))
  }

  function skip(): void {
    if (!question.value || isBusy.value) return
    change({ ...EMPTY_ANSWER, skipped: true })
    goOn()
  }

  function goOn(): void {
    if (!isLast.value) {
      form.at++
      return
    }
    // With answers to the first and third of three questions, this finds 1 and goes back there; -1
    // means that none is open.
    const open = request().questions.findIndex(({ id }) => !isAnswered(answerOf(id)))
    if (open >= 0) form.at = open
    else void submit()
  }

  async function submit(): Promise<void> {
    const current = request()
    if (isBusy.value || current.status !== 'pending') return
    // Pairs in question order, so the payload does not depend on the order in which the user
    // answered.
    const answers = current.questions.map(({ id }) => [id, toSentAnswer(answerOf(id))] as const)
    const payload = JSON.stringify(answers)
    if (sent?.payload !== payload) sent = { payload, requestId: randomUuid() }
    const { requestId } = sent
    await run('submitting', () => onSubmit(current, Object.fromEntries(answers), requestId))
  }

  async function cancel(): Promise<void> {
    if (onCancel && !isBusy.value) await run('cancelling', () => onCancel(request()))
  }

  async function run(flag: 'submitting' | 'cancelling', action: () => Promise<unknown>): Promise<void> {
    // Both are taken before the wait, since `request()` may give another request by the time the
    // action ends.
    const started = generation
    const key = keyOf(request())
    form[flag] = true
    form.error = null
    keep(true)
    try {
      await action()
      // The draft goes even if the form shows another request by now; only the form's own fields
      // depend on the generation.
      unsent.delete(key)
    } catch (error) {
      const left = unsent.get(key)
      if (left) left.isOnItsWay = false
      if (generation === started) form.error = errorOf(error, flag === 'submitting' ? 'submit' : 'cancel')
    }
    if (generation === started) form[flag] = false
  }

  return { form, question, answer, isBusy, isLast, canSkip, isReady, isRetry, choose, write, skip, goOn, cancel }
}
