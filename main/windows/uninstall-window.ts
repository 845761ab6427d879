import type { Host } from '../host'
import { createPageWindow, loadAppRoute } from './page-window'

type UninstallSlot = 'uninstallConfirmWindow' | 'uninstallProgressWindow'

export const createUninstallConfirmWindow = (host: Host) =>
  openUninstallWindow(host, 'uninstallConfirmWindow', 'uninstall-confirm')

export const createUninstallProgressWindow = (host: Host) =>
  openUninstallWindow(host, 'uninstallProgressWindow', 'uninstall-progress')

function openUninstallWindow(host: Host, slot: UninstallSlot, route: string): void {
  const { state, logStartup } = host
  const open = state[slot]
  if (open) return open.focus()
  const window = createPageWindow(host, {
    width: 530,
    height: 400,
    resizable: false,
    frame: 'frameless',
    backgroundColor: '#ffffff',
    alwaysOnTop: true,
  })
  state[slot] = window
  window.on('ready-to-show', () => {
    window.center()
    window.show()
  })
  window.on('closed', () => {
    if (state[slot] === window) state[slot] = undefined
    if (slot === 'uninstallProgressWindow' && state.isQuitting) host.shell.app.exit(0)
  })
  loadAppRoute(host, window, route).catch((error) => {
    if (window.isDestroyed() || state.isQuitting) return
    logStartup(`页面 ${route} 未能打开`, error)
    window.destroy()
  })
}
