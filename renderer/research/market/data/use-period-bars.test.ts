/*
 * Checks how bars missed during a pause are read back, with a spied `klines` that hands out queued
 * pages in order. The helper makes one first read and one refresh, so bars 1 to 3 are on hand and
 * the given pages answer the refresh.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { overseasMarketApi } from '../api/market-api'
import { bar } from '../testing/fixtures'
import { usePeriodBars } from './use-period-bars'

const klines = vi.spyOn(overseasMarketApi, 'klines')
beforeEach(() => void klines.mockReset())
/**
 * Both ends are included, and a page has more exactly when it carries a cursor.
 */
const pageOf = (from: number, to: number, next_before?: number) => ({
  bars: Array.from({ length: to - from + 1 }, (_, index) => bar(from + index, 10)),
  has_more: next_before !== undefined,
  next_before,
})

async function readAfterPause(...pages: ReturnType<typeof pageOf>[]) {
  const selection = { market: 'us', instrument: { symbol: 'A' }, period: '1m', signal: new AbortController().signal }
  const history = usePeriodBars(selection as never)
  for (const page of [pageOf(1, 3), ...pages]) klines.mockResolvedValueOnce(page)
  await history.readLatest()
  await history.refresh()
  return history.bars.value.map(({ timestamp }) => timestamp)
}

test('after a long pause the bars between are read, too', async () => {
  expect(await readAfterPause(pageOf(9, 10, 9), pageOf(6, 8, 6), pageOf(2, 5, 2))).toEqual([
    1, 2, 3, 4, 5, 6, 7, 8, 9, 10,
  ])
  // The refresh gets 9 and 10, then asks before 9 and before 6. It stops at the page starting with
  // 2, which overlaps the held bars.
  expect(klines.mock.calls.map(([, , , , before]) => before)).toEqual([undefined, undefined, 9, 6])
})

test('a service that repeats its cursor is not asked for ever', async () => {
  await readAfterPause(pageOf(9, 10, 9), pageOf(9, 10, 9))
  // The first read, the refresh and one gap page: the second cursor of 9 is not below the first,
  // so the loop ends.
  expect(klines).toHaveBeenCalledTimes(3)
})
