/*
 * Tests the saving of a factor document against a fake service under fake timers. Each test types
 * by assigning to the store, advances the clock and looks at what reached the service. openFactor
 * creates store and saving inside one effect scope, and stopping that scope plays the part of
 * closing the document.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { askAgent } from '@/renderer/research/foundation/open-texts'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { useAssetEditor } from '../store/use-asset-editor'
import { failure, fakeAssetService } from '../testing/fake-assets'
import { useActionState } from './action-state'
import { useDocumentSaving } from './use-document-saving'

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

async function openFactor() {
  vi.useFakeTimers()
  stubPage()
  const service = fakeAssetService('factor')
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const { store, saving } = scope.run(() => {
    const store = useAssetEditor('factor', () => 'a1')
    const never = () => false
    const content = { kind: 'factor', store } as const
    const saving = useDocumentSaving({
      content,
      state: useActionState('factor', () => ''),
      isReadOnly: never,
      isBindingIncomplete: never,
      onSaved() {},
    })
    return { store, saving }
  })!
  // Lets promises and zero-delay timers from the setup run before a test starts typing.
  await vi.advanceTimersByTimeAsync(0)
  return { service, store, saving, scope }
}

test('a failed autosave repeats itself, ever more rarely, until the document closes', async () => {
  const { service, store, scope } = await openFactor()
  const attemptsAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return service.saveSource.mock.calls.length
  }

  service.saveSource.mockRejectedValueOnce(failure(503)).mockRejectedValueOnce(failure(0))
  store.code = 'two'
  // The first attempt comes within 750 ms and its repeat within another 5 s. The next 5 s bring
  // none and the third attempt follows in the 5 s after that, so the second wait is longer than
  // the first.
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
  // The fourth attempt has failed, so without this stop a repeat would be due within 5 s.
  scope.stop()
  expect(await attemptsAfter(60_000)).toBe(4)
})

test('the agent gets what was typed until it was asked; what is typed meanwhile waits, unless it is saved by hand', async () => {
  const { service, store, saving } = await openFactor()
  const write = service.saveSource.getMockImplementation()!
  // Each save now takes 4 s, which leaves time to type while one is under way.
  service.saveSource.mockImplementation(async (...request) => {
    await new Promise((next) => setTimeout(next, 4000))
    return write(...request)
  })
  store.code = 'two'
  await vi.advanceTimersByTimeAsync(750)
  // Typed while "two" is still being saved, so the agent's request has to wait for a second save.
  store.code = 'three'
  const asked = askAgent(async (saved) => {
    await saved
    const before = service.asset.code
    await new Promise((next) => setTimeout(next, 10_000))
    return [before, service.asset.code]
  })
  store.code = 'four'
  // From here the rest of "two" takes 4 s, "three" another 4 s and the agent's work 10 s, 18 s in
  // all.
  await vi.advanceTimersByTimeAsync(18_500)
  // The second value shows that "four" did not reach the service while the agent was working.
  expect(await asked).toEqual(['three', 'three'])
  await vi.advanceTimersByTimeAsync(5000)
  expect(service.asset.code).toBe('four')

  store.code = 'five'
  const askedAgain = askAgent(async (saved) => saved)
  store.code = 'saved by hand'
  const saved = saving.save()
  // Leaves room for two saves of 4 s each, "five" and the one by hand.
  await vi.advanceTimersByTimeAsync(8000)
  await askedAgain
  expect({ isSaved: await saved, code: service.asset.code }).toEqual({ isSaved: true, code: 'saved by hand' })
})

test('a name that was taken back is saved once its earlier save has landed late', async () => {
  const { service, store } = await openFactor()
  service.patch.mockRejectedValueOnce(failure(504))
  store.title = '改错'
  await vi.advanceTimersByTimeAsync(750)
  store.title = '动量'
  await vi.advanceTimersByTimeAsync(10_000)
  // Plays the write that was answered with 504 taking effect after all, with a new revision. The
  // store must notice it and write the shown name again.
  Object.assign(service.asset, { title: '改错', config_revision: 2 })
  await vi.advanceTimersByTimeAsync(3000)
  expect({ shown: store.title, stored: service.asset.title }).toEqual({ shown: '动量', stored: '动量' })
})
