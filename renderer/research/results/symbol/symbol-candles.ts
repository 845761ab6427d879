/*
 * Draws a symbol's daily candles, volume and trade markers with klinecharts, and hands the caller
 * a small set of controls over the chart. Creation registers the shared texts and overlay, starts
 * the chart, feeds it the bars and subscribes to its events. Hover and zoom then flow out through
 * the callbacks in the settings, while theme, size, zoom to fit and markers flow in through the
 * returned methods. The bars are fixed at creation, and markers are matched against them, so other
 * bars need another chart.
 */
import {
  registerOverlay,
  type Chart,
  type DeepPartial,
  type IndicatorCreateTooltipDataSourceCallback,
  type IndicatorTooltipData,
  type Styles,
} from 'klinecharts'
import {
  candleChartLocale,
  disposeCandleChart,
  initCandleChart,
  isAtZoomLimit,
  registerChartTextsZhTw,
  watchCrosshair,
} from '@/renderer/research/foundation/charts/candle-chart'
import { CANDLE_PANE, clearOfLastPrice, wholeTimeLabels } from '@/renderer/research/foundation/charts/price-labels'
import type { ChartPreferences } from '@/renderer/research/foundation/charts/preferences'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import type { SymbolBar, TradeMarker } from '@/renderer/research/foundation/records/backtest-results'
import { priceDigits } from '../records/formatters'
import { marketTimeZone } from '../records/market-time'
import { candleColors, markerKey, tradeMarkerFigures, tradeMarkerPoints, type MarkerOverlayData } from './trade-markers'

const YUNE_BACKTEST_TRADE_MARKERS = 'yuneBacktestTradeMarkers'

const VOLUME_PANE = 'volume_pane'
/**
 * Shared by the chart layout, the zoom limit check and `fitPeriod`, which have to agree on how
 * narrow and wide a bar may get.
 */
const BAR_SPACE = { min: 0.5, max: 32 }
/** Two markers of a day, an opening and a closing trade, fit beyond the highest and the lowest price in view. */
const MARKER_GAP = 46
const AVERAGE_COLORS = ['#FF9600', '#935EBD', '#2196F3']
/** With less width, the volume pane's figures would wrap and cover its bars. */
const LEGEND_WIDTH = 520

export interface TradeMarkerTooltip {
  marker: TradeMarker
  /** The pointer, relative to the host. */
  x: number
  y: number
}

interface CandleSettings {
  market: string
  symbol: string
  bars: SymbolBar[]
  locale: ResearchLocale
  /**
   * Called after any marker tooltip has been hidden.
   */
  onZoom(): void
  onHoverBar(bar: SymbolBar): void
  /**
   * Receives undefined when the tooltip should disappear.
   */
  onHoverMarker(tooltip: TradeMarkerTooltip | undefined): void
}

/**
 * Considers all four prices of each bar, so the axis precision does not depend on the closing
 * prices alone.
 */
export const pricePrecision = (bars: readonly SymbolBar[]): number =>
  priceDigits(bars.flatMap(({ open, high, low, close }) => [open, high, low, close]))

/**
 * Overlays are registered with the library as a whole, not with one chart, so a single
 * registration serves every chart made here.
 */
let isOverlayRegistered = false

function registerTradeMarkerOverlay(): void {
  if (isOverlayRegistered) return
  isOverlayRegistered = true
  registerOverlay<MarkerOverlayData>({
    name: YUNE_BACKTEST_TRADE_MARKERS,
    totalStep: 2,
    needDefaultPointFigure: false,
    needDefaultXAxisFigure: false,
    needDefaultYAxisFigure: false,
    // `extendData` carries the markers and colors given in `showMarkers`; the coordinates are the
    // pixel positions of that overlay's points, in the same order.
    createPointFigures: ({ coordinates, overlay }) => tradeMarkerFigures(coordinates, overlay.extendData),
  })
}

function candleStyles({ mutedForeground, border, fontFamily }: ChartPreferences): DeepPartial<Styles> {
  const { up, down, neutral } = candleColors()
  const colors = { upColor: up, downColor: down, noChangeColor: neutral }
  // An empty theme color falls back to the neutral candle color, so lines and text still get a
  // value.
  const line = { color: border || neutral }
  const text = { color: mutedForeground || neutral, family: fontFamily, size: 11 }
  const label = { text: { family: fontFamily } }
  const axis = { axisLine: line, tickLine: line, tickText: text }
  return {
    grid: { show: false },
    xAxis: axis,
    yAxis: axis,
    separator: line,
    candle: {
      type: 'candle_solid',
      bar: {
        ...colors,
        upBorderColor: up,
        downBorderColor: down,
        noChangeBorderColor: neutral,
        upWickColor: up,
        downWickColor: down,
        noChangeWickColor: neutral,
      },
      priceMark: {
        last: { ...colors, ...label },
        high: { color: text.color, textFamily: fontFamily },
        low: { color: text.color, textFamily: fontFamily },
      },
      tooltip: { showRule: 'none' },
    },
    crosshair: { horizontal: label, vertical: label },
    indicator: {
      bars: [colors],
      lines: AVERAGE_COLORS.map((color) => ({ color })),
      tooltip: { title: text, legend: text },
    },
  }
}

/** A narrow pane only names its averages. */
const volumeLegend: IndicatorCreateTooltipDataSourceCallback<unknown> = ({ bounding, indicator }) => {
  // From 520 pixels up, the empty object overrides nothing and the library's own legend stays.
  if (bounding.width >= LEGEND_WIDTH) return {} as IndicatorTooltipData
  // Names and colors pair up by position: the first period takes the first average color, as the
  // drawn lines do.
  const names = indicator.calcParams.map((days, at) => ({ text: `MA${days}`, color: AVERAGE_COLORS[at] }))
  return { name: '', calcParamsText: '', features: [], legends: names.map((title) => ({ title, value: '' })) }
}

function addVolumePane(chart: Chart) {
  chart.createIndicator({ name: 'VOL', paneId: VOLUME_PANE, createTooltipDataSource: volumeLegend })
  chart.overrideYAxis({ paneId: VOLUME_PANE, gap: { top: 0.35, bottom: 0 }, scrollZoomEnabled: false })
  chart.setPaneOptions({ id: CANDLE_PANE, minHeight: 160 })
  chart.setPaneOptions({ id: VOLUME_PANE, minHeight: 78, height: 92 })
}

/** A symbol's daily candles with a volume pane and trade markers. */
export function createSymbolCandles(host: HTMLElement, settings: CandleSettings) {
  const { market, symbol, bars, locale, onHoverMarker } = settings
  registerChartTextsZhTw()
  registerTradeMarkerOverlay()
  const chart = initCandleChart(host, {
    locale: candleChartLocale(locale),
    timezone: marketTimeZone(market),
    zoomAnchor: 'cursor',
    layout: { barSpaceLimit: BAR_SPACE, pane: { minHeight: 90 }, yAxis: { position: 'right' } },
  })
  // Callers must handle undefined, which means that no chart could be started in this host.
  if (!chart) return undefined
  // The library would put its element first in the tab order.
  chart.getDom()?.setAttribute('tabindex', '0')
  chart.setSymbol({ ticker: symbol, pricePrecision: pricePrecision(bars), volumePrecision: 0 })
  chart.setPeriod({ type: 'day', span: 1 })
  chart.setDataLoader({
    // The first request gets the whole period and later ones get nothing, with `false` saying
    // there is no more to load. Each bar is copied, so the chart works on its own objects and not
    // on those used for hovering and markers.
    getBars: ({ type, callback }) => callback(type === 'init' ? bars.map((bar) => ({ ...bar })) : [], false),
  })
  addVolumePane(chart)
  chart.overrideYAxis({
    paneId: CANDLE_PANE,
    gap: { top: MARKER_GAP, bottom: MARKER_GAP },
    createTicks: ({ defaultTicks }) => clearOfLastPrice(chart, defaultTicks),
  })
  chart.overrideXAxis({ createTicks: wholeTimeLabels })

  // A tooltip holds a pointer position, which no longer fits its marker once the chart scrolls or
  // zooms.
  const hideTooltip = () => onHoverMarker(undefined)
  chart.subscribeAction('onScroll', hideTooltip)
  chart.subscribeAction('onZoom', () => {
    hideTooltip()
    settings.onZoom()
  })
  watchCrosshair(chart, ({ paneId, dataIndex }) => {
    // Index 0 is a valid bar, hence the comparison with undefined. The index can be used on `bars`
    // because the chart received them in the same order.
    if (paneId && dataIndex !== undefined) settings.onHoverBar(bars[dataIndex])
  })

  return {
    resize: () => chart.resize(),
    isAtZoomLimit: (event: WheelEvent) => isAtZoomLimit(chart, event, BAR_SPACE),
    setTheme: (preferences: ChartPreferences) => chart.setStyles(candleStyles(preferences)),

    // Chooses a bar width that shows the whole period with a margin on both sides. For 99 bars in
    // 800 pixels the margin is 36 and the width (800 - 72) / 100 = 7.28. A single bar would get
    // 364 and is held to 32; very long periods are held to 0.5 and may not fit.
    fitPeriod() {
      const width = chart.getSize(CANDLE_PANE, 'main')?.width || host.clientWidth
      // A hidden host has no width, and fitting to it would squeeze the bars to their minimum.
      if (width <= 0) return
      const margin = Math.min(36, width / 10)
      chart.setBarSpace(Math.min(BAR_SPACE.max, Math.max(BAR_SPACE.min, (width - 2 * margin) / (bars.length + 1))))
      chart.setMaxOffsetRightDistance(margin)
      chart.setOffsetRightDistance(margin)
      chart.scrollToRealTime()
    },

    showMarkers(given: TradeMarker[]) {
      hideTooltip()
      // Removing the former overlay first makes repeated calls replace the markers instead of
      // piling them up. With no drawable markers left, the chart simply stays without any.
      chart.removeOverlay({ paneId: CANDLE_PANE, name: YUNE_BACKTEST_TRADE_MARKERS })
      const points = tradeMarkerPoints(bars, given, market)
      if (points.length === 0) return
      // Taken from the kept points, not from `given`: dropped markers would shift the indexes that
      // link points, figures and keys.
      const markers = points.map(({ marker }) => marker)
      chart.createOverlay({
        name: YUNE_BACKTEST_TRADE_MARKERS,
        paneId: CANDLE_PANE,
        lock: true,
        points: points.map(({ timestamp, value }) => ({ timestamp, value })),
        extendData: { markers, colors: candleColors() } satisfies MarkerOverlayData,
        onMouseMove({ figure, x = 0, y = 0 }) {
          // The figure's key was built by `markerKey` from this same list and index, so it leads
          // back to the marker. Without a match the callback gets undefined and the tooltip
          // closes.
          const marker = markers.find((one, index) => markerKey(one, index) === figure?.key)
          const pane = chart.getSize(CANDLE_PANE, 'main')
          // Event coordinates are relative to the pane; adding the pane's left and top makes them
          // relative to the host.
          onHoverMarker(marker && { marker, x: x + (pane?.left ?? 0), y: y + (pane?.top ?? 0) })
        },
        onMouseLeave: hideTooltip,
      })
    },

    dispose: () => disposeCandleChart(host),
  }
}
