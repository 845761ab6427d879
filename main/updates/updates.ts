import type { BackendPackage, BackendSupervisor } from '../backend/contract'
import type { Host } from '../host'
import { createBackendUpdate } from './backend-update'
import { createContinueRules } from './continue-rules'
import type { StartupPhaseAndOffer, Updates } from './contract'
import { createPeriodicCheck } from './periodic-check'
import { createUpdateWindows } from './update-window'
import { createVersionCheck } from './version-check'

/** Version checks, the update window and the updates themselves. */
export function createUpdates(
  host: Host,
  backendPackage: BackendPackage,
  backend: BackendSupervisor,
  startup: () => StartupPhaseAndOffer,
): Updates {
  const { state, logStartup } = host
  let promptAgain = false

  const versions = createVersionCheck(host, backendPackage.readInstalledBackendVersion)
  const backendUpdate = createBackendUpdate(host, {
    backendPackage,
    backend,
    refusal: () => (rules.isContinuing() ? '正在恢复客户端，请稍候。' : undefined),
    offeredRecord: () => (startup().phase === 'offered' ? startup().offer?.data : state.pendingUpdate),
  })
  const windows = createUpdateWindows(host, {
    async onCloseRequest() {
      const { continued, message } = await rules.continueRunningUpdate()
      if (!continued) logStartup(message ?? '更新窗口暂不能关闭')
    },
    onClosed() {
      if (promptAgain) periodic.forgetPrompt()
      promptAgain = false
    },
  })
  const periodic = createPeriodicCheck(host, {
    mayCheck: () => startup().phase === 'ready' && !backendUpdate.isRunning(),
    checkVersion: versions.checkVersion,
    openUpdateWindow: ({ data }) => windows.open(data),
  })
  const rules = createContinueRules(host, {
    backendPackage,
    backend,
    backendUpdate,
    closeUpdateWindow: windows.close,
    markPrompted: periodic.markPrompted,
  })

  return {
    ...versions,
    canContinue: rules.canContinue,
    continueRunningUpdate: rules.continueRunningUpdate,
    updateBackend: backendUpdate.update,
    isUpdating: backendUpdate.isRunning,
    settled: backendUpdate.settled,
    startPeriodicVersionCheck: periodic.start,
    promptAgainAfterClose: () => void (promptAgain = true),

    async openUpdateDialog() {
      if (startup().phase !== 'ready') {
        state.loginWindow?.focus()
        return { hasUpdate: false, checkFailed: true }
      }
      if (!state.updateWindow) {
        const found = await versions.checkVersion()
        if (!found) return { hasUpdate: false, checkFailed: true }
        if (!found.hasUpdate) return { hasUpdate: false }
        windows.open(found.data)
        return { hasUpdate: true }
      }
      state.updateWindow.focus()
      return { hasUpdate: true }
    },
  }
}
