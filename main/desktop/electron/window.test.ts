/*
 * Emits a right click on the page of an `ElectronWindow` over a mocked Electron, and compares the
 * labels in the resulting menu template. The mock keeps the newest window in a static field,
 * through which the test reaches the page.
 */
import { EventEmitter } from 'node:events'
import { Menu, type ContextMenuParams } from 'electron'
import { expect, test, vi } from 'vitest'
import { ElectronWindow } from './window'

vi.mock('electron', async () => {
  // Vitest moves `vi.mock` above the imports, so the factory has to load its own emitter.
  const { EventEmitter: Emitter } = await import('node:events')
  class BrowserWindow extends Emitter {
    static opened: BrowserWindow
    readonly webContents = Object.assign(new Emitter(), { setWindowOpenHandler: () => undefined })
    constructor() {
      super()
      BrowserWindow.opened = this
    }
  }
  return { BrowserWindow, Menu: { buildFromTemplate: vi.fn(() => ({ popup: () => undefined })) } }
})

test.each<[string, Partial<ContextMenuParams>, string[] | undefined]>([
  ['in a text field', { isEditable: true }, ['剪切', '复制', '粘贴', '全选']],
  ['on selected text', { selectionText: '认证码' }, ['复制', '全选']],
  ['beside all text', {}, undefined],
])('a right click %s offers %s', async (_case, params, labels) => {
  const { BrowserWindow } = (await import('electron')) as unknown as {
    BrowserWindow: { opened: { webContents: EventEmitter } }
  }
  new ElectronWindow({ width: 1, height: 1, frame: 'frameless', bridge: true }, { preload: '', isDev: false })
  const editFlags = { canCut: true, canCopy: true, canPaste: true, canSelectAll: true }
  BrowserWindow.opened.webContents.emit(
    'context-menu',
    {},
    { isEditable: false, selectionText: '', editFlags, ...params },
  )
  // `pop` also removes the call from the record, so the case without a menu finds no call left
  // over from an earlier case.
  const menu = vi.mocked(Menu.buildFromTemplate).mock.calls.pop()?.[0]
  expect(menu?.map(({ label }) => label)).toEqual(labels)
})
