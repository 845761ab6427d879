import type { ProgressReport } from '@/common/bridge'
import { packageKey, type VersionRecord } from '@/common/updates'
import type { BackendPackage, BackendSupervisor } from '../backend/contract'
import type { DesktopWindow } from '../desktop/shell'
import type { Host } from '../host'

const FIRST_START_LIMIT_MS = 30_000

export interface BackendUpdateDependencies {
  backendPackage: BackendPackage
  backend: BackendSupervisor
  /** Why no update may begin now. */
  refusal(): string | undefined
  /** The release that the user is looking at. */
  offeredRecord(): VersionRecord | undefined
}

/** Replaces the backend package while the client runs. The backend stops only for the replacement itself. */
export function createBackendUpdate(
  host: Host,
  { backendPackage, backend, refusal, offeredRecord }: BackendUpdateDependencies,
) {
  const { shell, state, logStartup } = host
  let backendUpdateJob: Promise<void> | undefined
  let cancelling: AbortController | undefined
  /** A cancelled update may still be unpacking. */
  let cancelledJob: Promise<void> | undefined
  let backendUpdateFailed = false
  let updatedBackendVersion: string | undefined
  let firstStart: Promise<unknown> = Promise.resolve()

  function updateBackendFromWindow(caller: DesktopWindow, url: unknown, version: unknown): Promise<void> {
    if (backendUpdateJob) return backendUpdateJob
    const reason = refusal() ?? packageRefusal(url, version)
    if (reason) return Promise.reject(new Error(reason))
    const job = run(caller, url as string, version as string).finally(() => {
      if (backendUpdateJob === job) backendUpdateJob = undefined
    })
    backendUpdateJob = job
    return job
  }

  /** False once the backend is being replaced. */
  function cancel(): boolean {
    if (!backendUpdateJob) return true
    if (!cancelling) return false
    cancelling.abort()
    cancelledJob = backendUpdateJob
    backendUpdateJob = undefined
    return true
  }

  /** A page names the package, but only the announced one is ever installed. */
  function packageRefusal(url: unknown, version: unknown): string | undefined {
    const complete = /^https?:\/\//.test(String(url)) && /^\d+\.\d+\.\d+/.test(String(version))
    if (!complete) return '更新信息不完整，请稍后重试。'
    const record = offeredRecord()
    const announced = record?.server_download_url?.[packageKey(shell.platform)]
    if (version === record?.latest_server_version && url === announced) return undefined
    return '更新信息已发生变化，请退出后重新检查。'
  }

  async function run(caller: DesktopWindow, url: string, version: string): Promise<void> {
    const report = (progress: ProgressReport) => {
      if (!caller.isDestroyed()) caller.send('update-backend-progress', progress)
    }
    const cancellation = new AbortController()
    cancelling = cancellation
    let stopped = false
    const stopBackend = async () => {
      stopped = true
      cancelling = undefined
      await backend.stopBackendService()
    }
    try {
      if (cancelledJob) await cancelledJob.catch(() => undefined)
      await backendPackage.updateBackendPackage(report, stopBackend, url, version, cancellation.signal)
      updatedBackendVersion = version.trim()
      backendUpdateFailed = false
      // The quit has stopped the backend already; it must not come back.
      if (state.isQuitting) return
      backend.startBackendService()
      if (!state.devMode) firstStart = backend.waitForBackendReady(FIRST_START_LIMIT_MS)
    } catch (error) {
      if (cancellation.signal.aborted) throw error
      // Until its files are being replaced, the old backend stays usable.
      backendUpdateFailed = !backendPackage.isBackendInstalled()
      if (stopped && !backendUpdateFailed) await startStoppedBackend()
      console.error('[后端更新] 失败:', error)
      logStartup('本地服务更新失败', error)
      report({ phase: 'error', percent: 0, message: '本地服务更新未完成，请重试更新。详细原因已记录到日志。' })
      throw new Error('本地服务更新未完成，请重试更新。', { cause: error })
    }
  }

  /** A backend that could not be stopped must not get a second one beside it. */
  async function startStoppedBackend(): Promise<void> {
    if (!(await backend.isBackendPortTaken()) && !state.isQuitting) backend.startBackendService()
  }

  return {
    updateBackendFromWindow,
    cancel,
    /** Waits for the running update, whatever its outcome. */
    settled: async () => backendUpdateJob?.catch(() => undefined),
    /** Waits until an updated backend responds, within a limit: its first start may convert its data. */
    firstStarted: () => firstStart,
    isRunning: () => backendUpdateJob !== undefined,
    /** An update of this run has left no usable backend. */
    hasFailed: () => backendUpdateFailed,
    /** The version that an update of this run installed. */
    updatedBackendVersion: () => updatedBackendVersion,
  }
}
