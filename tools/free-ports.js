import { randomInt } from 'node:crypto'
import { createServer } from 'node:net'
import { sep } from 'node:path'

const SERVICES = ['BACKEND', 'AGENT', 'SITE', 'ACCOUNT', 'STORAGE', 'QUOTES']
/** Below the range from which systems give ports to outgoing connections and to `listen(0)`. */
const FIRST_PORT = 20_000
const BLOCK_SIZE = 10
const BLOCKS = 1000
const ATTEMPTS = 50

/**
 * Settings that move every service to a free port. The backend binds its port seconds later, and again at each restart,
 * so the ports come as a block, whose first port this process holds until it exits to keep parallel runs away.
 */
export async function freePorts() {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const first = FIRST_PORT + randomInt(BLOCKS) * BLOCK_SIZE
    const claim = await tryListen(first)
    if (!claim) continue
    const ports = SERVICES.map((_, at) => first + 1 + at)
    if ((await Promise.all(ports.map(isFree))).every(Boolean)) {
      claim.unref()
      return Object.fromEntries(SERVICES.map((name, at) => [`CORVANE_${name}_PORT`, String(ports[at])]))
    }
    claim.close()
  }
  throw new Error(`No free block of ports was found from ${FIRST_PORT} on.`)
}

/**
 * The first of these ports that another program holds. A backend that an earlier run left in the folder `home` is none:
 * the client takes it over.
 * @param {Record<string, number>} ports
 * @param {string} [home]
 */
export async function findTakenPort(ports, home) {
  for (const [name, port] of Object.entries(ports)) {
    if (!(await isFree(port)) && !(home && name === 'backend' && (await isBackendOf(home, port)))) return port
  }
  return undefined
}

/**
 * @param {string} home
 * @param {number} port
 */
async function isBackendOf(home, port) {
  try {
    const response = await fetch(`http://127.0.0.1:${port}/simulator/folder`, { signal: AbortSignal.timeout(2000) })
    const { data } = /** @type {{ data?: unknown }} */ (await response.json())
    return typeof data === 'string' && data.startsWith(home + sep)
  } catch {
    return false
  }
}

/** @param {number} port */
async function isFree(port) {
  const probe = await tryListen(port)
  if (probe) await new Promise((closed) => probe.close(closed))
  return Boolean(probe)
}

/** @type {(port: number) => Promise<import('node:net').Server | undefined>} */
function tryListen(port) {
  return new Promise((resolve) => {
    const server = createServer().once('error', () => resolve(undefined))
    server.listen(port, '127.0.0.1', () => resolve(server))
  })
}
