/*
 * Checks that kept texts reach the next page despite an expired login, a full disk or a database
 * that opens late, and that a sign-out removes them. Each simulated page imports a fresh copy of
 * the module with its own memory, while all share the browser's IndexedDB, so a new page learns of
 * earlier texts only from there. A page reads before it keeps anything, because closing it can
 * write only to an open database.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { DesktopApi } from '@/common/bridge'
import { relogin } from '@/renderer/shell/auth/relogin'

afterEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  globalThis.desktopApi = undefined
})

/** A new page of the same client. */
async function openPage(userId: string) {
  localStorage.setItem('userid', userId)
  let closePage = () => {}
  const bridge: Partial<DesktopApi> = {
    onBeforeWindowClose(listener) {
      closePage = listener
    },
    clearAuthToken: async () => {},
    logout: async () => {},
  }
  globalThis.desktopApi = bridge as DesktopApi
  vi.resetModules()
  const texts = await import('./unsaved-texts')
  // Wrapped, because closePage is still the empty function here: the module registers its listener
  // when the first call creates the user's texts.
  return { ...texts, closePage: () => closePage() }
}

test("a user's texts outlive the page, an expired login included, until a sign-out", async () => {
  const first = await openPage('1')
  await first.readUnsavedText('file:a.py')
  first.keepUnsavedText('file:a.py', { draft: 'typed' })
  first.keepUnsavedText('file:b.py', { draft: 'saved' })
  first.dropUnsavedText('file:b.py')
  // Removes the user id as an expired login does; the module then goes on with the texts of user
  // 1.
  localStorage.clear()
  first.keepUnsavedText('file:a.py', { draft: 'typed last' })
  first.closePage()

  expect(await (await openPage('2')).readUnsavedText('file:a.py')).toBeUndefined()
  const later = await openPage('1')
  expect(await later.readUnsavedTexts('file:')).toEqual(new Map([['file:a.py', { draft: 'typed last' }]]))

  await relogin()
  later.keepUnsavedText('file:a.py', { draft: 'too late' })
  later.closePage()
  expect(await (await openPage('1')).readUnsavedText('file:a.py')).toBeUndefined()
})

/** A write for which the disk has no space: Chromium closes the database, and cannot open it until there is some. */
function fillDisk(): void {
  // The abort undoes the write and leads to a retry. Closing a database from code fires no close
  // event, so it is dispatched by hand.
  vi.spyOn(IDBTransaction.prototype, 'commit').mockImplementationOnce(function (this: IDBTransaction) {
    this.abort()
    this.db.close()
    this.db.dispatchEvent(new Event('close'))
  })
  vi.spyOn(indexedDB, 'open').mockImplementationOnce(failToOpen)
}

function failToOpen(): IDBOpenDBRequest {
  const request = {} as IDBOpenDBRequest
  // Delayed, because openDatabase sets onerror only after it has the request.
  setTimeout(() => request.onerror!(new Event('error')))
  return request
}

test('after a failed write the texts can still be read, and what has changed is stored later, but not after a sign-out', async () => {
  const first = await openPage('3')
  await first.readUnsavedText('file:')
  for (const name of ['edited', 'saved', 'unread']) first.keepUnsavedText(`file:${name}`, { draft: 'stored' })
  first.closePage()
  await (await openPage('2')).readUnsavedText('file:unread')

  const page = await openPage('3')
  await page.readUnsavedText('file:edited')
  fillDisk()
  page.keepUnsavedText('file:edited', { draft: 'refused' })
  // This change follows the refused one in the same flush, when the database is already gone, so
  // it too must be kept for the retry.
  page.dropUnsavedText('file:saved')
  page.closePage()
  page.keepUnsavedText('file:new', { draft: 'typed since' })
  expect(await page.readUnsavedText('file:unread')).toEqual({ draft: 'stored' })
  expect(await page.readUnsavedText('file:edited')).toEqual({ draft: 'refused' })

  // The page's own retry has to use up the one failing open, or the next page would run into it.
  await expect.poll(() => indexedDB.open).toHaveBeenCalled()
  await (await openPage('2')).readUnsavedText('file:unread')
  const later = await openPage('3')
  const stored = async () => Object.fromEntries(await later.readUnsavedTexts('file:'))
  await expect.poll(stored).toEqual({
    'file:edited': { draft: 'refused' },
    'file:new': { draft: 'typed since' },
    'file:unread': { draft: 'stored' },
  })

  fillDisk()
  later.keepUnsavedText('file:edited', { draft: 'of the last login' })
  later.closePage()
  await relogin()
  // Must write nothing: the refused text would otherwise come back after the sign-out.
  later.closePage()
  expect(await (await openPage('3')).readUnsavedTexts('file:')).toEqual(new Map())
})

test('a text for which the disk has no space holds no other back', async () => {
  const page = await openPage('4')
  await page.readUnsavedText('file:')
  const put = IDBObjectStore.prototype.put
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, place) {
    // After the abort the real put throws. The mock stays in force, so retries of the large text
    // fail as well.
    if (place === 'file:large') this.transaction.abort()
    return put.call(this, value, place)
  })
  for (const name of ['large', 'small']) page.keepUnsavedText(`file:${name}`, { draft: name })
  page.closePage()
  await (await openPage('2')).readUnsavedText('file:small')
  const stored = await (await openPage('4')).readUnsavedTexts('file:')
  expect([...stored.keys()]).toEqual(['file:small'])
})

test('what an earlier page kept survives a database that opens late, and can be read then', async () => {
  const first = await openPage('1')
  await first.readUnsavedText('factor:a')
  first.keepUnsavedText('factor:a', { code: 'typed' })
  first.closePage()
  await (await openPage('2')).readUnsavedText('factor:a')

  const open = indexedDB.open.bind(indexedDB)
  vi.spyOn(indexedDB, 'open').mockImplementationOnce((name) => {
    const request = {} as IDBOpenDBRequest
    setTimeout(() => {
      // No upgrade handler is passed on, which works because the first page has already created
      // the store. The 3500 ms exceed the 3000 that a read waits.
      const real = open(name)
      real.onsuccess = () => request.onsuccess!.call(Object.assign(request, { result: real.result }), new Event(''))
    }, 3500)
    return request
  })
  const later = await openPage('1')
  expect(await later.readUnsavedText('factor:a')).toBeUndefined()
  // The text has not been seen yet, so dropping it must leave the stored one alone.
  later.dropUnsavedText('factor:a')
  expect(await later.unsavedTextsCameLate()).toBe(true)
  later.closePage()
  expect(await later.readUnsavedText('factor:a')).toEqual({ code: 'typed' })
})
