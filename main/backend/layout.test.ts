/*
 * Checks the order in which the backend root is chosen by adding candidate folders one after
 * another. One packaged shell is asked three times and the folders pile up between the calls, so
 * each new folder has to outrank the one before it.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { SystemPlatform } from '@/common/bridge'
import { FakeShell } from '../desktop/testing/fake-shell'
import { getBackendRoot } from './layout'

let folder: string
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'layout-'))))
afterEach(() => rmSync(folder, { recursive: true, force: true }))

it.each<[SystemPlatform, string, string]>([
  ['win32', 'Corvane.exe', 'Local/Corvane/backend'],
  ['linux', 'corvane', 'Local/Corvane/backend'],
  ['darwin', 'Corvane.app/Contents/MacOS/Corvane', 'appData/Corvane/backend'],
])('%s looks beside the client, in its resources, then in the user’s folder', (platform, executable, usersOwn) => {
  const executablePath = join(folder, 'apps', executable)
  const shell = new FakeShell({ platform, packaged: true, executablePath })
  const home = dirname(shell.app.path('appData'))
  const bundled = join(shell.app.resourcesPath, 'backend')
  // The same folder is right on all three platforms: on macOS, four steps up from
  // `apps/Corvane.app/Contents/MacOS/Corvane` lead to `apps`, elsewhere one step does.
  const beside = join(folder, 'apps/backend')

  // A folder without the backend program does not count.
  mkdirSync(beside, { recursive: true })
  expect(getBackendRoot(shell)).toBe(join(home, usersOwn))
  mkdirSync(join(bundled, 'velko_trading'), { recursive: true })
  expect(getBackendRoot(shell)).toBe(bundled)
  mkdirSync(join(beside, 'velko_trading'))
  expect(getBackendRoot(shell)).toBe(beside)

  // The folder beside this executable still holds the program, yet a client that is not packaged
  // must pass it over.
  const unpackaged = new FakeShell({ platform, executablePath })
  expect(getBackendRoot(unpackaged)).toBe(join(dirname(unpackaged.app.path('appData')), usersOwn))
  for (const { app } of [shell, unpackaged]) rmSync(dirname(app.resourcesPath), { recursive: true, force: true })
})
