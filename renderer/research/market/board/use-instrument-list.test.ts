/*
 * Runs the instrument list without a component, against a spied market API and fake timers. Each
 * test queues the answers in the order in which the list will ask for them, then advances the
 * clock past the search delay and the reads. What counts is which instrument is selected
 * afterwards and which records are listed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { domesticMarketApi } from '../api/market-api'
import { useInstrumentList } from './use-instrument-list'

const instruments = vi.spyOn(domesticMarketApi, 'instruments')
/**
 * No page names a next offset or a total, so the list has to continue at its own length.
 */
const pageOf = (...symbols: string[]) => ({ items: symbols.map((symbol) => ({ symbol })), has_more: true })

beforeEach(() => {
  vi.useFakeTimers()
  // The reset also drops queued answers that an earlier test did not use up. A read with nothing
  // queued gets A and B.
  instruments.mockReset().mockResolvedValue(pageOf('A', 'B'))
})
afterEach(() => vi.useRealTimers())

async function start(symbol = '') {
  // The scope owns the list's watcher, as a component would.
  const list = effectScope().run(() =>
    useInstrumentList({ market: 'stock', symbol, instrument: undefined }, () => true),
  )!
  // A linked symbol is also the first query and waits the full search delay; without one the read
  // starts at once.
  await vi.advanceTimersByTimeAsync(200)
  return list
}

test('pages continue at the list length without repeats, and a search moves the selection', async () => {
  instruments
    .mockResolvedValueOnce(pageOf('A', 'B'))
    .mockResolvedValueOnce(pageOf('B', 'C'))
    .mockResolvedValueOnce(pageOf('C'))
  const list = await start()
  list.loadMore()
  await vi.advanceTimersByTimeAsync(0)
  // The third argument is the offset: two instruments were listed. B comes again on the second
  // page and is kept once.
  expect(instruments.mock.lastCall?.[2]).toBe(2)
  expect({ data: list.reads.data, selected: list.selected }).toEqual({
    data: pageOf('A', 'B', 'C').items,
    selected: { symbol: 'A' },
  })
  list.search('C')
  await vi.advanceTimersByTimeAsync(200)
  expect(list.selected).toEqual({ symbol: 'C' })
})

test('only a search with hits moves the selection', async () => {
  const list = await start()
  async function search(text: string, ...hits: string[]) {
    // The empty answer for "zhong" offers nothing to select, and an empty query is no search, so X
    // outlasts both.
    instruments.mockResolvedValueOnce(pageOf(...hits))
    list.search(text)
    await vi.advanceTimersByTimeAsync(200)
    return list.selected?.symbol
  }
  expect(await search('X', 'X')).toBe('X')
  expect(await search('zhong')).toBe('X')
  expect(await search('', 'A', 'B')).toBe('X')
  expect(await search('B', 'B')).toBe('B')
})

test('an instrument chosen while a search is read stays', async () => {
  const list = await start()
  // The read starts after 200 ms and answers at 3200 ms, well after B is chosen at 1000 ms.
  instruments.mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 3000, pageOf('X'))))
  list.search('X')
  await vi.advanceTimersByTimeAsync(1000)
  list.select({ symbol: 'B' })
  await vi.advanceTimersByTimeAsync(3000)
  expect({ selected: list.selected, data: list.reads.data }).toEqual({
    selected: { symbol: 'B' },
    data: pageOf('X').items,
  })
})

test('the selected record is renewed with all pages of the list, wherever it came from', async () => {
  const list = await start()
  list.select({ symbol: 'RB', dominant_id: 'RB2605' })
  // The order of the answers follows the calls: the first page of the list, the selected record's
  // own read, then the second page. That one is needed because two instruments were listed and the
  // first page brought one.
  instruments.mockResolvedValueOnce(pageOf('A'))
  instruments.mockResolvedValueOnce({ items: [{ symbol: 'RB', dominant_id: 'RB2610' }] })
  instruments.mockResolvedValueOnce(pageOf('C'))
  list.renew()
  await vi.advanceTimersByTimeAsync(0)
  expect({ selected: list.selected, data: list.reads.data }).toEqual({
    selected: { symbol: 'RB', dominant_id: 'RB2610' },
    data: pageOf('A', 'C').items,
  })
})

test('a linked symbol that the list lacks is looked up', async () => {
  instruments.mockResolvedValueOnce(pageOf('A'))
  vi.spyOn(domesticMarketApi, 'context').mockResolvedValueOnce({ symbol: 'X', name: '', currency: 'CNY', sections: [] })
  expect((await start('X')).selected).toMatchObject({ symbol: 'X', name: 'X', currency: 'CNY' })
})

test('an unknown linked symbol is forgotten when the user searches for another', async () => {
  instruments.mockResolvedValueOnce({ items: [] }).mockResolvedValueOnce(pageOf('B'))
  vi.spyOn(domesticMarketApi, 'context').mockRejectedValue('unknown')
  const list = await start('X')
  expect(list.lookup.failure).toBe('指定标的资料读取失败。')
  // A new search drops the pending symbol and clears the lookup with its failure, so the first hit
  // can be selected.
  list.search('B')
  await vi.advanceTimersByTimeAsync(200)
  expect({ selected: list.selected, failure: list.lookup.failure }).toEqual({ selected: { symbol: 'B' }, failure: '' })
})

test('a slow page of the previous market is not shown under the new one', async () => {
  // This page would arrive at 500 ms, but the market changes at 200 ms.
  instruments
    .mockReturnValueOnce(new Promise((resolve) => setTimeout(resolve, 500, pageOf('A'))))
    .mockRejectedValueOnce('broken')
  const list = await start()
  list.selectMarket('future')
  await vi.advanceTimersByTimeAsync(1000)
  expect(list).toMatchObject({
    selected: undefined,
    reads: { data: [], failure: '标的列表读取失败。', loading: false },
  })
})
