import type { OfferedVersion } from '@/common/updates'
import type { Host } from '../host'
import { createPageWindow, loadAppRoute } from '../windows/page-window'

export interface UpdateWindowParts {
  /** The user wants the window closed; the continue rules decide. */
  onCloseRequest(): void
  onClosed(): void
}

/** The window over the main window in which the running client is updated. */
export function createUpdateWindows(host: Host, parts: UpdateWindowParts) {
  const { shell, state, logStartup } = host

  function open(offer: OfferedVersion): void {
    if (state.isQuitting) return
    if (state.updateWindow) return state.updateWindow.focus()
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
    window.on('ready-to-show', () => {
      if (!state.isQuitting) window.show()
    })
    window.on('close', (closing) => {
      if (state.isQuitting) return
      closing.cancel()
      parts.onCloseRequest()
    })
    window.on('closed', () => {
      if (state.updateWindow === window) state.updateWindow = undefined
      state.pendingUpdate = undefined
      parts.onClosed()
    })
    loadAppRoute(host, window, 'check-update').catch((error) => {
      logStartup('页面 check-update 未能打开', error)
      if (!window.isDestroyed()) window.destroy()
    })
  }

  return {
    open,
    /** Without asking the continue rules again. */
    close: () => state.updateWindow?.destroy(),
  }
}
