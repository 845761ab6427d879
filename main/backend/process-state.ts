import { atMost } from '../clock'
import type { Host, ProcessEnd } from '../host'
import { PROGRAM_FOLDER } from './layout'

export type ProcessState = 'running' | 'stopped' | 'unknown'

const QUERY_CAP_MS = 3000
const EXIT_LIMIT_MS = 15_000
const EXIT_STEP_MS = 300
const IN_ANY_FOLDER = `/${PROGRAM_FOLDER}/velko_trading( |$)`

const userFilters = new WeakMap<Host, Promise<string[]>>()

/** For tasklist and taskkill: only this user's backend. Other users of the computer have their own. */
export function userFilter(host: Host): Promise<string[]> {
  const filter = userFilters.get(host) ?? findUserFilter(host)
  userFilters.set(host, filter)
  return filter
}

/** The variable may not name the account: it can be changed, and the account renamed. */
async function findUserFilter(host: Host): Promise<string[]> {
  if (!host.env.USERNAME) return []
  const filter = ['/FI', `USERNAME eq ${host.env.USERNAME}`]
  const findsClient = await isListed(host, String(process.pid), filter)
  return findsClient === false ? [] : filter
}

/** Whether tasklist shows the process with this filter; undefined when it cannot be read. */
export async function isListed(host: Host, id: string, filter: string[]): Promise<boolean | undefined> {
  const end = await runQuery(host, 'tasklist', ['/FI', `PID eq ${id}`, ...filter, '/NH'])
  return end?.code === 0 ? end.output.split(/\s+/).includes(id) : undefined
}

async function windowsQuery(host: Host): Promise<string[]> {
  return ['/FI', 'IMAGENAME eq velko_trading.exe', ...(await userFilter(host)), '/NH']
}

/** The same for pgrep. */
const unixQuery = (pattern: string) => ['-U', String(process.getuid?.()), '-f', pattern]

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
  return host.shell.platform === 'win32' ? stateOf(await findBackends(host)) : 'unknown'
}

export async function checkBackendProcess(host: Host, executable: string): Promise<ProcessState> {
  return stateOf(await findBackends(host, commandLinePattern(executable)))
}

function stateOf(ids: string[] | undefined): ProcessState {
  if (!ids) return 'unknown'
  return ids.length > 0 ? 'running' : 'stopped'
}

/**
 * The process ids of this user's backends, by default of those in any folder; undefined when the list of processes
 * cannot be read. Windows knows programs by their name alone.
 */
export async function findBackends(host: Host, pattern = IN_ANY_FOLDER): Promise<string[] | undefined> {
  if (host.shell.platform !== 'win32') return idsFrom(await runQuery(host, 'pgrep', unixQuery(pattern)))
  const end = await runQuery(host, 'tasklist', await windowsQuery(host))
  if (end?.code !== 0) return undefined
  return Array.from(end.output.matchAll(/velko_trading\.exe\D+(\d+)/gi), ([, id]) => id)
}

/** Logs whether the backend is still running a few seconds after its start. */
export async function logLiveness(host: Host, executable: string, log: (message: string) => void): Promise<void> {
  if (host.shell.platform === 'win32') {
    const { output } = await host.processes.start('tasklist', await windowsQuery(host), { collectOutput: true }).ended
    log(`3秒后检查 velko_trading 是否在跑: ${listsBackend(output)}`)
    if (!listsBackend(output)) log(`tasklist 输出: ${output.trim() || '(空)'}`)
    return
  }
  const { code } = await host.processes.start('pgrep', unixQuery(commandLinePattern(executable)), {
    collectOutput: true,
  }).ended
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

/** What pgrep and lsof print. Both end with 1 when they find nothing. */
export function idsFrom(end: ProcessEnd | undefined): string[] | undefined {
  if (end?.code === 0) return end.output.match(/\d+/g) ?? []
  return end?.code === 1 && !end.output.trim() ? [] : undefined
}

/** Undefined when the query could not start or took too long. */
export function runQuery(host: Host, command: string, args: string[]): Promise<ProcessEnd | undefined> {
  const { ended } = host.processes.start(command, args, { collectOutput: true })
  return atMost(
    host.clock,
    QUERY_CAP_MS,
    ended.catch(() => undefined),
  )
}
