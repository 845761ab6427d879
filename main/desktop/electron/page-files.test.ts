/*
 * Checks which files a page may load, first by the path comparison alone and then through the
 * session's listener. A fake webRequest captures that listener, and the test calls it with URLs by
 * hand.
 */
import { pathToFileURL } from 'node:url'
import type { OnBeforeRequestListenerDetails, Session } from 'electron'
import { expect, test } from 'vitest'
import { isFileIn, limitPageFiles } from './page-files'

// The allowed rows differ from the folder in escapes, the case of the drive, or a query or
// fragment. The refused ones name another computer or drive, climb out through escaped dots or
// slashes, or merely share a prefix: seen from `renderer`, the second folder is `..\renderer-2`.
test.each([
  [
    'C:\\程序 文件\\Corvane\\renderer',
    'file:///C:/%E7%A8%8B%E5%BA%8F%20%E6%96%87%E4%BB%B6/Corvane/renderer/index.html#/chat',
    true,
  ],
  ['c:\\Corvane\\renderer', 'file:///C:/Corvane/renderer/assets/index.js?v=1', true],
  ['\\\\server\\apps\\renderer', 'file://server/apps/renderer/index.html', true],
  ['C:\\Corvane\\renderer', 'file://evil.example.com/share/x.png', false],
  ['C:\\Corvane\\renderer', 'file:////evil.example.com/share/x.png', false],
  ['C:\\Corvane\\renderer', 'file:///C:/Corvane/renderer/%2F..%2F..%2Fx.png', false],
  ['C:\\Corvane\\renderer', 'file:///C:/Corvane/renderer/%2e%2e/settings.json', false],
  ['C:\\Corvane\\renderer', 'file:///C:/Corvane/renderer-2/x.png', false],
  ['C:\\Corvane\\renderer', 'file:///D:/Corvane/renderer/x.png', false],
])('pages in %s may load %s: %s', (folder, url, allowed) => {
  // The last argument selects Windows path rules, so the rows hold on whatever system runs the
  // test.
  expect(isFileIn(folder, url, true)).toBe(allowed)
})

test('the session refuses other files, whatever asks for them, and gives the pages the settings of the run', () => {
  let listener!: (details: Partial<OnBeforeRequestListenerDetails>, proceed: (response: object) => void) => void
  const webRequest = { onBeforeRequest: (given: typeof listener) => (listener = given) }
  const runSettings = '/运行 1/settings.js'
  limitPageFiles({ webRequest } as unknown as Session, '/程序 文件', runSettings)
  // Can return at once because the listener calls proceed before it returns.
  const responseTo = (url: string) => {
    let response: unknown
    listener({ url }, (given) => (response = given))
    return response
  }
  expect(responseTo(pathToFileURL('/程序 文件/index.html').href)).toEqual({ cancel: false })
  expect(responseTo('file:///etc/passwd')).toEqual({ cancel: true })
  expect(responseTo('https://example.com/x.png')).toEqual({ cancel: false })
  const redirectURL = pathToFileURL(runSettings).href
  // The built settings lie in the allowed folder, yet the redirect is checked first and wins.
  expect(responseTo(pathToFileURL('/程序 文件/settings.js').href)).toEqual({ redirectURL })
  // The target lies outside the folder and is requested in turn; if it were refused, the redirect
  // would lead nowhere.
  expect(responseTo(redirectURL)).toEqual({ cancel: false })
})
