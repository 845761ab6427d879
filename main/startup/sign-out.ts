import type { BackendSupervisor, StartMode } from '../backend/contract'
import type { Host } from '../host'
import type { Updates } from '../updates/contract'
import type { LoginWindows } from '../windows/login-window'
import type { ShowBackendNotReady } from './not-ready'
import type { Splash } from './splash'

/** Restarts the local backend and comes back with the login window; a second call joins the first. */
export function createSignOut(
  { shell, state, logStartup }: Host,
  splash: Splash,
  backend: BackendSupervisor,
  updates: Pick<Updates, 'settled'>,
  loginWindows: LoginWindows,
  showBackendNotReady: ShowBackendNotReady,
): () => Promise<void> {
  let running: Promise<void> | undefined

  async function signOut(): Promise<void> {
    // The backend must not start while its files are being replaced.
    await updates.settled()
    if (!state.devMode && !(await splash.ensureSplashWindow())) return
    if (state.isQuitting) return
    state.updateWindow?.destroy()
    if (!state.devMode) hideOtherWindows()
    state.closingMainOnPurpose = true
    await backend.stopBackendService()
    if (!state.isQuitting) await reopenLoginAfterBackend('start')
  }

  /** Leaves the splash alone on the screen. */
  function hideOtherWindows(): void {
    for (const window of [state.mainWindow, state.loginWindow]) {
      // A page that is still loading would show its window when it is ready.
      if (window && state.loadingWindows.has(window)) window.destroy()
      else window?.hide()
    }
  }

  async function reopenLoginAfterBackend(mode: StartMode): Promise<void> {
    if (state.devMode) return openLoginWindow()
    if (!(await splash.ensureSplashWindow())) return
    const outcome = await backend.startBackendAndWait(mode)
    if (outcome === 'aborted') return
    if (outcome === 'ready') return openLoginWindow()
    logStartup(`重新登录时等待本地服务未完成：${outcome}`)
    // The hidden pages would go on to read, and to command, the backend of another user.
    if (outcome === 'taken') for (const window of [state.mainWindow, state.loginWindow]) window?.destroy()
    if (shell.platform !== 'darwin' || outcome !== 'timeout') {
      return showBackendNotReady(outcome, reopenLoginAfterBackend)
    }
    openLoginWindow()
    backend.waitForBackendInBackground()
  }

  function openLoginWindow(): void {
    // An existing login window is only raised, and the splash would stay in front of it.
    if (state.loginWindow) splash.destroySplashWindow()
    loginWindows.openLoginWindow('login')
  }

  return () => {
    // A signed-out main window may still receive an HTTP 401 until the login window replaces it.
    if (!running && state.mainWindow && state.closingMainOnPurpose) return Promise.resolve()
    running ??= signOut().finally(() => (running = undefined))
    return running
  }
}
