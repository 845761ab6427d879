import { createApp, h, shallowRef, type App } from 'vue'
import type { TimeRange } from '@/renderer/research/foundation/records/backtest-results'
import { everyFrame } from '@/renderer/utils/testing/timing'
import StrategyEquityChart from '../equity/StrategyEquityChart.vue'
import FactorResults from '../factor/FactorResults.vue'
import { sampleAnalysis, sampleBacktest, sampleCurve } from './samples'

const records = shallowRef(sampleRecords(0))
const range = shallowRef<TimeRange>({})
let app: App | undefined

function sampleRecords(days: number) {
  return {
    analysis: { ...sampleAnalysis(days), status: 'succeeded' },
    backtest: sampleBacktest(),
    curve: sampleCurve(days),
  }
}

/** Shows an equity curve and a factor analysis at the width of the run panel. */
export async function open(days: number): Promise<void> {
  records.value = sampleRecords(days)
  range.value = {}
  app = createApp(() =>
    h('div', { class: 'yune-next-root', style: 'width: 560px; font-size: 16px' }, [
      h(StrategyEquityChart, {
        run: records.value.backtest,
        data: records.value.curve,
        range: range.value,
        onRangeChange: (chosen) => (range.value = chosen),
      }),
      h(FactorResults, { run: records.value.analysis }),
    ]),
  )
  app.mount('#app')
  while (document.querySelectorAll('[data-pdf-chart-state="ready"]').length < 2) await everyFrame(1, () => {})
  await everyFrame(3, () => {})
}

export const close = () => app?.unmount()

/** Replaces every record by a copy, as a re-read does, and counts how often a canvas is painted. */
export async function paintsAfterUpdates(updates: number, days: number): Promise<number> {
  const context = CanvasRenderingContext2D.prototype
  const clearRect = Reflect.get(context, 'clearRect')
  let paints = 0
  context.clearRect = function (...area) {
    paints++
    clearRect.apply(this, area)
  }
  await everyFrame(updates, () => (records.value = sampleRecords(days)))
  context.clearRect = clearRect
  return paints
}

/** Moves the start of a chart's zoom window by keyboard, one step a frame. */
export function zoom(chart: string, steps: number, key = 'ArrowRight'): Promise<void> {
  const handle = document.querySelector(`[aria-label="${chart} 可见范围起点"]`)!
  return everyFrame(steps, () => handle.dispatchEvent(new KeyboardEvent('keydown', { key })))
}
