/*
 * Wires the version check, the update window, the periodic check and the two updates into one
 * object. The parts refer to each other in a circle, so several are reached through closures that
 * read constants declared further down; none of those closures may be called before createUpdates
 * has run to its end. An offer travels from checkVersion into the update window, whether the
 * periodic check or openUpdateDialog asked for it, and both ask only while startup is in the phase
 * 'ready'.
 */
import type { BackendPackage, BackendSupervisor } from '../backend/contract'
import type { Host } from '../host'
import { createBackendUpdate } from './backend-update'
import { createBackendPause } from './client/backend-pause'
import { createClientUpdate } from './client/client-update'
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
  // While startup is offering a version, the record comes from that offer; in any other phase the
  // pending update in the state counts. It is read anew on each call, because the phase changes.
  const offeredRecord = () => (startup().phase === 'offered' ? startup().offer?.data : state.pendingUpdate)
  /** The two updates and the return to the application exclude each other. */
  const refusal = (): string | undefined => {
    if (rules.isResuming()) return '正在恢复客户端，请稍候。'
    if (backendUpdate.isRunning()) return '本地服务正在更新，请等待完成。'
    return clientUpdate.isRunning() ? '客户端更新正在进行，请等待完成。' : undefined
  }
  // backendUpdate is declared further down, so it is passed inside a function; naming it directly
  // here would throw a ReferenceError.
  const pause = createBackendPause(host, backend, () => backendUpdate.firstStarted())
  const clientUpdate = createClientUpdate(host, { pause, refusal, offeredRecord })
  const backendUpdate = createBackendUpdate(host, { backendPackage, backend, refusal, offeredRecord })
  const windows = createUpdateWindows(host, {
    onCloseRequest() {
      void rules.continueRunningUpdate().then(({ continued, message }) => {
        if (!continued) logStartup(message ?? '更新窗口暂不能关闭')
      })
    },
    onClosed() {
      // The flag holds for one closing only: once it is cleared, the next closing leaves the
      // prompt remembered unless promptAgainAfterClose is called again.
      if (promptAgain) periodic.forgetPrompt()
      promptAgain = false
    },
  })
  const periodic = createPeriodicCheck(host, {
    mayCheck: () => startup().phase === 'ready' && !rules.isUpdating(),
    checkVersion: versions.checkVersion,
    openUpdateWindow: ({ data }) => void windows.createUpdateWindow(data),
  })
  const rules = createContinueRules(host, {
    backendPackage,
    backend,
    backendUpdate,
    clientUpdate,
    pause,
    closeUpdateWindow: windows.close,
    markPrompted: periodic.markPrompted,
  })

  return {
    ...versions,
    canContinue: rules.canContinue,
    continueRunningUpdate: rules.continueRunningUpdate,
    updateBackend: backendUpdate.updateBackendFromWindow,
    downloadClientUpdate: clientUpdate.download,
    isUpdating: rules.isUpdating,
    async settled() {
      await Promise.all([backendUpdate.settled(), clientUpdate.settled()])
      await backendUpdate.firstStarted()
    },
    startPeriodicVersionCheck: periodic.start,
    promptAgainAfterClose: () => (promptAgain = true),

    async openUpdateDialog() {
      if (startup().phase !== 'ready') {
        state.loginWindow?.focus()
        return { hasUpdate: false, checkFailed: true }
      }
      // A window that can be raised counts as an update found, so the backend is not asked again.
      if (windows.raise()) return { hasUpdate: true }
      const found = await versions.checkVersion()
      if (!found) return { hasUpdate: false, checkFailed: true }
      if (!found.hasUpdate) return { hasUpdate: false }
      // Until the window is shown, the settings say that the check goes on.
      if (!(await windows.createUpdateWindow(found.data))) return { hasUpdate: false, checkFailed: true }
      return { hasUpdate: true }
    },
  }
}
