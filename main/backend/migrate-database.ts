import { copyFileSync, existsSync, mkdirSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { DesktopShell } from '../desktop/shell'
import { bundledBackendRoot, PROGRAM_FOLDER, userBackendRoot } from './layout'

const DATABASE = 'velko_trading.db'

/**
 * Brings the database along when the backend root has moved since an older client. Returns the folder that it came from;
 * the old files stay.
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
  try {
    mkdirSync(dirname(target), { recursive: true })
    if (existsSync(`${source}-wal`)) {
      copyFileSync(`${source}-wal`, `${target}-wal`)
      log(`已迁移 WAL: ${source}-wal`)
    }
    copyFileSync(source, target)
    removeQuietly(`${target}-shm`)
    log(`数据库迁移完成: ${source} → ${target}（旧数据保留未删）`)
    return place
  } catch (error) {
    log(`ERROR: 数据库迁移失败（${place}）: ${error}`)
    for (const file of [target, `${target}-wal`, `${target}-shm`]) removeQuietly(file)
    return undefined
  }
}

function removeQuietly(file: string): void {
  try {
    rmSync(file, { force: true })
  } catch {
    // The backend rebuilds these files or reports them itself.
  }
}
