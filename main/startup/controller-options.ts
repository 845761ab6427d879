/*
 * Connects the startup controller to the real client: the version check feeds an offer, the offer
 * becomes state.pendingUpdate plus an update window, and opening picks the main or the login
 * window. Host state carries the result between these steps.
 */
import type { AuthTokenRecord } from '@/common/bridge'
import type { Host } from '../host'
import type { Updates, VersionOffer } from '../updates/contract'
import type { LoginWindows } from '../windows/login-window'
import type { MainWindows } from '../windows/main-window'
import type { StartupOptions } from './controller'

/** What the client's start checks, offers and opens. */
export function startupOptions(
  host: Host,
  updates: Updates,
  readSavedAuthToken: () => AuthTokenRecord | null,
  loginWindows: LoginWindows,
  mainWindows: MainWindows,
): StartupOptions<VersionOffer> {
  const { state, clock, logStartup } = host
  return {
    clock,
    log: logStartup,
    canContinue: updates.canContinue,
    async check(signal) {
      // The release record comes from the local backend.
      if (!state.backendReady) return undefined
      // No answer and an answer without an update both become undefined, which the controller
      // takes as "open the application"; only the first is logged.
      const found = await updates.checkVersion(signal)
      if (!found) logStartup('未能取得有效版本信息，继续启动')
      return found?.hasUpdate ? found : undefined
    },
    showUpdate(offer) {
      logStartup('发现新版本，显示启动更新提示')
      state.pendingUpdate = { ...offer.data, _updatePlan: offer.plan, _fromStartup: true }
      loginWindows.openLoginWindow('check-update')
    },
    openApplication() {
      // Quitting may have begun while the check or the offer was pending.
      if (state.isQuitting) return
      state.pendingUpdate = undefined
      // Development mode goes to the login window even with a saved token.
      const signedIn = !state.devMode && Boolean(readSavedAuthToken()?.token)
      if (signedIn) void mainWindows.createMainWindow()
      else loginWindows.openLoginWindow('login')
      updates.startPeriodicVersionCheck()
      logStartup(signedIn ? '继续免登录流程' : '进入登录页面')
    },
  }
}
