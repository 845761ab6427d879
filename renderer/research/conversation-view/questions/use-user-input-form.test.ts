/*
 * Runs the question form without a component: each card is the form in its own effect scope, fed
 * from a shared request ref and sending into a mock. The tests call the methods a view would call,
 * then read the form's state or the mock's calls to see which answers and which request id went
 * out. Stopping the scope and opening a card again stands for leaving the page and coming back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, shallowRef, type EffectScope } from 'vue'
import type { UserInputQuestion, UserInputRequest } from '@/renderer/research/foundation/records/sessions'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import { readOptionLabel } from './user-input-answers'
import { useUserInputForm } from './use-user-input-form'

const options = [
  { id: 'a', label: '甲' },
  { id: 'b', label: '乙' },
]
const ask = (id: string, multi_select = false): UserInputQuestion => ({
  id,
  header: id,
  question: id,
  multi_select,
  options,
})
/**
 * Part of the request's id, because unsent answers outlive their card and would otherwise turn up
 * in the next test.
 */
let testNumber = 0
const request = (part: Partial<UserInputRequest> = {}): UserInputRequest => ({
  id: `i${testNumber}`,
  session_id: 's1',
  run_id: 'r1',
  version: 1,
  status: 'pending',
  questions: [ask('one'), ask('many', true)],
  ...part,
})

const onSubmit = vi.fn<(...sent: [UserInputRequest, unknown, string]) => Promise<void>>(async () => {})
const current = shallowRef(request())
let scope: EffectScope
let card: ReturnType<typeof useUserInputForm>

function openCard(): void {
  scope = effectScope()
  card = scope.run(() => useUserInputForm({ request: () => current.value, isParentBusy: () => false, onSubmit }))!
}

beforeEach(() => {
  onSubmit.mockReset()
  // The number goes up before the request is built, and the request is in place before the card
  // opens, which reads it at once.
  testNumber++
  current.value = request()
  openCard()
})
afterEach(() => scope.stop())

/**
 * `goOn` raises `submitting` before it returns, so this cannot pass before the sending has begun.
 */
const settled = () => vi.waitFor(() => expect(card.form.submitting).toBe(false))

test('a single choice advances; multiple choices and text are sent together', async () => {
  card.choose('b')
  expect(card.question.value?.id).toBe('many')
  card.choose('a')
  card.choose('b')
  // Choosing `a` again takes it out: [a], then [a, b], then [b].
  card.choose('a')
  card.write(' 再加一条 ')
  card.goOn()
  await settled()
  expect(onSubmit.mock.lastCall?.[1]).toEqual({
    one: { selected_option_ids: ['b'], custom_text: null },
    many: { selected_option_ids: ['b'], custom_text: '再加一条' },
  })
})

test('in a single-choice question, text and option replace each other', () => {
  card.write('自己的话')
  expect(card.answer.value).toEqual({ selected: [], text: '自己的话' })
  card.choose('a')
  // The choice has moved the card on to `many`; go back to see what it left in `one`.
  card.form.at = 0
  expect(card.answer.value).toEqual({ selected: ['a'], text: '' })
})

test('nothing is sent before every question has an answer', () => {
  // Starts at the last question with `one` still open, so `goOn` leads back to index 0 instead of
  // sending.
  card.form.at = 1
  card.choose('a')
  card.goOn()
  expect({ at: card.form.at, callCount: onSubmit.mock.calls.length }).toEqual({ at: 0, callCount: 0 })
})

test('resent answers keep their request id; changed ones get a new one', async () => {
  onSubmit.mockRejectedValueOnce(new ApiError('x', 409, {})).mockRejectedValueOnce(new Error('断了'))
  card.choose('a')
  card.choose('a')
  card.goOn()
  await settled()
  expect(card.form.error).toEqual({ kind: 'conflict' })
  card.goOn()
  await settled()
  expect({ error: card.form.error, isRetry: card.isRetry.value }).toEqual({
    error: { kind: 'message', text: '断了' },
    isRetry: true,
  })
  // Adds `b` to the `a` in `many`; the changed answer drops the kept request id.
  card.choose('b')
  card.goOn()
  await settled()
  const [firstId, retryId, changedId] = onSubmit.mock.calls.map(([, , id]) => id)
  expect(retryId).toBe(firstId)
  expect(changedId).not.toBe(firstId)
})

test('answers that were left come back with their card, and are sent under the same request id', async () => {
  onSubmit.mockRejectedValue(new Error('断了'))
  card.choose('a')
  card.write('隔夜不持仓')
  card.goOn()
  await settled()
  scope.stop()
  openCard()
  expect({ at: card.form.at, text: card.answer.value.text }).toEqual({ at: 1, text: '隔夜不持仓' })
  card.goOn()
  await settled()
  const [first, second] = onSubmit.mock.calls
  expect(second).toEqual(first)
})

test('a skipped question is sent as such', async () => {
  current.value = request({ allow_skip: true, questions: [ask('one')] })
  expect(card.canSkip.value).toBe(true)
  card.skip()
  await settled()
  expect(onSubmit.mock.lastCall?.[1]).toEqual({
    one: { selected_option_ids: [], custom_text: null, skipped: true },
  })
})

test("a new version resets the form and ignores the old submission's failure", async () => {
  // The promise's executor runs at once and puts its `reject` here, so that the test decides when
  // the sending fails.
  let fail = (_: Error) => {}
  onSubmit.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  card.choose('a')
  card.choose('a')
  card.goOn()
  // The form is reset synchronously here, so the late error belongs to an earlier generation and
  // is not shown.
  current.value = request({ version: 2 })
  fail(new Error('太晚'))
  await nextTick()
  expect(card.form).toMatchObject({ at: 0, answers: {}, error: null, submitting: false })
})

// Only a mark at the end is cut off.
test.each([
  ['近三年（推荐）', '近三年'],
  ['近三年 (Recommended)', '近三年'],
  ['（推荐）近三年', '（推荐）近三年'],
])('the label %s reads %s', (label, text) => expect(readOptionLabel(label).text).toBe(text))
