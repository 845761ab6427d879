import { spawnSync } from 'node:child_process'
import { createRequire } from 'node:module'

const require = createRequire(import.meta.url)

/** Electron's program; none while its runtime is missing. */
export function electronRuntime() {
  try {
    return require('electron')
  } catch {
    return undefined
  }
}

/** Fetches Electron's runtime, which the packages come without. */
export function fetchElectron() {
  console.log('Fetching the Electron runtime …')
  const { status } = spawnSync(process.execPath, [require.resolve('electron/install.js')], { stdio: 'inherit' })
  return status === 0
}
