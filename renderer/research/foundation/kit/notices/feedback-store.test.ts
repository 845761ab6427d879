/*
 * Drives the notice store with fake timers, covering how notices expire, repeat, get cleared and
 * find their host. The store asks the window about reduced motion when a notice is due to go, so a
 * stub stands in for the window and reads a flag that a test can flip midway.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FeedbackStore, hostOf, makeScopeKey } from './feedback-store'

let isReduced = false
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('window', { matchMedia: () => ({ matches: isReduced }) })
})
afterEach(() => {
  isReduced = false
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const saved = { tone: 'success', message: '任务已保存' }
const failed = { tone: 'error', message: '保存失败' }

test('a success dismisses itself, an error stays until it is closed', () => {
  const scope = new FeedbackStore().forScope(makeScopeKey('schedules', 7))
  // The error is posted first, so it comes first in the lists below.
  const error = scope.notify(failed)!
  scope.notify(saved)
  // At 2000 ms the success starts to fade and is removed 200 ms later; an error gets no timer.
  vi.advanceTimersByTime(2000)
  expect(scope.items.map(({ leaving }) => leaving)).toEqual([false, true])
  vi.advanceTimersByTime(60_000)
  expect(scope.items.map(({ id }) => id)).toEqual([error])
  // A controller dismisses notices of its own scope, so this call changes nothing.
  scope.forScope('another').dismiss(error)
  expect(scope.items).toHaveLength(1)
  scope.dismiss(error)
  expect(scope.items).toHaveLength(0)

  // With reduced motion the fading phase is skipped and the notice is gone at 2000 ms.
  isReduced = true
  scope.notify(saved)
  vi.advanceTimersByTime(2000)
  expect(scope.items).toHaveLength(0)
})

test('an event is shown once per scope, and again after a full clear', () => {
  const store = new FeedbackStore()
  const scope = store.forScope('a')
  const first = scope.notify({ ...saved, eventKey: 'save' })
  scope.clear()
  // Clearing a scope keeps its event keys, so the repeat returns the earlier id and shows nothing.
  expect(scope.notify({ ...saved, eventKey: 'save' })).toBe(first)
  expect(scope.items).toHaveLength(0)
  expect(store.forScope('b').notify({ ...saved, eventKey: 'save' })).not.toBe(first)
  expect(scope.notify({ ...saved, message: ' \n' })).toBeUndefined()

  store.clearAll()
  expect(store.snapshot.notices).toHaveLength(0)
  // Work that started before the clear posts nothing.
  expect(scope.notify(failed)).toBeUndefined()
  // The full clear also forgot the old controllers, so asking for the scope again gives one that
  // may post.
  expect(store.forScope('a').notify({ ...saved, eventKey: 'save' })).toBeDefined()
})

test('releasing the last owner clears the timers', async () => {
  const store = new FeedbackStore()
  const [first, second] = [store.retain(), store.retain()]
  store.notify('a', saved)
  first()
  // A second release by the same owner must not count, or the store would be disposed while the
  // other still holds it.
  first()
  // The owner count is checked in a microtask, which has run once this await returns.
  await Promise.resolve()
  expect(vi.getTimerCount()).toBe(1)
  second()
  await Promise.resolve()
  expect(vi.getTimerCount()).toBe(0)
})

test('the host with the highest priority shows the notices; the latest wins a tie', () => {
  const host = (id: string, priority: number, ...scopeKeys: string[]) => ({
    id,
    priority,
    scopeKey: scopeKeys[0],
    scopeKeys,
  })
  // Both page and panel cover "a" at priority 0, and the later panel wins. The dialog's 100 does
  // not help it there, because it covers just "c".
  const hosts = [host('page', 0, 'a'), host('panel', 0, 'b', 'a'), host('dialog', 100, 'c')]
  const shownBy = (scopeKey: string) => hostOf({ id: '', scopeKey, leaving: false, ...saved }, hosts)?.id
  expect(['a', 'b', 'c', 'd'].map(shownBy)).toEqual(['panel', 'panel', 'dialog', undefined])
})
