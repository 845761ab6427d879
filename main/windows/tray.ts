import { join } from 'node:path'
import type { DesktopTray } from '../desktop/shell'
import type { Host } from '../host'
import { bringToFront, showFirstLiveWindow } from './page-window'

export function createTray(host: Host, openUninstall: () => void): DesktopTray {
  const { shell, state } = host
  const icon = (name: string) => join(shell.app.resourcesPath, 'icons', name)
  return shell.createTray({
    ...(shell.platform === 'darwin' ? { icon: icon('logo.png'), iconSize: 16 } : { icon: icon('logo.ico') }),
    tooltip: 'Corvane',
    menu: [
      { label: '显示主窗口', onClick: () => showFirstLiveWindow(host) },
      'separator',
      { label: '卸载程序', onClick: openUninstall },
      'separator',
      { label: '退出', onClick: () => shell.app.quit() },
    ],
    onClick() {
      const main = state.mainWindow
      if (state.splashWindow || !main || main.isDestroyed() || state.loadingWindows.has(main)) showFirstLiveWindow(host)
      else if (main.isVisible() && !main.isMinimized()) main.hide()
      else {
        bringToFront(main)
        // On macOS it was hidden together with its parent, and comes back only when it is shown itself.
        if (state.updateWindow && !state.loadingWindows.has(state.updateWindow)) bringToFront(state.updateWindow)
      }
    },
  })
}
