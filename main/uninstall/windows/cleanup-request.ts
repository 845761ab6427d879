/*
 * Collects the folders, shortcuts and process id of the running client into the request from which
 * the cleanup plan is built. Each call also creates a new, uniquely named work folder, so the
 * temporary folder must already exist. The protected roots are mostly parents of the things to
 * delete, which lets the plan refuse a path that has slipped up to such a parent.
 */
import { mkdtempSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { productName as setupName } from '@/electron-builder.setup.json'
import { name as packageName } from '@/package.json'
import { getBackendRoot, tempDownloadsFolder } from '../../backend/layout'
import { usersFolders } from '../../folders'
import type { Host } from '../../host'
import type { UninstallCleanupRequest } from './cleanup-plan'
import { windowsFolder } from './launch-cleanup'

/** What this installation consists of, with a fresh work folder for the worker. */
export function createCleanupRequest({ shell, env }: Host): UninstallCleanupRequest {
  const { app } = shell
  // The host gives only the roaming folder, so its sibling is derived: "AppData\Roaming" becomes
  // "AppData\Local".
  const localData = join(dirname(app.path('appData')), 'Local')
  const startMenu = join(app.path('appData'), 'Microsoft', 'Windows', 'Start Menu', 'Programs')
  return {
    executable: app.executablePath,
    backendRoot: getBackendRoot(shell),
    userData: app.path('userData'),
    tempDownloads: tempDownloadsFolder(shell),
    // The installers that updates have downloaded, and the setup program's profile.
    leftovers: [join(localData, `${packageName}-updater`), join(app.path('appData'), setupName)],
    workDir: mkdtempSync(join(app.path('temp'), 'corvane-uninstall-')),
    parentPid: process.pid,
    shortcuts: [startMenu, app.path('desktop')].map((folder) => join(folder, 'Corvane.lnk')),
    protectedRoots: [
      ...usersFolders(shell),
      app.path('appData'),
      localData,
      windowsFolder(env),
      env.ProgramFiles || String.raw`C:\Program Files`,
    ],
  }
}
