/*
 * Mounts the close dialog over a stub bridge and takes it through three requests to close: one
 * cancelled, one confirmed with the defaults, one confirmed with a remembered choice. The stub
 * hands the dialog's listener to `ask`, so the test itself can request a close. The order matters,
 * since the second request checks that nothing is left of the choices made in the first.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import type { DesktopApi } from '@/common/bridge'
import { confirmDialog } from '@/renderer/ui/overlays/confirm'
import CloseConfirm from './CloseConfirm.vue'

test('the close dialog is topmost, resets each time and replies even when the choice cannot be saved', async () => {
  let ask = () => {}
  const bridge = {
    updateDialogState: vi.fn(),
    onRequestCloseAction: (listener: () => void) => {
      ask = listener
      return () => {}
    },
    setClosePref: vi.fn().mockRejectedValue(new Error('disk full')),
    sendCloseAction: vi.fn(async () => {}),
  }
  globalThis.desktopApi = bridge as unknown as DesktopApi
  render(CloseConfirm)
  const quit = page.getByLabelText('退出程序')
  const remember = page.getByLabelText('记住我的选择，不再询问')

  const asked = confirmDialog({ title: '删除', message: '删除账号？', cancelText: '保留', confirmText: '删除' })
  ask()
  await page.getByText('完全关闭并停止后端服务').click()
  await remember.click()
  // Escape must cancel the close dialog alone: the confirm dialog, opened earlier, still has to
  // take its own answer.
  await userEvent.keyboard('{Escape}')
  await page.getByRole('button', { name: '保留' }).click()
  expect(await asked).toBe(false)
  ask()
  await expect.element(remember).not.toBeChecked()
  await expect.element(page.getByLabelText('最小化到托盘')).toBeChecked()
  await page.getByRole('button', { name: '确定' }).click()
  expect(bridge.setClosePref).not.toHaveBeenCalled()

  ask()
  await quit.click()
  await remember.click()
  await page.getByRole('button', { name: '确定' }).click()
  await vi.waitFor(() => expect(bridge.sendCloseAction.mock.calls).toEqual([['cancel'], ['minimize'], ['quit']]))
  expect(bridge.setClosePref.mock.calls).toEqual([['quit']])
  expect(bridge.updateDialogState).toHaveBeenLastCalledWith(false)
})
