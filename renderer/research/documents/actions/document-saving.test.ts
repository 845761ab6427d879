import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { useAssetEditor } from '../store/use-asset-editor'
import { failure, fakeAssetService } from '../testing/fake-assets'
import { useActionState } from './action-state'
import { useDocumentSaving } from './use-document-saving'

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('a failed autosave repeats itself, ever more rarely, until the document closes', async () => {
  vi.useFakeTimers()
  stubPage()
  const service = fakeAssetService('factor')
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const store = scope.run(() => {
    const store = useAssetEditor('factor', () => 'a1')
    const never = () => false
    const content = { kind: 'factor', store } as const
    useDocumentSaving({
      content,
      state: useActionState(() => ''),
      isReadOnly: never,
      isBindingIncomplete: never,
      onSaved() {},
    })
    return store
  })!
  await vi.advanceTimersByTimeAsync(0)
  const attemptsAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return service.saveSource.mock.calls.length
  }

  service.saveSource.mockRejectedValueOnce(failure(503)).mockRejectedValueOnce(failure(0))
  store.code = 'two'
  const attempts = [await attemptsAfter(750), await attemptsAfter(5000), await attemptsAfter(5000)]
  expect(attempts).toEqual([1, 2, 2])
  expect({ attemptsAfter: await attemptsAfter(5000), failure: store.failure, code: service.asset.code }).toEqual({
    attemptsAfter: 3,
    failure: null,
    code: 'two',
  })

  service.saveSource.mockRejectedValueOnce(failure(503))
  store.code = 'three'
  expect(await attemptsAfter(750)).toBe(4)
  scope.stop()
  expect(await attemptsAfter(60_000)).toBe(4)
})
