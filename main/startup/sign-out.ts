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
    if (!state.devMode) clearDesk()
    state.closingMainOnPurpose = true
    await backend.stopBackendService()
    if (!state.isQuitting) await returnToLogin('start')
  }

  /** Leaves the splash alone on the screen. */
  function clearDesk(): void {
    for (const window of [state.mainWindow, state.loginWindow]) {
      // A page that is still loading would show its window when it is ready.
      if (window && state.loadingWindows.has(window)) window.destroy()
      else window?.hide()
    }
  }

  async function returnToLogin(mode: StartMode): Promise<void> {
    if (state.devMode) return openLoginWindow()
    if (!(await splash.ensureSplashWindow())) return
    const outcome = await backend.startBackendAndWait(mode)
    if (outcome === 'aborted') return
    if (outcome === 'ready') return openLoginWindow()
    logStartup(`重新登录时等待本地服务未完成：${outcome}`)
    if (shell.platform !== 'darwin') return showBackendNotReady(outcome, returnToLogin)
    openLoginWindow()
    backend.waitForBackendInBackground()
  }

  function openLoginWindow(): void {
    // A login window that stands already only comes to the front, and the splash would stay before it.
    if (state.loginWindow) splash.destroySplashWindow()
    loginWindows.openLoginWindow('login')
  }

  return () => {
    // The page of a main window that is signed out may still meet a refused login until the login window replaces it.
    if (!running && state.mainWindow && state.closingMainOnPurpose) return Promise.resolve()
    running ??= signOut().finally(() => (running = undefined))
    return running
  }
}
