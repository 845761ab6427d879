import { createServer } from 'node:net'

const SERVICES = ['BACKEND', 'AGENT', 'SITE', 'ACCOUNT', 'STORAGE', 'QUOTES']

/** Settings that move every service to a free port. */
export async function freePorts() {
  const servers = await Promise.all(SERVICES.map(listenAnywhere))
  const ports = servers.map((server) => /** @type {import('node:net').AddressInfo} */ (server.address()).port)
  await Promise.all(servers.map((server) => new Promise((closed) => server.close(closed))))
  return Object.fromEntries(SERVICES.map((name, at) => [`CORVANE_${name}_PORT`, String(ports[at])]))
}

/** @returns {Promise<import('node:net').Server>} */
function listenAnywhere() {
  return new Promise((resolve, reject) => {
    const server = createServer().once('error', reject)
    server.listen(0, '127.0.0.1', () => resolve(server))
  })
}
