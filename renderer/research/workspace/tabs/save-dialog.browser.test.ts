import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { h, shallowReactive, shallowRef } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import SaveDialog from './SaveDialog.vue'
import type { UnsavedTabs } from './use-unsaved-tabs'

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }))
afterEach(() => void vi.useRealTimers())

function setUp() {
  const state = shallowReactive({ isSaving: false })
  const question = shallowRef<unknown>()
  const choose = vi.fn()
  const unsaved = { question, choose } as unknown as UnsavedTabs
  renderInResearch(() => () => h(SaveDialog, { unsaved }))
  const ask = (title?: string) => (question.value = title && { title, text: { isSaving: () => state.isSaving } })
  return { state, ask, choose }
}
const dialog = () => document.querySelector<HTMLElement>('[data-ui="dialog-popup"]')
const discard = () => page.getByRole('button', { name: '丢弃' }).element() as HTMLElement

test('a question during a save holds the keyboard at once, but is only seen when the save takes longer', async () => {
  const { state, ask } = setUp()
  const opacity = () => getComputedStyle(dialog()!).opacity
  state.isSaving = true
  ask('a.py')
  await expect.poll(() => dialog()?.contains(document.activeElement)).toBe(true)
  await Promise.all(document.getAnimations().map(({ finished }) => finished))
  const { backgroundColor } = getComputedStyle(document.querySelector('[data-ui="dialog-backdrop"]')!)
  expect({ opacity: opacity(), backgroundColor }).toEqual({ opacity: '0', backgroundColor: 'rgba(0, 0, 0, 0)' })
  ask()
  await expect.poll(dialog).toBeNull()
  ask('b.py')
  await expect.poll(dialog).not.toBeNull()
  vi.advanceTimersByTime(300)
  await expect.poll(opacity).toBe('1')
})

test('a press that was meant for a question which has just closed does not answer the next', async () => {
  const { ask, choose } = setUp()
  ask('a.py')
  await expect.element(page.getByText('保存对“a.py”的修改？')).toBeVisible()
  ask()
  await Promise.resolve()
  ask('b.py')
  await expect.element(page.getByText('保存对“b.py”的修改？')).toBeInTheDocument()
  discard().click()
  expect(choose).not.toHaveBeenCalled()
  vi.advanceTimersByTime(300)
  discard().click()
  expect(choose).toHaveBeenCalledExactlyOnceWith('discard')
})
