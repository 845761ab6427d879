/*
 * Launches the backend without waiting until it serves, and ends it again together with what still
 * holds its port. A start checks the installation and brings an older database along before it
 * runs a launcher, a script or the program itself; how that process ends is only logged. A stop
 * lets a launch that is still under way finish, then ends the backend in the way of the platform,
 * and outside development has its port released. The two meet in `launch`, which a start sets and
 * the next stop clears.
 */
import { existsSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { atMost } from '../clock'
import type { Host, ProcessEnd, RunningProcess } from '../host'
import type { BackendPackage } from './contract'
import { createHealthProbe } from './health'
import { migrateBackendDatabase } from './migrate-database'
import { releasePort } from './port-owner'
import { commandLinePattern, logLiveness, userFilter } from './process-state'
import { placeBackendScripts, startScriptIn, stopScriptIn } from './scripts'
import { openStartLog } from './start-log'

type Log = (message: string) => void

const LIVENESS_DELAY_MS = 3000
const TASKKILL_CAP_MS = 3000
const STOP_SCRIPT_CAP_MS = 20_000
/** A launcher or start script that runs longer than this has started the backend or never will. */
const LAUNCH_MS = 5000

/** Starts and stops the backend process; readiness is checked separately. */
export function createBackendService(
  host: Host,
  backendPackage: BackendPackage,
  probeBackendHealth = createHealthProbe(host),
) {
  const { shell, processes, clock } = host
  // Set only when a launcher or start script was used. Its `ended` never rejects, so a launch that
  // failed cannot make the stop that waits for it fail.
  let launch: { until: number; ended: Promise<unknown> } | undefined

  /** Returns how a wait would end, if that is known. */
  function start(): 'exited' | undefined {
    if (host.state.devMode) {
      console.log('[后端启动] 开发模式，跳过后端启动')
      return
    }
    const log = openStartLog(host)
    const root = backendPackage.getBackendRoot()
    const executable = backendPackage.executablePath()
    log(`exe 路径: ${executable}`)
    if (!existsSync(executable)) {
      log('ERROR: velko_trading.exe 不存在，跳过启动')
      return
    }
    if (!backendPackage.isBackendInstalled()) {
      log('ERROR: velko_trading 安装不完整，跳过启动')
      return
    }
    log(`velko_trading.exe 存在，大小: ${statSync(executable).size}`)
    try {
      const source = migrateBackendDatabase(shell, root, log)
      if (source) log(`已从旧布局迁移数据: ${source}`)
    } catch (error) {
      // It would begin with an empty database, which the next start would take for the user's.
      log(`ERROR: 数据迁移异常，跳过启动: ${error}`)
      return 'exited'
    }
    // Catches only what is thrown at once. A process that fails later does so through its `ended`,
    // which `logEnd` handles.
    try {
      if (shell.platform === 'win32') startOnWindows(executable, log)
      else startOnUnix(root, executable, log)
    } catch (error) {
      log(`启动异常: ${error}`)
    }
  }

  function startOnWindows(executable: string, log: Log): void {
    const launcher = join(shell.app.resourcesPath, 'launcher.exe')
    const hasLauncher = existsSync(launcher)
    log(`launcher 路径: ${launcher}`)
    log(`launcher 存在: ${hasLauncher}`)
    if (!hasLauncher) {
      log('WARN: launcher.exe 缺失，降级直接 spawn')
      const backend = processes.start(executable, [], { detached: true, cwd: dirname(executable) })
      log(`直接 spawn pid=${backend.pid}`)
      logEnd(backend, log, '直接 spawn error', '直接 spawn exit')
      return
    }
    const starter = processes.start(launcher, [executable], { detached: true })
    followLaunch(starter)
    log(`launcher spawn pid=${starter.pid}`)
    logEnd(starter, log, 'launcher spawn error', 'launcher 退出')
    // The list of processes is only for the log.
    clock.after(LIVENESS_DELAY_MS, () => void logLiveness(host, executable, log).catch(() => undefined))
  }

  function startOnUnix(root: string, executable: string, log: Log): void {
    placeBackendScripts(host, root, log)
    const script = startScriptIn(root)
    const hasScript = existsSync(script)
    log(`start.sh 路径: ${script}，存在: ${hasScript}`)
    const started = hasScript
      ? processes.start('/bin/bash', [script], { detached: true, cwd: root })
      : processes.start(executable, [], { detached: true, cwd: dirname(executable) })
    // Started directly, the process is the backend itself and ends only when the backend does;
    // waiting for that would merely hold up a stop. The same goes for the direct start on Windows.
    if (hasScript) followLaunch(started)
    logEnd(started, log, 'spawn error', '后端进程 exit', ({ signal }) => {
      if (signal !== 'SIGKILL') return
      log('提示: SIGKILL 通常是 ad-hoc 签名与内容失配被 Gatekeeper 杀，需 codesign --force --sign - 重签')
    })
    if (started.pid === undefined) log('ERROR: spawn 未返回 PID，后端启动失败')
    else log(`macOS 后端已拉起（${hasScript ? 'start.sh' : '直接 spawn'}），PID: ${started.pid}`)
    clock.after(LIVENESS_DELAY_MS, () => {
      logLiveness(host, executable, log).catch((error: Error) => log(`pgrep 执行失败: ${error.message}`))
    })
  }

  function followLaunch({ ended }: RunningProcess): void {
    launch = { until: clock.now() + LAUNCH_MS, ended: ended.catch(() => undefined) }
  }

  /** A stop in the middle of a start would find no process yet and leave the backend running. */
  async function launchSettled(): Promise<void> {
    // With a launch at clock time 1000, `until` is 6000: a stop at 2500 waits at most 3500 ms, and
    // less if the launcher ends sooner, while a stop at 7000 does not wait.
    const left = launch ? launch.until - clock.now() : 0
    if (launch && left > 0) await atMost(clock, left, launch.ended)
    launch = undefined
  }

  // The order matters: the launch has to settle so that there is a process to end, and the port is
  // looked at last, to catch a backend that escaped. `wasReady` lets `releasePort` recognise a
  // backend that served until now but no longer responds.
  async function stop(wasReady = false): Promise<void> {
    console.log('[后端停止] 正在停止 velko_trading...')
    await launchSettled()
    await endBackend()
    // In development the backend is a program that the client does not know.
    if (!host.state.devMode) await releasePort(host, probeBackendHealth, wasReady)
  }

  async function endBackend(): Promise<void> {
    if (shell.platform === 'win32') {
      // The filter narrows the program name to this user's processes; it may be empty, and then
      // the name alone decides. `/T` ends child processes too.
      const args = ['/F', ...(await userFilter(host)), '/IM', 'velko_trading.exe', '/T']
      return runStop('taskkill', args, TASKKILL_CAP_MS, 'taskkill 退出码', 'taskkill 失败')
    }
    const script = stopScriptIn(backendPackage.getBackendRoot())
    // A start puts this script into the root. Where that did not work, the backend is found by the
    // path of its executable instead.
    if (existsSync(script)) {
      return runStop('/bin/bash', [script], STOP_SCRIPT_CAP_MS, 'stop.sh 退出码', 'stop.sh 执行失败')
    }
    const pattern = commandLinePattern(backendPackage.executablePath())
    // No time limit is set, because pkill only sends its signal and does not wait for the backend
    // to exit. That wait is left to `releasePort`.
    const end = await processes.start('pkill', ['-f', pattern]).ended.catch(() => undefined)
    if (end?.code !== 0) console.log('[后端停止] pkill 未找到进程（可能已退出）')
  }

  // After `capMs` the stop goes on, but the command is not ended and may still finish and log its
  // result. Its failure is logged and not passed on, so the port is still looked at afterwards.
  async function runStop(command: string, args: string[], capMs: number, ended: string, failed: string) {
    const work = processes.start(command, args).ended.then(
      ({ code }) => console.log(`[后端停止] ${ended}:`, code),
      (error) => console.error(`[后端停止] ${failed}:`, error),
    )
    await atMost(clock, capMs, work)
  }

  return { start, stop }
}

/**
 * Returns at once and logs when the process ends. Handling the rejection here also keeps a program
 * that could not start from causing an unhandled rejection; `then` runs only for a process that
 * really ended.
 */
function logEnd(
  { ended }: RunningProcess,
  log: Log,
  errorText: string,
  exitText: string,
  then?: (end: ProcessEnd) => void,
): void {
  ended.then(
    (end) => {
      log(`${exitText} code=${end.code} signal=${end.signal}`)
      then?.(end)
    },
    (error: Error) => log(`${errorText}: ${error.message}`),
  )
}
