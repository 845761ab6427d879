import { afterEach, expect, test, vi } from 'vitest'
import type { DesktopApi } from '@/common/bridge'
import { relogin } from '@/renderer/shell/auth/session'

afterEach(() => {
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
  return { ...texts, closePage: () => closePage() }
}

test("a user's texts outlive the page, an expired login included, until a sign-out", async () => {
  const first = await openPage('1')
  await first.readUnsavedText('file:a.py')
  first.keepUnsavedText('file:a.py', { draft: 'typed' })
  first.keepUnsavedText('file:b.py', { draft: 'saved' })
  first.dropUnsavedText('file:b.py')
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
      const real = open(name)
      real.onsuccess = () => request.onsuccess!.call(Object.assign(request, { result: real.result }), new Event(''))
    }, 3500)
    return request
  })
  const later = await openPage('1')
  expect(await later.readUnsavedText('factor:a')).toBeUndefined()
  later.dropUnsavedText('factor:a')
  expect(await later.unsavedTextsCameLate()).toBe(true)
  later.closePage()
  expect(await later.readUnsavedText('factor:a')).toEqual({ code: 'typed' })
})
