/*
 * Checks when a dialog is attached to a window and when it stands alone. Electron is replaced by a
 * fake whose dialog functions note whether their first argument is a window. Each case sets the
 * state of that window, then opens all three kinds of dialog and expects the same answer from
 * each.
 */
import { expect, test, vi } from 'vitest'
import { dialogs } from './dialogs'
import { ElectronWindow } from './window'

/**
 * Vitest moves vi.mock above the imports, so what its factory uses must be hoisted too.
 */
const system = vi.hoisted(() => ({
  state: {},
  /** For each dialog, whether it belongs to a window. */
  owned: [] as boolean[],
}))

vi.mock('electron', async () => {
  const { EventEmitter } = await import('node:events')
  class BrowserWindow extends EventEmitter {
    readonly webContents = Object.assign(new EventEmitter(), { setWindowOpenHandler: () => undefined })
    isDestroyed = () => false
    isVisible = () => true
    isMinimized = () => false
    constructor() {
      super()
      // Runs after the fields above are set, so a case's own isVisible or isMinimized replaces the
      // default.
      Object.assign(this, system.state)
    }
  }
  const show = async (...args: unknown[]) => {
    system.owned.push(args[0] instanceof BrowserWindow)
    // One answer fits both functions: a message box reads `response`, the folder dialog
    // `filePaths`.
    return { response: 0, filePaths: [] }
  }
  const app = { whenReady: async () => undefined }
  return { app, BrowserWindow, dialog: { showMessageBox: show, showOpenDialog: show } }
})

test.each([
  ['stays in front of its window', {}, true],
  ['shows alone while its window is in the tray', { isVisible: () => false }, false],
  ['shows alone while its window is minimised', { isMinimized: () => true }, false],
  ['shows alone when its window is gone', { isDestroyed: () => true }, false],
])('a dialog %s', async (_case, state, isOwned) => {
  const options = { width: 1, height: 1, frame: 'frameless', bridge: true } as const
  // Must come before the window is built, as the fake copies the state in its constructor.
  system.state = state
  system.owned = []
  const about = new ElectronWindow(options, { preload: '', isDev: false })
  await dialogs.showErrorBox('无法安装到这个位置', '请选择其他文件夹。', about)
  await dialogs.showChoiceBox({ title: '页面已停止运行', message: '页面多次意外崩溃。', buttons: ['重新加载'], about })
  await dialogs.chooseFolder({ title: '选择安装目录', about })
  expect(system.owned).toEqual([isOwned, isOwned, isOwned])
})
