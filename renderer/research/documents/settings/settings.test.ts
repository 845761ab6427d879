/*
 * Covers the parsing of pasted ETF codes, and the rule that a late page of an earlier search is
 * dropped from the paged options.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { parseEtfCodes } from './etf-catalog'
import { usePagedOptions } from './use-paged-options'

afterEach(() => vi.useRealTimers())

test('pasted ETF codes are completed, made unique and checked against their exchange', () => {
  expect(parseEtfCodes('510050，510050.sh;159915\n510050.SZ 000001 51005')).toEqual({
    symbols: ['510050.SH', '159915.SZ'],
    invalid: ['510050.SZ', '000001', '51005'],
  })
})

test('a page of an earlier search never reaches the options', async () => {
  vi.useFakeTimers()
  // Reads with a cursor take a second, so the extra page is still on its way when the new search
  // starts.
  const list = usePagedOptions(async (query, cursor) => {
    if (cursor) await new Promise((resolve) => setTimeout(resolve, 1000))
    return { options: [{ value: `${query}:${cursor}`, label: '' }], cursor: 'next' }
  }, vi.fn())
  await list.reload()
  void list.loadMore()
  list.search('动量')
  // Runs past that second, so the late page has had its chance to do harm.
  await vi.advanceTimersByTimeAsync(2000)
  expect(list).toMatchObject({ options: [{ value: '动量:null' }], loading: false })
})
