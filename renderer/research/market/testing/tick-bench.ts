/*
 * Mounts a real MarketChart on the page and feeds it live ticks, one per animation frame. showBars
 * has to run first, because tick looks for the canvas element that the mounted chart provides.
 * Both share the `minutes` ref: the render function reads it, so each tick that replaces its value
 * renders the chart again with the history merged in.
 */
import { createApp, h, shallowRef } from 'vue'
import { initCandleChart } from '@/renderer/research/foundation/charts/candle-chart'
import { mergeLiveBars, mergeLiveTick } from '../bars/domestic-bars'
import MarketChart from '../chart/MarketChart.vue'
import { MINUTE } from '../feeds/market-time'
import { at, quote, wavyBars } from './fixtures'

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))
const minutes = shallowRef(wavyBars(60, at('10:30'), MINUTE))
let unmount: (() => void) | undefined

export async function showBars(count: number, mainIndicators?: string[], subIndicators?: string[]): Promise<void> {
  // The previous app goes first, since the new one mounts on the same `#app` element.
  unmount?.()
  const history = wavyBars(count, at('10:30'), MINUTE)
  const props = { market: 'stock', instrument: { symbol: '600142.SH' }, period: '1m', domestic: true } as const
  const app = createApp(() =>
    h('div', { style: 'width: 900px; height: 600px' }, [
      h(MarketChart, {
        ...props,
        mainIndicators,
        subIndicators,
        bars: mergeLiveBars(history, minutes.value, '1m', 'stock'),
      }),
    ]),
  )
  app.mount('#app')
  unmount = () => app.unmount()
  for (let frame = 0; frame < 5; frame++) await nextFrame()
}

/** One tick a frame. Resolves with the most bars of the chart that one tick replaced. */
export async function tick(frames: number, countBars = false): Promise<number> {
  const chart = initCandleChart(document.querySelector<HTMLElement>('.market-chart-canvas')!)!
  let mostReplaced = 0
  for (let frame = 0; frame < frames; frame++) {
    // The copy keeps the old bar references for comparison even if the chart edits its list in
    // place. Without `countBars` nothing is compared and the result is 0.
    const before = countBars ? [...chart.getDataList()] : []
    // The time is fixed, so successive ticks differ only in price, from 50 up to just below 51.
    minutes.value = mergeLiveTick(minutes.value, quote(at('10:29:30'), 50 + Math.random()), undefined, 'stock')
    await nextFrame()
    mostReplaced = Math.max(mostReplaced, before.filter((bar, index) => bar !== chart.getDataList()[index]).length)
  }
  return mostReplaced
}
