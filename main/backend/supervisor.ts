import type { Host } from '../host'
import type { BackendPackage, BackendSupervisor, WaitingScreen } from './contract'
import { createHealthProbe, isPortTaken } from './health'
import { checkBackendProcess } from './process-state'
import { createBackendService } from './service'
import { createBackendWaits, type StartupWaitOptions } from './startup-wait'

const DEVELOPMENT_WAIT_MS = 1000
const PORT_TEST_MS = 800
const BACKGROUND_PASS_MS = 30_000
const BACKGROUND_STEP_MS = 1000

const STARTUP_WAIT: Record<Host['shell']['platform'], StartupWaitOptions> = {
  win32: { limitMs: 180_000, allowRestart: true, watchProcess: true },
  linux: { limitMs: 180_000, allowRestart: true, watchProcess: false },
  darwin: { limitMs: 30_000, allowRestart: false, watchProcess: false },
}

export function createBackendSupervisor(
  host: Host,
  backendPackage: BackendPackage,
  waitingScreen: WaitingScreen,
  probeBackendHealth = createHealthProbe(host),
): BackendSupervisor {
  const { state } = host
  const service = createBackendService(host, backendPackage)
  const { waitForBackendReady, waitBackendWithReminders } = createBackendWaits(host, probeBackendHealth, waitingScreen)
  let backgroundWait: AbortController | undefined

  async function stopBackendService(): Promise<void> {
    backgroundWait?.abort()
    backgroundWait = undefined
    state.backendReady = false
    await service.stop()
  }

  async function waitInBackground(wait: AbortController, onReady: (signal: AbortSignal) => Promise<unknown>) {
    const ended = () => state.isQuitting || wait.signal.aborted
    try {
      while (!ended()) {
        if (!(await waitForBackendReady(BACKGROUND_PASS_MS, BACKGROUND_STEP_MS, wait.signal))) continue
        state.backendReady = true
        host.logStartup('后台等待的本地服务已就绪，补做版本检查')
        await onReady(wait.signal)
        return
      }
    } catch (error) {
      if (!ended()) host.logStartup('后台等待本地服务失败', error)
    } finally {
      if (backgroundWait === wait) backgroundWait = undefined
    }
  }

  return {
    startBackendService: service.start,
    stopBackendService,
    probeBackendHealth,
    waitForBackendReady,

    async waitForBackendStartup() {
      if (state.devMode) return (await waitForBackendReady(DEVELOPMENT_WAIT_MS)) ? 'ready' : 'timeout'
      return waitBackendWithReminders(STARTUP_WAIT[host.shell.platform])
    },

    waitForBackendInBackground(onReady) {
      if (state.isQuitting || backgroundWait) return
      backgroundWait = new AbortController()
      void waitInBackground(backgroundWait, onReady)
    },

    async prepareBackendRestart(mode) {
      if (mode === 'wait') {
        const found = await checkBackendProcess(host, backendPackage.executablePath())
        if (state.isQuitting) return false
        if (found !== 'stopped') {
          host.logStartup(
            found === 'running'
              ? '本地服务进程仍在运行，继续等待，不重启'
              : '无法确认本地服务进程状态，继续等待，不重启',
          )
          return true
        }
        host.logStartup('本地服务进程已确认未在运行，重新启动')
      }
      if (mode !== 'start') {
        await stopBackendService()
        if (state.isQuitting) return false
      }
      service.start()
      return true
    },

    async restartBackendOnRequest() {
      host.logStartup('按用户选择重启本地服务')
      // Without its page the splash still shows something; the restart matters more.
      await waitingScreen.showLoading().catch(() => undefined)
      await stopBackendService()
      if (!state.isQuitting) service.start()
    },

    isBackendPortTaken: (timeoutMs = PORT_TEST_MS) => isPortTaken(host, host.settings.ports.backend, timeoutMs),
  }
}
