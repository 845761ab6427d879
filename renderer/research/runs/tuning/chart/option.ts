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

const PLAIN: ChartPreferences = {
  fontFamily: 'sans-serif',
  fontSizePx: 16,
  fontScale: 1,
  foreground: '',
  mutedForeground: '',
  card: '',
  border: '',
}

function lineSeries(curve: CandidateCurve, positions: Map<string, number>, highlightedId: string | undefined) {
  const color = hslWithCommas(curve.color)
  const isHighlighted = curve.id === highlightedId
  const isFaded = highlightedId !== undefined && !isHighlighted
  let opacity = 0.84
  if (isHighlighted) opacity = 1
  if (isFaded) opacity = 0.12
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
    lineStyle: { color, width: isHighlighted ? 3 : 2, opacity },
    itemStyle: { color, opacity: isFaded ? 0.12 : 1 },
    emphasis: { focus: 'series', lineStyle: { width: 3.2, opacity: 1 } },
    blur: { lineStyle: { opacity: isFaded ? 0.12 : 0.24 }, itemStyle: { opacity: isFaded ? 0.12 : 0.4 } },
  }
}

const fixedInterval = (step: number) => ({ interval: step, minInterval: step, maxInterval: step })

/** The chart over its whole range; `withZoomWindow` narrows it. */
export function tuningChartOption(
  curves: readonly CandidateCurve[],
  highlightedId?: string,
  preferences = PLAIN,
  paramsById: Readonly<Record<string, string>> = {},
  originLabel = ORIGIN_LABEL,
  {
    formatValue,
    formatCategory = tuningCategoryLabel,
  }: { formatValue?: (value: number) => string; formatCategory?: (value: unknown) => string } = {},
) {
  const categories = tuningCategories(curves, originLabel)
  const positions = positionsOf(categories)
  const insets = chartGridInsets(false)
  const xStyle = chartAxisStyle(preferences, 10)
  const yStyle = chartValueAxisStyle(preferences, 10)

  return {
    animation: false,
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
        formatValue: formatValue ?? ((value) => formatTuningMetric(value, true)),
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
    series: curves.map((curve) => lineSeries(curve, positions, highlightedId)),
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
  const range = tuningVisibleYRange(curves, categories, window)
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
