import { atMost } from '../clock'
import type { Host, ProcessEnd } from '../host'

export type ProcessState = 'running' | 'stopped' | 'unknown'

const QUERY_CAP_MS = 3000
const EXIT_LIMIT_MS = 15_000
const EXIT_STEP_MS = 300
const WINDOWS_QUERY = ['/FI', 'IMAGENAME eq velko_trading.exe', '/NH']

/** Windows locks a program's files until its process has ended, which is a moment after `taskkill` returns. */
export async function waitForBackendExit(host: Host): Promise<void> {
  if (host.shell.platform !== 'win32') return
  const deadline = host.clock.now() + EXIT_LIMIT_MS
  let found = await queryBackendProcessState(host)
  while (found !== 'stopped' && host.clock.now() < deadline) {
    await host.clock.sleep(EXIT_STEP_MS)
    found = await queryBackendProcessState(host)
  }
  // Where the list cannot be read, the stop has had its time.
  if (found === 'running') throw new Error('交易引擎未能停止，请稍后重试。')
}

/** What the Windows process list says about the backend. */
export async function queryBackendProcessState(host: Host): Promise<ProcessState> {
  if (host.shell.platform !== 'win32') return 'unknown'
  const end = await runQuery(host, 'tasklist', WINDOWS_QUERY)
  if (end?.code !== 0) return 'unknown'
  return listsBackend(end.output) ? 'running' : 'stopped'
}

export async function checkBackendProcess(host: Host, executable: string): Promise<ProcessState> {
  if (host.shell.platform === 'win32') return queryBackendProcessState(host)
  const end = await runQuery(host, 'pgrep', ['-f', commandLinePattern(executable)])
  if (end?.code === 0) return 'running'
  return end?.code === 1 ? 'stopped' : 'unknown'
}

/** Logs whether the backend is still running a few seconds after its start. */
export async function logLiveness(host: Host, executable: string, log: (message: string) => void): Promise<void> {
  if (host.shell.platform === 'win32') {
    const { output } = await host.processes.start('tasklist', WINDOWS_QUERY, { collectOutput: true }).ended
    log(`3秒后检查 velko_trading 是否在跑: ${listsBackend(output)}`)
    if (!listsBackend(output)) log(`tasklist 输出: ${output.trim() || '(空)'}`)
    return
  }
  const { code } = await host.processes.start('pgrep', ['-f', commandLinePattern(executable)], { collectOutput: true })
    .ended
  const alive = code === 0
  log(`3秒后检查 velko_trading 是否在跑: ${alive}`)
  if (!alive) log('后端未存活，请查看 backend/logs/backend-stdout.log（后端自身的报错在其中）')
}

/**
 * For pgrep and pkill: matches the program itself, not an editor or a test that mentions its name. Letters beyond ASCII
 * reach these tools differently in each locale.
 */
export function commandLinePattern(executable: string): string {
  const path = executable.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&').replace(/[^ -~]+/g, '[^/]+')
  return `(^| )${path}( |$)`
}

function listsBackend(output: string): boolean {
  return output.toLowerCase().includes('velko_trading.exe')
}

/** Undefined when the query could not start or took too long. */
function runQuery(host: Host, command: string, args: string[]): Promise<ProcessEnd | undefined> {
  const { ended } = host.processes.start(command, args, { collectOutput: true })
  return atMost(
    host.clock,
    QUERY_CAP_MS,
    ended.catch(() => undefined),
  )
}
