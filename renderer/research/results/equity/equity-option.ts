/*
 * Builds the whole ECharts option for the equity chart from one input, keeping no state between
 * calls. The visible window is settled first; the value axes are fitted to it, and the series,
 * time axis and zoom controls receive the same window, so they agree. Curves and markers come from
 * record, while the extent of the time axis comes from axisRecord, so the drawn data can be
 * replaced without moving the axis.
 */
import {
  chartAreaGradient,
  chartAxisStyle,
  chartTextStyle,
  chartTooltipStyle,
  chartValueAxisStyle,
  chartZoomSlider,
  MAX_SMOOTHED_POINTS,
  NON_OVERLAPPING_LABELS,
  packedPoints,
  type ChartOption,
} from '@/renderer/research/foundation/charts/chart-style'
import type { ChartPreferences } from '@/renderer/research/foundation/charts/preferences'
import type { TimeRange } from '@/renderer/research/foundation/records/backtest-results'
import type { RunBase } from '@/renderer/research/foundation/records/runs'
import { axisBounds, type Domain, type DomainPoint } from '../charts/visible-domains'
import { benchmarkLabel } from '../parameters/market-tables'
import { BUY_LABEL, SELL_LABEL } from '../records/labels'
import { formatMarketDateTime, marketDayKey } from '../records/market-time'
import { MISSING, textForLocale, type TextTriple } from '../records/text'
import {
  benchmarkSeriesOf,
  chartExtent,
  curvePoints,
  DAY_MS,
  hasValue,
  initialBalanceOf,
  tradeDayMarkerPoints,
  tradingDayAnchors,
  type ChartRecord,
  type TimeSpan,
} from './chart-record'
import {
  dayTickValues,
  EQUITY_LABEL,
  EQUITY_SPLITS,
  equityAxisDomains,
  equityAxisUnit,
  formatPercentValue,
  returnAxisDigits,
  type ShownCurves,
} from './equity-axes'
import { BOTH_SIDES_LABEL, containedTooltipPosition, equityTooltipFormatter, tradeColors } from './equity-tooltip'
import { EQUITY_INSIDE_ID, EQUITY_SLIDER_ID, pointsIn, requestedWindow, visibleDataSpan } from './time-window'

export const BENCHMARK_COLOR = '#5597e6'

const INSETS = { left: 4, right: 4 }

export interface EquityChartInput {
  run: RunBase
  /** The record that is drawn, and the one that fixes the time axis. */
  record: ChartRecord
  axisRecord: ChartRecord
  range?: TimeRange
  shown: ShownCurves
  tickCount: number
  preferences: ChartPreferences
  locale: string
  exportMode?: boolean
  containedTooltip?: boolean
}

/**
 * A line with a single value would draw nothing, so its symbol is shown in that case. Smoothing
 * depends on the points inside the window, so zooming in can switch it on. A point with
 * breakBefore gets a null entry at its own x in front of it, which interrupts the line: a, b with
 * a break becomes a, null, b.
 */
function lineSeries(id: string, name: string, points: DomainPoint[], color: string, window: TimeSpan) {
  return {
    id,
    name,
    type: 'line',
    color,
    smooth: pointsIn(points, window).length <= MAX_SMOOTHED_POINTS,
    showSymbol: points.filter(hasValue).length === 1,
    symbolSize: 5,
    lineStyle: { width: 2, color },
    ...packedPoints(points.flatMap((point) => (point.breakBefore ? [{ x: point.x, y: null }, point] : point))),
  }
}

/**
 * The markers belong to the strategy curve: while that is hidden, a null record leaves the three
 * series in place but empty. Sells use the buy triangle turned by 180 degrees, and z lifts the
 * markers above the lines.
 */
function markerSeries({ run, record, shown, preferences, locale }: EquityChartInput) {
  const points = tradeDayMarkerPoints(shown.strategy ? record : null, run.market)
  const { buy, sell } = tradeColors()
  // Two stops at 0.5 make a hard edge instead of a blend: the left half has the buy colour, the
  // right half the sell colour.
  const colorStops = [buy, buy, sell, sell].map((color, index) => ({ color, offset: [0, 0.5, 0.5, 1][index] }))
  const series = (side: keyof typeof points, label: TextTriple, symbol: string, color: unknown) => ({
    id: `strategy-equity-${side}`,
    name: textForLocale(label, locale),
    type: 'scatter',
    data: points[side],
    symbol,
    symbolSize: 10,
    symbolRotate: side === 'sells' ? 180 : 0,
    z: 5,
    emphasis: { scale: 1.35 },
    itemStyle: { color, opacity: 1, borderWidth: 1.5, borderColor: preferences.card || '#fff' },
  })
  return [
    series('buys', BUY_LABEL, 'triangle', buy),
    series('sells', SELL_LABEL, 'triangle', sell),
    series('both', BOTH_SIDES_LABEL, 'diamond', { type: 'linear', x: 0, y: 0, x2: 1, y2: 0, colorStops }),
  ]
}

function timeAxis({ run, record, axisRecord, tickCount, preferences, locale }: EquityChartInput, window: TimeSpan) {
  // The axis covers the whole extent whatever the window is, because zooming is left to dataZoom.
  const [min, max] = chartExtent(axisRecord)
  // The ticks do follow the window. They are counted from the start of the extent, so they stay on
  // the same days while the chart is panned, and marks and labels share one list.
  const ticks = dayTickValues(visibleDataSpan(record, axisRecord, window, run.market), tickCount, min, run.market)
  const style = chartAxisStyle(preferences, 10)
  return {
    type: 'time',
    min: min ?? undefined,
    max: max ?? undefined,
    minInterval: DAY_MS,
    axisLine: style.axisLine,
    axisTick: { show: false, customValues: ticks },
    axisLabel: {
      ...style.axisLabel,
      customValues: ticks,
      ...NON_OVERLAPPING_LABELS,
      showMinLabel: true,
      showMaxLabel: true,
      alignMinLabel: 'left',
      alignMaxLabel: 'right',
      // The day is the market's own, so the chart's useUTC setting does not decide which date is
      // shown.
      formatter: (time: number) => marketDayKey(time, run.market).replaceAll('-', '/'),
    },
    axisPointer: {
      label: { formatter: ({ value }: { value: number }) => formatMarketDateTime(value, run.market, locale) },
    },
  }
}

/**
 * A domain fixes both ends of the axis. Without one ECharts picks the range, and scale lets it
 * leave out zero, which would flatten a curve far above it.
 */
function valueAxis(preferences: ChartPreferences, domain: Domain | null, formatter: (value: number) => string) {
  const { axisLabel, splitLine } = chartValueAxisStyle(preferences, 10)
  return {
    type: 'value',
    scale: true,
    ...axisBounds(domain),
    axisLine: { show: false },
    axisTick: { show: false },
    axisLabel: { ...axisLabel, margin: 5, formatter },
    splitLine: { ...splitLine, lineStyle: { ...splitLine.lineStyle, opacity: 0.65 } },
  }
}

/**
 * The inside component and the slider share their limits and window, so both ways of zooming
 * behave alike. filterMode "none" keeps the points outside the window, so lines run on to its
 * edges. A window with an unknown end is not passed on at all.
 */
function zoomComponents({ run, axisRecord, preferences }: EquityChartInput, [startValue, endValue]: TimeSpan) {
  const [first, last] = chartExtent(axisRecord)
  // With fewer than two trading days there is nothing to zoom to, so minSpan 100 and zoomLock hold
  // the full range.
  const zoomable = tradingDayAnchors(axisRecord, run.market).length >= 2
  // The window can shrink to one day, or to the whole extent if that is shorter: a chart of six
  // hours has a minimum of six hours.
  const common = {
    filterMode: 'none',
    minValueSpan: first === null || last === null ? DAY_MS : Math.min(DAY_MS, last - first),
    minSpan: zoomable ? 0 : 100,
    maxSpan: 100,
    zoomLock: !zoomable,
    ...(startValue !== null && endValue !== null && { startValue, endValue }),
  }
  // The wheel zooms and dragging pans; the wheel never pans.
  const gestures = {
    zoomOnMouseWheel: zoomable,
    moveOnMouseMove: zoomable,
    moveOnMouseWheel: false,
    preventDefaultMouseMove: true,
  }
  return [
    { id: EQUITY_INSIDE_ID, type: 'inside', ...common, ...gestures },
    { id: EQUITY_SLIDER_ID, ...chartZoomSlider(preferences, INSETS), ...common },
  ]
}

/**
 * Wrapping and scrolling let long content fit the maximum size that containedTooltipPosition sets
 * on the element. Without a transition the box moves at once with the pointer.
 */
const CONTAINED_TOOLTIP = {
  className: 'strategy-equity-tooltip-floating',
  transitionDuration: 0,
  extraCssText: 'white-space:normal;overflow:auto;',
  position: (
    point: number[],
    _items: unknown,
    element: HTMLElement,
    _rect: unknown,
    size: Parameters<typeof containedTooltipPosition>[2],
  ) => containedTooltipPosition(point, element, size),
}

export function equityChartOption(given: EquityChartInput): ChartOption {
  // An exported image leaves out the reader's zoom and turns on both curves, whichever are hidden
  // on screen. Everything below must therefore read input, not given.
  const input = given.exportMode ? { ...given, range: {}, shown: { strategy: true, benchmark: true } } : given
  const { run, record, shown, preferences, locale, exportMode } = input
  const window = requestedWindow(input.axisRecord, input.range)
  // The domains need the window, and the unit's digits need the left domain, so this order
  // matters.
  const domains = equityAxisDomains(run, record, window, shown)
  const unit = equityAxisUnit(run.market, locale, domains.left)
  const initial = initialBalanceOf(run)
  // Without a usable initial balance there is no return to show, so the labels of the right axis
  // read as missing.
  const returnLabel = (percent: number) =>
    initial === null ? MISSING : formatPercentValue(percent, returnAxisDigits(domains.right), locale)

  // Null tells the tooltip that the curve is hidden. The line series itself stays in the option
  // with no points, whereas a missing benchmark drops its series.
  const strategy = shown.strategy ? curvePoints(record?.points) : null
  const index = shown.benchmark ? benchmarkSeriesOf(run, record) : null
  const benchmark = index && { label: benchmarkLabel(index.symbol, locale), points: index.points }
  const ink = preferences.foreground || '#0a0a0a'
  const series = [
    {
      ...lineSeries('strategy-equity-line', textForLocale(EQUITY_LABEL, locale), strategy ?? [], ink, window),
      areaStyle: { color: chartAreaGradient(ink) },
    },
    ...markerSeries(input),
    ...(benchmark
      ? [lineSeries('strategy-equity-benchmark', benchmark.label, benchmark.points, BENCHMARK_COLOR, window)]
      : []),
  ]

  // Its font size also sets the top of the grid, so the plot moves down as the titles grow.
  const labelStyle = chartTextStyle(preferences, 10, preferences.mutedForeground)
  const title = { top: 12, padding: 0, textStyle: { ...labelStyle, fontWeight: 'normal' } }
  // The curves are drawn against the left axis; the right axis is a second scale for the same
  // heights. It aligns its ticks with the left one and hides its split lines, which would
  // otherwise double the grid.
  return {
    animation: false,
    useUTC: true,
    textStyle: chartTextStyle(preferences, 12, preferences.foreground),
    title: [
      { ...title, left: INSETS.left, text: unit.title },
      { ...title, right: INSETS.right, text: textForLocale(['收益率', '報酬率', 'Return (%)'], locale) },
    ],
    grid: { ...INSETS, top: labelStyle.fontSize + 20, bottom: 28, outerBounds: { ...INSETS, top: 0, bottom: 28 } },
    xAxis: timeAxis(input, window),
    yAxis: [
      { ...valueAxis(preferences, domains.left, unit.label), splitNumber: EQUITY_SPLITS },
      { ...valueAxis(preferences, domains.right, returnLabel), alignTicks: true, splitLine: { show: false } },
    ],
    series: series.map((one) => ({ ...one, silent: !!exportMode })),
    ...(!exportMode && {
      dataZoom: zoomComponents(input, window),
      tooltip: {
        ...chartTooltipStyle(preferences),
        trigger: 'axis',
        axisPointer: { type: 'line', lineStyle: { color: preferences.mutedForeground || undefined, opacity: 0.45 } },
        formatter: equityTooltipFormatter({ record, market: run.market, locale, initial, strategy, benchmark }),
        ...(input.containedTooltip ? CONTAINED_TOOLTIP : { confine: true, appendTo: 'body' }),
      },
    }),
  }
}
