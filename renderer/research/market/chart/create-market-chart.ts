/*
 * Builds one chart on a host element and keeps it in step with its inputs. initChart sets what
 * depends on instrument, period and locale; after that, watchers redo the colours and indicators,
 * and useChartBars supplies the bars. Indicator changes, commands and resizes lead to fitChart,
 * which lays out the panes and, in the intraday view, fits the whole day until hasUserZoomed is
 * set. The caller needs an active effect scope, whose end disposes of the chart.
 */
import { useMutationObserver, useResizeObserver } from '@vueuse/core'
import type { Chart, KLineData, NeighborData } from 'klinecharts'
import { onScopeDispose, shallowRef, watch } from 'vue'
import {
  candleChartLocale,
  disposeCandleChart,
  initCandleChart,
  isAtZoomLimit,
  registerChartTextsZhTw,
  watchCrosshair,
} from '@/renderer/research/foundation/charts/candle-chart'
import { CANDLE_PANE, clearOfLastPrice, wholeTimeLabels } from '@/renderer/research/foundation/charts/price-labels'
import { isPositive, sortedBars } from '../bars/bar-lists'
import { isMinutePeriod } from '../bars/overseas-bars'
import { formatCompact, instrumentTimeZone } from '../formats'
import { createChartCommands } from './chart-commands'
import { chartPeriodOf, pricePrecisionOf, type ChartAction, type ChartInputs } from './chart-inputs'
import { candleLegend, formatBarTime } from './chart-legend'
import { fitLegends, fitWholeDay, isBelowCandles, layoutIndicatorPanes, placeVolumeSwitch } from './chart-panes'
import { applyChartTheme, colorDayChange, themeRootOf } from './chart-theme'
import { applyChartIndicators } from './indicators/apply-indicators'
import { registerMarketIndicators } from './indicators/templates'
import { labelDays } from './time-axis'
import { useChartBars, type ChartBarEvents } from './use-chart-bars'
import { useNextFrame } from './use-next-frame'

/**
 * onRefill is left out because createMarketChart supplies its own.
 */
export interface MarketChartEvents extends Omit<ChartBarEvents, 'onRefill'> {
  onOverlaySelection(selected: boolean): void
}

/** Room above a pane's values, as a share of their range, so that its legend stays readable. */
const LEGEND_GAP = 0.4
const LEGEND_SPACING = { marginLeft: 8, marginRight: 2, marginTop: 3, marginBottom: 3 }
/**
 * Width kept free at the right of the indicator legends, where placeVolumeSwitch puts the page's
 * switch.
 */
const VOLUME_SWITCH_ROOM = { 'zh-CN': 120, 'zh-TW': 120, en: 140 }

/**
 * A whole day has to fit into the intraday view, so its bars may shrink to 0.1 pixels, the same
 * floor that fitWholeDay uses. turnWheel checks against these limits as well.
 */
const barSpaceOf = ({ period }: ChartInputs) => ({ min: period === 'intraday' ? 0.1 : 2, max: 40 })

function initChart(host: HTMLElement, inputs: ChartInputs): Chart | null {
  const { market, instrument, period } = inputs
  const isIntraday = period === 'intraday'
  const timezone = instrumentTimeZone(market, instrument)
  // The texts and templates must be registered before the chart and its indicators refer to them
  // by name.
  registerChartTextsZhTw()
  registerMarketIndicators(inputs.domestic)
  const chart = initCandleChart(host, {
    locale: candleChartLocale(inputs.locale),
    timezone,
    formatter: {
      // Text that is not a finite number passes through unchanged.
      formatBigNumber: (value) => (Number.isFinite(Number(value)) ? formatCompact(Number(value)) : String(value)),
    },
    layout: {
      barSpaceLimit: barSpaceOf(inputs),
      pane: { minHeight: 110 },
      yAxis: { position: 'right', gap: { top: LEGEND_GAP } },
    },
  })
  if (!chart) return null
  // The host takes the focus and the keys; the library would put its own element first in the tab order.
  chart.getDom()?.removeAttribute('tabindex')
  chart.setSymbol({ ticker: instrument.symbol, pricePrecision: pricePrecisionOf(market), volumePrecision: 0 })
  chart.setPeriod(chartPeriodOf(period))
  // Leaves 88 pixels free after the last bar. The intraday view goes without, since fitWholeDay
  // sets this distance to 0.
  if (!isIntraday) {
    chart.setMaxOffsetRightDistance(200)
    chart.setOffsetRightDistance(88)
  }
  chart.setStyles({
    candle: {
      type: isIntraday ? 'area' : 'candle_solid',
      area: { smooth: false, point: { show: false, animation: false } },
      tooltip: {
        showType: 'standard',
        title: { show: false },
        legend: {
          ...LEGEND_SPACING,
          // Receives the inputs object itself, so a previous close that changes later reaches the
          // legend without a rebuild.
          template: ({ current, prev }: NeighborData<KLineData | null>) => candleLegend(current, prev, inputs),
        },
      },
    },
    indicator: {
      tooltip: {
        offsetRight: VOLUME_SWITCH_ROOM[inputs.locale],
        title: { ...LEGEND_SPACING, size: 11 },
        legend: { ...LEGEND_SPACING, size: 11, defaultValue: '—' },
      },
    },
    // The intraday view has a time label of its own.
    crosshair: { vertical: { text: { show: !isIntraday } } },
  })
  chart.overrideYAxis({
    paneId: CANDLE_PANE,
    createTicks: ({ defaultTicks }) => clearOfLastPrice(chart, defaultTicks),
  })
  // Bars of a few minutes can run over several days, so their axis has to name the days.
  const isInMinutes = !isIntraday && isMinutePeriod(period)
  chart.overrideXAxis({
    createTicks: (axis) => (isInMinutes ? labelDays(wholeTimeLabels(axis), timezone) : wholeTimeLabels(axis)),
  })
  return chart
}

function useCrosshairLabel(chart: Chart, inputs: ChartInputs) {
  const label = shallowRef<{ x: number; text: string }>()
  watchCrosshair(chart, ({ x, kLineData }) => {
    // The crosshair's x counts from the left edge of the drawing area; adding that edge gives a
    // position within the chart.
    const left = chart.getSize(CANDLE_PANE, 'main')?.left ?? 0
    // Without a bar under the pointer the label is cleared.
    const isShown = x !== undefined && kLineData
    label.value = isShown ? { x: left + x, text: formatBarTime(kLineData.timestamp, inputs) } : undefined
  })
  return label
}

/** Builds the chart of one instrument, period and locale. It follows its other inputs until the effect scope stops. */
export function createMarketChart(host: HTMLElement, inputs: ChartInputs, events: MarketChartEvents) {
  // Registered ahead of the early return, so that the host is also released when no chart could be
  // made.
  onScopeDispose(() => disposeCandleChart(host))
  const chart = initChart(host, inputs)
  if (!chart) return undefined
  const isIntraday = inputs.period === 'intraday'
  const runCommand = createChartCommands(chart, inputs, events.onOverlaySelection)
  // Waits a frame, so that the pane is measured after the new layout.
  const placeSwitchNextFrame = useNextFrame(() => placeVolumeSwitch(chart, host))
  // Once set it stays set for the life of this chart, so later fits leave the user's zoom alone.
  let hasUserZoomed = false

  const fitChart = () => {
    layoutIndicatorPanes(chart, host)
    fitLegends(chart, host)
    placeSwitchNextFrame()
    if (isIntraday && !hasUserZoomed) fitWholeDay(chart, host)
  }

  /** The sign of the change since the previous close, where the view shows that. */
  const dayChange = () => {
    const { bars, previousClose } = inputs
    if (!isIntraday || !isPositive(previousClose)) return undefined
    // The bars may come in any order, so the newest is known only after sorting. An empty list
    // gives undefined.
    const last = sortedBars(bars).at(-1)
    // Only the sign is returned, so the watcher reacts to a turn and not to each price: with a
    // previous close of 10, a move from 10.1 to 10.4 stays at 1.
    return last && Math.sign(last.close - previousClose)
  }
  const applyTheme = () => {
    applyChartTheme(chart, host, inputs.domestic)
    const change = dayChange()
    if (change !== undefined) colorDayChange(chart, inputs.domestic, change)
  }
  // Repeating the full theme also takes the day's colour off again when the comparison price
  // disappears.
  watch(dayChange, applyTheme, { immediate: true })
  // The theme is a plain attribute that Vue does not track, so it needs an observer.
  useMutationObserver(themeRootOf(host), applyTheme, { attributeFilter: ['data-theme'] })

  // Compared as one string, so a list replaced by an equal one does not rebuild the indicators.
  // The previous close counts only in the intraday view, where the baseline needs it.
  const indicatorInputs = () =>
    JSON.stringify([
      inputs.mainIndicators,
      inputs.subIndicators,
      inputs.indicatorParams,
      inputs.amountMode,
      isIntraday && inputs.previousClose,
    ])
  watch(
    indicatorInputs,
    () => {
      applyChartIndicators(chart, inputs)
      // Panes may have come or gone, so the heights have to be shared out again.
      fitChart()
    },
    { immediate: true },
  )

  const fitNextFrame = useNextFrame(fitChart)
  // The watchers above have already run once, so the colours and indicators are in place before
  // the bars are set up. A refill refits only the intraday view, where the bar width depends on
  // the number of bars.
  const history = useChartBars(chart, inputs, { ...events, onRefill: () => isIntraday && fitNextFrame() })
  // The parent is observed where there is one, because the layout itself sets the host's minimum
  // height.
  useResizeObserver(host.parentElement ?? host, fitNextFrame)

  return {
    ...history,
    chart,
    fitChart,
    crosshairLabel: useCrosshairLabel(chart, inputs),
    markZoomed(): void {
      hasUserZoomed = true
    },
    /** What the chart does not zoom with is left to the page. */
    turnWheel(event: WheelEvent): void {
      // Stopping the event keeps it from the chart only if the caller listens in the capture
      // phase.
      if (isBelowCandles(chart, host, event) || isAtZoomLimit(chart, event, barSpaceOf(inputs))) event.stopPropagation()
      else hasUserZoomed = true
    },
    zoom(factor: number): void {
      hasUserZoomed = true
      chart.zoomAtCoordinate(factor, { x: host.clientWidth / 2, y: host.clientHeight / 2 })
    },
    dispatch(action: ChartAction): void {
      runCommand(action)
      // The command may have added or removed a pane.
      fitChart()
    },
  }
}
