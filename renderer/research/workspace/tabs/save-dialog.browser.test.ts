/*
 * Browser tests that mount the dialog with a hand-made object holding a question ref and, where an
 * answer matters, a `choose` function. Writing to the ref raises or swaps the question; the tests
 * then look at the buttons, the focus and the answers that came through.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, shallowRef } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import SaveDialog from './SaveDialog.vue'
import type { UnsavedTabs } from './use-unsaved-tabs'

test('the key that has answered one question does not answer the next', async () => {
  const question = shallowRef({ title: 'a.py', text: {} })
  // Answering about "a.py" puts the question about "b.py" in its place at once, with no moment in
  // between without a question.
  const unsaved = { question, choose: () => (question.value = { title: 'b.py', text: {} }) } as unknown as UnsavedTabs
  renderInResearch(() => () => h(SaveDialog, { unsaved }))
  const discard = page.getByRole('button', { name: '丢弃' })
  await expect.element(discard).toBeVisible()
  await discard.click()
  await expect.element(page.getByText('保存对“b.py”的修改？')).toBeVisible()
  // Waits for focus to reach the popup; before that, the button would lack focus for the wrong
  // reason.
  await expect.poll(() => document.activeElement?.closest('[data-ui="dialog-popup"]')).toBeTruthy()
  await expect.element(discard).not.toHaveFocus()
})

test('a question that comes while its user types elsewhere is not answered by the next keys', async () => {
  const question = shallowRef<object>()
  const choose = vi.fn()
  const unsaved = { question, choose } as unknown as UnsavedTabs
  renderInResearch(() => () => [h('input'), h(SaveDialog, { unsaved })])
  await page.getByRole('textbox').click()
  question.value = { title: 'a.py', text: {} }
  await expect.poll(() => document.activeElement?.closest('[data-ui="dialog-popup"]')).toBeTruthy()
  // Space and Enter would press a focused button, so neither may answer, while Escape still has to
  // cancel.
  await userEvent.keyboard(' {Enter}')
  expect(choose).not.toHaveBeenCalled()
  await userEvent.keyboard('{Escape}')
  expect(choose).toHaveBeenCalledExactlyOnceWith('cancel')
})

test('the changes to a document that was deleted elsewhere can only be discarded', async () => {
  const question = shallowRef({ title: '动量', text: { isOrphaned: true } })
  renderInResearch(() => () => h(SaveDialog, { unsaved: { question } as unknown as UnsavedTabs }))
  const dialog = page.getByRole('dialog', { name: '丢弃对“动量”的修改？' })
  // Waiting for this button first ensures that the missing one is not merely unrendered.
  await expect.element(dialog.getByRole('button', { name: '丢弃' })).toBeVisible()
  expect(dialog.getByRole('button', { name: '保存' }).query()).toBeNull()
})
