/*
 * Runs the library selection in a real browser page and answers its leave dialog by clicking the
 * buttons. `openLibrary` mounts the selection with a fake address and a fake unsaved document, so
 * that each test can watch what is saved, discarded or written to the URL. The tests cover a view
 * change during the question, leaving for trading when saving does not work, and leaving an
 * orphaned document.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { setLocationAdapter } from '@/renderer/research/foundation/embedding'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import type { HeldText } from '../document/document-resource'
import { useLibrarySelection } from './use-library-selection'

function openLibrary(text: HeldText) {
  const write = vi.fn()
  onTestFinished(setLocationAdapter({ href: () => 'https://app.invalid/strategies/a1', write }))
  // Assigned inside the setup callback, which must have run by the time `setGuard` is called
  // below.
  let selection!: ReturnType<typeof useLibrarySelection>
  void renderInResearch(() => {
    selection = useLibrarySelection('strategy', { userId: 'u1', initialStrategyId: 'a1' })
    return () => null
  })
  selection.setGuard({ ...text, hold: () => text })
  // Without unsaved changes there would be no question for the tests to answer.
  selection.setDirty(true)
  return { selection, write }
}

test('a run that starts while its user is asked about unsaved changes leaves the address to where they go', async () => {
  const { selection, write } = openLibrary({ save: async () => true, discard() {}, release() {} })

  const leaving = selection.mayLeave()
  // Changes the view while the question is still open, so the new run competes with the pending
  // departure.
  void selection.changeView('code', 'r2')
  await page.getByRole('button', { name: '保存并离开' }).click()
  expect(await leaving).toBe(true)
  expect(write).not.toHaveBeenCalled()

  const staying = selection.mayLeave()
  void selection.changeView('code', 'r3')
  await page.getByRole('button', { name: '取消' }).click()
  expect(await staying).toBe(false)
  // Staying lets the held address through: r3 is the single write, and r2 from the earlier
  // departure does not turn up late.
  await expect.poll(() => write.mock.calls).toEqual([[expect.stringContaining('strategy_run=r3'), true]])
})

test('nobody is kept from trading by a save that fails or hangs', async () => {
  // The second save never settles, so `mayLeave(true)` has to resolve without waiting for its
  // result.
  for (const save of [async () => false, () => new Promise<never>(() => {})]) {
    const { selection } = openLibrary({ save, discard() {}, release() {} })
    const leaving = selection.mayLeave(true)
    await page.getByRole('button', { name: '保存并离开' }).last().click()
    expect(await leaving).toBe(true)
  }
})

test('whoever leaves a document that was deleted elsewhere is asked to discard the draft, which nothing can save', async () => {
  const text = { isOrphaned: true, save: vi.fn(), discard: vi.fn(), release() {} }
  const { selection } = openLibrary(text)
  const leaving = selection.mayLeave()
  // An orphaned text gets a dialog of its own, whose button discards instead of saving.
  await page.getByRole('dialog', { name: '放弃草稿并离开？' }).getByRole('button', { name: '放弃草稿' }).click()
  expect(await leaving).toBe(true)
  expect(text.discard).toHaveBeenCalledOnce()
  expect(text.save).not.toHaveBeenCalled()
})
