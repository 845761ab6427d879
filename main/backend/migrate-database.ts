import { closeSync, copyFileSync, existsSync, fsyncSync, mkdirSync, openSync, renameSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { DesktopShell } from '../desktop/shell'
import { bundledBackendRoot, PROGRAM_FOLDER, userBackendRoot } from './layout'

const DATABASE = 'velko_trading.db'
const TRIES = 50
const RETRY_MS = 100

/**
 * Brings the database along when the backend root has moved since an older client; the old files stay. Returns the folder
 * that it came from, and throws when it fails. The client may be killed meanwhile, so the database gets its name last:
 * from then on it counts as whole.
 */
export function migrateBackendDatabase(
  shell: DesktopShell,
  root: string,
  log: (message: string) => void,
): string | undefined {
  const target = join(root, PROGRAM_FOLDER, DATABASE)
  if (existsSync(target)) return undefined
  const olderRoots = [...(shell.app.packaged ? [bundledBackendRoot(shell)] : []), userBackendRoot(shell)]
  const place = olderRoots
    .map((older) => join(older, PROGRAM_FOLDER))
    .find((folder) => folder !== dirname(target) && existsSync(join(folder, DATABASE)))
  if (!place) return undefined

  const source = join(place, DATABASE)
  const copy = `${target}.copy`
  try {
    mkdirSync(dirname(target), { recursive: true })
    if (existsSync(`${source}-wal`)) {
      copyToDisk(`${source}-wal`, `${target}-wal`)
      log(`已迁移 WAL: ${source}-wal`)
    } else {
      // One of an earlier attempt would be applied to this database.
      rmSync(`${target}-wal`, { force: true })
    }
    copyToDisk(source, copy)
    removeQuietly(`${target}-shm`)
    whenFree(() => renameSync(copy, target))
    log(`数据库迁移完成: ${source} → ${target}（旧数据保留未删）`)
    return place
  } catch (error) {
    log(`ERROR: 数据库迁移失败（${place}）: ${error}`)
    for (const file of [copy, `${target}-wal`, `${target}-shm`]) removeQuietly(file)
    throw error
  }
}

/** Ends when the content is on the disk, and not only on its way. */
function copyToDisk(source: string, target: string): void {
  copyFileSync(source, target)
  const file = whenFree(() => openSync(target, 'r+'))
  try {
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
}

/** A virus scanner may hold a new file for a moment. */
function whenFree<Result>(action: () => Result): Result {
  for (let left = TRIES; ; left--) {
    try {
      return action()
    } catch (error) {
      if (left === 0) throw error
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RETRY_MS)
    }
  }
}

function removeQuietly(file: string): void {
  try {
    rmSync(file, { force: true })
  } catch {
    // The backend rebuilds these files or reports them itself.
  }
}
