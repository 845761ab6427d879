import { copyFile, lstat, mkdir, readdir, readlink, rm, symlink } from 'node:fs/promises'
import { join } from 'node:path'

/** What belongs to the user, by its path in the package with "/" between folders. */
const PROTECTED_DATA_PATTERNS = [
  /(^|\/)[^/]+\.(db|sqlite|sqlite3)(-(wal|shm|journal))?$/i,
  /^(velko_trading\/)?(data|logs)(\/|$)/i,
]

const DATABASE_COMPANION = /-(wal|shm|journal)$/

/** Copies a package over an installed backend: newer files replace older ones, the user's data stays. */
export async function copyTreePreservingData(source: string, target: string, path = ''): Promise<void> {
  await mkdir(target, { recursive: true })
  const existing = new Set((await readdir(target)).map((name) => name.toLowerCase()))
  for (const entry of await readdir(source, { withFileTypes: true })) {
    const entryPath = path ? `${path}/${entry.name}` : entry.name
    const isData = PROTECTED_DATA_PATTERNS.some((pattern) => pattern.test(entryPath))
    if (isData && isUsersOwn(entry.name.toLowerCase(), existing)) continue
    const [from, to] = [join(source, entry.name), join(target, entry.name)]
    if (entry.isSymbolicLink()) {
      await rm(to, { recursive: true, force: true })
      await symlink(await readlink(from), to)
    } else if (entry.isDirectory()) {
      // A file of the older package in its place would make this and every later update fail.
      if ((await lstat(to).catch(() => undefined))?.isFile()) await rm(to)
      await copyTreePreservingData(from, to, entryPath)
    } else {
      // Writing into the old file would follow a link, and macOS kills programs whose signed files change in place.
      await rm(to, { force: true })
      await copyFile(from, to)
    }
  }
}

/** A write-ahead log or journal out of the package would be replayed into the user's database. */
function isUsersOwn(name: string, existing: Set<string>): boolean {
  return existing.has(name) || existing.has(name.replace(DATABASE_COMPANION, ''))
}
