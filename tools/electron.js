import { spawnSync } from 'node:child_process'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { dist } from './build-info.js'

const require = createRequire(import.meta.url)

/** Command line of the built client in Electron; none while its runtime is missing. */
export function electronClient() {
  try {
    return [require('electron'), join(dist, 'main/electron.cjs')]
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
