/*
 * Connects the start, login and sign-out channels to the startup controller and the window
 * managers. Several handlers depend on the controller's phase: the main window and login routes
 * need 'ready', and an offered update is reported only in 'offered'.
 */
import type { ClientState } from '../host'
import type { StartupController } from '../startup/controller'
import type { FirstInstall } from '../startup/first-install'
import type { RunStartupFlow } from '../startup/startup-flow'
import type { VersionOffer } from '../updates/contract'
import type { LoginWindows } from '../windows/login-window'
import type { MainWindows } from '../windows/main-window'
import type { BridgeHandlers } from './handlers'

export interface StartupHandlerDependencies {
  controller: StartupController<VersionOffer>
  install: FirstInstall
  runStartupFlow: RunStartupFlow
  loginWindows: LoginWindows
  mainWindows: MainWindows
  signOut(): Promise<void>
}

/** Start, login and sign-out. */
export function startupHandlers(state: ClientState, deps: StartupHandlerDependencies) {
  const { controller, loginWindows, mainWindows } = deps
  return {
    'launch-app': () => deps.runStartupFlow('start'),
    'retry-download': () => deps.install.retryDownload(),
    'login-success': async () => {
      // A login reported in another phase is ignored without an error, so the page's call still
      // resolves.
      if (controller.phase === 'ready') await mainWindows.createMainWindow()
    },
    logout: () => deps.signOut(),
    'set-login-window-mode': (_caller, route) => {
      // The route comes from a page and may be of another type, hence the conversion.
      if (controller.phase === 'ready') loginWindows.switchLoginWindowRoute(String(route))
    },
    'continue-startup-update': (caller) =>
      caller === state.loginWindow
        ? controller.continueStartup()
        : { continued: false, message: '请从当前更新窗口继续操作。' },
    'get-pending-update': () => {
      // An offer of the startup takes precedence over the pending update in the state and is
      // marked with _fromStartup. Null means that there is neither.
      const { phase, offer } = controller
      if (phase === 'offered' && offer) return { ...offer.data, _updatePlan: offer.plan, _fromStartup: true }
      return state.pendingUpdate ?? null
    },
  } satisfies BridgeHandlers
}
