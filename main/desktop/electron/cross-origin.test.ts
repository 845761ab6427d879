/*
 * Checks the CORS layer in three parts: which origins it covers, what happens to a request before
 * it is sent, and which headers a response ends up with. No Electron session runs: a plain object
 * takes the place of webRequest and calls the listener at registration, so the answers can be read
 * as soon as openServicesToPages returns.
 */
import type { Session } from 'electron'
import { expect, test, vi } from 'vitest'
import { serviceOrigins } from '@/common/content-policy'
import { settingsFrom } from '@/common/settings'
import { openedTo, openServicesToPages } from './cross-origin'

test('only the configured services are opened to the pages', () => {
  const settings = settingsFrom({
    SITE_ORIGIN: 'https://site.test/',
    ACCOUNT_SERVICE_ORIGIN: 'https://account.test/base',
    OBJECT_STORAGE_BASE_URL: 'https://site.test/files',
  })
  expect(serviceOrigins(settings)).toEqual([
    'http://127.0.0.1:47210',
    'http://127.0.0.1:47220',
    'https://site.test',
    'https://account.test',
  ])
})

test('a request that the client does not allow is cancelled before it is sent', () => {
  const proceed = vi.fn()
  const request = { id: 1, url: 'http://127.0.0.1:47210/api', requestHeaders: {} }
  const ignore = () => undefined
  const webRequest = {
    onBeforeSendHeaders: (_filter: object, listener: (...args: unknown[]) => void) => listener(request, proceed),
    onHeadersReceived: ignore,
    onCompleted: ignore,
    onErrorOccurred: ignore,
  }
  const session = { webRequest } as object as Session
  openServicesToPages(session, settingsFrom({}), (url) => url !== request.url)
  openServicesToPages(session, settingsFrom({}), () => true)
  // The first call refuses exactly this URL and the second allows all, so there is one cancel and
  // then one empty answer, which lets the request go unchanged.
  expect(proceed.mock.calls).toEqual([[{ cancel: true }], [{}]])
})

test('the CORS headers name the requesting page, whatever the service sent', () => {
  const headers = openedTo('file://', { 'Access-Control-Allow-Origin': ['*'], ETag: ['1'] }, 'authorization')
  expect(headers).toMatchObject({
    ETag: ['1'],
    'access-control-allow-origin': ['file://'],
    'access-control-allow-headers': ['authorization'],
    'access-control-expose-headers': ['ETag'],
  })
  // Left beside the lower-case header, the service's own would give the response two values for
  // one name.
  expect(headers).not.toHaveProperty('Access-Control-Allow-Origin')
})
