/*
 * Starts the whole client from a checkout: it claims the home folder, installs and builds what is
 * missing, starts the simulated services and then runs the client until it ends. The steps pass
 * their results on through process.env, which holds the ports, the home folder and the addresses
 * of the services by the time the client is launched. Their order therefore matters.
 */
import './check-node.js'
import './load-env.js'
import { homeFolder } from './build-info.js'
import { claim } from './claim.js'
import { findTakenPort, freePorts } from './free-ports.js'
import { runningClient } from './running-client.js'
import { setUp } from './set-up.js'

/**
 * These are taken out of the client's arguments below. Others pass through, such as --setup, which
 * runClient evaluates.
 */
const OWN_FLAGS = ['--electron', '--dev', '--free-ports', '--slow']
const args = process.argv.slice(2)
const hasFlag = (/** @type {string} */ name) => args.includes(name)
const headless = process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY

// Held until this process ends: the client may still be building or starting.
if (!(await claim(`client in ${homeFolder()}`)) || (await runningClient())) {
  console.error(`Corvane runs already in ${homeFolder()}.
To show a window that was closed to the tray, click the tray icon. A run in Chromium has none: type "tray" in its terminal.
For a second one, set CORVANE_HOME and add --free-ports.`)
  process.exit(1)
}
await setUp()
// Everything below needs what has just been installed.
const { buildStale, loadSimulator } = await import('./build.js')
const { electronRuntime, fetchElectron } = await import('./electron.js')
const { runClient } = await import('./run-client.js')
const { startForDevelopment, startSimulated } = await import('./services.js')

// Must come before portsFrom reads the environment, or --free-ports would have no effect. A flag
// that is not set spreads `false`, which adds nothing.
Object.assign(process.env, {
  CORVANE_HOME: homeFolder(),
  ...(headless && { CORVANE_HEADLESS: '1' }),
  ...(hasFlag('--free-ports') && (await freePorts())),
  ...(hasFlag('--slow') && { CORVANE_SLOW: '1' }),
})
// With --dev the pages are left out, because Vite serves them from their sources.
await buildStale(hasFlag('--dev') ? ['client', 'simulator'] : undefined)

const { portsFrom } = await loadSimulator()
// In development the backend starts anew, here.
const takenPort = await findTakenPort(portsFrom(process.env), hasFlag('--dev') ? undefined : homeFolder())
if (takenPort) {
  console.error(`Another program uses port ${takenPort}. "npm start -- --free-ports" takes ports that are free.`)
  process.exit(1)
}
/**
 * This also adds the variables the client needs to process.env, which runClient passes on by
 * default, so it has to finish before the launch.
 */
const services = [await startSimulated(process.env)]
if (hasFlag('--dev')) {
  const development = await startForDevelopment(process.env)
  Object.assign(process.env, development.env)
  services.push(development)
}
if (headless) {
  console.log(`There is no display, so the windows are headless. Operate them from a second terminal:
  npm run look                              saves a picture of each window
  npm run look -- --press 立即使用          the first start waits for this button
  npm run look -- --login                   logs in as the demo user
  npm run look -- --type 消息内容=你好      types into a field and presses Enter`)
}
const client = runClient({
  electron: chooseElectron(),
  args: args.filter((argument) => !OWN_FLAGS.includes(argument)),
})

// Ctrl+C reaches the client by itself. The services stay up until it has shut down.
process.on('SIGINT', () => undefined)
// `client.process` is looked up when the signal arrives, since a relaunch replaces the child
// process.
for (const signal of ['SIGTERM', 'SIGHUP']) process.on(signal, () => client.process.kill('SIGTERM'))
const code = await client.ended
await Promise.all(services.map((service) => service.close()))
// The code is null when a signal ended the client, which counts as a failure here.
process.exit(code ?? 1)

/** The Electron runtime where it is there or requested. Without it the client runs in Chromium. */
function chooseElectron() {
  if (headless) return undefined
  // A download is tried only on request and only if no runtime is there; if it fails, the start
  // goes on with Chromium.
  if (hasFlag('--electron') && !electronRuntime() && !fetchElectron()) {
    console.log('The Electron runtime could not be fetched: the client runs in Chromium.')
  }
  return electronRuntime()
}
