import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath } from 'node:url'
import { settingsFrom, type BuildInfo } from '@/common/settings'
import { version } from '@/package.json'
import { findChromium } from '@/tools/find-chromium.js'
import { systemClock } from '../clock'
import { developmentFrom } from '../development'
import { startClient } from '../main'
import { systemProcesses } from '../processes'
import { createChromiumShell, type OpenWindow } from './chromium'

/** Exit code that asks the program around this one to start the client again. */
const RELAUNCH = 75

const { env } = process
const built = dirname(dirname(fileURLToPath(import.meta.url)))
const read = (file: string) => readFileSync(join(built, file), 'utf8')
const home = resolve(env.CORVANE_HOME || '.run/home')
const headless = env.CORVANE_HEADLESS === '1'
const printed = new Map<number, string | undefined>()
const executable = findChromium()
if (!executable) throw new Error('Chromium was not found. Install it, or name its program in CORVANE_CHROMIUM.')

const settings = settingsFrom(env)
const buildInfo: BuildInfo = JSON.parse(read('build-info.json'))
const shell = await createChromiumShell({
  executable,
  headless,
  home,
  pagesFolder: join(built, 'renderer'),
  resourcesPath: resolve('resources'),
  version,
  args: process.argv.slice(2),
  isDev: developmentFrom(env).devMode,
  settings,
  buildInfo,
  scripts: { frame: read('main/page-frame.js'), bridge: read('main/page-bridge.js') },
  protectedStorage: env.CORVANE_PROTECTED_STORAGE !== 'off',
  print: console.log,
  onWindows: listWindows,
  end: (code, relaunch) => process.exit(relaunch ? RELAUNCH : code),
})

for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => shell.app.quit())
createInterface({ input: process.stdin }).on('line', (line) => shell.command(line))

await startClient({ shell, settings, buildInfo, env, clock: systemClock, processes: systemProcesses })

/** Prints each new page that the user sees. Tools and journeys find the open windows in a file. */
function listWindows(windows: OpenWindow[], debugAddress: string): void {
  if (headless && windows.length > 0 && printed.size === 0) {
    console.log(`Windows run without a display. "npm run look" saves a picture of each; or add`)
    console.log(`${new URL(debugAddress).host} to the targets of "chrome://inspect" in another Chromium.`)
  }
  for (const { id, address } of windows) {
    const route = address.startsWith('data:') ? 'splash' : address.split('#/')[1]
    if (printed.get(id) !== route) console.log(`[window] ${route}`)
    printed.set(id, route)
  }
  const file = join(home, 'windows.json')
  writeFileSync(`${file}.new`, JSON.stringify({ debugAddress, windows }, null, 2))
  renameSync(`${file}.new`, file)
}
