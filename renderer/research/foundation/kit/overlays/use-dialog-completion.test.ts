/*
 * Runs `useDialogCompletion` outside a component, with fake timers and a stubbed `window`, and
 * records what it reports. `start` gives it an effect scope, so that its watcher has an owner and
 * a test can dispose of it. The tests await `nextTick` after changing `isOpen`, because the
 * watcher that starts the timer runs only then.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { useDialogCompletion, type DialogVariant } from './use-dialog-completion'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function start(isOpen = ref(false), variant: DialogVariant = 'dialog', isReduced = false) {
  vi.stubGlobal('window', { matchMedia: () => ({ matches: isReduced }) })
  const completed: boolean[] = []
  const scope = effectScope()
  const { complete } = scope.run(() =>
    useDialogCompletion(
      () => isOpen.value,
      () => variant,
      (open) => completed.push(open),
    ),
  )!
  return { isOpen, completed, complete, scope }
}

// The times are the animation plus 30 ms to spare: 200 + 30, 400 + 30, and 1 + 30 with reduced
// motion.
test.each([
  ['dialog', false, 230],
  ['drawer', false, 430],
  ['drawer', true, 31],
] as const)(
  'a %s without an end of its animation is done in time (reduced motion: %s)',
  async (variant, reduced, ms) => {
    const { isOpen, completed } = start(ref(true), variant, reduced)
    vi.advanceTimersByTime(ms)
    isOpen.value = false
    await nextTick()
    vi.advanceTimersByTime(ms - 1)
    expect(completed).toEqual([true])
    vi.advanceTimersByTime(1)
    expect(completed).toEqual([true, false])
  },
)

test('a change completes once, at the end of its animation, and not when it was reverted', async () => {
  const { isOpen, completed, complete, scope } = start()
  isOpen.value = true
  await nextTick()
  complete()
  isOpen.value = false
  await nextTick()
  vi.advanceTimersByTime(100)
  isOpen.value = true
  await nextTick()
  // 329 ms after the close its own timer would have fired; reopening replaced it and started a new
  // 230 ms.
  vi.advanceTimersByTime(229)
  expect(completed).toEqual([true])
  vi.advanceTimersByTime(1)
  expect(completed).toEqual([true, true])

  isOpen.value = false
  await nextTick()
  scope.stop()
  vi.runAllTimers()
  expect(completed).toEqual([true, true])
})
