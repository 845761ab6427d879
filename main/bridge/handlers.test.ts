/*
 * Runs the bridge's call handling against a fake shell and checks which callers get through and
 * with what message others are refused. Before each test two windows are opened and stored in the
 * host state as main and login window, and a partial set of handlers is registered. The tests then
 * send calls as the login window.
 */
import { beforeEach, expect, test } from 'vitest'
import { FakeShell, type FakeWindow } from '../desktop/testing/fake-shell'
import type { Host } from '../host'
import { handleBridgeCalls, type BridgeHandlers } from './handlers'

const PAGE = 'file:///app/index.html#/login'
let shell: FakeShell
let main: FakeWindow
let login: FakeWindow

beforeEach(() => {
  shell = new FakeShell()
  const open = () => shell.createWindow({ width: 1, height: 1, frame: 'frameless', bridge: true })
  main = open()
  login = open()
  const host = { shell, state: { mainWindow: main, loginWindow: login } } as unknown as Host
  const handlers: BridgeHandlers = {
    'auth-token:get': () => ({ token: 'secret' }),
    'live-cli:guide': () => 'guide',
    'confirm-uninstall': () => undefined,
    'update-backend': (_caller, url, version) => {
      // Throwing here makes the first test fail unless both arguments arrive, in order, after the
      // caller.
      if (url !== 'url' || version !== 'version') throw new Error('arguments')
    },
  }
  handleBridgeCalls(host, handlers as Required<BridgeHandlers>)
})

test('a page of the client gets its result', async () => {
  const caller = { window: login, isTopFrame: true, frameUrl: PAGE }
  expect(await shell.callFrom(caller, 'auth-token:get')).toEqual({ token: 'secret' })
  await shell.callFrom(caller, 'update-backend', 'url', 'version')
})

test.each([
  ['auth-token:get', { isTopFrame: false }, '仅允许客户端自己的页面'],
  ['auth-token:get', { frameUrl: 'https://example.com/' }, '仅允许客户端自己的页面'],
  ['auth-token:get', { window: undefined }, '仅允许客户端自己的页面'],
  ['live-cli:guide', {}, '仅允许客户端主页面读取 CLI 接入指引'],
  ['confirm-uninstall', {}, '请从卸载窗口重新操作。'],
  ['save-report-file', {}, '当前版本不支持此操作。'],
  ['constructor', {}, '当前版本不支持此操作。'],
])('%s from %o is refused', async (channel, caller, message) => {
  // The row's fields override an otherwise acceptable caller, so an empty row tests the channel's
  // own rule or a missing handler.
  const call = shell.callFrom({ window: login, isTopFrame: true, frameUrl: PAGE, ...caller }, channel)
  await expect(call).rejects.toThrow(message)
})
