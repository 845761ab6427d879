/*
 * Runs the whole setup program on a fake Windows shell and calls its channels as the page would.
 * The tests follow a folder from the dialog to the installer's command line, and check which
 * folders are replaced, which are refused and what a second start does.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { fakeHost, writeFile } from '../testing/fake-host'
import type { FakeShellOptions } from '../desktop/testing/fake-shell'
import { ownFolderIn } from './install-folder'
import { startSetup } from './setup'

/**
 * The fake installer never ends, so an install that reaches it stays there. When the lock is
 * refused no window opens, and the returned window is undefined in spite of its type.
 */
async function opened(options: FakeShellOptions = {}) {
  const start = vi.fn((_command: string, _args: readonly string[]) => ({ pid: 7, ended: new Promise<never>(() => {}) }))
  const { host, shell } = fakeHost({ platform: 'win32', ...options }, { processes: { start, isRunning: () => true } })
  const home = shell.app.path('home')
  const env = { LOCALAPPDATA: join(home, '../Local'), CORVANE_CORE_FOLDER: join(home, 'core') }
  writeFile(join(env.CORVANE_CORE_FOLDER, 'Corvane-core-setup.exe'))
  await startSetup({ ...host, env })
  return { shell, start, window: shell.at('setup')!, local: env.LOCALAPPDATA, roaming: shell.app.path('appData') }
}

test('a second start ends, and brings the window of the first to the front', async () => {
  const { shell, window } = await opened()
  window.minimize()
  shell.events.emit('second-instance', undefined)
  expect({ minimized: window.isMinimized(), focused: shell.focused === window }).toEqual({
    minimized: false,
    focused: true,
  })
  const second = await opened({ lockRefused: true })
  expect({ windows: second.shell.windows(), exitCode: second.shell.app.exitCode }).toEqual({ windows: [], exitCode: 0 })
})

test('the client goes neither among the user’s files nor to the engine, even where an older one is', async () => {
  const { shell, start, window, local, roaming } = await opened()
  const choose = (folder: string) => {
    shell.chooseFolder = async () => folder as unknown as undefined
    return shell.call(window, 'select-install-dir')
  }
  const documents = shell.app.path('documents')
  mkdirSync(documents)
  // The documents folder is empty here, yet gets a subfolder because it is one of the user's own
  // folders.
  expect(await choose(documents)).toBe(join(documents, 'Corvane'))

  const apart = join(local, 'Programs', 'Corvane')
  writeFile(join(local, 'Corvane', 'backend', 'velko_trading', 'velko_trading.db'))
  writeFile(join(roaming, 'Corvane', 'Local State'))
  // Both choices hold other files and so first become their "Corvane" subfolder. That is where the
  // data lies, so the default folder takes its place.
  expect(await choose(local)).toBe(apart)
  expect(await choose(roaming)).toBe(apart)
  writeFile(join(local, 'Corvane', 'Corvane.exe'))
  // With a client in it the folder no longer counts as shared and gets no subfolder, but it still
  // holds the backend's data. "Corvane Client" merely begins with the same name and is kept.
  expect(await choose(join(local, 'Corvane'))).toBe(apart)
  expect(await choose(join(local, 'Corvane Client'))).toBe(join(local, 'Corvane Client'))

  // This path skips the dialog and differs in case, so start-install itself has to recognise the
  // data folder. The call is not awaited because the fake installer never ends.
  void shell.call(window, 'start-install', join(local, 'CORVANE'))
  // Stands in for the progress page's signal; without it the install would wait for its time
  // limit.
  await shell.call(window, 'setup-progress-ready')
  await vi.waitFor(() => expect(start).toHaveBeenCalled())
  expect(start.mock.calls[0][1]).toEqual(['/S', `/D=${apart}`])
})

test('a folder in which nothing can be written is refused, and the installer leaves the client that is there', async () => {
  const { shell, start, window, local } = await opened()
  // No folder can be made below a file, not even by an administrator.
  writeFile(join(local, 'file'))
  const folder = join(local, 'file', 'programs')
  shell.chooseFolder = async () => folder as unknown as undefined
  expect(await shell.call(window, 'select-install-dir')).toBeNull()
  expect(shell.errorBoxes[0].message).toContain(folder)

  // This install can be awaited to its end, since it fails before the installer would start.
  const installed = shell.call(window, 'start-install', folder)
  await shell.call(window, 'setup-progress-ready')
  await installed
  expect(start).not.toHaveBeenCalled()
})

test('a drive, where an uninstaller would refuse to work, gets a folder for the client', () => {
  const { host } = fakeHost({ platform: 'win32' })
  // A drive is its own root, so it gets the subfolder even if it cannot be listed.
  expect(ownFolderIn(host, 'D:\\')).toBe(join('D:\\', 'Corvane'))
  expect(ownFolderIn(host, 'D:\\Programs')).toBe('D:\\Programs')
})
