import { atMost } from '../clock'
import type { Host } from '../host'
import type { BackendPackage, BackendSupervisor, StartMode, WaitingScreen, WaitOutcome } from './contract'
import { createHealthProbe, isPortTaken } from './health'
import { isPortOpen } from './port-access'
import { isPortHeldByOthers } from './port-owner'
import { checkBackendProcess } from './process-state'
import { createBackendService } from './service'
import { createBackendWaits, type StartupWaitOptions } from './startup-wait'

const DEVELOPMENT_WAIT_MS = 1000
/** A backend that has just been stopped may hold its port for a moment more. */
const RELEASE_TESTS = 4
const RELEASE_STEP_MS = 500
const COMMANDS_END_MS = 10_000
const NEXT_COMMAND_MS = 100
const BACKGROUND_PASS_MS = 30_000
const BACKGROUND_STEP_MS = 1000
const PORT_WATCH_MS = 1000
const GONE_SECONDS = 60

const OUTCOMES = { ready: '已就绪', taken: '端口被占用', exited: '进程未在运行', timeout: '等待超时' }

const STARTUP_WAIT: Record<Host['shell']['platform'], StartupWaitOptions> = {
  win32: { limitMs: 180_000, allowRestart: true, watchProcess: true },
  linux: { limitMs: 180_000, allowRestart: true, watchProcess: false },
  darwin: { limitMs: 30_000, allowRestart: false, watchProcess: false },
}

export function createBackendSupervisor(
  host: Host,
  backendPackage: BackendPackage,
  waitingScreen: WaitingScreen,
  checkVersionLate: (signal: AbortSignal) => Promise<unknown>,
  probeBackendHealth = createHealthProbe(host),
): BackendSupervisor {
  const { shell, state, clock, logStartup } = host
  const service = createBackendService(host, backendPackage, probeBackendHealth)
  const waits = createBackendWaits(host, probeBackendHealth, waitingScreen)
  let backgroundWait: AbortController | undefined
  let stops = 0
  let isAsking = false
  let isGone = false

  async function commandsEnd(): Promise<void> {
    while (state.commandsUnderWay.size > 0) {
      await Promise.allSettled(state.commandsUnderWay)
      // Of a limit that is changed quickly, a page sends the newest value only now.
      await clock.sleep(NEXT_COMMAND_MS)
    }
  }

  async function stopBackendService(): Promise<void> {
    backgroundWait?.abort()
    backgroundWait = undefined
    const wasReady = state.backendReady
    state.backendReady = false
    // Whoever has just confirmed that a strategy stops may quit at once.
    await atMost(clock, COMMANDS_END_MS, commandsEnd())
    stops++
    state.backendListeners = undefined
    state.secondsWithoutBackend = 0
    try {
      await service.stop(wasReady)
      await backendPackage.replaced()
    } finally {
      stops--
    }
  }

  function noteListeners(ids: string[]): void {
    isAsking = false
    // A backend may leave its port to others before it has ended.
    if (stops > 0) return
    state.backendListeners = ids
    state.secondsWithoutBackend = 0
    isGone = false
    tellPages()
  }

  /** Told again each second: a page may have been loaded meanwhile. */
  const tellPages = () => state.mainWindow?.send('backend-gone', isGone)

  /** A backend that starts slowly or hangs may keep strategies, which a quit would end. */
  async function countSecondWithoutBackend(): Promise<void> {
    state.secondsWithoutBackend++
    const isMinuteOver = state.secondsWithoutBackend % GONE_SECONDS === 0
    if (isMinuteOver) isGone = (await checkBackendProcess(host, backendPackage.executablePath())) === 'stopped'
    tellPages()
  }

  /** In development the backend is a program that the client does not know. */
  const isBackendForeign = async (isHealthy: () => Promise<boolean>) =>
    !state.devMode && (await isPortHeldByOthers(host, isHealthy, noteListeners))
  const hasResponded = async () => true

  async function waitForBackendReady(limitMs?: number, stepMs?: number, signal?: AbortSignal): Promise<boolean> {
    const responds = await waits.waitForBackendReady(limitMs, stepMs, signal)
    if (!responds || (await isBackendForeign(hasResponded)) || state.isQuitting || signal?.aborted) return false
    state.backendReady = true
    return true
  }

  async function isPortRefused(): Promise<boolean> {
    for (let test = 1; await isBackendForeign(probeBackendHealth); test++) {
      if (test === RELEASE_TESTS || state.isQuitting) return true
      await clock.sleep(RELEASE_STEP_MS)
    }
    return false
  }

  /** Returns why there is nothing to wait for, if so. */
  async function prepareBackendRestart(mode: StartMode): Promise<'aborted' | 'taken' | 'exited' | undefined> {
    if (mode === 'wait') {
      const found = await checkBackendProcess(host, backendPackage.executablePath())
      if (state.isQuitting) return 'aborted'
      if (found !== 'stopped') {
        logStartup(
          found === 'running' ? '本地服务进程仍在运行，继续等待，不重启' : '无法确认本地服务进程状态，继续等待，不重启',
        )
        return undefined
      }
      logStartup('本地服务进程已确认未在运行，重新启动')
    }
    if (mode !== 'start') await stopBackendService()
    const refused = !state.isQuitting && (await isPortRefused())
    if (state.isQuitting) return 'aborted'
    if (refused) return 'taken'
    return service.start()
  }

  async function waitForBackendStartup(): Promise<WaitOutcome> {
    if (state.devMode) return (await waitForBackendReady(DEVELOPMENT_WAIT_MS)) ? 'ready' : 'timeout'
    const outcome = await waits.waitBackendWithReminders(STARTUP_WAIT[host.shell.platform])
    return outcome === 'ready' && (await isBackendForeign(hasResponded)) ? 'taken' : outcome
  }

  async function restartBackendOnRequest() {
    logStartup('按用户选择重启本地服务')
    await waitingScreen.showLoading()
    return prepareBackendRestart('restart')
  }

  async function waitInBackground(wait: AbortController): Promise<void> {
    const ended = () => state.isQuitting || wait.signal.aborted
    try {
      while (!ended()) {
        if (!(await waitForBackendReady(BACKGROUND_PASS_MS, BACKGROUND_STEP_MS, wait.signal))) {
          await clock.sleep(BACKGROUND_STEP_MS, wait.signal)
          continue
        }
        logStartup('后台等待的本地服务已就绪，补做版本检查')
        await checkVersionLate(wait.signal)
        return
      }
    } catch (error) {
      if (!ended()) logStartup('后台等待本地服务失败', error)
    } finally {
      if (backgroundWait === wait) backgroundWait = undefined
    }
  }

  const isBackendPortTaken = () => isPortTaken(host, host.settings.ports.backend)

  /**
   * Finds out who listens as soon as that has changed, so that no request has to. Once this backend has ended, that of
   * another user may take the port, and the open pages would go on with it.
   */
  async function watchPort(): Promise<void> {
    const isKnown = () => isPortOpen(host) && Boolean(state.backendListeners?.length)
    const isClientOpen = () => (state.backendReady || backgroundWait !== undefined) && !state.isQuitting
    if (state.devMode || state.isQuitting || stops > 0 || isAsking || isKnown()) return
    // While the backend is updated, its pages stay open.
    if (!isClientOpen() && !state.mainWindow) return
    const isTaken = await isBackendPortTaken()
    if (isKnown()) return
    if (!isTaken) {
      state.backendListeners = undefined
      if (isClientOpen()) await countSecondWithoutBackend()
      return
    }
    state.secondsWithoutBackend = 0
    if (isPortOpen(host)) return
    isAsking = true
    try {
      // A backend that has restarted itself may need a while until it responds.
      if (!(await isBackendForeign(waits.waitForBackendReady)) || !isClientOpen()) return
    } finally {
      isAsking = false
    }
    logStartup('本地服务端口已被其他程序占用，重新启动客户端')
    state.backendReady = false
    // The next start tells the user, and opens once the port is free.
    shell.app.relaunch()
    shell.app.quit()
  }
  clock.every(PORT_WATCH_MS, () => void watchPort())

  return {
    startBackendService: service.start,
    stopBackendService,
    waitForBackendReady,

    async startBackendAndWait(mode) {
      let startedAt = clock.now()
      const healthy = mode !== 'start' && (await probeBackendHealth())
      if (state.isQuitting) return 'aborted'
      let refusal = healthy ? undefined : await prepareBackendRestart(mode)

      for (;;) {
        const outcome = refusal ?? (await waitForBackendStartup())
        if (outcome === 'aborted' || state.isQuitting) return 'aborted'
        if (outcome !== 'restart') {
          state.backendReady = outcome === 'ready'
          logStartup(`本地服务${OUTCOMES[outcome]}，耗时 ${clock.now() - startedAt}ms`)
          return outcome
        }
        refusal = await restartBackendOnRequest()
        startedAt = clock.now()
      }
    },

    waitForBackendInBackground() {
      if (state.isQuitting || backgroundWait) return
      backgroundWait = new AbortController()
      void waitInBackground(backgroundWait)
    },

    isBackendPortTaken,
  }
}
