import type { ClosePreference } from '@/common/bridge'
import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'
import { initialRoute } from './dev-route'
import { createPageWindow, showFirstLiveWindow } from './page-window'
import type { ShowWindowWhenReady } from './show-when-ready'
import type { TitleBar } from './title-bar'

export interface MainWindows {
  /** Ends once the window is shown or has failed to open. */
  createMainWindow(): Promise<void>
  /** Closes the main window without asking. */
  closeMainWindow(): void
  /** The user's choice in the close dialog. */
  closeAction(action: unknown): void
}

export function createMainWindows(
  host: Host,
  showWindowWhenReady: ShowWindowWhenReady,
  titleBar: TitleBar,
  readClosePrefFile: () => ClosePreference | null,
): MainWindows {
  const { shell, state } = host

  function quitFromMainWindow(): void {
    state.closingMainOnPurpose = true
    shell.app.quit()
  }

  async function createMainWindow(): Promise<void> {
    if (state.isQuitting) return
    if (state.mainWindow) {
      showFirstLiveWindow(host)
      return
    }
    state.closingMainOnPurpose = false
    titleBar.forgetDialogs()
    const login = state.loginWindow
    const window = createPageWindow(host, {
      width: 1300,
      height: 890,
      minimum: { width: 1250, height: 850 },
      centered: true,
      frame: 'overlay',
      ...(shell.platform === 'darwin' ? { buttonsAt: { x: 12, y: 19 } } : { overlay: titleBar.overlay() }),
      fixedZoom: true,
      // Trade groups expire while the client sits in the tray: their poll must not slow down.
      unthrottled: true,
    })
    state.mainWindow = window
    followWindow(window)
    await showWindowWhenReady(window, initialRoute(host), {
      retry: createMainWindow,
      onShown() {
        if (state.loginWindow === login) state.loginWindow = undefined
        if (login && !login.isDestroyed()) login.close()
      },
    })
  }

  function followWindow(window: DesktopWindow): void {
    window.on('closed', () => {
      if (state.mainWindow === window) state.mainWindow = undefined
      if (!state.mainWindow) titleBar.forgetDialogs()
    })
    window.on('navigated', () => titleBar.forgetDialogs())
    window.on('load-finished', () => window.resetZoom())
    for (const event of [
      'load-finished',
      'maximize',
      'unmaximize',
      'enter-full-screen',
      'leave-full-screen',
    ] as const) {
      window.on(event, () => {
        if (!window.isDestroyed()) window.send('window-display-state-change', displayState(window))
      })
    }
    window.on('close', (closing) => {
      if (state.isQuitting || state.closingMainOnPurpose) {
        window.send('cleanup-before-close', undefined)
        if (state.mainWindow === window) state.mainWindow = undefined
        return
      }
      closing.cancel()
      const preference = readClosePrefFile()
      if (preference === 'minimize') window.hide()
      else if (preference === 'quit') quitFromMainWindow()
      else window.send('request-close-action', undefined)
    })
  }

  return {
    createMainWindow,
    closeMainWindow() {
      if (!state.mainWindow) return
      state.closingMainOnPurpose = true
      state.mainWindow.close()
    },
    closeAction(action) {
      if (!state.mainWindow) return
      if (action === 'minimize') state.mainWindow.hide()
      else if (action === 'quit') quitFromMainWindow()
    },
  }
}

export function displayState(window: DesktopWindow | undefined): { isMaximized: boolean; isFullScreen: boolean } {
  return { isMaximized: window?.isMaximized() ?? false, isFullScreen: window?.isFullScreen() ?? false }
}
