import { spawnSync } from 'node:child_process'
import { createRequire } from 'node:module'
import { root } from './build-info.js'

const require = createRequire(import.meta.url)

/** Command line of the client in Electron, which reads its entry from package.json; none without the runtime. */
export function electronClient() {
  try {
    return [require('electron'), root]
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
