/*
 * Plays one download against a fake bridge: progress, a failure, the retry and a successful end.
 * The page's two subscriptions hand their listeners to the test, which then calls them in the main
 * process's place. Each step waits for its text, because Vue renders after the call has returned.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import type { DesktopApi, DownloadDone, ProgressReport } from '@/common/bridge'

test('the page follows the install, and a failed one can be started again', async () => {
  // Assigned when the page subscribes, so neither can be called before `render`.
  let report!: (progress: ProgressReport) => void
  let finish!: (done: DownloadDone) => void
  const retryDownload = vi.fn(async () => {})
  globalThis.desktopApi = {
    onDownloadProgress(listener: typeof report) {
      report = listener
      return () => {}
    },
    onDownloadDone(listener: typeof finish) {
      finish = listener
      return () => {}
    },
    retryDownload,
  } as unknown as DesktopApi
  // The page reads the bridge once, when it is made.
  render((await import('./DownloadPage.vue')).default)
  const shown = (text: string) => expect.element(page.getByText(text)).toBeVisible()

  await shown('正在检查组件...')
  const download = { phase: 'downloading', percent: 41, message: '正在下载后端组件...' }
  report({ ...download, speed: 0, downloaded: 0, total: 0 })
  await shown('41%')
  // A total of 0 means that the size is unknown, so no pair of amounts may appear; their slash
  // would give it away.
  await expect.element(page.getByText('/', { exact: false })).not.toBeInTheDocument()
  report({ ...download, speed: 2_097_152, downloaded: 1_048_576, total: 4_194_304 })
  // 1,048,576 bytes are exactly 1.0 MB and 4,194,304 are 4.0 MB.
  await shown('1.0 MB / 4.0 MB')

  finish({ success: false, error: '' })
  await shown('未知错误，请重试')
  await page.getByRole('button', { name: '重新下载' }).click()
  expect(retryDownload).toHaveBeenCalled()
  await shown('正在检查组件...')
  // The `done` phase alone must complete the page: `finish` is not called a second time.
  report({ phase: 'done', percent: 100, message: '后端组件安装完成，正在启动...' })
  await shown('组件安装完成！')
  await expect.element(page.getByRole('button', { name: '立即使用' })).toBeVisible()
})
