import type { OfferedVersion } from '@/common/updates'
import type { Host } from '../host'
import { loadAndShow } from '../windows/load-page'
import { bringToFront, createPageWindow, isMainWindowInTray } from '../windows/page-window'

export interface UpdateWindowDependencies {
  /** The user wants the window closed; the continue rules decide. */
  onCloseRequest(): void
  onClosed(): void
}

/** The window over the main window in which the running client is updated. */
export function createUpdateWindows(host: Host, deps: UpdateWindowDependencies) {
  const { shell, state } = host

  /** False when there is none. */
  function raise(): boolean {
    const { updateWindow } = state
    if (updateWindow && !isMainWindowInTray(host)) bringToFront(updateWindow)
    return updateWindow !== undefined
  }

  /** Ends once the window is shown, or waits for the main window in the tray; false when its page cannot be opened. */
  async function createUpdateWindow(offer: OfferedVersion): Promise<boolean> {
    if (state.isQuitting || raise()) return true
    state.pendingUpdate = { ...offer, _fromMain: true }
    const window = createPageWindow(host, {
      width: 560,
      height: 560,
      resizable: false,
      centered: true,
      modalTo: state.mainWindow,
      ...(shell.platform === 'darwin' ? { frame: 'inset', buttonsAt: { x: 10, y: 10 } } : { frame: 'frameless' }),
    })
    state.updateWindow = window
    window.on('close', (closing) => {
      if (state.isQuitting) return
      closing.cancel()
      deps.onCloseRequest()
    })
    window.on('closed', () => {
      if (state.updateWindow === window) state.updateWindow = undefined
      state.pendingUpdate = undefined
      deps.onClosed()
    })
    return loadAndShow(host, window, 'check-update', () => !state.isQuitting && !isMainWindowInTray(host))
  }

  return {
    createUpdateWindow,
    raise,
    /** Bypasses the continue rules. */
    close: () => state.updateWindow?.destroy(),
  }
}
