import { createServer } from 'node:net'

const SERVICES = ['BACKEND', 'AGENT', 'SITE', 'ACCOUNT', 'STORAGE']

/** Settings that move every service to a port nobody uses. */
export async function freePorts() {
  const servers = await Promise.all(SERVICES.map(listenAnywhere))
  const ports = servers.map((server) => server.address().port)
  await Promise.all(servers.map((server) => new Promise((closed) => server.close(closed))))
  return Object.fromEntries(SERVICES.map((name, at) => [`CORVANE_${name}_PORT`, String(ports[at])]))
}

function listenAnywhere() {
  return new Promise((resolve, reject) => {
    const server = createServer().once('error', reject)
    server.listen(0, '127.0.0.1', () => resolve(server))
  })
}
