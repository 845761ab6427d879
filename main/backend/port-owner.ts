import type { Host } from '../host'
import { isPortTaken } from './health'
import { findBackends, idsFrom, runQuery } from './process-state'

const PORT_TEST_MS = 800

/**
 * Whether a program other than this user's backend listens on the backend's port. It may well respond like one: the
 * users of a computer share its ports. False where the system does not say who listens.
 */
export async function isPortHeldByOthers(host: Host): Promise<boolean> {
  const { backend: port } = host.settings.ports
  if (!(await isPortTaken(host, port, PORT_TEST_MS))) return false
  // A backend that has lost the port to another may run for a while yet.
  const [own, listening] = await Promise.all([findBackends(host), findListeners(host, port)])
  if (!own?.length) return own !== undefined
  return listening !== undefined && !listening.some((id) => own.includes(id))
}

/** The ids of the processes that listen on the port. On macOS and Linux those of other users are missing. */
async function findListeners(host: Host, port: number): Promise<string[] | undefined> {
  if (host.shell.platform !== 'win32') {
    return idsFrom(await runQuery(host, 'lsof', ['-nP', '-t', `-iTCP:${port}`, '-sTCP:LISTEN']))
  }
  const end = await runQuery(host, 'netstat', ['-ano'])
  const listed = end?.output.matchAll(new RegExp(`:${port}\\s+\\S+:0\\s.*?(\\d+)\\s*$`, 'gm')) ?? []
  const ids = Array.from(listed, ([, id]) => id)
  return ids.length > 0 ? ids : undefined
}
