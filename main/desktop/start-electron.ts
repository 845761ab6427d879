import { app } from 'electron'
import { mkdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { settingsFrom, type BuildInfo, type ClientSettings } from '@/common/settings'
import { appId } from '@/electron-builder.json'
import { systemClock } from '../clock'
import { developmentFrom, trustSimulator } from '../development'
import { startClient } from '../main'
import { systemProcesses } from '../processes'
import { logUncaughtErrors } from '../uncaught-errors'
import { createElectronShell } from './electron'

const { env } = process
const built = resolve(__dirname, '..')
const read = (file: string) => JSON.parse(readFileSync(join(built, file), 'utf8'))
// A packaged client keeps the URLs that it was built with.
const { settings, buildInfo }: { settings: ClientSettings; buildInfo: BuildInfo } = app.isPackaged
  ? read('renderer/settings.json')
  : { settings: settingsFrom(env), buildInfo: read('build-info.json') }
// Windows shows notifications only for programs with an application id.
app.setAppUserModelId(appId)
if (!app.isPackaged && env.CORVANE_HOME) keepFilesIn(env.CORVANE_HOME)

const shell = createElectronShell({
  settings,
  isDev: developmentFrom(env, app.isPackaged).devMode,
  resourcesPath: app.isPackaged ? process.resourcesPath : resolve(built, '..', 'resources'),
  page: join(built, 'renderer', 'index.html'),
  preload: join(__dirname, 'preload.cjs'),
})
if (!app.isPackaged) trustSimulator(shell.app, env)
logUncaughtErrors(shell.app.path('userData'))
void startClient({ shell, settings, buildInfo, env, clock: systemClock, processes: systemProcesses })

/** A development run leaves the user's own client alone. */
function keepFilesIn(home: string): void {
  const folders = { appData: join(home, '.config'), userData: join(home, '.config', 'Corvane') } as const
  for (const [name, folder] of Object.entries(folders)) {
    mkdirSync(folder, { recursive: true })
    app.setPath(name, folder)
  }
}
