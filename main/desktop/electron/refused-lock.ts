import { existsSync, mkdirSync, mkdtempSync, readlinkSync, rmSync } from 'node:fs'
import { join } from 'node:path'

/**
 * Electron refuses the lock not only when another instance holds it, but also where it cannot write. This throws the
 * system's error then. Nothing is awaited: the page engine must not start in the folder of another instance.
 */
export function checkRefusedLock(userData: string): void {
  if (isHeld(userData)) return
  mkdirSync(userData, { recursive: true })
  const trial = mkdtempSync(join(userData, 'trial-'))
  try {
    rmSync(trial, { recursive: true, maxRetries: 5 })
  } catch {
    // What cannot be removed at once, as while it is scanned, does no harm.
  }
}

/** On a full disk only the lock itself shows the other instance. */
function isHeld(userData: string): boolean {
  // On Windows it is a file that the system removes with its process, elsewhere a link to "<computer>-<process>".
  if (existsSync(join(userData, 'lockfile'))) return true
  try {
    const holder = readlinkSync(join(userData, 'SingletonLock'))
    return process.kill(Number(holder.split('-').at(-1)), 0)
  } catch {
    return false
  }
}
