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

const handleOf = (chart: string, end: string) => document.querySelector(`[aria-label="${chart} 可见范围${end}"]`)!

const press = (handle: Element, key: string, times = 1) =>
  everyFrame(times, () => handle.dispatchEvent(new KeyboardEvent('keydown', { key })))

export async function showAll(chart: string): Promise<void> {
  await press(handleOf(chart, '起点'), 'Home')
  await press(handleOf(chart, '终点'), 'End')
}

/** Moves the start of a chart's zoom window by keyboard, one step a frame. */
export const sliderZoom = (chart: string, steps: number) => press(handleOf(chart, '起点'), 'ArrowRight', steps)

/** Turns the wheel over the plot, one notch a frame: three in, two out, so that most of the data stays in view. */
export async function wheelZoom(chart: string, steps: number): Promise<void> {
  const canvas = document.querySelector(`[role="img"][aria-label="${chart}"] canvas`)!
  const { x, y, width, height } = canvas.getBoundingClientRect()
  const pointer = { bubbles: true, cancelable: true, clientX: x + width / 2, clientY: y + height / 2 }
  await everyFrame(steps, (step) => {
    const deltaY = step % 5 < 3 ? -120 : 120
    canvas.dispatchEvent(new WheelEvent('wheel', { ...pointer, deltaY, wheelDeltaY: -deltaY } as WheelEventInit))
  })
  if (handleOf(chart, '起点').ariaValueNow === '0') throw new Error(`The wheel did not zoom ${chart}`)
}
