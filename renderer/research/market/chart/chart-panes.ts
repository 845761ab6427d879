import type { Chart } from 'klinecharts'
import { CANDLE_PANE } from '@/renderer/research/foundation/charts/price-labels'

export const VOLUME_PANE = 'volume_pane'
const TIME_AXIS_PANE = 'x_axis_pane'

const MIN_CANDLE_HEIGHT = 120
const MIN_SUB_HEIGHT = 64
const MAX_SUB_HEIGHT = 160
const SUB_PANES_SHARE = 0.45
const MIN_SIZE_WITH_LEGENDS = { width: 480, height: 360 }

export function paneOf(indicator: string, main = false): string {
  if (main) return CANDLE_PANE
  return indicator === 'VOL' ? VOLUME_PANE : `${indicator.toLowerCase()}_pane`
}

/** With too many panes for its parent the host grows, and the parent scrolls. */
export function layoutIndicatorPanes(chart: Chart, host: HTMLElement): void {
  const available = (host.parentElement ?? host).clientHeight
  if (available > 0) {
    const panes = [chart.getPaneOptions() ?? []].flat().filter(({ id }) => id !== CANDLE_PANE && id !== TIME_AXIS_PANE)
    const fixed = (chart.getSize(TIME_AXIS_PANE)?.height || 28) + panes.length * chart.getStyles().separator.size
    const minimum = MIN_CANDLE_HEIGHT + MIN_SUB_HEIGHT * panes.length + fixed
    const share = Math.floor(((Math.max(available, minimum) - fixed) * SUB_PANES_SHARE) / panes.length)
    const height = Math.max(MIN_SUB_HEIGHT, Math.min(MAX_SUB_HEIGHT, share))
    host.style.minHeight = `${minimum}px`
    for (const { id } of panes) chart.setPaneOptions({ id, height, minHeight: MIN_SUB_HEIGHT })
    chart.setPaneOptions({ id: CANDLE_PANE, minHeight: MIN_CANDLE_HEIGHT })
  }
  chart.resize()
}

/** Whether the pointer is at the indicators while these need more height than there is. There the wheel scrolls. */
export function isBelowCandles(chart: Chart, host: HTMLElement, { clientY }: WheelEvent): boolean {
  const { top, height } = host.getBoundingClientRect()
  const candleHeight = chart.getSize(CANDLE_PANE)?.height ?? 0
  return height > (host.parentElement?.clientHeight ?? height) && clientY - top > candleHeight
}

/** Legends would cover most of a small chart, so they show only while the pointer is there. */
export function fitLegends(chart: Chart, { clientWidth, clientHeight }: HTMLElement): void {
  const { width, height } = MIN_SIZE_WITH_LEGENDS
  const showRule = clientWidth < width || clientHeight < height ? 'follow_cross' : 'always'
  if (chart.getStyles().candle.tooltip.showRule === showRule) return
  chart.setStyles({ candle: { tooltip: { showRule } }, indicator: { tooltip: { showRule } } })
}

/** Tells the page where its volume switch belongs: at the top right of the volume pane, beside the price axis. */
export function placeVolumeSwitch(chart: Chart, host: HTMLElement): void {
  const style = host.closest<HTMLElement>('.market-chart-frame')?.style
  const { left = 0, width = 0 } = chart.getSize(VOLUME_PANE, 'main') ?? {}
  style?.setProperty('--market-volume-top', `${(chart.getSize(VOLUME_PANE)?.top ?? 0) + 2}px`)
  style?.setProperty('--market-volume-right', `${host.clientWidth - left - width + 8}px`)
}

export function fitWholeDay(chart: Chart, host: HTMLElement): void {
  const count = chart.getDataList().length
  if (!count) return
  chart.setBarSpace(Math.max(0.1, Math.min(40, (host.clientWidth - 120) / (count + 1))))
  chart.setMaxOffsetRightDistance(0)
  chart.setOffsetRightDistance(0)
  chart.scrollToRealTime(0)
}
