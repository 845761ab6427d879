/*
 * Checks paged lists against a simulated backend with delays and refusals, and the page buttons
 * that a pager offers.
 */
import { expect, test } from 'vitest'
import { after, later, ok, onPage, refused } from '@/renderer/trading/testing/fake-backend'
import type { ApiEnvelope } from '@/common/envelope'
import type { ListPage } from '@/renderer/trading/api/fields'
import { adjacentPages, windowedPages } from '../sheets/pager-rules'
import { usePagedRecord } from './use-record'

const listOf = (respond: (page: number) => unknown) =>
  onPage(() => usePagedRecord(async (page) => (await respond(page)) as ApiEnvelope<ListPage<number>>, '失败'))
/**
 * A page past the end comes back empty but still tells the page count, which lets the list find
 * its last page.
 */
const pageOf = (page: number, pageCount: number) => ok({ rows: page <= pageCount ? [page] : [], total: 30, pageCount })

test('a slow earlier page is dropped, and a failed turn goes back to the page shown', async () => {
  // Page 2 takes 500 ms and the others 10, so page 3 is answered first although it was requested
  // later.
  const list = listOf((page) => (page === 4 ? refused() : after(page === 2 ? 500 : 10, pageOf(page, 5))))
  void list.load(2)
  void list.load(3)
  // Waits until the response for page 2 is due, so that its being dropped is really tested.
  await later(500)
  await expect(list.load(4)).rejects.toThrow('失败')
  // The refused turn had already set the number to 4; it returns to 3 to match the rows.
  expect({ page: list.page.value, rows: list.rows.value }).toEqual({ page: 3, rows: [3] })
})

test('a list that shrinks below the page shown moves to its last page', async () => {
  let pageCount = 3
  const list = listOf((page) => pageOf(page, pageCount))
  await list.load(3)
  pageCount = 2
  // This one poll reads page 3, finds it empty and beyond the count of 2, and reads page 2.
  await list.poll()
  expect({ page: list.page.value, rows: list.rows.value }).toEqual({ page: 2, rows: [2] })
})

// The columns are the page, the page count, the windowed buttons and the adjacent pair, which is
// the last two pages when the list is at its end.
test.each([
  [1, 1, '1', '1'],
  [3, 3, '1 2 3', '2 3'],
  [3, 4, '1 2 3 4', '3 4'],
  [3, 5, '1 gap 2 3 4 gap 5', '3 4'],
  [2, 9, '1 2 3 gap 9', '2 3'],
  [8, 9, '1 gap 7 8 9', '8 9'],
])('the page buttons on page %i of %i', (page, count, windowed, adjacent) => {
  expect(windowedPages(page, count).join(' ')).toBe(windowed)
  expect(adjacentPages(page, count).join(' ')).toBe(adjacent)
})
