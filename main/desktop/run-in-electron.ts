import { app } from 'electron'
import { mkdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { settingsScript, type BuildInfo, type ClientSettings } from '@/common/settings'
import { systemClock } from '../clock'
import { developmentFrom, foldersBelow, settingsInDevelopment, trustSimulator } from '../development'
import type { HostDependencies } from '../host'
import { systemProcesses } from '../processes'
import { logUncaughtErrors } from '../uncaught-errors'
import { createElectronShell } from './electron'

/** Runs the client or the setup program in Electron. */
export function runInElectron(start: (dependencies: HostDependencies) => Promise<void>, appId: string, name: string) {
  const { env } = process
  const built = resolve(__dirname, '..')
  const read = (file: string) => JSON.parse(readFileSync(join(built, file), 'utf8'))
  // A packaged program keeps the URLs that it was built with.
  const { settings, buildInfo }: { settings: ClientSettings; buildInfo: BuildInfo } = app.isPackaged
    ? read('renderer/settings.json')
    : { settings: settingsInDevelopment(env, built), buildInfo: read('build-info.json') }
  // Windows shows notifications only for programs with an application id.
  if (process.platform === 'win32') app.setAppUserModelId(appId)
  if (app.isPackaged) makeUserFolder(join(app.getPath('appData'), name))
  else {
    const folders = foldersBelow(resolve(env.CORVANE_HOME || '.run/home'), name)
    for (const [kind, folder] of Object.entries(folders)) app.setPath(kind, folder)
  }

  const shell = createElectronShell({
    settings,
    isDev: developmentFrom(env, app.isPackaged).devMode,
    resourcesPath: app.isPackaged ? process.resourcesPath : resolve(built, '..', 'resources'),
    page: join(built, 'renderer', 'index.html'),
    runSettings: app.isPackaged ? undefined : settingsScript({ settings, buildInfo }),
    preload: join(__dirname, 'preload.cjs'),
  })
  trustSimulator(shell.app, env)
  logUncaughtErrors(shell.app.path('userData'))
  void start({ shell, settings, buildInfo, env, clock: systemClock, processes: systemProcesses })
}

/** Where Electron cannot make this folder by itself, it ends without a word as soon as anything asks for its path. */
function makeUserFolder(folder: string): void {
  try {
    // For this user only, as Electron makes it.
    mkdirSync(folder, { recursive: true, mode: 0o700 })
  } catch {
    // With a path that was set, the start goes on until it can tell the user.
    app.setPath('userData', folder)
  }
}
