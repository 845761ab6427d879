import { existsSync, readdirSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { isAbsolute, join, win32 } from 'node:path'
import { productName } from '@/package.json'
import { userBackendRoot } from '../backend/layout'
import { isOrContains, usersFolders } from '../folders'
import type { Host } from '../host'

export const clientExecutableIn = (folder: string) => join(folder, 'Corvane.exe')

export function defaultInstallDir({ shell, env }: Host): string {
  const home = shell.app.path('home')
  if (shell.platform !== 'win32') return join(home, 'Applications', 'Corvane')
  return join(env.LOCALAPPDATA || join(home, 'AppData', 'Local'), 'Programs', 'Corvane')
}

/**
 * The client gets a folder of its own: a subfolder where other files are, or will be, as in the user's documents or on a
 * drive.
 */
export function ownFolderIn({ shell }: Host, chosen: string): string {
  const isDrive = win32.parse(chosen).root === chosen
  const isUsers = usersFolders(shell).some((folder) => isOrContains(chosen, folder))
  const isShared = isDrive || isUsers || holdsOtherFiles(chosen)
  return isShared ? join(chosen, 'Corvane') : chosen
}

function holdsOtherFiles(folder: string): boolean {
  try {
    return !existsSync(clientExecutableIn(folder)) && readdirSync(folder).length > 0
  } catch {
    // A folder that cannot be listed may hold anything, unless it does not exist yet.
    return existsSync(folder)
  }
}

/** An older client's update empties its folder, which may neither be nor hold one of the engine's or the user's data. */
export function apartFromData(host: Host, folder: string): string {
  const { shell } = host
  const data = [userBackendRoot(shell), join(shell.app.path('appData'), productName)]
  return data.some((kept) => isOrContains(folder, kept)) ? defaultInstallDir(host) : folder
}

/**
 * Windows' permissions show only by writing. A client that is there already may be one for all users: its installer asks
 * for the administrator's rights.
 */
export async function canInstallInto(folder: string): Promise<boolean> {
  if (existsSync(clientExecutableIn(folder))) return true
  try {
    const created = await mkdir(folder, { recursive: true })
    const trial = join(folder, 'corvane-trial.tmp')
    await writeFile(trial, '')
    // What cannot be removed at once, as while it is scanned, does no harm.
    await rm(created ?? trial, { recursive: true, maxRetries: 5 }).catch(() => undefined)
    return true
  } catch {
    return false
  }
}

/** The folder goes onto the installer's command line unquoted. */
export function isValidInstallDir(folder: unknown): folder is string {
  return typeof folder === 'string' && isAbsolute(folder) && !/["\p{Cc}]/u.test(folder)
}
