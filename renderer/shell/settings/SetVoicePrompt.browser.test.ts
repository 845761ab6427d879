/*
 * Checks the settings dialog in a browser with a mocked bridge and mocked toasts: sound switches,
 * sign-out, the update entry and the close preference. Each test renders the dialog anew and works
 * it through its labels and buttons, then looks at local storage, the emitted event or the bridge
 * calls. Storage is filled before each test because the dialog takes its switches from there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import type { DesktopApi, UpdateDialogAnswer } from '@/common/bridge'
import { toast } from '@/renderer/ui/overlays/toast'
import SetVoicePrompt from './SetVoicePrompt.vue'

vi.mock('@/renderer/ui/overlays/toast', () => ({ toast: { info: vi.fn(), success: vi.fn() } }))

/**
 * `clearAllMocks` forgets the calls but keeps these answers, so each test starts with an update on
 * offer and `quit` as the close preference.
 */
const bridge = {
  updateDialogState: vi.fn(),
  getVersionUpdateState: vi.fn(async () => ({ hasUpdate: true, data: null })),
  onVersionUpdateState: vi.fn(() => () => {}),
  openUpdateDialog: vi.fn(async (): Promise<UpdateDialogAnswer | undefined> => undefined),
  getClosePref: vi.fn(async () => 'quit'),
  clearClosePref: vi.fn(async () => {}),
  clearAuthToken: vi.fn(async () => {}),
  logout: vi.fn(async () => {}),
}
const press = (name: string | RegExp) => page.getByRole('button', { name }).click()

beforeEach(() => {
  globalThis.desktopApi = bridge as unknown as DesktopApi
  // One switch starts on and the other has no entry, so one click on each shows both directions:
  // on to off, and off to on.
  localStorage.setItem('accountSoundEnabled', 'true')
  localStorage.setItem('token', 't')
})
afterEach(() => {
  localStorage.clear()
  vi.clearAllMocks()
})

test('sound switches are stored when the dialog closes, not before', async () => {
  const dialog = render(SetVoicePrompt)
  await page.getByLabelText('账号连接断开声音提示').click()
  await page.getByLabelText('实盘运行中断声音提示').click()
  expect(localStorage.getItem('accountSoundEnabled')).toBe('true')
  await press('关闭弹窗')
  expect(localStorage.getItem('accountSoundEnabled')).toBe('false')
  expect(localStorage.getItem('firmofferSoundEnabled')).toBe('true')
  expect(dialog.emitted('set-voice-close')).toHaveLength(1)
  // Closing the dialog must not sign the user out.
  expect(bridge.logout).not.toHaveBeenCalled()
})

test('signing out needs confirmation, keeps the switches and runs once', async () => {
  const dialog = render(SetVoicePrompt)
  await page.getByLabelText('实盘运行中断声音提示').click()
  await press('退出登录')
  await press('取消')
  await press('退出登录')
  // The element is looked up once and clicked twice in a row, before the page can render again.
  // Only a check in the handler can then keep the sign-out to one run.
  const confirm = page.getByRole('button', { name: '确认退出' }).element() as HTMLElement
  confirm.click()
  confirm.click()
  await vi.waitFor(() => expect(bridge.logout).toHaveBeenCalledTimes(1))
  expect(dialog.emitted('set-voice-close')).toHaveLength(1)
  // The token is gone, while the switch changed before the sign-out has been stored with the other
  // one.
  expect({ ...localStorage }).toEqual({ accountSoundEnabled: 'true', firmofferSoundEnabled: 'true' })
})

test('the update entry shows its marker and says what a check found', async () => {
  render(SetVoicePrompt)
  await expect.element(page.getByLabelText('有新版本')).toBeVisible()
  // No answer and a failed check both count as a failure, and so does the rejected call below,
  // hence three equal toasts. Only `hasUpdate: false` alone reports the latest version; a found
  // update shows no toast.
  const answers = [
    undefined,
    { hasUpdate: false, checkFailed: true as const },
    { hasUpdate: false },
    { hasUpdate: true },
  ]
  for (const result of answers) {
    bridge.openUpdateDialog.mockResolvedValueOnce(result)
    await press(/版本更新/)
  }
  bridge.openUpdateDialog.mockRejectedValueOnce(new Error('gone'))
  await press(/版本更新/)
  const failed = '暂时无法检查更新，请稍后重试'
  expect(vi.mocked(toast.info).mock.calls.flat()).toEqual([failed, failed, failed])
  expect(vi.mocked(toast.success).mock.calls.flat()).toEqual(['当前已是最新版本'])
})

test('the close preference can be reset', async () => {
  render(SetVoicePrompt)
  // The label shows the stubbed `quit` as direct exit, and has to change to asking each time once
  // the preference is cleared.
  await press(/重置关闭偏好.*当前：直接退出/)
  await expect.element(page.getByText('当前：每次询问')).toBeVisible()
  expect(bridge.clearClosePref).toHaveBeenCalled()
})
