import { join } from 'node:path'
import type { DesktopWindow, WindowOptions } from '../desktop/shell'
import type { Host } from '../host'
import { isClientPage, mayOpenAsWindow, openExternalUrl } from './urls'
import { watchPageFailures } from './page-failures'

/** A hidden window for one of the client's pages, which reaches the main process only through the bridge. */
export function createPageWindow(host: Host, options: Omit<WindowOptions, 'bridge' | 'icon'>): DesktopWindow {
  const { shell } = host
  shell.removeApplicationMenu()
  const window = shell.createWindow({
    ...options,
    icon: join(shell.app.resourcesPath, 'icons', 'logo.ico'),
    bridge: true,
  })
  window.decideNewWindows((url) => {
    if (mayOpenAsWindow(url)) return 'allow'
    openExternalUrl(host, url)
    return 'refuse'
  })
  window.on('will-navigate', (navigation) => {
    if (isClientPage(host, navigation.url)) return
    navigation.cancel()
    openExternalUrl(host, navigation.url)
  })
  watchPageFailures(host, window)
  return window
}

/** Brings the first usable window to the front; false when there is none. */
export function showFirstLiveWindow({ state }: Host): boolean {
  if (state.isQuitting) return false
  const { splashWindow, updateWindow, mainWindow, loginWindow, downloadWindow } = state
  const window = [splashWindow, updateWindow, mainWindow, loginWindow, downloadWindow].find(
    (candidate) => candidate && !candidate.isDestroyed() && !state.loadingWindows.has(candidate),
  )
  if (window && window === updateWindow && mainWindow) bringToFront(mainWindow)
  if (window) bringToFront(window)
  return window !== undefined
}

/** Not those that macOS hides with ⌘H: it also shows them again, without a word to the client. */
const windowsInTray = new WeakSet<DesktopWindow>()

/** Hides the main window to the tray. Not every system hides the update window over it as well. */
export function hideMainWindow({ state }: Host): void {
  state.updateWindow?.hide()
  if (!state.mainWindow) return
  // The page leaves the field that the user was in: a typed limit must not wait in the tray.
  state.mainWindow.send('cleanup-before-close', undefined)
  state.mainWindow.hide()
  windowsInTray.add(state.mainWindow)
}

export function isMainWindowInTray({ state: { mainWindow } }: Host): boolean {
  return mainWindow !== undefined && windowsInTray.has(mainWindow)
}

export function bringToFront(window: DesktopWindow): void {
  windowsInTray.delete(window)
  if (window.isMinimized()) window.restore()
  showWindow(window)
  window.focus()
}

export function showWindow(window: DesktopWindow): void {
  if (!window.isVisible()) window.send('window-shown', undefined)
  window.show()
}
