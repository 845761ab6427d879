import type { BackendSupervisor } from '../../backend/contract'
import type { Host } from '../../host'

export type BackendPause = ReturnType<typeof createBackendPause>

/** Stops the backend before a client update installs, and brings it back when that update has failed. */
export function createBackendPause({ state }: Host, backend: BackendSupervisor) {
  let backendStoppedForClientUpdate = false
  let backendRestartIssued = false
  let backendStopPromise = Promise.resolve()
  let restoreJob: Promise<boolean> | undefined

  async function restore(): Promise<boolean> {
    if (!backendStoppedForClientUpdate) return true
    // A failed stop was reported with its update; the backend must run again either way.
    await backendStopPromise.catch(() => undefined)
    if (state.isQuitting) return false
    if (!backendRestartIssued) backend.startBackendService()
    backendRestartIssued = true
    const ready = state.devMode || (await backend.waitForBackendReady())
    if (state.isQuitting || !ready) return false
    backendStoppedForClientUpdate = false
    state.backendReady = true
    return true
  }

  return {
    stopBackend(): Promise<void> {
      backendStoppedForClientUpdate = true
      backendRestartIssued = false
      backendStopPromise = backend.stopBackendService()
      return backendStopPromise
    },
    /** True when the backend runs again, or was never stopped for a client update. */
    restoreBackendAfterClientUpdate: () => (restoreJob ??= restore().finally(() => (restoreJob = undefined))),
    isRestoring: () => restoreJob !== undefined,
  }
}
