import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Host } from '../host'

export const startScriptIn = (root: string) => join(root, 'start.sh')
export const stopScriptIn = (root: string) => join(root, 'stop.sh')

/** Backend packages hold no scripts: the client puts its own into the backend root, and renews old ones. */
export function placeBackendScripts({ shell }: Host, root: string, warn: (message: string) => void): void {
  const source = join(shell.app.resourcesPath, 'backend-scripts')
  for (const path of [startScriptIn, stopScriptIn]) {
    try {
      const script = readFileSync(path(source))
      if (existsSync(path(root)) && readFileSync(path(root)).equals(script)) continue
      writeFileSync(path(root), script)
      chmodSync(path(root), 0o755)
    } catch (error) {
      // The backend is then started and stopped without its script.
      warn(`WARN: 未能放置后端脚本: ${error}`)
    }
  }
}
