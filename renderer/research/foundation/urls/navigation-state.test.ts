/*
 * Runs navigation without a location adapter against a fake window made of plain objects, then
 * repeats the read in a second window that stands for the reloaded page.
 */
import { expect, test } from 'vitest'
import { storageOver } from '../testing/helpers'
import { currentResearchHref, navigateResearchUrl, readNavigationEntry } from './navigation-state'

/**
 * Two windows given the same map share session storage only, so the second has no remembered entry
 * and a fresh history state.
 */
function fakeWindow(stored = new Map<string, string>()) {
  const location = { href: 'https://app.invalid/' }
  const write = (state: unknown, _: string, url: string) => {
    history.state = state
    location.href = new URL(url, location.href).href
  }
  const history = { state: 'earlier' as unknown, pushState: write, replaceState: write }
  return { location, history, sessionStorage: storageOver(stored) } as unknown as Window
}

test('without a router the selection leaves the address bar and survives a reload', () => {
  const stored = new Map<string, string>()
  const view = fakeWindow(stored)
  navigateResearchUrl('/factors?factor=abc&run=r1&x=%7e1&channel_id=c', 'push', undefined, view)
  expect(view.location.href).toBe('https://app.invalid/factors?x=%7e1')
  expect(view.history.state.__yuneNavigationOriginalStateV1).toBe('earlier')
  expect(currentResearchHref(view)).toBe('https://app.invalid/factors?x=%7e1&factor=abc&run=r1')

  const reloaded = fakeWindow(stored)
  // Null parameters are read as an empty list, so `run=r1` must come from storage, while
  // `factor=bookmarked` in the address bar beats the stored `abc`.
  const state = { __yuneNavigationStateV1: { ...readNavigationEntry(view), parameters: null } }
  reloaded.history.replaceState(state, '', '/factors?factor=bookmarked')
  expect(currentResearchHref(reloaded)).toBe('https://app.invalid/factors?run=r1&factor=bookmarked')
})
