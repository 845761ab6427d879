/*
 * Checks the pager's buttons as one string; on page 4 of 46 the gaps lead three pages away, to 1
 * and 7.
 */
import { expect, test } from 'vitest'
import { pagerItems } from './pager-items'

test.each([
  [1, 1, '1'],
  [2, 2, '1 2'],
  [5, 5, '1 2 3 4 5'],
  [3, 46, '1 2 3 4 …6 46'],
  [4, 46, '1 …1 3 4 5 …7 46'],
  [46, 46, '1 …43 43 44 45 46'],
])('page %i of %i offers %s', (page, count, expected) => {
  const labels = pagerItems(page, count).map(({ target, gap }) => (gap ? `…${target}` : target))
  expect(labels.join(' ')).toBe(expected)
})
