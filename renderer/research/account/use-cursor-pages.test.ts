/*
 * Drives useCursorPages with the real billing reader against a stubbed service and fake time,
 * checking how pages join, when paging stops and which answers may land. setUp starts the first
 * read itself, so the tests begin by waiting for it.
 */
import { expect, test } from 'vitest'
import { fetchBillingEntries, type BillingEntry, type BillingEntryPage } from './billing/billing-api'
import { later, stubService, wait } from './testing/stub-service'
import { useCursorPages } from './use-cursor-pages'

function setUp(responses: (() => unknown)[], filter = { category: 'all', date: '' }) {
  // Responses are used in order, one per request; a request too many finds none and fails.
  const { scope, requests } = stubService(() => responses.shift()!())
  const pages = scope.run(() =>
    useCursorPages<BillingEntry, BillingEntryPage>({
      read: (before, signal) => fetchBillingEntries({ ...filter, before }, signal),
      itemsOf: (page) => page.entries,
      fallback: () => '读取失败。',
    }),
  )!
  pages.reload()
  // The distance to the end is (500 + left) - 100 - 400 = left, so the argument is the pixels
  // still below the view.
  const scrollTo = (left: number) =>
    pages.onScroll({ currentTarget: { scrollHeight: 500 + left, clientHeight: 400, scrollTop: 100 } } as never)
  return { pages, requests, scrollTo }
}

test('joins pages by id, reads one at a time and ends at a looping cursor', async () => {
  const { pages, requests, scrollTo } = setUp([
    () => ({ entries: [{ id: 'a', amount: '1' }, null, { id: 'b' }], next_cursor: 'c1' }),
    () => later(50, { entries: [{ id: 'c' }, { id: 'a', amount: '2' }], next_cursor: 'c1' }),
  ])
  await wait()
  // Loading starts below 96 pixels, so 96 itself does nothing and 95 asks for the second page; the
  // scroll to 10 comes while that read runs and is ignored.
  scrollTo(96)
  expect(pages.state.loading).toBeNull()
  scrollTo(95)
  scrollTo(10)
  await wait(50)
  // The later 'a' replaces the earlier one in its place, and c1, already read, ends the paging.
  expect(pages.state).toMatchObject({ items: [{ id: 'a', amount: '2' }, { id: 'b' }, { id: 'c' }], nextCursor: null })
  expect(requests).toEqual([
    'GET /billing/entries?category=all&limit=10',
    'GET /billing/entries?category=all&limit=10&before=c1',
  ])
})

test('a page that never comes fails after ten seconds, keeps the list, and only a retry reads it again', async () => {
  const { pages, requests, scrollTo } = setUp([
    () => ({ entries: [{ id: 'a' }], next_cursor: 'c1' }),
    () => new Promise(() => {}),
    () => ({ entries: [{ id: 'b' }] }),
  ])
  await wait()
  pages.loadMore()
  await wait(10_000)
  expect(pages.state).toMatchObject({
    items: [{ id: 'a' }],
    loading: null,
    error: { kind: 'more', text: '读取失败。' },
  })
  // This is the very end of the list, but after a failure scrolling reads nothing, so the count
  // stays at 2.
  scrollTo(0)
  await wait()
  expect(requests).toHaveLength(2)
  pages.retry()
  await wait()
  expect(pages.state).toMatchObject({ items: [{ id: 'a' }, { id: 'b' }], error: null })
})

test('a slow page of the old filter never lands in the new one', async () => {
  const filter = { category: 'all', date: '' }
  const { pages, requests } = setUp(
    [() => later(100, { entries: [{ id: 'old' }] }), () => later(200, { entries: [{ id: 'new' }] })],
    filter,
  )
  await wait()
  // The reader spreads this same object at each read, so the change reaches the request that
  // reload sends.
  filter.date = '2025-03-01'
  pages.reload()
  // The old answer would be due now, the new one 100 ms later.
  await wait(100)
  expect(pages.state).toMatchObject({ items: [], loading: 'first' })
  await wait(100)
  expect(pages.state.items).toEqual([{ id: 'new' }])
  expect(requests[1]).toContain('date_from=2025-03-01&date_to=2025-03-01')
})
