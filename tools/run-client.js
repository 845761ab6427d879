import { spawn } from 'node:child_process'
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { RELAUNCH_CODE } from '../common/relaunch-code.js'
import { dist, homeFolder, root } from './build-info.js'
import { ELECTRON_SWITCHES } from './electron.js'

/**
 * Starts the client, and restarts it whenever it asks. `ended` resolves to the last exit code. With "--setup" the setup
 * program runs first, and the client only if that launches it. Without the program `electron` both run in Node.js and
 * Chromium, from the folder `build`.
 * @param {{ electron?: string, build?: string, args?: string[], env?: NodeJS.ProcessEnv, stdio?: import('node:child_process').StdioOptions, onLaunch?: (child: import('node:child_process').ChildProcess) => void }} options
 */
export function runClient({ electron, build = dist, args = [], env = process.env, stdio = 'inherit', onLaunch }) {
  const launchMark = join(homeFolder(env), 'launched-by-setup')
  let inSetup = args.includes('--setup')
  if (inSetup) rmSync(launchMark, { force: true })
  const run = { process: launch(), ended: Promise.resolve(/** @type {number | null} */ (0)) }
  run.ended = waitForExit()
  return run

  function launch() {
    // Electron reads the client's entry from package.json.
    const client = electron ? root : join(build, 'main/chromium.js')
    const setup = join(build, 'setup', electron ? 'electron.cjs' : 'chromium.js')
    const options = { cwd: root, env: { ...env, ...simulatorEnv(env) }, stdio }
    const switches = electron ? ELECTRON_SWITCHES : []
    const child = spawn(electron ?? process.execPath, [inSetup ? setup : client, ...switches, ...args], options)
    onLaunch?.(child)
    return child
  }
  async function waitForExit() {
    for (;;) {
      const code = await new Promise((resolve, reject) => run.process.once('exit', resolve).once('error', reject))
      if (code !== RELAUNCH_CODE && !(inSetup && existsSync(launchMark))) return code
      inSetup = false
      run.process = launch()
    }
  }
}

/**
 * What the simulator's stand-ins need. Windows cannot run the installer's stand-in: it takes a real one from core/.
 * @param {NodeJS.ProcessEnv} env
 */
function simulatorEnv(env) {
  if (process.platform !== 'win32') return { CORVANE_CORE_FOLDER: join(dist, 'simulator/core') }
  const starter = JSON.stringify(join(root, 'simulator/backend/windows-starter.cjs'))
  return { NODE_OPTIONS: `${env.NODE_OPTIONS ?? ''} --require ${starter}` }
}
