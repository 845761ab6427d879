import { copyFile, mkdir, readdir, readlink, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import { statOf, type Replacement } from './replacement'

/** What belongs to the user, by its path in the package with "/" between folders. */
const PROTECTED_DATA_PATTERNS = [
  /(^|\/)[^/]+\.(db|sqlite|sqlite3)(-(wal|shm|journal))?$/i,
  /^(velko_trading\/)?(data|logs)(\/|$)/i,
]

const DATABASE_COMPANION = /-(wal|shm|journal)$/

/** Copies a package over an installed backend: newer files replace older ones, the user's data stays. */
export async function copyTreePreservingData(
  source: string,
  target: string,
  replacement: Replacement,
  path = '',
): Promise<void> {
  const existing = new Set((await readdir(join(target, path))).map((name) => name.toLowerCase()))
  for (const entry of await readdir(join(source, path), { withFileTypes: true })) {
    const entryPath = path ? `${path}/${entry.name}` : entry.name
    const isData = PROTECTED_DATA_PATTERNS.some((pattern) => pattern.test(entryPath))
    if (isData && isUsersOwn(entry.name.toLowerCase(), existing)) continue
    const from = join(source, entryPath)
    const old = await statOf(join(target, entryPath))
    if (entry.isSymbolicLink()) {
      const link = await readlink(from)
      await replacement.replace(entryPath, (to) => symlink(link, to))
    } else if (entry.isDirectory()) {
      // A file of the older package in its place would make this and every later update fail.
      if (!old || old.isFile()) await replacement.replace(entryPath, (to) => mkdir(to))
      await copyTreePreservingData(source, target, replacement, entryPath)
    } else {
      if (old?.isDirectory()) throw new Error(`后端包的文件与现有文件夹同名：${entryPath}`)
      // Writing into the old file would follow a link, and macOS kills programs whose signed files change in place.
      await replacement.replace(entryPath, (to) => copyFile(from, to))
    }
  }
}

/** A write-ahead log or journal out of the package would be replayed into the user's database. */
function isUsersOwn(name: string, existing: Set<string>): boolean {
  return existing.has(name) || existing.has(name.replace(DATABASE_COMPANION, ''))
}
