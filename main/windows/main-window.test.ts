/*
 * Checks that the main window's size and minimum fit the connected displays, using the real
 * Electron shell on top of a mocked electron module. The mocked BrowserWindow records its options
 * and each later minimum in "system", which the test reads back after it changes the list of
 * displays.
 */
import type { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { settingsFrom } from '@/common/settings'
import { createElectronShell } from '../desktop/electron'
import type { Size } from '../desktop/shell'
import { fakeHost } from '../testing/fake-host'
import { createMainWindows } from './main-window'
import { createTitleBar } from './title-bar'

/**
 * vi.mock is moved above the imports, so the object its factory shares with the test has to be
 * hoisted as well.
 */
const system = vi.hoisted(() => ({
  displays: [] as { workAreaSize: Size }[],
  screen: {} as EventEmitter,
  opened: {} as Record<string, unknown>,
  minimum: undefined as Size | undefined,
}))

vi.mock('electron', async () => {
  // The emitter is imported inside the factory because the import at the top of the file brings in
  // only a type.
  const { EventEmitter: Emitter } = await import('node:events')
  system.screen = Object.assign(new Emitter(), {
    getPrimaryDisplay: () => system.displays[0],
    getAllDisplays: () => system.displays,
  })
  class BrowserWindow extends Emitter {
    readonly webContents = Object.assign(new Emitter(), { setWindowOpenHandler: () => undefined })
    constructor(options: Record<string, unknown>) {
      super()
      system.opened = options
    }
    setMinimumSize = (width: number, height: number) => (system.minimum = { width, height })
  }
  const app = Object.assign(new Emitter(), { getVersion: () => '1.0.0', getPath: () => '' })
  const others = ['dialog', 'ipcMain', 'nativeImage', 'Notification', 'safeStorage', 'session', 'shell', 'Tray']
  return {
    ...Object.fromEntries(others.map((name) => [name, {}])),
    app,
    BrowserWindow,
    Menu: { setApplicationMenu: () => undefined },
    screen: system.screen,
  }
})

const FULL_HD = { workAreaSize: { width: 1920, height: 1040 } }
const LAPTOP = { workAreaSize: { width: 1536, height: 816 } }
const SMALL_LAPTOP = { workAreaSize: { width: 1280, height: 672 } }

// The opening size follows the main display, which is the first in the list, while the minimum
// follows the smallest of all. Beside the laptop the window therefore opens 890 high, but its
// minimum height drops from 850 to 816.
test.each([
  ['a large display', [FULL_HD], { width: 1300, height: 890 }, { width: 1250, height: 850 }],
  ['a laptop', [LAPTOP], { width: 1300, height: 816 }, { width: 1250, height: 816 }],
  ['a large display beside a laptop', [FULL_HD, LAPTOP], { width: 1300, height: 890 }, { width: 1250, height: 816 }],
])('on %s the main window fits, also when it is maximised', async (_case, displays, size, minimum) => {
  system.displays = displays
  const { host } = fakeHost()
  const files = { resourcesPath: '', page: '/index.html', preload: '' }
  const shell = createElectronShell({ settings: settingsFrom({}), isDev: false, ...files })
  const electron = { ...host, shell }
  await createMainWindows(
    electron,
    async () => true,
    createTitleBar(electron),
    () => null,
  ).createMainWindow()
  expect(system.opened).toMatchObject({ ...size, minWidth: minimum.width, minHeight: minimum.height })

  system.displays = [...displays, SMALL_LAPTOP]
  system.screen.emit('display-added')
  // The added display is 672 high, which is less than 850 or 816, so it sets the height in each
  // case; the width of 1250 still fits into 1280.
  expect(system.minimum).toEqual({ width: 1250, height: 672 })
  system.displays = displays
  system.screen.emit('display-removed')
  // Removing the display has to raise the minimum again, not just leave it at the lowest value
  // seen.
  expect(system.minimum).toEqual(minimum)
})
