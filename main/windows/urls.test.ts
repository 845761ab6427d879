/*
 * Checks which URLs count as the client's own pages, which ones go to the system and which may
 * open as a window. The cases run against a fake shell that records the URLs it is asked to open,
 * so nothing leaves the test. Most cases are near misses that a looser comparison would let
 * through.
 */
import { expect, test } from 'vitest'
import { FakeShell } from '../desktop/testing/fake-shell'
import type { Host } from '../host'
import { isClientPage, mayOpenAsWindow, openExternalUrl } from './urls'

/**
 * Holds just what the URL functions read. Without an argument `devServerUrl` is undefined, and
 * pages are compared with the shell's `pagesUrl`.
 */
const host = (devServerUrl?: string) =>
  ({ shell: new FakeShell(), state: { devServerUrl }, logStartup: () => undefined }) as unknown as Host

test.each([
  ['file:///app/index.html#/login', undefined, true],
  ['file:///app/index.html?theme=dark#/account-overview', undefined, true],
  ['file:///app/other.html', undefined, false],
  ['file://server/app/index.html', undefined, false],
  ['https://example.com/app/index.html', undefined, false],
  ['about:blank', undefined, false],
  ['not an url', undefined, false],
  ['http://localhost:5173/#/login', 'http://localhost:5173', true],
  ['http://localhost:5174/#/login', 'http://localhost:5173', false],
  ['file:///app/index.html', 'http://localhost:5173', false],
])('%s is a page of the client (development server %s): %s', (url, devServerUrl, own) => {
  expect(isClientPage(host(devServerUrl), url)).toBe(own)
})

// Only the drive letter is folded: `/c:` becomes `/C:` on both sides, and the rest, `%20`
// included, must match exactly. `other.html` shows that folding admits no second page.
test('a client started from "c:" accepts its pages, which the engine reports at "C:"', () => {
  const own = host()
  Object.assign(own.shell.app, {
    pagesUrl: 'file:///c:/Users/Li%20Na/Corvane/resources/app.asar/dist/renderer/index.html',
  })
  const page = 'file:///C:/Users/Li%20Na/Corvane/resources/app.asar/dist/renderer/'
  expect([`${page}index.html#/login`, `${page}other.html`].map((url) => isClientPage(own, url))).toEqual([true, false])
})

// `httpx:` would pass a test for the prefix "http"; the whole scheme has to match. The number
// stands for page input of the wrong type, which must be ignored without an exception.
test.each([
  ['https://example.com/a', 'https://example.com/a'],
  ['mailto:help@example.com', 'mailto:help@example.com'],
  ['tel:+8610000', 'tel:+8610000'],
  ['httpx://example.com', undefined],
  ['file:///etc/passwd', undefined],
  ['javascript:alert(1)', undefined],
  [7, undefined],
])('the system opens %s as %s', (url, opened) => {
  const own = host()
  openExternalUrl(own, url)
  expect((own.shell as FakeShell).openedUrls).toEqual(opened ? [opened] : [])
})

test('only an empty window may open', () => {
  const others = ['about:blank#blocked', 'about:config', 'blob:null/1', 'data:,x', 'file:///x', 'https://a.com']
  expect(['about:blank', ...others].filter(mayOpenAsWindow)).toEqual(['about:blank'])
})
