/*
 * Opens the main window, keeps the title bar and the page informed about it, and decides what
 * closing it means. A close request is cancelled and then settled by the stored preference or by
 * the page's dialog, whose answer comes back through closeAction. The flag closingMainOnPurpose in
 * the shared state lets a close pass without that question, so it has to be set before the window
 * is closed or the client quits.
 */
import type { ClosePreference } from '@/common/bridge'
import type { DesktopWindow, Size } from '../desktop/shell'
import type { Host } from '../host'
import { initialRoute } from './dev-route'
import { bringToFront, createPageWindow, hideMainWindow, showFirstLiveWindow } from './page-window'
import type { ShowWindowWhenReady } from './show-when-ready'
import type { TitleBar } from './title-bar'

const SIZE: Size = { width: 1300, height: 890 }
const MINIMUM: Size = { width: 1250, height: 850 }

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
    // The flag may still be set from the previous main window; left so, the new one would close
    // without asking.
    state.closingMainOnPurpose = false
    titleBar.forgetDialogs()
    // Remembered before the page loads, because another login window may have taken its place in
    // the state by the time this one is shown.
    const login = state.loginWindow
    const { displays } = shell
    const window = createPageWindow(host, {
      ...within(SIZE, displays ? [displays.main()] : []),
      minimum: within(MINIMUM, displays?.all() ?? []),
      centered: true,
      frame: 'overlay',
      ...(shell.platform === 'darwin' ? { buttonsAt: { x: 12, y: 19 } } : { overlay: titleBar.overlay() }),
      fixedZoom: true,
      // Trade groups expire while the client sits in the tray: their poll must not slow down.
      unthrottled: true,
    })
    state.mainWindow = window
    followWindow(window)
    // Maximised, a window with a larger minimum would have its foot below the taskbar.
    const stop = displays?.onChange(() => window.setMinimumSize(within(MINIMUM, displays.all())))
    // Without this the display listener would outlive the window and call setMinimumSize on a
    // closed one.
    window.on('closed', () => stop?.())
    await showWindowWhenReady(window, initialRoute(host), {
      retry: createMainWindow,
      onShown() {
        // The entry is cleared before the close, and only if it still names the window remembered
        // above.
        if (state.loginWindow === login) state.loginWindow = undefined
        if (login && !login.isDestroyed()) login.close()
      },
    })
  }

  function followWindow(window: DesktopWindow): void {
    window.on('closed', () => {
      if (state.mainWindow === window) state.mainWindow = undefined
      // If a newer main window is already registered, the dialogs belong to that one and are kept.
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
        // The entry goes as soon as the close is let through, so that a main window can be opened
        // again before "closed" arrives.
        if (state.mainWindow === window) state.mainWindow = undefined
        return
      }
      // The close has to be cancelled while the event is being handled; the user's answer comes
      // much later.
      closing.cancel()
      const preference = readClosePrefFile()
      if (preference === 'minimize') hideMainWindow(host)
      else if (preference === 'quit') quitFromMainWindow()
      else void askHowToClose(window)
    })
  }

  async function askHowToClose(window: DesktopWindow): Promise<void> {
    // The task bar closes a minimised window, too.
    if (window.isMinimized()) bringToFront(window)
    // A page that is still loading does not listen yet.
    await window.contentRendered()
    if (!window.isDestroyed()) window.send('request-close-action', undefined)
  }

  return {
    createMainWindow,
    closeMainWindow() {
      if (!state.mainWindow) return
      state.closingMainOnPurpose = true
      state.mainWindow.close()
    },
    closeAction(action) {
      // Any value other than the two known ones leaves the window open, as the action arrives
      // unchecked.
      if (!state.mainWindow) return
      if (action === 'minimize') hideMainWindow(host)
      else if (action === 'quit') quitFromMainWindow()
    },
  }
}

/** The size, or less where one of the areas is smaller. */
function within(size: Size, areas: readonly Size[]): Size {
  // Width and height are limited separately: 1300 by 890 in an area of 1536 by 816 gives 1300 by
  // 816. With no areas the size comes back unchanged.
  return {
    width: Math.min(size.width, ...areas.map(({ width }) => width)),
    height: Math.min(size.height, ...areas.map(({ height }) => height)),
  }
}

export function displayState(window: DesktopWindow | undefined): { isMaximized: boolean; isFullScreen: boolean } {
  // Without a window both values are false.
  return { isMaximized: window?.isMaximized() ?? false, isFullScreen: window?.isFullScreen() ?? false }
}
