import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'

const require = createRequire(import.meta.url)

/** Path of Electron's executable, if downloaded. Not `require('electron')`: that starts a download when it is missing. */
export function electronRuntime() {
  const folder = dirname(require.resolve('electron/package.json'))
  const pathFile = join(folder, 'path.txt')
  const executable = existsSync(pathFile) && join(folder, 'dist', readFileSync(pathFile, 'utf8'))
  return executable && existsSync(executable) ? executable : undefined
}

/** What Electron needs after the program that it runs. As root, Chromium refuses to start with its sandbox on Linux. */
export const ELECTRON_SWITCHES = process.platform === 'linux' && process.getuid?.() === 0 ? ['--no-sandbox'] : []

/** Fetches Electron's runtime, which the packages come without. */
export function fetchElectron() {
  if (Number.parseInt(process.versions.node) < 22) {
    console.log("Electron's installer needs Node.js 22.12 or newer.")
    return false
  }
  console.log('Fetching the Electron runtime …')
  const { status } = spawnSync(process.execPath, [require.resolve('electron/install.js')], { stdio: 'inherit' })
  return status === 0
}
