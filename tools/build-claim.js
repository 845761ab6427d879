import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isFree, tryListen } from './free-ports.js'

/**
 * Keeps other starts from installing packages and building in this folder: each would delete what the other makes.
 * Returns what ends the claim, or nothing while another process holds one. The claim is an open port, named in a file,
 * so it also ends with its process.
 * @param {string} folder
 */
export async function claimBuild(folder) {
  const file = join(folder, '.run', 'building')
  const portOfOther = existsSync(file) ? Number(readFileSync(file, 'utf8')) : 0
  if (portOfOther && !(await isFree(portOfOther))) return undefined
  const claim = await tryListen(0)
  const address = claim?.address()
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, String(address && typeof address === 'object' ? address.port : ''))
  return () => {
    rmSync(file, { force: true })
    claim?.close()
  }
}
