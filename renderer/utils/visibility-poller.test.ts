/*
 * Runs the poller against a stub page and fake timers, so that hiding, focusing and the passing of
 * time are in the test's hands. `poll` starts a poller whose read never succeeds: it rejects after
 * 300 ms, or at once when aborted, so each test also shows that a failure does not end the
 * polling. With the delay of 1000 ms a full cycle takes 1300 ms, and the times in the tests follow
 * from that.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { steadyNow } from './steady-now'
import { createVisibilityPoller, type VisibilityPollerOptions } from './visibility-poller'

let page: EventTarget & { hidden: boolean; visibilityState: string }

beforeEach(() => {
  vi.useFakeTimers()
  page = Object.assign(new EventTarget(), { hidden: false, visibilityState: 'visible' })
  vi.stubGlobal('document', page)
  vi.stubGlobal('window', new EventTarget())
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function show(visible: boolean): void {
  page.hidden = !visible
  page.visibilityState = visible ? 'visible' : 'hidden'
  page.dispatchEvent(new Event('visibilitychange'))
}
const focus = () => window.dispatchEvent(new Event('focus'))
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

/** Each read takes 300 ms and ends early when it is aborted. */
function poll(options: Partial<VisibilityPollerOptions> = {}) {
  const read = vi.fn(
    (signal: AbortSignal) =>
      new Promise((_, reject) => {
        const timer = setTimeout(() => reject(new Error('a failed read changes nothing')), 300)
        signal.addEventListener('abort', () => {
          clearTimeout(timer)
          reject(signal.reason)
        })
      }),
  )
  const poller = createVisibilityPoller({ read, delay: () => 1000, ...options })
  return { read, poller, reads: () => read.mock.calls.length }
}

test('each read comes one delay after the end of the one before', async () => {
  const { reads } = poll()
  expect(reads()).toBe(1)
  await pass(1299)
  expect(reads()).toBe(1)
  await pass(1)
  expect(reads()).toBe(2)
  const later = poll({ immediate: false })
  expect(later.reads()).toBe(0)
  await pass(1000)
  expect(later.reads()).toBe(1)
})

test('a read that is due during another follows it at once, unless it must wait', async () => {
  let earliest = 0
  const { reads, poller } = poll({ notBefore: () => earliest })
  poller.invalidate()
  await pass(300)
  expect(reads()).toBe(2)
  // Set while the second read is in flight. That read ends 300 ms later, and the one that is due
  // then waits out the other 4700 ms.
  earliest = steadyNow() + 5000
  poller.invalidate()
  await pass(4999)
  expect(reads()).toBe(2)
  await pass(1)
  expect(reads()).toBe(3)
})

test('polls go on when the clock is set back', async () => {
  const { reads } = poll()
  await pass(300)
  // The timer still fires, but `schedule` then computes the wait again. By the wall clock another
  // hour would be left.
  vi.setSystemTime(Date.now() - 3600_000)
  await pass(1300)
  expect(reads()).toBe(2)
})

test('a hidden page reads nothing; coming back reads once, at once', async () => {
  const onWake = vi.fn()
  const { read, reads } = poll({ onWake })
  show(false)
  expect(read.mock.calls[0][0].aborted).toBe(true)
  await pass(10_000)
  expect(reads()).toBe(1)
  show(true)
  focus()
  expect({ reads: reads(), callCount: onWake.mock.calls.length }).toEqual({ reads: 2, callCount: 1 })
  // The read begun on return has ended after 300 ms and the 250 ms debounce is over, so this focus
  // counts. The next one comes only 100 ms later and does not.
  await pass(400)
  focus()
  await pass(100)
  focus()
  expect({ reads: reads(), callCount: onWake.mock.calls.length }).toEqual({ reads: 3, callCount: 2 })
})

test('nothing remains after disposal', async () => {
  const { read, reads, poller } = poll()
  poller.dispose()
  expect(read.mock.calls[0][0].aborted).toBe(true)
  show(false)
  show(true)
  await pass(10_000)
  expect(reads()).toBe(1)
  expect(vi.getTimerCount()).toBe(0)
})
