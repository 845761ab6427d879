/*
 * Builds the ECharts option of the tuning chart, with one line for each candidate over a numeric x
 * axis of date positions. `tuningChartOption` does the costly part once: categories, point data
 * and the tooltip's parameter texts. `withZoomWindow` then takes that option, the same curves and
 * a window, and replaces only what depends on the window. Positions and labels come from the axes
 * module, so the series, the ticks and the tooltip must all rest on the same categories.
 */
import {
  chartAxisStyle,
  chartGridInsets,
  chartTextStyle,
  chartTooltipStyle,
  chartValueAxisStyle,
  chartZoomSlider,
  MAX_SMOOTHED_POINTS,
  packedPoints,
} from '@/renderer/research/foundation/charts/chart-style'
import { withoutZeroSign } from '@/renderer/utils/shown-figures'
import type { ChartPreferences } from '@/renderer/research/foundation/charts/preferences'
import { FULL_WINDOW, type ZoomWindow } from '@/renderer/research/foundation/charts/zoom-window'
import type { CandidateCurve } from '../records/curves'
import { formatTuningMetric } from '../records/metrics'
import {
  ORIGIN_LABEL,
  plottedPoints,
  positionsOf,
  tuningAxisLabelFormatter,
  tuningCategories,
  tuningCategoryLabel,
  tuningLabelStep,
  tuningValueAxisLabel,
  tuningVisibleYRange,
} from './axes'
import { hslWithCommas, tuningTooltipFormatter } from './tooltip'

export const TUNING_SLIDER_ID = 'yune-tuning-slider'

/**
 * The colours are empty, and where one goes straight into a style below, `|| undefined` turns the
 * empty text into no setting, which leaves ECharts its default.
 */
const PLAIN: ChartPreferences = {
  fontFamily: 'sans-serif',
  fontSizePx: 16,
  fontScale: 1,
  foreground: '',
  mutedForeground: '',
  card: '',
  border: '',
}

/** The lines have a canvas of their own, which TuningChart.vue fades as a whole while one of them is highlighted. */
const LINES_LAYER = 1

/** With more curves, a dot on each of them at the pointed date would take long to draw and hide the lines. */
const MOST_DOTTED_CURVES = 50

function lineSeries(curve: CandidateCurve, positions: Map<string, number>) {
  // Curve colours may come in the blank-separated form, which has to be rewritten before ECharts
  // parses it.
  const color = hslWithCommas(curve.color)
  // Smoothing is dropped for curves longer than `MAX_SMOOTHED_POINTS`. The limit counts the
  // curve's own points, without the origin that `plottedPoints` puts in front.
  return {
    id: curve.id,
    name: curve.label,
    type: 'line',
    smooth: curve.points.length <= MAX_SMOOTHED_POINTS,
    connectNulls: false,
    showSymbol: false,
    symbol: 'circle',
    symbolSize: 5,
    ...packedPoints(plottedPoints(curve, positions)),
    lineStyle: { color, width: 2, opacity: 0.84 },
    itemStyle: { color },
    emphasis: { lineStyle: { width: 3, opacity: 1 } },
    zlevel: LINES_LAYER,
  }
}

/**
 * A value axis picks its own round tick distance. Giving all three settings the same number leaves
 * it no choice, so ticks fall on whole positions.
 */
const fixedInterval = (step: number) => ({ interval: step, minInterval: step, maxInterval: step })

/** The chart over its whole range; `withZoomWindow` narrows it. */
export function tuningChartOption(
  curves: readonly CandidateCurve[],
  preferences = PLAIN,
  paramsById: Readonly<Record<string, string>> = {},
  originLabel = ORIGIN_LABEL,
  {
    formatValue,
    formatCategory = tuningCategoryLabel,
  }: { formatValue?: (value: number) => string; formatCategory?: (value: unknown) => string } = {},
) {
  // Without any points the origin is the only category. The axis maximum is therefore held at 1 or
  // more below, since a range from 0 to 0 would have no width.
  const categories = tuningCategories(curves, originLabel)
  const positions = positionsOf(categories)
  const insets = chartGridInsets(false)
  const xStyle = chartAxisStyle(preferences, 10)
  const yStyle = chartValueAxisStyle(preferences, 10)

  // `filterMode: 'none'` keeps points outside the window in the data, so a line runs on to the
  // edge of the plot when zoomed instead of ending at its last visible point. The inside zoom
  // stops at a span of one position, the slider at one percent. Up to 50 curves the pointer also
  // emphasises the points at its date; from 51 on it shows only its line.
  return {
    animation: false,
    // A highlighted line is drawn above the others, which stay as they are: thousands take a second to draw.
    hoverLayerThreshold: 0,
    backgroundColor: 'transparent',
    textStyle: chartTextStyle(preferences, 12, preferences.foreground),
    grid: { ...insets, top: 10, bottom: 42, containLabel: true },
    dataZoom: [
      { id: 'yune-tuning-inside', type: 'inside', filterMode: 'none', minValueSpan: 1 },
      { id: TUNING_SLIDER_ID, ...chartZoomSlider(preferences, insets), filterMode: 'none', minSpan: 1 },
    ],
    tooltip: {
      ...chartTooltipStyle(preferences),
      trigger: 'axis',
      appendToBody: true,
      confine: false,
      axisPointer: { type: 'line', lineStyle: { color: preferences.mutedForeground || undefined, opacity: 0.45 } },
      formatter: tuningTooltipFormatter({
        curves,
        categories,
        paramsById,
        formatCategory,
        formatValue: formatValue ?? ((value) => withoutZeroSign(formatTuningMetric(value, true))),
      }),
    },
    xAxis: {
      ...xStyle,
      ...fixedInterval(tuningLabelStep(categories, FULL_WINDOW)),
      type: 'value',
      min: 0,
      max: Math.max(1, categories.length - 1),
      splitNumber: 6,
      axisTick: { show: false },
      splitLine: { show: false },
      axisLine: { ...xStyle.axisLine, onZero: false },
      axisLabel: {
        ...xStyle.axisLabel,
        // The first label has two lines.
        lineHeight: 1.4 * xStyle.axisLabel.fontSize,
        hideOverlap: true,
        showMinLabel: true,
        showMaxLabel: true,
        alignMinLabel: 'left',
        alignMaxLabel: 'right',
        formatter: tuningAxisLabelFormatter(categories, FULL_WINDOW, originLabel, formatCategory),
      },
      axisPointer: {
        zlevel: LINES_LAYER,
        triggerEmphasis: curves.length <= MOST_DOTTED_CURVES,
        label: { formatter: ({ value }: { value: number }) => formatCategory(categories[Math.round(value)]) },
      },
    },
    yAxis: {
      type: 'value',
      scale: true,
      axisLine: { show: false },
      axisTick: { show: false },
      splitLine: { ...yStyle.splitLine, lineStyle: { color: preferences.border || undefined, opacity: 0.8 } },
      axisLabel: { ...yStyle.axisLabel, formatter: (value: number) => tuningValueAxisLabel(value, formatValue) },
    },
    series: curves.map((curve) => lineSeries(curve, positions)),
  }
}

/** Fits the y axis and the date labels to the window. The series are shared, so a zoom step rebuilds none of them. */
export function withZoomWindow(
  option: ReturnType<typeof tuningChartOption>,
  curves: readonly CandidateCurve[],
  window: ZoomWindow,
) {
  const categories = tuningCategories(curves)
  const [start, end] = window
  // Must be given the curves the option was built from; others would yield a y range that does not
  // match the lines drawn.
  const range = tuningVisibleYRange(curves, categories, window)
  // The input option is not changed, as each altered level is a fresh object. For 41 categories
  // and the window [25, 75] the tick step goes from 7 to 4. If there is no range, the spread adds
  // nothing and the y axis goes on fitting itself through `scale: true`.
  return {
    ...option,
    dataZoom: option.dataZoom.map((zoom) => ({ ...zoom, start, end })),
    xAxis: {
      ...option.xAxis,
      ...fixedInterval(tuningLabelStep(categories, window)),
      axisLabel: { ...option.xAxis.axisLabel, formatter: tuningAxisLabelFormatter(categories, window) },
    },
    yAxis: { ...option.yAxis, ...(range && { min: range[0], max: range[1] }) },
  }
}
