/*
 * Covers the search from raw results to the reactive state of the pane. The first tests pass
 * results through path collection, verification against mocked listings and buildSearchTree; the
 * last one drives useWorkspaceSearch with a fake clock and answers its requests by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import type { WorkspaceEntry, WorkspaceSearchResult } from '@/renderer/research/foundation/records/workspace'
import { parentPath } from '../path-rules'
import { directory, file, page } from '../testing/entries'
import { visibleTreeOrder } from '../tree-selection'
import { buildSearchTree } from './search-tree'
import { useWorkspaceSearch } from './use-workspace-search'
import { collectSearchPathTypes, verifySearchResults } from './verify-results'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Never aborted, for the tests in which cancelling plays no part.
 */
const { signal } = new AbortController()

/** Lists two entries a page. */
function listWorkspace(entries: WorkspaceEntry[]) {
  return vi.spyOn(workspaceApi, 'tree').mockImplementation((path = '', offset = 0) => {
    const own = entries.filter((entry) => parentPath(entry.path) === path)
    // A directory without entries answers like one that does not exist, which is what "gone"
    // relies on.
    if (own.length === 0) return Promise.reject(Object.assign(new Error(), { status: 404 }))
    // The root of the listing test has five entries, so its pages at offsets 0, 2 and 4 hold 2, 2
    // and 1, and verification has to read beyond the first page.
    return Promise.resolve(page(path, own.slice(offset, offset + 2), { has_more: offset + 2 < own.length }))
  })
}

test.each(['', '/a', 'a//b', 'a/../b', 'a\\b', 'file:a'])('a result with the path "%s" fails the search', (path) => {
  expect(() => collectSearchPathTypes([file(path)])).toThrow('Invalid workspace search path')
})

test('a result inside a file fails the search', () => {
  expect(() => collectSearchPathTypes([file('a'), file('a/b')])).toThrow('Conflicting workspace search paths')
})

test('only results that the listings confirm, under confirmed parents, are shown', async () => {
  // Apart from those under "z" and "__proto__", each result fails in its own way: "gone" has no
  // listing, "orphan" is not listed by the root, "now-directory" has changed its type, ".git" is
  // hidden and "half" is unfinished.
  const hits = ['z/b/hit', 'gone/hit', 'orphan/hit', 'now-directory', '.git/hit', 'half/hit', '__proto__/hit', 'z/hit']
  listWorkspace([
    ...['.git', '__proto__', 'now-directory', 'z', 'z/b'].map((path) => directory(path)),
    directory('half', { incomplete: true }),
    ...hits.filter((path) => path.includes('/') && path !== 'gone/hit').map((path) => file(path, { read_only: true })),
  ])
  const results = hits.map((path) => file(path))
  const verified = await verifySearchResults(results, signal)
  const { pages, expanded } = buildSearchTree(results, verified)
  // The order follows the results, not the listings: "z" leads because of "z/b/hit". "half" itself
  // is shown, but nothing inside it.
  expect(visibleTreeOrder(pages, expanded)).toEqual([
    'z',
    'z/b',
    'z/b/hit',
    'z/hit',
    'half',
    '__proto__',
    '__proto__/hit',
  ])
  // Only the listing sets this mark, so the entry shown comes from there and not from the search
  // result.
  expect(verified.get('z/hit')?.read_only).toBe(true)
  expect(verified.has('orphan/hit')).toBe(false)
})

// The listing claims to have more at every offset. It ends through a revision that differs between
// pages, an offset that goes back to 0, or, with neither sign, the limit on size.
test.each([
  ['changed during search', (offset: number) => ({ revision: `r${offset}` })],
  ['pagination did not advance', () => ({ next_offset: 0 })],
  ['too large to verify', () => ({})],
])('an endless listing ends: %s', async (message, fields) => {
  vi.spyOn(workspaceApi, 'tree').mockImplementation((_, offset = 0) =>
    Promise.resolve(page('', [file('other')], { has_more: true, ...fields(offset) })),
  )
  await expect(verifySearchResults([file('hit')], signal)).rejects.toThrow(message)
})

test('typing waits, composing never searches, a stale response is ignored, and a retry goes at once', async () => {
  listWorkspace([file('old'), file('new')])
  const responses: ((result: WorkspaceSearchResult) => void)[] = []
  const request = vi.spyOn(workspaceApi, 'search').mockImplementation(() => new Promise((done) => responses.push(done)))
  const respond = (at: number, path: string) => responses[at]({ entries: [{ path, name: path, type: 'file' }] })
  const scope = effectScope()
  const search = scope.run(() => useWorkspaceSearch(ref(true)))!
  const type = (fields: Partial<typeof search>, ms: number) => {
    Object.assign(search, fields)
    return vi.advanceTimersByTimeAsync(ms)
  }

  // 199 ms is one short of the typing delay, so "o" is never sent.
  await type({ open: true, query: 'o' }, 199)
  await type({ query: ' old ' }, 200)
  await type({ composing: true, query: 'n' }, 1000)
  await type({ composing: false, query: 'new' }, 200)
  expect(request.mock.calls.map(([query]) => query)).toEqual(['old', 'new'])
  // The newer request is answered first; the late answer for "old" must not replace it.
  respond(1, 'new')
  respond(0, 'old')
  await type({}, 0)
  expect({ found: [...search.verified.keys()], searching: search.searching }).toEqual({
    found: ['new'],
    searching: false,
  })

  request.mockRejectedValueOnce(Object.assign(new Error(), { status: 503 }))
  search.retry()
  await type({}, 1)
  // The results of "new" are gone although the query is unchanged, because a retry clears them
  // before it loads.
  expect(search.verified.size).toBe(0)
  expect(search.error).not.toBe('')

  // The scope ends halfway through the typing delay, and the waiting search has to go with it.
  await type({ query: 'late' }, 100)
  scope.stop()
  expect(vi.getTimerCount()).toBe(0)
})
