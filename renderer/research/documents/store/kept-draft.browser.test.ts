/*
 * Runs in a real browser to see that a draft kept by one page is shown by the next, even when its
 * storage answers late, though still before the document.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { readUnsavedText } from '@/renderer/research/foundation/unsaved-texts'
import { fakeAssetService } from '../testing/fake-assets'
import { useAssetEditor } from './use-asset-editor'

function openStore() {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return { store: scope.run(() => useAssetEditor('factor', () => 'a1'))!, scope }
}

test('a draft is shown that the database brings while its document is still on its way', async () => {
  const service = fakeAssetService('factor')
  localStorage.setItem('userid', 'late')
  onTestFinished(() => localStorage.clear())
  const first = openStore()
  await expect.poll(() => first.store.code).toBe('one')
  first.store.code = 'typed'
  window.dispatchEvent(new Event('pagehide'))
  first.scope.stop()
  localStorage.setItem('userid', 'another')
  await readUnsavedText('factor:a1')

  localStorage.setItem('userid', 'late')
  const open = indexedDB.open.bind(indexedDB)
  // Storage opens after 3200 ms: the caller gets a bare request object at once, and its onsuccess
  // runs when the real database is open.
  vi.spyOn(indexedDB, 'open').mockImplementationOnce((name) => {
    const request = {} as IDBOpenDBRequest
    setTimeout(() => {
      const real = open(name)
      real.onsuccess = () => request.onsuccess!.call(Object.assign(request, { result: real.result }), new Event(''))
    }, 3200)
    return request
  })
  const asset = structuredClone(service.asset)
  // The document takes 4000 ms, so the draft is there first; 'typed' must win over the loaded
  // 'one', within a poll limit that covers both delays.
  service.getSource.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 4000, asset)))
  const { store } = openStore()
  await expect.poll(() => store.code, { timeout: 8000 }).toBe('typed')
})
