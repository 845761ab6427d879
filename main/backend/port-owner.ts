import type { Host } from '../host'
import { isPortTaken } from './health'
import { findBackends, idsFrom, isListed, runQuery, userFilter } from './process-state'

const RELEASE_STEP_MS = 500
/** How long the backend may keep its port: before the client asks who holds it, is told to end, and is forced to. */
const BEFORE_QUERY_MS = 500
const BEFORE_END_MS = 4000
const BEFORE_FORCE_MS = 15_000

type IsHealthy = () => Promise<boolean>

const isTaken = (host: Host) => isPortTaken(host, host.settings.ports.backend)

/**
 * Whether a program other than this user's backend listens on the backend's port. It may well respond like one: the
 * users of a computer share its ports. So what responds is the own backend if its process is this user's, whatever the
 * name. Where the system does not say who listens, it is enough that a backend of this user runs.
 */
export async function isPortHeldByOthers(
  host: Host,
  isHealthy: IsHealthy,
  /** Called as soon as this user's processes on the port are known; with none where the system does not say who listens. */
  noteOwn: (ids: string[]) => void = () => undefined,
): Promise<boolean> {
  if (!(await isTaken(host))) return false
  const own = await findOwnListeners(host)
  if (own?.length === 0) return isTaken(host)
  if (own) noteOwn(own)
  // Those that have ended meanwhile may have been the backend.
  if (own && ((await isHealthy()) || !own.some(host.processes.isRunning))) return false
  // Until it responds, only its name tells a starting backend from the user's other programs.
  const backends = await findBackends(host)
  if (own) return backends !== undefined && !own.some((id) => backends.includes(id))
  if (backends?.length === 0) return true
  noteOwn([])
  return false
}

/**
 * Waits after a stop until this user's backend has left the port, so that it never passes for the next one. A backend
 * that serves through a process of another name may have escaped the stop, and is ended by its process id. `wasReady` says
 * that it served until the stop: then it is no other program, even if it no longer responds.
 */
export async function releasePort(host: Host, isHealthy: IsHealthy, wasReady: boolean): Promise<void> {
  if (!(await staysTaken(host, BEFORE_QUERY_MS))) return
  // Any other program is left alone.
  if (await isPortHeldByOthers(host, async () => wasReady || isHealthy())) return

  if (!(await staysTaken(host, BEFORE_END_MS))) return
  const engine = await findEngine(host, isHealthy)
  if (engine.length === 0) return
  await endProcesses(host, engine, '-TERM')

  if (!(await staysTaken(host, BEFORE_FORCE_MS))) return
  const hanging = await findEngine(host, isHealthy, engine)
  if (hanging.length === 0) return
  await endProcesses(host, hanging, '-KILL')
  await host.clock.sleep(RELEASE_STEP_MS)
}

/** Whether the port is still taken after this time; false as soon as it is free. */
async function staysTaken(host: Host, limitMs: number): Promise<boolean> {
  for (let waited = 0; await isTaken(host); waited += RELEASE_STEP_MS) {
    if (waited === limitMs) return true
    await host.clock.sleep(RELEASE_STEP_MS)
  }
  return false
}

/** The ids of this user's backend on the port. Once it was told to end it may no longer respond, but keeps its ids. */
async function findEngine(host: Host, isHealthy: IsHealthy, toldToEnd: string[] = []): Promise<string[]> {
  const own = (await findOwnListeners(host)) ?? []
  const hanging = own.filter((id) => toldToEnd.includes(id))
  if (hanging.length > 0) return hanging
  return own.length > 0 && (await isHealthy()) ? own : []
}

/** The ids of this user's processes that listen on the port; undefined where the system does not say who listens. */
async function findOwnListeners(host: Host): Promise<string[] | undefined> {
  const { backend: port } = host.settings.ports
  if (host.shell.platform !== 'win32') {
    // Root would see the processes of every user.
    const ofUser = ['-a', '-u', String(process.getuid?.())]
    return idsFrom(await runQuery(host, 'lsof', ['-nP', '-t', ...ofUser, `-iTCP:${port}`, '-sTCP:LISTEN']))
  }
  const ids = await findWindowsListeners(host, port)
  const filter = await userFilter(host)
  const own = await Promise.all(ids.map((id) => isListed(host, id, filter)))
  if (ids.length === 0 || own.includes(undefined)) return undefined
  return ids.filter((_id, at) => own[at])
}

/** The ids of all processes that listen on the port, whoever's they are. */
export async function findWindowsListeners(host: Host, port: number): Promise<string[]> {
  const end = await runQuery(host, 'netstat', ['-ano'])
  const listed = end?.output.matchAll(new RegExp(`:${port}\\s+\\S+:0\\s.*?(\\d+)\\s*$`, 'gm')) ?? []
  return [...new Set(Array.from(listed, ([, id]) => id))]
}

async function endProcesses(host: Host, ids: string[], signal: string): Promise<void> {
  host.logStartup('本地服务停止后仍在运行，按进程号结束', ids.join(' '))
  if (host.shell.platform !== 'win32') await runQuery(host, 'kill', [signal, ...ids])
  else await runQuery(host, 'taskkill', ['/F', ...ids.flatMap((id) => ['/PID', id]), '/T'])
}
