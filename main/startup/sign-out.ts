import type { BackendSupervisor, StartMode } from '../backend/contract'
import type { Host } from '../host'
import type { ShowBackendNotReady } from './not-ready'
import type { Splash } from './splash'

export interface SignOutParts {
  splash: Splash
  backend: BackendSupervisor
  openLoginWindow(route: string): void
  showBackendNotReady: ShowBackendNotReady
  checkVersionLate(signal: AbortSignal): Promise<unknown>
}

/** Restarts the local backend and comes back with the login window; a second call joins the first. */
export function createSignOut(host: Host, parts: SignOutParts): () => Promise<void> {
  const { shell, state, logStartup } = host
  const { splash, backend } = parts
  let running: Promise<void> | undefined

  async function signOut(): Promise<void> {
    if (!state.devMode && !(await splash.ensureSplashWindow())) return
    if (state.isQuitting) return
    if (!state.devMode) state.mainWindow?.hide()
    state.closingMainOnPurpose = true
    await backend.stopBackendService()
    if (state.isQuitting) return
    backend.startBackendService()
    await reopenLoginAfterBackend('login')
  }

  function openLoginWindow(route: string): void {
    // A login window that stands already only comes to the front, and the splash would stay before it.
    if (state.loginWindow) splash.destroySplashWindow()
    parts.openLoginWindow(route)
  }

  async function reopenLoginAfterBackend(route: string, mode?: StartMode): Promise<void> {
    if (state.devMode) return openLoginWindow(route)
    if (!(await splash.ensureSplashWindow())) return
    if (mode) {
      const healthy = await backend.probeBackendHealth()
      if (state.isQuitting) return
      if (!healthy && !(await backend.prepareBackendRestart(mode))) return
    }
    let outcome = await backend.waitForBackendStartup()
    while (outcome === 'restart' && !state.isQuitting) {
      await backend.restartBackendOnRequest()
      outcome = await backend.waitForBackendStartup()
    }
    if (outcome === 'aborted' || state.isQuitting) return
    if (outcome === 'ready') {
      state.backendReady = true
      return openLoginWindow(route)
    }
    logStartup(`重新登录时等待本地服务未完成：${outcome}`)
    if (shell.platform !== 'darwin') {
      return parts.showBackendNotReady(outcome, (asked) => reopenLoginAfterBackend(route, asked))
    }
    openLoginWindow(route)
    backend.waitForBackendInBackground(parts.checkVersionLate)
  }

  return () => {
    running ??= signOut().finally(() => (running = undefined))
    return running
  }
}
