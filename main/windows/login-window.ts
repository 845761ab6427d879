/*
 * Keeps at most one current login window in the shared state and replaces it when another route is
 * wanted. The new window is registered first and loaded next, and the old one is asked to close
 * only when the new one is shown, so the user is not left without a window in between. If loading
 * fails, the retry puts the old window back into the state and starts the same replacement again.
 */
import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'
import { createPageWindow, showFirstLiveWindow } from './page-window'
import type { ShowWindowWhenReady } from './show-when-ready'

export interface LoginWindows {
  openLoginWindow(route?: string): void
  /** Replaces the login window; the old one closes once the new one is shown. */
  switchLoginWindowRoute(route: string): void
}

export function createLoginWindows(
  host: Host,
  showWindowWhenReady: ShowWindowWhenReady,
  isUpdating: () => boolean,
): LoginWindows {
  const { shell, state } = host

  function createLoginWindow(route: string): DesktopWindow {
    const size = route === 'login' ? { width: 844, height: 502 } : { width: 560, height: 560 }
    const frame = shell.platform === 'darwin' ? MAC_FRAME : ({ frame: 'frameless' } as const)
    const window = createPageWindow(host, {
      ...size,
      ...frame,
      minimum: shell.platform === 'darwin' ? size : undefined,
      resizable: false,
      centered: true,
      fixedZoom: true,
    })
    for (const event of ['navigated', 'load-finished', 'navigated-in-page'] as const) {
      window.on(event, () => window.resetZoom())
    }
    window.on('close', (closing) => {
      // An update page stays open while its update runs, unless the whole client is quitting.
      if (!state.isQuitting && route === 'check-update' && isUpdating()) closing.cancel()
    })
    window.on('closed', () => {
      // During a replacement the state already names the new window, so the closing of the old one
      // neither clears the entry nor ends the client. The client quits only when none of the four
      // windows is left.
      if (state.loginWindow === window) state.loginWindow = undefined
      const { mainWindow, loginWindow, splashWindow, downloadWindow } = state
      if (!state.isQuitting && !mainWindow && !loginWindow && !splashWindow && !downloadWindow) shell.app.quit()
    })
    return window
  }

  function show(route: string, retry: () => void, replaced: DesktopWindow | undefined): void {
    const window = createLoginWindow(route)
    state.loginWindow = window
    state.loginWindowRoute = route
    void showWindowWhenReady(window, route, { retry, onShown: () => closeIfOpen(replaced) })
  }

  function openLoginWindow(route = 'check-update'): void {
    if (state.isQuitting) return
    // With no login window open, the main window, if there is one, is the window to be replaced.
    if (!state.loginWindow) return show(route, () => openLoginWindow(route), state.mainWindow)
    if (state.loginWindowRoute === route) showFirstLiveWindow(host)
    else switchLoginWindowRoute(route)
  }

  function switchLoginWindowRoute(route: string): void {
    const previous = state.loginWindow
    const previousRoute = state.loginWindowRoute
    if (state.isQuitting || !previous || previousRoute === route) return
    const retry = () => {
      // show() has overwritten the entry with the window that failed. With the old window put
      // back, openLoginWindow takes the switching branch and hands that window on as the one to
      // close; otherwise it would stay open beside the new one.
      if (!previous.isDestroyed()) {
        state.loginWindow = previous
        state.loginWindowRoute = previousRoute
      }
      openLoginWindow(route)
    }
    show(route, retry, previous)
  }

  return { openLoginWindow, switchLoginWindowRoute }
}

const MAC_FRAME = { frame: 'inset', buttonsAt: { x: 10, y: 10 }, vibrancy: true } as const

function closeIfOpen(window: DesktopWindow | undefined): void {
  if (window && !window.isDestroyed()) window.close()
}
