import { shallowReactive } from 'vue'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import type { BacktestChart, TimeRange } from '@/renderer/research/foundation/records/backtest-results'
import { chartExtent, spanOfRange } from '@/renderer/research/results/equity/chart-record'
import { errorText, jsonEqual } from '@/renderer/research/results/records/readers'
import { useLatest } from '@/renderer/utils/use-latest'
import type { ShownBacktest } from './use-result-section'

interface ChartState {
  data?: BacktestChart
  /** The whole run; it fixes the axis while denser windows of `data` arrive. */
  overview?: BacktestChart
  range: TimeRange
  loading: boolean
  error: string
}

export function useBacktestChart(shown: ShownBacktest) {
  const state = shallowReactive<ChartState>({
    data: undefined,
    overview: undefined,
    range: {},
    loading: false,
    error: '',
  })
  const latest = useLatest()

  async function loadBacktestChart(): Promise<void> {
    if (!shown.active) return
    const { runId } = shown
    const { from, to } = state.range
    Object.assign(state, { loading: true, error: '' })
    try {
      const chart = await latest((signal) => strategiesApi.runChart(runId, { from, to, signal }))
      if (!chart) return
      if (chart.run_id !== runId) throw new Error('回测曲线归属不一致。')
      // Any section's new version re-reads the chart; the same curve again must not redraw it.
      if (!jsonEqual(chart, state.data)) state.data = chart
      if (!state.overview || (!from && !to)) state.overview = state.data
      else followExtent(chart)
    } catch (error) {
      state.error = errorText(error)
    }
    state.loading = false
  }

  /** A running backtest outgrows the axis of its first curve while a part of it is shown. */
  function followExtent({ extent, date_anchors }: BacktestChart): void {
    if (!extent || jsonEqual(extent, state.overview?.extent)) return
    state.overview = { ...state.overview, extent, date_anchors }
  }

  /** Zoomed out, the chart has to follow the run, which a range with a fixed end would not. */
  function isWhole(range: TimeRange): boolean {
    const [from, to] = spanOfRange(range)
    const [first, last] = chartExtent(state.overview)
    return from !== null && to !== null && from === first && to === last
  }

  function stop(): void {
    latest.abort()
    state.loading = false
  }

  return {
    state,
    stop,
    load: loadBacktestChart,
    reset(): void {
      stop()
      Object.assign(state, { data: undefined, overview: undefined, range: {} })
    },
    changeRange(range: TimeRange): void {
      state.range = isWhole(range) ? {} : range
      void loadBacktestChart()
    },
  }
}
