import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { ref } from 'vue'
import UnitStrip from './UnitStrip.vue'
import type { Units } from './use-units'

test('units that could not be read are not called missing, and can be read again', async () => {
  const read = { accounts: ref([]), isLoading: ref(false), isLoaded: ref(false), failure: ref('加载失败') }
  const units = { ...read, selectedAccountKey: ref(''), selectedUnitId: ref(null) } as unknown as Units
  const onRetry = vi.fn()
  render(UnitStrip, { props: { units, cards: [], warning: '', onRetry } })
  await expect.element(page.getByRole('alert')).toHaveTextContent('加载失败')
  await expect.element(page.getByText('暂无期货账号')).not.toBeInTheDocument()
  await page.getByRole('button', { name: '重试' }).click()
  expect(onRetry).toHaveBeenCalledOnce()
})
