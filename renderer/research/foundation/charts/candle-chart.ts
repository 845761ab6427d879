import { dispose, init, registerLocale, type Chart, type Crosshair, type Options } from 'klinecharts'
import type { ResearchLocale } from '../i18n'
import { CANDLE_PANE } from './price-labels'

// This module pulls in the chart library: import it only from lazily loaded code.

/** The chart of an element. An element that already has one keeps it, with its first options. */
export function initCandleChart(host: HTMLElement | string, options?: Options): Chart | null {
  const chart = init(host, { ...options, decimalFold: { format: String }, thousandsSeparator: { sign: '' } })
  // Its canvases come back empty when the graphics process has restarted.
  chart?.getDom()?.addEventListener('contextrestored', () => chart.resize(), true)
  return chart
}

/** Does nothing when the element has no chart. */
export const disposeCandleChart = (target: Chart | HTMLElement | string): void => dispose(target)

/** Where the crosshair is, and its bar. Without a pane there is none. */
export const crosshairOf = (chart: Chart): Crosshair =>
  (chart as Chart & { getChartStore(): { getCrosshair(): Crosshair } }).getChartStore().getCrosshair()

/** Also tells when the bars move below a crosshair that rests. */
export function watchCrosshair(chart: Chart, onChange: (crosshair: Crosshair) => void): void {
  const tell = () => onChange(crosshairOf(chart))
  chart.subscribeAction('onCrosshairChange', tell)
  // The chart looks up the crosshair's bar right after this.
  chart.subscribeAction('onVisibleRangeChange', () => queueMicrotask(tell))
}

/** The part of a bar's width by which a whole notch of the wheel changes it. */
const ZOOM_STEP = 0.1

/**
 * Whether a turn of the wheel over the bars would show nothing new. The chart would swallow it nevertheless, so that the
 * page could not be scrolled past it. Over the price axis the wheel scales the prices.
 */
export function isAtZoomLimit(
  chart: Chart,
  { deltaX, deltaY, clientX }: WheelEvent,
  barSpace: { min: number; max: number },
): boolean {
  const plotWidth = chart.getSize(CANDLE_PANE, 'main')?.width ?? 0
  const isOverAxis = clientX > (chart.getDom()?.getBoundingClientRect().left ?? 0) + plotWidth
  if (isOverAxis || Math.abs(deltaX) > Math.abs(deltaY)) return false
  const { from, to } = chart.getVisibleRange()
  if (deltaY > 0 && from === 0 && to === chart.getDataList().length) return true
  const next = chart.getBarSpace().bar * (1 - ZOOM_STEP * Math.max(-1, Math.min(1, deltaY / 100)))
  return next < barSpace.min || next > barSpace.max
}

export const candleChartLocale = (locale: ResearchLocale): string => (locale === 'en' ? 'en-US' : locale)

let hasZhTwTexts = false

/** The library only ships zh-CN and en-US. */
export function registerChartTextsZhTw(): void {
  if (hasZhTwTexts) return
  hasZhTwTexts = true
  registerLocale('zh-TW', {
    time: '時間',
    open: '開',
    high: '高',
    low: '低',
    close: '收',
    volume: '成交量',
    change: '漲跌幅',
    turnover: '成交額',
    second: '秒',
    minute: '分',
    hour: '時',
    day: '日',
    week: '週',
    month: '月',
    year: '年',
  })
}
