import type { Host } from '../host'
import { loadAndShow } from './load-page'
import { createPageWindow } from './page-window'

type UninstallSlot = 'uninstallConfirmWindow' | 'uninstallProgressWindow'

export const createUninstallConfirmWindow = (host: Host) =>
  openUninstallWindow(host, 'uninstallConfirmWindow', 'uninstall-confirm')

export const createUninstallProgressWindow = (host: Host) =>
  openUninstallWindow(host, 'uninstallProgressWindow', 'uninstall-progress')

/** The window exists when this returns; the promise resolves once its page is shown or has failed. */
async function openUninstallWindow(host: Host, slot: UninstallSlot, route: string): Promise<void> {
  const { state } = host
  const open = state[slot]
  if (open) return open.focus()
  const window = createPageWindow(host, {
    width: 530,
    height: 400,
    resizable: false,
    centered: true,
    frame: 'frameless',
    backgroundColor: '#ffffff',
    alwaysOnTop: true,
  })
  state[slot] = window
  window.on('closed', () => {
    if (state[slot] === window) state[slot] = undefined
  })
  // A progress page that fails to load must not end the uninstall that the user has confirmed.
  if (!(await loadAndShow(host, window, route)) || slot !== 'uninstallProgressWindow') return
  window.on('closed', () => {
    if (state.isQuitting) host.shell.app.exit(0)
  })
}
