import { mkdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { settingsFrom, settingsOfRun, type ClientSettings } from '@/common/settings'

type Environment = Record<string, string | undefined>

/**
 * Development mode: the backend runs separately, and pages may come from a development server. A packaged client
 * ignores both variables, which would hand the bridge to any URL.
 */
export function developmentFrom(
  env: Environment,
  packaged: boolean,
): { devMode: boolean; devServerUrl: string | undefined } {
  const devMode = !packaged && env.CORVANE_MODE === 'development'
  return { devMode, devServerUrl: (devMode && env.DEV_SERVER_URL?.trim().replace(/\/$/, '')) || undefined }
}

/** The settings of a run that is not packaged. Its edition is that of the built pages, unless a server makes them anew. */
export function settingsInDevelopment(env: Environment, builtFolder: string): ClientSettings {
  if (developmentFrom(env, false).devServerUrl) return settingsFrom(env)
  const built: { settings: ClientSettings } = JSON.parse(
    readFileSync(join(builtFolder, 'renderer/settings.json'), 'utf8'),
  )
  return settingsOfRun(built.settings, env)
}

/** The folders of a run that is not packaged: it, and above all its uninstall, must not touch an installed client's. */
export function foldersBelow(home: string, name: string) {
  const appData = join(home, '.config')
  const folders = {
    home,
    appData,
    userData: join(appData, name),
    downloads: join(home, 'Downloads'),
    desktop: join(home, 'Desktop'),
    documents: join(home, 'Documents'),
    temp: join(home, 'tmp'),
  }
  for (const folder of Object.values(folders)) mkdirSync(folder, { recursive: true })
  return folders
}

/** Lets the pages accept the one certificate of the simulated quote feeds. A packaged client trusts none. */
export function trustSimulator(
  app: { packaged: boolean; setEngineSwitch(name: string, value: string): void },
  env: Environment,
): void {
  if (app.packaged || !env.CORVANE_TRUSTED_KEY) return
  app.setEngineSwitch('ignore-certificate-errors-spki-list', env.CORVANE_TRUSTED_KEY)
}
