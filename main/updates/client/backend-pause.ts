import type { BackendSupervisor } from '../../backend/contract'
import type { Host } from '../../host'

export type BackendPause = ReturnType<typeof createBackendPause>

/** Stops the backend before a client update installs, and brings it back when that update has failed. */
export function createBackendPause(
  { state }: Host,
  backend: BackendSupervisor,
  /** Resolves when the backend may be stopped. */
  firstStarted: () => Promise<unknown>,
) {
  let backendStoppedForClientUpdate = false
  let backendRestartIssued = false
  let backendStopPromise = Promise.resolve()
  let restoreJob: Promise<boolean> | undefined

  /** Trading must not wait for the user to leave the update window. */
  async function startBackendAgain(): Promise<void> {
    if (!backendStoppedForClientUpdate) return
    const stop = backendStopPromise
    // A failed stop was reported with its update; the backend must run again either way.
    await stop.catch(() => undefined)
    // A later attempt may be installing by now.
    if (state.isQuitting || backendRestartIssued || stop !== backendStopPromise) return
    backendRestartIssued = true
    backend.startBackendService()
  }

  async function restore(): Promise<boolean> {
    if (!backendStoppedForClientUpdate) return true
    await startBackendAgain()
    if (state.isQuitting) return false
    const ready = state.devMode || (await backend.waitForBackendReady())
    if (state.isQuitting || !ready) return false
    backendStoppedForClientUpdate = false
    return true
  }

  return {
    stopBackend(): Promise<void> {
      backendStoppedForClientUpdate = true
      backendRestartIssued = false
      backendStopPromise = firstStarted().then(backend.stopBackendService)
      return backendStopPromise
    },
    startBackendAgain,
    /** True when the backend runs again, or was never stopped for a client update. */
    restoreBackendAfterClientUpdate: () => (restoreJob ??= restore().finally(() => (restoreJob = undefined))),
    isRestoring: () => restoreJob !== undefined,
  }
}
