/*
 * Answers the pages' requests about the application and its windows: versions, notifications,
 * quitting, closing, minimizing and the title bar. The handlers mainly pass a request on to the
 * shell, the updates or the window modules. Where windows overlap, the shared `state` decides: an
 * open update or uninstall window can take a request in place of the window that sent it.
 */
import { LOGIN_KEYS } from '@/common/storage-keys'
import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'
import type { Updates } from '../updates/contract'
import { openExternalUrl } from '../windows/urls'
import { displayState, type MainWindows } from '../windows/main-window'
import type { TitleBar } from '../windows/title-bar'
import type { BridgeHandlers } from './handlers'

/** The application itself and its windows. */
export function applicationHandlers(
  host: Host,
  readBackendVersion: () => string | undefined,
  windows: MainWindows,
  titleBar: TitleBar,
  updates: Updates,
) {
  const { shell, state } = host
  const { app } = shell
  // The progress window comes before the confirmation; undefined when neither is open.
  const uninstallWindow = () => state.uninstallProgressWindow ?? state.uninstallConfirmWindow

  // The order of the cases matters. While the update window is open, a close request continues the
  // update and closes nothing here. Next comes an uninstall window, whichever window asked.
  // Closing the login window quits the application, and any other caller loses its login data
  // before it closes.
  async function closeWindow(caller: DesktopWindow) {
    if (state.updateWindow) return updates.continueRunningUpdate()
    const uninstall = uninstallWindow()
    if (uninstall) return uninstall.close()
    if (caller === state.loginWindow) return app.quit()
    // The window closes whether or not its storage could be cleared.
    await caller.clearPageStorage(LOGIN_KEYS).catch(() => undefined)
    // Clearing the storage takes time, in which the window may already have been destroyed.
    if (!caller.isDestroyed()) caller.close()
  }

  return {
    'get-app-info': () => ({
      platform: shell.platform,
      version: app.version,
      backendVersion: readBackendVersion() ?? null,
      shellVersion: app.componentVersions.shell,
      engineVersion: app.componentVersions.engine,
      runtimeVersion: app.componentVersions.runtime,
    }),
    'open-external-url': (_caller, url) => openExternalUrl(host, url),
    'show-notification': (_caller, title, body) => {
      // Without a main or login window, nothing is shown. The texts come from a page, so they are
      // turned into strings whatever they are.
      if (state.mainWindow || state.loginWindow) shell.showNotification(String(title), String(body))
    },
    'exit-app': () => app.quit(),
    'relaunch-app': () => {
      app.relaunch()
      app.quit()
    },
    'close-window': closeWindow,
    'close-main-window': () => {
      updates.promptAgainAfterClose()
      windows.closeMainWindow()
    },
    'minimize-window': (caller) => (uninstallWindow() ?? caller).minimize(),
    'get-window-display-state': (caller) => displayState(caller),
    'window-close-action': (_caller, action) => windows.closeAction(action),
    'update-dialog-state': (_caller, open, id) => titleBar.setDialogOpen(Boolean(open), id),
    'set-title-bar-theme': (_caller, theme) => titleBar.setTheme(theme),
  } satisfies BridgeHandlers
}
