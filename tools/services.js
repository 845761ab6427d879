import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { dist, homeFolder, root } from './build-info.js'
import { loadSimulator } from './build.js'

/**
 * Starts the simulated services in this process.
 * Adds to `env` what the client needs to reach and trust the simulated quote feeds.
 * @param {NodeJS.ProcessEnv} env
 */
export async function startSimulated(env, log = console.log, build = dist) {
  const { portsFrom, startSimulator } = await loadSimulator()
  const simulator = await startSimulator({
    ports: portsFrom(env),
    packagesFolder: join(dist, 'packages'),
    stateFolder: join(homeFolder(env), 'simulator'),
    pages: { folder: join(build, 'renderer'), env },
    log,
  })
  for (const [name, value] of Object.entries(simulator.clientEnv)) env[name] ??= value
  return simulator
}

/**
 * Starts the backend, which a client in development mode neither installs nor starts, and Vite's dev server.
 * @param {NodeJS.ProcessEnv} env
 */
export async function startForDevelopment(env) {
  const { portsFrom, startBackend } = await loadSimulator()
  const folder = join(homeFolder(env), 'backend')
  mkdirSync(folder, { recursive: true })
  const ports = portsFrom(env)
  const backend = await startBackend({ ports, folder })
  // The client finds no installed backend, so any release that includes one would be offered at every start.
  await fetch(`http://127.0.0.1:${ports.backend}/simulator/world`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ release: { update_type: 'client_only' } }),
  })

  process.env.VITE_CONFIG_NATIVE_IGNORE_WARNING = 'true'
  const { createServer } = await import('vite')
  const pages = await createServer({
    configFile: join(root, 'vite.config.ts'),
    cacheDir: join(dist, 'vite'),
    server: { host: '127.0.0.1', port: Number(env.CORVANE_PAGES_PORT) || 5173 },
  })
  await pages.listen()
  return {
    env: { CORVANE_MODE: 'development', DEV_SERVER_URL: pages.resolvedUrls?.local[0] },
    close: () => Promise.all([backend.close(), pages.close()]),
  }
}
