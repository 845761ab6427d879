import type { BackendSupervisor } from '../backend/contract'
import type { Host } from '../host'
import type { StartupController } from './controller'
import type { Splash } from './splash'

/** For the page, to begin the command that its last field sends. */
const LAST_COMMAND_MS = 300

/** Every way to quit leads through here: the local backend is stopped before the process ends. */
export function stopInOrder(
  { shell, state, clock, logStartup }: Host,
  controller: Pick<StartupController<unknown>, 'stop'>,
  splash: Splash,
  backend: BackendSupervisor,
): void {
  let stopping = false

  async function stopBackend(): Promise<void> {
    if (state.mainWindow) await clock.sleep(LAST_COMMAND_MS)
    await backend.stopBackendService()
  }

  shell.app.on('before-quit', (quit) => {
    // A second request must not end the process while the backend is still being stopped.
    if (stopping) quit.cancel()
    if (state.isQuitting) return
    state.isQuitting = true
    // The backend belongs to the client that may run beside an uninstall window.
    if (state.uninstallOnlyMode) return
    stopping = true
    quit.cancel()
    controller.stop()
    splash.destroySplashWindow()
    // The page leaves the field that the user was in.
    state.mainWindow?.send('cleanup-before-close', undefined)
    // The backend may take some seconds to save its data; nobody should keep trading meanwhile.
    for (const window of shell.windows()) window.hide()
    stopBackend()
      .catch((error) => logStartup('停止本地服务失败', error))
      .finally(() => shell.app.exit(0))
  })

  let isAwaited = false

  /** Whoever starts the client while it still stops the backend gets it back once this process has ended. */
  function startAgain(): void {
    if (!stopping || state.isBeingReplaced || isAwaited) return
    isAwaited = true
    shell.app.relaunch()
  }
  shell.app.on('second-instance', startAgain)
  // macOS starts no second process: it activates the one that runs.
  shell.app.on('activate', startAgain)
}
