/*
 * Runs `usePoller` on fake timers and a substitute document, so that seconds pass at once and the
 * page can be hidden at will. The tests count how often the task was called after a given time.
 * Starting does not call the task; the first call comes one interval later.
 */
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { usePoller } from './use-poller'

/**
 * `hidden` is read-only on a real document, so a plain event target with a writable flag takes its
 * place.
 */
const page = Object.assign(new EventTarget(), { hidden: false })
function showPage(isShown: boolean) {
  page.hidden = !isShown
  page.dispatchEvent(new Event('visibilitychange'))
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('document', page)
})
afterEach(() => {
  // `page` is shared by the tests, so a hidden one would carry over into the next.
  page.hidden = false
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a slow run is never overlapped, and the next tick after it runs again', async () => {
  const ends: (() => void)[] = []
  const task = vi.fn(() => new Promise<void>((resolve) => ends.push(resolve)))
  const poller = usePoller(task, 1000)
  poller.start()
  poller.start()
  // Covers the ticks at 1000, 2000 and 3000 ms. The first starts the task, and the others find it
  // still running.
  await vi.advanceTimersByTimeAsync(3500)
  expect(task).toHaveBeenCalledTimes(1)
  ends[0]()
  await vi.advanceTimersByTimeAsync(1000)
  expect(task).toHaveBeenCalledTimes(2)

  // The second run still hangs; a fresh start must not wait for it.
  poller.stop()
  poller.start()
  await vi.advanceTimersByTimeAsync(1000)
  expect(task).toHaveBeenCalledTimes(3)
  poller.stop()
})

test('only a poller with pauseWhileHidden pauses while the page is hidden, and it runs at once when the user returns', async () => {
  const [resting, working] = [vi.fn(), vi.fn()]
  const pollers = [usePoller(resting, 1000, { pauseWhileHidden: true }), usePoller(working, 1000)]
  pollers.forEach((poller) => poller.start())
  showPage(false)
  await vi.advanceTimersByTimeAsync(2500)
  expect(resting).not.toHaveBeenCalled()
  expect(working).toHaveBeenCalledTimes(2)

  // What hung when the page was hidden must not hold up the new run.
  resting.mockReturnValue(new Promise(() => {}))
  // No time is advanced from here on, so any further call comes from the page being shown and not
  // from a tick.
  showPage(true)
  expect(resting).toHaveBeenCalledTimes(1)
  showPage(false)
  showPage(true)
  expect(resting).toHaveBeenCalledTimes(2)
  expect(working).toHaveBeenCalledTimes(2)

  pollers.forEach((poller) => poller.stop())
  showPage(true)
  expect(resting).toHaveBeenCalledTimes(2)
})

test('unmounting stops the poller', async () => {
  const task = vi.fn()
  const scope = effectScope()
  scope.run(() => usePoller(task, 1000).start())
  scope.stop()
  // Time for five ticks, had the poller gone on.
  await vi.advanceTimersByTimeAsync(5000)
  expect(task).not.toHaveBeenCalled()
})
