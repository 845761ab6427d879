/*
 * Opens the download window, or brings the client forward when that window already exists, so that
 * there is at most one. The window is kept in the shared state until it closes.
 */
import type { Host } from '../host'
import { createPageWindow, showFirstLiveWindow } from './page-window'
import type { ShowWindowWhenReady } from './show-when-ready'

/** Shows the page of the first install; true once it is loaded. */
export async function createDownloadWindow(
  host: Host,
  showWindowWhenReady: ShowWindowWhenReady,
  retry: () => unknown,
): Promise<boolean> {
  const { state } = host
  if (state.isQuitting) return false
  if (state.downloadWindow) {
    showFirstLiveWindow(host)
    return !state.loadingWindows.has(state.downloadWindow)
  }
  const window = createPageWindow(host, {
    width: 530,
    height: 400,
    resizable: false,
    frame: 'frameless',
    backgroundColor: '#ffffff',
  })
  state.downloadWindow = window
  window.on('closed', () => {
    // A late event from an older window must not clear the entry of its successor.
    if (state.downloadWindow === window) state.downloadWindow = undefined
  })
  return showWindowWhenReady(window, 'download', { retry, onShown: () => window.center() })
}
