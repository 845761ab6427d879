/*
 * Builds the Chromium shell for a run set up through environment variables. It locates the
 * browser, derives the folders, reads the build information and page scripts, and returns the
 * shell with the settings and build information it was created from.
 */
import { readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { RELAUNCH_CODE } from '@/common/relaunch-code.js'
import type { BuildInfo } from '@/common/settings'
import { version } from '@/package.json'
import { findChromium } from '@/tools/find-chromium.js'
import { developmentFrom, settingsInDevelopment, trustSimulator } from '../development'
import { createChromiumShell } from './chromium'
import { windowList } from './chromium/open-windows'

/** The Chromium desktop as the environment describes it, and what the client needs beside it. */
export async function chromiumFromEnvironment(env: NodeJS.ProcessEnv, name?: string) {
  // Paths to built files start from this module's own folder, whereas the home and resources
  // folders are resolved against the working directory.
  const programFolder = dirname(fileURLToPath(import.meta.url))
  const built = dirname(programFolder)
  const read = (file: string) => readFileSync(join(programFolder, file), 'utf8')
  const executable = findChromium(env)
  if (!executable) throw new Error('Chromium was not found. Install it, or name its program in CORVANE_CHROMIUM.')

  // An empty variable counts as unset and gives the default folder.
  const home = resolve(env.CORVANE_HOME || '.run/home')
  const headless = env.CORVANE_HEADLESS === '1'
  const settings = settingsInDevelopment(env, built)
  // A missing or malformed file throws here, before the shell is created.
  const buildInfo: BuildInfo = JSON.parse(read('../build-info.json'))
  const shell = await createChromiumShell({
    executable,
    headless,
    home,
    name,
    pagesFolder: join(built, 'renderer'),
    resourcesPath: resolve('resources'),
    version,
    args: process.argv.slice(2),
    isDev: developmentFrom(env, false).devMode,
    settings,
    buildInfo,
    scripts: { frame: read('page-frame.js'), bridge: read('page-bridge.js') },
    protectedStorage: env.CORVANE_PROTECTED_STORAGE !== 'off',
    print: console.log,
    onWindows: windowList(home, headless),
    // A relaunch replaces the given exit code with the relaunch code.
    end: (code, relaunch) => process.exit(relaunch ? RELAUNCH_CODE : code),
  })
  trustSimulator(shell.app, env)
  return { shell, settings, buildInfo }
}
