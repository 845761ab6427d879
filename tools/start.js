import { resolve } from 'node:path'
import { root } from './build-info.js'
import { setUp } from './set-up.js'

const OWN_SWITCHES = ['--electron', '--dev', '--free-ports']
const given = process.argv.slice(2)
const asked = (name) => given.includes(name)
const headless = process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY

setUp()
// Everything below needs what has just been installed.
const { buildStale } = await import('./build.js')
const { electronRuntime, fetchElectron } = await import('./electron.js')
const { freePorts } = await import('./free-ports.js')
const { chromiumClient, runClient } = await import('./run-client.js')
const { startForDevelopment, startSimulated } = await import('./services.js')

Object.assign(process.env, {
  CORVANE_HOME: resolve(root, process.env.CORVANE_HOME || '.run/home'),
  ...(headless && { CORVANE_HEADLESS: '1' }),
  ...(asked('--free-ports') && (await freePorts())),
})
await buildStale(asked('--dev') ? ['client', 'simulator'] : undefined)

const around = [await startSimulated(process.env)]
if (asked('--dev')) {
  const development = await startForDevelopment(process.env)
  Object.assign(process.env, development.env)
  around.push(development)
}
const client = runClient({
  command: chooseDesktop(),
  args: given.filter((argument) => !OWN_SWITCHES.includes(argument)),
})

// Ctrl+C reaches the client by itself. What is around it stays until the client has stopped in its own order.
process.on('SIGINT', () => undefined)
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => client.process.kill('SIGTERM'))
const code = await client.ended
await Promise.all(around.map((service) => service.close()))
process.exit(code ?? 1)

/** Electron where its runtime is there or asked for, else Chromium. */
function chooseDesktop() {
  if (headless) return chromiumClient
  if (asked('--electron') && !electronRuntime() && !fetchElectron()) {
    console.log('The Electron runtime could not be fetched: the client runs in Chromium.')
  }
  const runtime = electronRuntime()
  // Electron reads the client's entry from package.json.
  return runtime ? [runtime, root] : chromiumClient
}
