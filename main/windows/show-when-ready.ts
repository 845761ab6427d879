import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'
import type { Splash } from '../startup/splash'
import { loadAppRoute } from './load-page'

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
      window.show()
      window.focus()
      onShown?.()
      if (route !== 'download') closeDownloadWindow(host)
      splash.destroySplashWindow()
      logStartup(`页面 ${route} 已显示，加载耗时 ${clock.now() - started}ms`)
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

function closeDownloadWindow({ state }: Host): void {
  const window = state.downloadWindow
  state.downloadWindow = undefined
  if (window && !window.isDestroyed()) window.close()
}
