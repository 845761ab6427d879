import type { Host } from '../host'
import { isPortTaken } from './health'
import { findBackends, idsFrom, isListed, runQuery, userFilter } from './process-state'

const PORT_TEST_MS = 800
/** At these tests after a stop the client finds out who holds the port: that may take the system seconds each time. */
const OWNER_TEST = 2
const END_TEST = 10
const FORCE_TEST = 40
const RELEASE_STEP_MS = 500

type IsHealthy = () => Promise<boolean>

const isTaken = (host: Host) => isPortTaken(host, host.settings.ports.backend, PORT_TEST_MS)

/**
 * Whether a program other than this user's backend listens on the backend's port. It may well respond like one: the
 * users of a computer share its ports. So what responds is the own backend if its process is this user's, whatever the
 * name. Where the system does not say who listens, it is enough that a backend of this user runs.
 */
export async function isPortHeldByOthers(host: Host, isHealthy: IsHealthy): Promise<boolean> {
  if (!(await isTaken(host))) return false
  const own = await findOwnListeners(host)
  if (own?.length === 0) return true
  if (own && (await isHealthy())) return false
  // Until it responds, only its name tells a starting backend from the user's other programs.
  const backends = await findBackends(host)
  if (!backends) return false
  return own ? !own.some((id) => backends.includes(id)) : backends.length === 0
}

/**
 * Waits after a stop until this user's backend has left the port, so that it never passes for the next one. A backend
 * that serves through a process of another name may have escaped the stop, and is ended by its process id. `wasReady` says
 * that it served until the stop: then it is no other program, even if it no longer responds.
 */
export async function releasePort(host: Host, isHealthy: IsHealthy, wasReady: boolean): Promise<void> {
  const hasServed = async () => wasReady || isHealthy()
  let engine: string[] = []
  for (let test = 1; test <= FORCE_TEST && (await isTaken(host)); test++) {
    // Any other program is left alone.
    if (test === OWNER_TEST && (await isPortHeldByOthers(host, hasServed))) return
    if (test === END_TEST || test === FORCE_TEST) {
      const own = (await findOwnListeners(host)) ?? []
      // A backend that was told to end may no longer respond. Another program may have its port by now.
      const hanging = own.filter((id) => engine.includes(id))
      if (hanging.length === 0 && (own.length === 0 || !(await isHealthy()))) return
      engine = hanging.length > 0 ? hanging : own
      host.logStartup('本地服务停止后仍在运行，按进程号结束', engine.join(' '))
      await endProcesses(host, engine, test === FORCE_TEST ? '-KILL' : '-TERM')
    }
    await host.clock.sleep(RELEASE_STEP_MS)
  }
}

/** The ids of this user's processes that listen on the port; undefined where the system does not say who listens. */
async function findOwnListeners(host: Host): Promise<string[] | undefined> {
  const { backend: port } = host.settings.ports
  if (host.shell.platform !== 'win32') {
    // Root would see the processes of every user.
    const ofUser = ['-a', '-u', String(process.getuid?.())]
    return idsFrom(await runQuery(host, 'lsof', ['-nP', '-t', ...ofUser, `-iTCP:${port}`, '-sTCP:LISTEN']))
  }
  const end = await runQuery(host, 'netstat', ['-ano'])
  const listed = end?.output.matchAll(new RegExp(`:${port}\\s+\\S+:0\\s.*?(\\d+)\\s*$`, 'gm')) ?? []
  const ids = [...new Set(Array.from(listed, ([, id]) => id))]
  const filter = await userFilter(host)
  const own = await Promise.all(ids.map((id) => isListed(host, id, filter)))
  if (ids.length === 0 || own.includes(undefined)) return undefined
  return ids.filter((_id, at) => own[at])
}

async function endProcesses(host: Host, ids: string[], signal: string): Promise<void> {
  if (host.shell.platform !== 'win32') await runQuery(host, 'kill', [signal, ...ids])
  else await runQuery(host, 'taskkill', ['/F', ...ids.flatMap((id) => ['/PID', id]), '/T'])
}
