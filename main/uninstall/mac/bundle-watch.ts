import { existsSync, readdirSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { BackendSupervisor } from '../../backend/contract'
import type { Host } from '../../host'
import { cleanupMacResidue, runningBundle } from './residue'

const CHECK_INTERVAL_MS = 10_000

/** Cleans up and exits when the user moves the running application to the Trash. */
export function watchMacBundleRemoval(host: Host, backend: Pick<BackendSupervisor, 'stopBackendService'>): void {
  const { shell, state, clock, logStartup } = host
  if (shell.platform !== 'darwin' || !shell.app.packaged) return
  const bundle = runningBundle(host)
  const inode = inodeOf(bundle)
  if (!bundle.endsWith('.app') || !inode) return console.warn('[Mac 自检] bundle 路径异常，跳过自检:', bundle)

  const stopWatching = clock.every(CHECK_INTERVAL_MS, () => {
    if (existsSync(bundle) || state.isQuitting) return
    stopWatching()
    const trash = join(shell.app.path('home'), '.Trash')
    const trashed = [basename(bundle), ...namesIn(trash)].some((name) => inodeOf(join(trash, name)) === inode)
    // An application that was only moved or renamed still needs its trading data.
    if (trashed) void cleanUpAndExit()
    else logStartup('[Mac 自检] .app 已不在原位置，但不在废纸篓中，保留数据', bundle)
  })

  async function cleanUpAndExit(): Promise<void> {
    console.log('[Mac 自检] 检测到 .app 已被移除，执行残留清理:', bundle)
    state.isQuitting = true
    try {
      await backend.stopBackendService()
      await cleanupMacResidue(host)
    } catch (error) {
      console.error('[Mac 自检] 清理失败:', error)
    }
    shell.app.exit(0)
  }
}

// macOS may forbid reading the Trash. What cannot be read does not count as trashed.

function inodeOf(path: string): bigint | undefined {
  try {
    return statSync(path, { bigint: true }).ino
  } catch {
    return undefined
  }
}

function namesIn(folder: string): string[] {
  try {
    return readdirSync(folder)
  } catch {
    return []
  }
}
