/*
 * Checks the geometry of trade markers and the read order of the symbol composable. The first test
 * runs bars and markers through the same steps as the chart. The second keeps its trade responses
 * pending and answers them by hand, so that late and foreign responses can be told from the
 * current one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import type { BacktestResultPage } from '@/renderer/research/foundation/records/backtest-results'
import { candleColors, toChartBars, tradeMarkerFigures, tradeMarkerPoints } from './trade-markers'
import { useSymbolKlines } from './use-symbol-klines'

afterEach(() => vi.restoreAllMocks())

test('stacks the markers of a day outwards from its bar', () => {
  // 16:00 UTC is already January 2 in China, so this bar matches the markers of that day. The null
  // entry is left out.
  const bars = toChartBars([
    { timestamp: Date.parse('2024-01-01T16:00:00Z'), open: 2, high: 9, low: 1, close: 3 },
    null,
  ])
  const markers = ['buy', 'sell', 'buy'].map((side) => ({ day: '2024-01-02', side }))
  // The January 1 marker has no bar and yields no point, leaving three: low, high, low.
  const points = tradeMarkerPoints(bars, [{ day: '2024-01-01', side: 'buy' }, ...markers])
  expect(points.map(({ value }) => value)).toEqual([1, 9, 1])
  const figures = tradeMarkerFigures(
    markers.map(() => ({ x: 0, y: 100 })),
    { markers, colors: candleColors() },
  )
  // From an anchor at 100, the first buy starts 7 below at 107, the sell 7 above at 93, and the
  // second buy 12 beyond the first at 119.
  expect(figures.map(({ attrs }) => (attrs as { coordinates: { y: number }[] }).coordinates[0].y)).toEqual([
    107, 93, 119,
  ])
})

test('another symbol starts on the first page and ignores the earlier responses', async () => {
  vi.spyOn(strategiesApi, 'symbolKlines').mockRejectedValue(
    new ApiError('', 409, { error_code: 'STRATEGY_BACKTEST_PERIOD_UNAVAILABLE' }),
  )
  const responders: ((page: BacktestResultPage) => void)[] = []
  const read = vi
    .spyOn(strategiesApi, 'runResult')
    .mockImplementation(() => new Promise((resolve) => responders.push(resolve)))
  const symbol = ref('A')
  const state = useSymbolKlines(
    () => 'run',
    () => symbol.value,
  )
  state.page.value = 1
  await nextTick()
  symbol.value = 'B'
  await nextTick()
  // Moving from page 1 of A to B gives one read at offset 0, with no read of B at offset 20 in
  // between.
  expect(read.mock.calls.map(([, , offset, , options]) => `${options?.symbol}${offset}`)).toEqual(['A0', 'A20', 'B0'])

  const page = { run_id: 'run', field: 'trades' }
  // A's answer arrives after the switch to B, so neither its row nor its marker may appear.
  responders[1]({ ...page, offset: 20, rows: ['of A'], trade_markers: [{}] })
  responders[2]({ ...page, offset: 0, rows: ['of B'], total: 45 })
  await expect.poll(() => state.trades.value).toEqual(['of B'])
  // A total of 45 exceeds the first page of 20, so there is a next page.
  expect({ markers: state.markers.value, canNext: state.canNext.value }).toEqual({ markers: [], canNext: true })
  expect({ periodUnavailable: state.periodUnavailable.value, chartError: state.chartError.value }).toEqual({
    periodUnavailable: true,
    chartError: '',
  })

  const retry = state.loadTrades()
  // The symbol and offset fit, but the run id does not, so the rows are refused and an error is
  // shown.
  responders[3]({ ...page, run_id: 'other', offset: 0, rows: ['foreign'] })
  await retry
  expect({ trades: state.trades.value, tradesError: state.tradesError.value }).toEqual({
    trades: [],
    tradesError: '标的成交明细分页归属不一致。',
  })
})
