/*
 * Drives the risk disclosure dialog in a real browser against a stubbed desktopApi, once along the
 * path of agreement and once along that of refusal. Each press is found by its visible Chinese
 * label, so a changed label breaks the test.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { needsRiskDisclosure } from './agreement'
import RiskDisclosureDialog from './RiskDisclosureDialog.vue'

const exitApp = vi.fn(async () => undefined)
vi.stubGlobal('desktopApi', {
  getRiskDisclosure: async () => ({}),
  setRiskDisclosure: async () => undefined,
  exitApp,
  updateDialogState: () => undefined,
})

test('both documents must be scrolled to the end and accepted before the dialog closes', async () => {
  localStorage.setItem(STORAGE_KEYS.userId, '42')
  const onAgreed = vi.fn()
  render(RiskDisclosureDialog, { props: { onAgreed } })
  const tick = page.getByRole('checkbox')
  // Far more than the text's height: the browser clamps it to the end, which counts as having read
  // it all.
  const readOn = () => (document.querySelector('.text')!.scrollTop = 1e6)

  await expect.element(tick).toBeDisabled()
  readOn()
  await tick.click()
  await page.getByText('下一份').click()
  await expect.element(tick).toBeDisabled()
  readOn()
  await tick.click()
  // Going back must find the first document still ticked, without reading it again.
  await page.getByText('上一份').click()
  await expect.element(tick).toBeChecked()
  await page.getByText('下一份').click()
  await page.getByText('同意并继续').click()

  await vi.waitFor(() => expect(onAgreed).toHaveBeenCalledTimes(1))
  // The stub still answers {} here, so the agreement is not taken from its answer.
  expect(await needsRiskDisclosure('42')).toBe(false)
})

test('a refusal needs confirmation before the client quits', async () => {
  render(RiskDisclosureDialog)
  await page.getByText('拒绝并退出').click()
  await page.getByText('取消').click()
  expect(exitApp).not.toHaveBeenCalled()
  await page.getByText('拒绝并退出').click()
  await page.getByText('确认退出').click()
  await vi.waitFor(() => expect(exitApp).toHaveBeenCalledTimes(1))
})
