import { lstat, mkdir, rename, rm, unlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Clock } from '../../host'

/** What Windows says of a file that a virus scanner or an ending process still holds. */
const HELD = ['EBUSY', 'EPERM', 'EACCES']
const PATIENCE_MS = 10_000
const RETRY_MS = 200

/**
 * Replaces the files of an installed backend so that a failure can bring every old one back. They are set aside by
 * renaming, and deleted once all new ones are in place. Paths are relative to the backend's root.
 */
export function createReplacement(root: string, { sleep }: Pick<Clock, 'sleep'>) {
  const aside = join(root, '.replaced')
  const changed = new Set<string>()

  async function patiently(step: () => Promise<unknown>): Promise<void> {
    for (let waited = 0; ; waited += RETRY_MS) {
      try {
        await step()
        return
      } catch (error) {
        if (waited >= PATIENCE_MS || !HELD.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
        await sleep(RETRY_MS)
      }
    }
  }

  async function move(path: string, from: string, to: string): Promise<void> {
    if (!(await statOf(join(from, path)))) return
    await mkdir(dirname(join(to, path)), { recursive: true })
    await patiently(() => rename(join(from, path), join(to, path)))
  }

  /** A file that is still held is deleted by the next replacement. */
  const finish = () => rm(aside, { recursive: true, force: true }).catch(() => undefined)

  return {
    /** An interrupted replacement may have left old files. */
    begin: () => patiently(() => rm(aside, { recursive: true, force: true })),

    /** Puts something new at the path; without `create` it stays empty. */
    async replace(path: string, create?: (target: string) => Promise<unknown>): Promise<void> {
      // What was put there before is not the old file.
      if (changed.has(path)) await patiently(() => remove(join(root, path)))
      else await move(path, root, aside)
      changed.add(path)
      if (create) await patiently(() => create(join(root, path)))
    },

    /** Ends with the first file that cannot be brought back: what was replaced before it stays as it is. */
    async undo(): Promise<void> {
      for (const path of [...changed].reverse()) {
        await patiently(() => remove(join(root, path)))
        await move(path, aside, root)
      }
      await finish()
    },

    finish,
  }
}

export type Replacement = ReturnType<typeof createReplacement>

/** Of a link itself, not of what it leads to; undefined where there is nothing. */
export const statOf = (path: string) => lstat(path).catch(() => undefined)

/** `rm` reports a file that is held as "ENOTDIR". */
async function remove(path: string): Promise<void> {
  const found = await statOf(path)
  if (found) await (found.isDirectory() ? rm(path, { recursive: true }) : unlink(path))
}
