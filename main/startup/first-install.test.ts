/*
 * Plays a first install that fails and is then retried, checking the messages the download page
 * receives and the moment the client starts. A fake window records what is sent, and fake timers
 * control the pause before the start.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BackendPackage } from '../backend/contract'
import { systemClock } from '../clock'
import { FakeShell } from '../desktop/testing/fake-shell'
import type { Host } from '../host'
import { createFirstInstall } from './first-install'

beforeEach(() => {
  vi.useFakeTimers()
  // Keeps the progress messages of the code under test out of the test output.
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
})
afterEach(() => vi.useRealTimers())

test('the download page follows the install, and a retry starts the client', async () => {
  const window = new FakeShell().createWindow({ width: 1, height: 1, frame: 'frameless', bridge: true })
  const host = { clock: systemClock, logStartup: () => undefined, state: { downloadWindow: window } } as unknown as Host
  const installBackend = vi.fn<BackendPackage['installBackend']>(async (report) => {
    report({ phase: 'downloading', percent: 0, message: '正在连接服务器...' })
    throw new Error('下载失败，HTTP 状态码 500')
  })
  // Reporting the backend as missing forces the path through the download window.
  const backendPackage = { isBackendInstalled: () => false, installBackend } as unknown as BackendPackage
  const start = vi.fn(async () => undefined)
  const install = createFirstInstall(
    host,
    backendPackage,
    { stopBackendService: async () => undefined },
    async () => true,
    start,
  )

  expect(await install.ensureBackendInstalled()).toBe(false)
  expect(window.sent).toEqual([
    { channel: 'download-progress', payload: { phase: 'downloading', percent: 0, message: '正在连接服务器...' } },
    { channel: 'download-done', payload: { success: false, error: '下载失败，HTTP 状态码 500' } },
  ])

  // From here on the install succeeds, without sending any progress.
  installBackend.mockResolvedValue(undefined)
  void install.retryDownload()
  // The second click joins the install that is running.
  void install.retryDownload()
  // The pause lasts 1500 ms: the page already shows success, but the client must not start yet.
  await vi.advanceTimersByTimeAsync(1499)
  expect(window.sent.at(-1)).toEqual({ channel: 'download-done', payload: { success: true } })
  expect(start).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(start).toHaveBeenCalled()
  // One failed install plus one shared retry.
  expect(installBackend).toHaveBeenCalledTimes(2)
})
