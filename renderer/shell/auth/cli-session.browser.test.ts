/*
 * Mounts a component that calls `syncCliSession` and reads the tokens from a mocked `axios.post`,
 * while fake timers drive the polling. Both tests share `requiresAuth` and local storage, which
 * are reset before each.
 */
import axios from 'axios'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { defineComponent, h, ref } from 'vue'
import { syncCliSession } from './cli-session'

const requiresAuth = ref(true)
const Page = defineComponent(() => {
  syncCliSession(requiresAuth)
  return () => h('div')
})

const post = vi.spyOn(axios, 'post')
/** The tokens posted since the last call; an empty one clears the session. */
function posted(): string[] {
  const tokens = post.mock.calls.map(([, , config]) => String(config?.headers?.Authorization ?? ''))
  post.mockClear()
  return tokens
}

beforeEach(() => {
  vi.useFakeTimers()
  // A promise that never settles keeps each request in flight, so that the abort can be observed.
  post.mockImplementation(() => new Promise(() => {}))
  requiresAuth.value = true
  localStorage.clear()
})
afterEach(() => void vi.useRealTimers())

test('the session follows the login while an authenticated route is open', async () => {
  const page = render(Page)
  expect(posted()).toEqual([])

  localStorage.setItem('token', 'first')
  // The one-second poll finds the new token; the five polls after it see the same token and post
  // nothing.
  await vi.advanceTimersByTimeAsync(1000)
  await vi.advanceTimersByTimeAsync(5000)
  expect(posted()).toEqual(['first'])

  window.dispatchEvent(new Event('focus'))
  // Focus posts at once, at 6 seconds; these 24 seconds reach the 30-second timer, which posts the
  // second time.
  await vi.advanceTimersByTimeAsync(24_000)
  expect(posted()).toEqual(['first', 'first'])

  localStorage.removeItem('token')
  window.dispatchEvent(new StorageEvent('storage', { key: 'other' }))
  expect(posted()).toEqual([])
  window.dispatchEvent(new StorageEvent('storage', { key: 'token' }))
  expect(posted()).toEqual([''])
  // Once the session has been cleared, even the forced sync on focus has nothing to post.
  await vi.advanceTimersByTimeAsync(60_000)
  window.dispatchEvent(new Event('focus'))
  expect(posted()).toEqual([])
  await page.unmount()
})

test('it ends on leaving the authenticated routes, and a newer post aborts the one in flight', async () => {
  localStorage.setItem('token', 'first')
  const page = render(Page)
  const firstSignal = post.mock.calls[0][2]?.signal
  requiresAuth.value = false
  // Vue runs the watcher asynchronously, so pending microtasks must run before the posts are read.
  await vi.advanceTimersByTimeAsync(0)
  expect(posted()).toEqual(['first', ''])
  expect(firstSignal?.aborted).toBe(true)

  requiresAuth.value = true
  await vi.advanceTimersByTimeAsync(0)
  await page.unmount()
  // The clearing post on unmount carries no signal, so nothing aborts it after the component is
  // gone.
  expect(post.mock.lastCall?.[2]?.signal).toBeUndefined()
  expect(posted()).toEqual(['first', ''])
  await vi.advanceTimersByTimeAsync(60_000)
  window.dispatchEvent(new Event('focus'))
  expect(posted()).toEqual([])
})
