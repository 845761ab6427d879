import { mkdtempSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { getBackendRoot, tempDownloadsFolder } from '../../backend/layout'
import type { Host } from '../../host'
import type { UninstallCleanupRequest } from './cleanup-plan'
import { windowsFolder } from './launch-cleanup'

/** What this installation consists of, with a fresh work folder for the worker. */
export function createCleanupRequest({ shell, env }: Host): UninstallCleanupRequest {
  const { app } = shell
  const startMenu = join(app.path('appData'), 'Microsoft', 'Windows', 'Start Menu', 'Programs')
  return {
    executable: app.executablePath,
    backendRoot: getBackendRoot(shell),
    userData: app.path('userData'),
    tempDownloads: tempDownloadsFolder(shell),
    workDir: mkdtempSync(join(app.path('temp'), 'corvane-uninstall-')),
    parentPid: process.pid,
    shortcuts: [startMenu, app.path('desktop')].map((folder) => join(folder, 'Corvane.lnk')),
    protectedRoots: [
      ...(['home', 'appData', 'desktop', 'documents', 'downloads'] as const).map((name) => app.path(name)),
      join(dirname(app.path('appData')), 'Local'),
      windowsFolder(env),
      env.ProgramFiles || String.raw`C:\Program Files`,
    ],
  }
}
