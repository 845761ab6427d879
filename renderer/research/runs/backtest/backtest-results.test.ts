/*
 * Checks how a running backtest's live rows, page reads and chart reads are combined. The first
 * group calls the merge function directly with pages of three rows. The other tests run the whole
 * composable through showBacktest, which holds each service call open until the test answers it,
 * so that responses can arrive late or out of order. Time is faked there, which lets the search
 * delay be stepped to the millisecond.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { effectScope, shallowReactive } from 'vue'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import type { BacktestChart, BacktestResultPage } from '@/renderer/research/foundation/records/backtest-results'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { stubPage } from '@/renderer/research/foundation/testing/helpers'
import { pendingCalls, settle } from '../testing/helpers'
import { liveWindowOf, mergeLiveResultWindow } from './live-rows'
import { useBacktestResults } from './use-backtest-results'

// Undoes the spies and the fake timers that showBacktest installs, so the next test starts with
// the real ones.
afterEach(() => void vi.restoreAllMocks().useRealTimers())

/**
 * One row per letter: "ab" gives ids a and b. Trades without a trade_id are keyed by id, so equal
 * letters are the same row.
 */
const rows = (ids: string) => [...ids].map((id) => ({ id }))

describe('merging live rows into a page of three', () => {
  // Without a slice the live window has no known position: it starts at 0 and its total is the
  // number of rows.
  const windowOf = (version: number, ids: string, slice?: { offset: number; total: number }) =>
    liveWindowOf(
      'r',
      { result_versions: { trades: version }, trades: rows(ids), live_windows: slice && { trades: slice } },
      'trades',
    )!

  // Each case gives the page, the ids shown, the known total, the new window, and the merged ids
  // with their total, or undefined when nothing may change. In the placed window, page 1 covers
  // positions 3 to 5 and the rows c to g start at 2, so d, e and f land on the page. In the gap
  // case, c belongs at position 2 while the page holds only a, so it is left out but the total
  // still becomes 4.
  it.each([
    ['appends by key to the first page', 0, 'ab', 2, windowOf(2, 'abcd'), ['abc', 4]],
    ['leaves a later page alone without a window', 1, 'd', 4, windowOf(2, 'abcde'), undefined],
    ['ignores rows that do not continue the earlier ones', 0, 'ab', 2, windowOf(2, 'xbc'), undefined],
    ['ignores an unchanged version', 0, 'ab', 2, windowOf(1, 'abc'), undefined],
    ['places a window by position', 1, 'd', 4, windowOf(2, 'cdefg', { offset: 2, total: 7 }), ['def', 7]],
    ['leaves no gap before a window', 0, 'a', 1, windowOf(2, 'cd', { offset: 2, total: 4 }), ['a', 4]],
    ['ignores a window that is behind the page', 0, 'abc', 5, windowOf(2, 'xy', { offset: 0, total: 2 }), undefined],
  ] as const)('%s', (_name, page, shown, total, next, expected) => {
    const state = { items: rows(shown), page, total, ready: true, query: '' }
    const merged = mergeLiveResultWindow('trades', state, windowOf(1, 'ab'), next, 3)
    expect(merged).toEqual(expected && { items: rows(expected[0]), total: expected[1] })
  })
})

async function showBacktest() {
  stubPage()
  vi.useFakeTimers()
  const pages = pendingCalls<BacktestResultPage, Parameters<typeof strategiesApi.runResult>>()
  const charts = pendingCalls<BacktestChart>()
  vi.spyOn(strategiesApi, 'runResult').mockImplementation(pages.request)
  vi.spyOn(strategiesApi, 'runChart').mockImplementation(charts.request)
  const run: StrategyBacktest = { status: 'running', trades: rows('a'), result_versions: { trades: 1, logs: 1 } }
  const shown = shallowReactive({ runId: 'r', run, active: true })
  // The scope stands in for a component, so the watchers have an owner. The immediate one sends
  // the first chart read and three page reads at once.
  const { chart, sections } = effectScope().run(() => useBacktestResults(shown))!

  const respond = (call: (typeof pages.calls)[number], ids: string, changes?: BacktestResultPage) =>
    call.resolve({
      run_id: 'r',
      field: call.args[1],
      offset: call.args[2],
      items: rows(ids),
      total: ids.length,
      ...changes,
    })
  // Taking the calls off the list means that later indexes count only newer page reads. The first
  // chart read stays unanswered as charts[0].
  for (const call of pages.calls.splice(0)) await respond(call, 'a')

  /** Returns the sections that the change made the panel read. */
  async function update(changes: StrategyBacktest) {
    // The record is replaced, not changed in place, because the object is only shallowly reactive
    // and the watcher follows the reference.
    shown.run = { ...shown.run, ...changes }
    await settle()
    return pages.calls.splice(0).map(({ args }) => args[1])
  }
  return { chart, trades: sections[1], pages: pages.calls, charts: charts.calls, respond, update }
}

it('re-reads only what the live rows did not bring, and everything once the run ends', async () => {
  const { trades, update } = await showBacktest()
  expect(await update({ progress: { percent: 50 } })).toEqual([])
  // The trades came with the record and are merged, which brings their page up to version 2. No
  // log rows came, so only the logs are still at version 1.
  expect(await update({ trades: rows('ab'), result_versions: { trades: 2, logs: 2 } })).toEqual(['logs'])
  expect(trades.state).toMatchObject({ items: rows('ab'), total: 2, loading: false })
  expect(await update({ status: 'succeeded' })).toEqual(['symbol_performance', 'trades', 'logs'])
})

it('searches once after the last key and drops the response to the earlier text', async () => {
  const { trades, pages, respond, update } = await showBacktest()
  trades.changePage(1)
  trades.changeQuery('5')
  await vi.advanceTimersByTimeAsync(400)
  trades.changeQuery('51')
  await respond(pages[0], 'stale')
  // The second key restarted the wait: 499 ms after it nothing is sent, though 899 ms have passed
  // since the first.
  await vi.advanceTimersByTimeAsync(499)
  expect({ pageCount: pages.length, items: trades.state.items }).toEqual({ pageCount: 1, items: [] })
  await vi.advanceTimersByTimeAsync(1)
  expect(pages[1].args).toMatchObject(['r', 'trades', 0, 5, { q: '51' }])

  await respond(pages[1], 'x', { run_id: 'other' })
  expect(trades.state).toMatchObject({ items: [], error: '回测结果分页归属或位置不一致。', loading: false })
  // A new attempt starts the table over but keeps the search text.
  await update({ attempt: 2 })
  expect(trades.state).toMatchObject({ query: '51', page: 0, error: '' })
})

it('keeps the whole curve as the overview while a range is shown', async () => {
  const { chart, charts } = await showBacktest()
  const [whole, window] = [
    { run_id: 'r', source_count: 9 },
    { run_id: 'r', source_count: 3 },
  ]
  await charts[0].resolve(whole)
  chart.changeRange({ from: 'a', to: 'b' })
  chart.changeRange({ from: 'c', to: 'd' })
  // Answered in reverse order, so the response to the range that was given up arrives last and
  // must change nothing.
  await charts[2].resolve(window)
  await charts[1].resolve({ run_id: 'r' })
  expect(chart.state).toMatchObject({ data: window, overview: whole, loading: false })
})

it('follows a running backtest beyond the curve that was there when it was zoomed', async () => {
  const { chart, charts, update } = await showBacktest()
  const until = (to: string) => ({ run_id: 'r', extent: { from: '2024-01-02T00:00:00.000Z', to } })
  const [early, late] = ['2024-02-01T00:00:00.000Z', '2024-03-01T00:00:00.000Z'].map(until)
  await charts[0].resolve(early)
  chart.changeRange({ from: '2024-01-05T00:00:00.000Z', to: '2024-01-09T00:00:00.000Z' })
  await charts[1].resolve(late)
  expect(chart.state.overview?.extent).toEqual(late.extent)

  // Choosing the full extent clears the range, so the next reads ask for the whole run and can
  // grow with it.
  chart.changeRange(late.extent)
  expect(chart.state.range).toEqual({})
  await update({ status: 'succeeded' })
  const final = until('2024-04-01T00:00:00.000Z')
  await charts[3].resolve(final)
  expect(chart.state).toMatchObject({ data: final, overview: final })
})
