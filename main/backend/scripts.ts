import { chmodSync, lstatSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Host } from '../host'

export const startScriptIn = (root: string) => join(root, 'start.sh')
export const stopScriptIn = (root: string) => join(root, 'stop.sh')

/** Backend packages hold no scripts: the client puts its own into the backend root, and replaces outdated ones. */
export function placeBackendScripts(
  { shell }: Pick<Host, 'shell'>,
  root: string,
  warn: (message: string) => void,
): void {
  const source = join(shell.app.resourcesPath, 'backend-scripts')
  for (const path of [startScriptIn, stopScriptIn]) {
    try {
      const script = readFileSync(path(source))
      const placed = lstatSync(path(root), { throwIfNoEntry: false })
      if (placed?.isFile() && readFileSync(path(root)).equals(script)) continue
      // A package may have left a symlink under this name; writing through it would overwrite its target.
      rmSync(path(root), { recursive: true, force: true })
      writeFileSync(path(root), script, { flag: 'wx' })
      chmodSync(path(root), 0o755)
    } catch (error) {
      // The backend is then started and stopped without its script.
      warn(`WARN: 未能放置后端脚本: ${error}`)
    }
  }
}
