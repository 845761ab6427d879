/*
 * Runs the contract checks one after another in Electron, on a single shared TestDesktop, and
 * exits with code 0 whether or not checks failed; the verdict is in the printed lines.
 */
import { app } from 'electron'
import { join } from 'node:path'
import { settingsFrom } from '@/common/settings'
import { createElectronShell } from '../electron'
import { checks } from './contract-checks'
import { TestDesktop } from './test-desktop'

/** Runs the checks inside the desktop runtime and prints each result as a line of JSON. */
async function run(): Promise<void> {
  const shell = createElectronShell({
    settings: settingsFrom(process.env),
    isDev: false,
    resourcesPath: __dirname,
    page: join(__dirname, 'index.html'),
    preload: join(__dirname, 'preload.cjs'),
  })
  await shell.app.whenReady()
  const desktop = new TestDesktop(shell)
  await desktop.start()
  for (const [name, check] of Object.entries(checks)) {
    // A rejection becomes text, so the remaining checks still run. JSON.stringify drops an
    // undefined failure, so a passed check prints its name alone.
    const failure = await desktop.run(check).then(
      () => undefined,
      (error) => String(error),
    )
    console.log(JSON.stringify({ name, failure }))
  }
  app.exit(0)
}
void run()
