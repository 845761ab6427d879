/*
 * Puts an icon with a menu into the tray; a click on the icon hides or shows the main window,
 * while the menu's first entry can only show one.
 */
import { join } from 'node:path'
import type { DesktopTray } from '../desktop/shell'
import type { Host } from '../host'
import { hideMainWindow, showFirstLiveWindow } from './page-window'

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
      // Minimized is tested apart from visible: a click on the icon must bring such a window back,
      // not hide it.
      const isShown = main && !state.loadingWindows.has(main) && main.isVisible() && !main.isMinimized()
      if (isShown && !state.splashWindow) hideMainWindow(host)
      else showFirstLiveWindow(host)
    },
  })
}
