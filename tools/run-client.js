import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { dist, root } from './build-info.js'
import { RELAUNCH_CODE } from './relaunch-code.js'

/** Command line of the built client in Node.js and Chromium. */
export const chromiumClient = [process.execPath, join(dist, 'main/chromium.js')]

/**
 * Starts the client, and restarts it whenever it asks. `ended` resolves to the last exit code.
 * @param {{ command?: string[], args?: string[], env?: NodeJS.ProcessEnv, stdio?: import('node:child_process').StdioOptions }} options
 */
export function runClient({ command = chromiumClient, args = [], env = process.env, stdio = 'inherit' }) {
  const run = { process: launch(), ended: Promise.resolve(/** @type {number | null} */ (0)) }
  run.ended = waitForExit()
  return run

  function launch() {
    return spawn(command[0], [...command.slice(1), ...args], { cwd: root, env, stdio })
  }
  async function waitForExit() {
    for (;;) {
      const code = await new Promise((resolve, reject) => run.process.once('exit', resolve).once('error', reject))
      if (code !== RELAUNCH_CODE) return code
      run.process = launch()
    }
  }
}
