import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'
import type { Splash } from '../startup/splash'
import { loadAppRoute } from './load-page'
import { showWindow } from './page-window'

const LOAD_LIMIT_MS = 30_000

interface WhenReady {
  /** What the splash's retry does when the page cannot be opened. */
  retry(): unknown
  onShown?(): void
}

/** Loads a route and shows its window; true when it is shown. */
export type ShowWindowWhenReady = (window: DesktopWindow, route: string, then: WhenReady) => Promise<boolean>

export function createShowWindowWhenReady(host: Host, splash: Splash): ShowWindowWhenReady {
  const { state, clock, logStartup } = host

  return async (window, route, { retry, onShown }) => {
    const started = clock.now()
    state.loadingWindows.add(window)
    const outcome = await pageReady(host, window, route)
    state.loadingWindows.delete(window)

    if (outcome === 'closed') return false
    const failure = outcome ?? (state.isQuitting || window.isDestroyed() ? '启动已结束' : undefined)
    if (failure === undefined) {
      showWindow(window)
      window.focus()
      onShown?.()
      if (route !== 'download') closeDownloadWindow(host)
      splash.destroySplashWindow()
      logStartup(`页面 ${route} 已显示，加载耗时 ${clock.now() - started}ms`)
      if (state.isUpdateFailed) tellOfFailedUpdate(host, window)
      return true
    }
    if (!state.isQuitting) {
      logStartup(`页面 ${route} 未能打开`, failure)
      // The splash opens before the failed window closes, so the client is never without a window.
      void splash.showSplashError('页面暂时无法打开，请重试。', retry)
    }
    if (!window.isDestroyed()) window.destroy()
    return false
  }
}

/** Undefined when the page can be shown, "closed" when the window was closed, else the failure. */
function pageReady(host: Host, window: DesktopWindow, route: string): Promise<unknown> {
  return new Promise((resolve) => {
    const stops = [
      host.clock.after(LOAD_LIMIT_MS, () => settle('页面加载超时')),
      window.on('closed', () => settle('closed')),
      window.on('load-failed', ({ code, description }) => settle(`${code} ${description}`)),
      window.on('crashed', ({ reason }) => settle(reason)),
    ]
    const settle = (outcome: unknown) => {
      for (const stop of stops) stop()
      resolve(outcome)
    }
    loadAppRoute(host, window, route).then(
      () => settle(undefined),
      (error) => settle(window.isDestroyed() ? 'closed' : error),
    )
  })
}

/** Over the first page: an earlier box would lie below it. */
function tellOfFailedUpdate({ shell, state, logStartup }: Host, window: DesktopWindow): void {
  state.isUpdateFailed = false
  logStartup('客户端更新失败', '安装程序保留了原来的版本')
  const message =
    '新版本没有安装成功，已重新打开原来的版本，请稍后再更新。\n\n' +
    '更新时请关闭可能占用客户端文件的程序，并在磁盘上留出至少 1 GB 可用空间；如果 Windows 询问是否允许更改，请选择“是”。'
  void shell.showErrorBox('客户端更新未完成', message, window)
}

function closeDownloadWindow({ state }: Host): void {
  const window = state.downloadWindow
  state.downloadWindow = undefined
  if (window && !window.isDestroyed()) window.close()
}
