import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { h, shallowRef } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import SaveDialog from './SaveDialog.vue'
import type { UnsavedTabs } from './use-unsaved-tabs'

test('the key that has answered one question does not answer the next', async () => {
  const question = shallowRef<{ title: string } | undefined>({ title: 'a.py' })
  const unsaved = { question, choose: () => (question.value = { title: 'b.py' }) } as unknown as UnsavedTabs
  renderInResearch(() => () => h(SaveDialog, { unsaved }))
  const discard = page.getByRole('button', { name: '丢弃' })
  await expect.element(discard).toBeVisible()
  await discard.click()
  await expect.element(page.getByText('保存对“b.py”的修改？')).toBeVisible()
  await expect.poll(() => document.activeElement?.closest('[data-ui="dialog-popup"]')).toBeTruthy()
  await expect.element(discard).not.toHaveFocus()
})
