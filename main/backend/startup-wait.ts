/*
 * Polls the backend's health until it responds, and wraps that poll in a wait that can also end
 * because the user asks for a restart or the process is seen stopped. The reminder and process
 * timers run beside the poll and share one abort controller with it. A call of endWith aborts the
 * poll, and the poll's false result is then turned into the recorded reason.
 */
import type { Host } from '../host'
import type { WaitingScreen, WaitOutcome } from './contract'
import type { HealthProbe } from './health'
import { queryBackendProcessState } from './process-state'

const PROBE_CAP_MS = 800
const PROBE_STEP_MS = 300
const DEFAULT_LIMIT_MS = 30_000
const REMINDER_START_MS = 10_000
const REMINDER_TICK_MS = 1000
const WATCH_START_MS = 10_000
const WATCH_INTERVAL_MS = 5000
const STOPPED_RESULTS = 2

export interface StartupWaitOptions {
  limitMs: number
  allowRestart: boolean
  watchProcess: boolean
}

/** Waiting until the backend responds. */
export function createBackendWaits(host: Host, probe: HealthProbe, screen: WaitingScreen) {
  const { clock, state } = host

  async function waitForBackendReady(
    limitMs = DEFAULT_LIMIT_MS,
    stepMs = PROBE_STEP_MS,
    signal?: AbortSignal,
  ): Promise<boolean> {
    const deadline = clock.now() + limitMs
    const left = () => deadline - clock.now()
    const ended = () => state.isQuitting || signal?.aborted === true
    while (!ended() && left() > 0) {
      const healthy = await probe(Math.min(PROBE_CAP_MS, left()), signal)
      // A probe can outlast a quit or an abort, so a healthy answer that comes after one no longer
      // counts.
      if (ended()) return false
      if (healthy) return true
      await clock.sleep(Math.max(0, Math.min(stepMs, left())), signal)
    }
    return false
  }

  async function waitBackendWithReminders(options: StartupWaitOptions): Promise<WaitOutcome> {
    const startedAt = clock.now()
    const elapsed = () => clock.now() - startedAt
    const end = new AbortController()
    let reason: 'restart' | 'exited' | undefined
    const endWith = (why: 'restart' | 'exited') => {
      reason ??= why
      end.abort()
    }

    const remind = () => {
      if (reason || elapsed() < REMINDER_START_MS) return
      const seconds = Math.round(elapsed() / 1000)
      if (screen.showSplashReminder(elapsed(), options.allowRestart)) {
        host.logStartup(`等待本地服务已 ${seconds} 秒，显示启动提醒`)
      }
    }

    let checking = false
    let stoppedResults = 0
    const watch = async () => {
      // A query may take longer than the interval; the flag keeps a second one from starting
      // meanwhile.
      if (checking || reason || elapsed() < WATCH_START_MS) return
      checking = true
      const found = await queryBackendProcessState(host)
      checking = false
      if (end.signal.aborted) return
      // Only "running" resets the count. An unclear result leaves it, so stopped, unclear, stopped
      // still ends the wait.
      if (found === 'running') stoppedResults = 0
      if (found === 'stopped') stoppedResults++
      if (stoppedResults < STOPPED_RESULTS) return
      host.logStartup('本地服务进程未在运行，结束等待')
      endWith('exited')
    }

    const stopReminders = clock.every(REMINDER_TICK_MS, remind)
    const stopWatch = options.watchProcess ? clock.every(WATCH_INTERVAL_MS, () => void watch()) : undefined
    const withdrawRestart = options.allowRestart ? screen.offerRestart(() => endWith('restart')) : undefined
    try {
      if (await waitForBackendReady(options.limitMs, PROBE_STEP_MS, end.signal)) return 'ready'
      // A quit outranks a recorded reason; without either, the time limit has run out.
      return state.isQuitting ? 'aborted' : (reason ?? 'timeout')
    } finally {
      // The abort also makes a query that is still running drop its result.
      end.abort()
      stopReminders()
      stopWatch?.()
      withdrawRestart?.()
    }
  }

  return { waitForBackendReady, waitBackendWithReminders }
}
