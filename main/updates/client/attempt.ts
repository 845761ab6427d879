import type { ProgressReport } from '@/common/bridge'
import type { Host } from '../../host'
import type { BackendPause } from './backend-pause'

/** Lets the page show the installing state before the client quits. */
const INSTALL_DELAY_MS = 3000

export type UpdateAttempt = ReturnType<typeof createUpdateAttempt>

/** The state of the one client update that may run. An attempt ends with `failClientUpdate` or when the client quits. */
export function createUpdateAttempt({ state, clock, logStartup }: Host, pause: BackendPause) {
  let clientUpdateDownloading = false
  let clientUpdateInstalling = false
  let clientUpdateGeneration = 0
  let cancellation = new AbortController()
  /** The backend is being stopped for the installation. */
  let isCommitted = false
  let installerLaunchTimer: (() => void) | undefined
  const waiting: (() => void)[] = []

  const isRunning = () => clientUpdateDownloading || clientUpdateInstalling

  function report(progress: ProgressReport): void {
    const window = state.updateWindow ?? state.loginWindow
    if (window && !window.isDestroyed()) window.send('client-update-progress', progress)
  }

  function abandon(message: string): void {
    clientUpdateGeneration++
    clientUpdateDownloading = false
    clientUpdateInstalling = false
    cancellation.abort()
    installerLaunchTimer?.()
    report({ phase: 'error', percent: 0, message })
    void pause.startBackendAgain()
    for (const resolve of waiting.splice(0)) resolve()
  }

  function failClientUpdate(error: unknown): void {
    logStartup('客户端更新失败', error)
    abandon('客户端更新未完成，请稍后重试。详细原因已记录到日志。')
  }

  return {
    report,
    abandon,
    failClientUpdate,
    isRunning,
    isDownloading: () => clientUpdateDownloading && !clientUpdateInstalling,
    settled: async () => (isRunning() ? new Promise<void>((resolve) => waiting.push(resolve)) : undefined),
    /** False once the installation has begun. */
    cancel(): boolean {
      if (isRunning() && isCommitted) return false
      if (isRunning()) abandon('客户端更新已取消。')
      return true
    },
    commit: () => (isCommitted = true),
    begin(): void {
      cancellation = new AbortController()
      isCommitted = false
      clientUpdateDownloading = true
      clientUpdateGeneration++
    },
    beginInstalling(): void {
      clientUpdateInstalling = true
      report({ phase: 'installing', percent: 100, message: '正在安装新版本，安装完成后将自动重启...' })
    },
    /** Binds later steps to the current attempt: once that is abandoned, they change nothing. */
    current() {
      const generation = clientUpdateGeneration
      const isActive = () => generation === clientUpdateGeneration && !state.isQuitting
      return {
        isActive,
        signal: cancellation.signal,
        fail(error: unknown): void {
          if (generation === clientUpdateGeneration) failClientUpdate(error)
        },
        afterInstallDelay(action: () => void): void {
          if (isActive()) installerLaunchTimer = clock.after(INSTALL_DELAY_MS, () => isActive() && action())
        },
      }
    },
  }
}
