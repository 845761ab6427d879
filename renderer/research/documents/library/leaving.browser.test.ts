import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { setLocationAdapter } from '@/renderer/research/foundation/embedding'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import { useLibrarySelection } from './use-library-selection'

test('a run that starts while its user is asked about unsaved changes leaves the address to where they go', async () => {
  const write = vi.fn()
  onTestFinished(setLocationAdapter({ href: () => 'https://app.invalid/strategies/a1', write }))
  let selection!: ReturnType<typeof useLibrarySelection>
  void renderInResearch(() => {
    selection = useLibrarySelection('strategy', { userId: 'u1', initialStrategyId: 'a1' })
    return () => null
  })
  const text = { save: async () => true, discard() {}, release() {} }
  selection.setGuard({ ...text, hold: () => text })
  selection.setDirty(true)

  const leaving = selection.mayLeave()
  void selection.changeView('code', 'r2')
  await page.getByRole('button', { name: '保存并离开' }).click()
  expect(await leaving).toBe(true)
  expect(write).not.toHaveBeenCalled()

  const staying = selection.mayLeave()
  void selection.changeView('code', 'r3')
  await page.getByRole('button', { name: '取消' }).click()
  expect(await staying).toBe(false)
  await expect.poll(() => write.mock.calls).toEqual([[expect.stringContaining('strategy_run=r3'), true]])
})
