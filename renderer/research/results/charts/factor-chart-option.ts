/*
 * Builds the ECharts option for a factor chart from its data, its type and the display
 * preferences. categoryAxisOf settles how categories are read and whether zooming makes sense,
 * seriesOptions turns each series into bars or a line, and valueFormats picks the number formats
 * by chart key. The series and the value axes are built separately but must agree: an
 * `ic-sequence` chart has a second axis on the right, and other types have one.
 */
import { formatDecimal } from '@/renderer/research/foundation/amounts/rounding'
import {
  chartAreaGradient,
  chartAxisStyle,
  chartGridInsets,
  chartTextStyle,
  chartTooltipStyle,
  chartValue,
  chartValueAxisStyle,
  chartVerticalGradient,
  chartZoomSlider,
  NON_OVERLAPPING_LABELS,
} from '@/renderer/research/foundation/charts/chart-style'
import { readChartPreferences, type ChartPreferences } from '@/renderer/research/foundation/charts/preferences'
import { categoryText, dateLabelFilter, dateOrCategoryText } from './date-axis'
import { categoryAxisOf, seriesValues, type FactorChartData, type FactorChartType } from './factor-chart-data'

export const FACTOR_CHART_PALETTE = [
  '#5BA9F6',
  '#5BD0A0',
  '#F5D74E',
  '#E06A82',
  '#7C5BD0',
  '#5BD0CB',
  '#F59E5B',
  '#D0915B',
]
export const FACTOR_SLIDER_ID = 'yune-factor-slider'

const POSITIVE_COLOR = '#E06A82'
const POSITIVE_FILL = chartVerticalGradient(POSITIVE_COLOR, 0xf2, 0x30)
/**
 * The two figures are in reverse order to those of POSITIVE_FILL, because negative bars hang down
 * from zero.
 */
const NEGATIVE_FILL = chartVerticalGradient('#5BD0A0', 0x30, 0xf2)
/**
 * These keys affect two things: the number formats, and whether the category axis leaves a gap at
 * its ends.
 */
const CUMULATIVE_KEYS = ['return_chart', 'excess_chart']

interface FactorChartInput {
  chart: FactorChartData
  chartType: FactorChartType
  seriesLabel: (name: unknown, index: number) => string
  colors: readonly string[]
}

/**
 * A gap counts as 0 and so takes the positive fill.
 */
const signedFill = ({ value }: { value: unknown }) => ((chartValue(value) ?? 0) < 0 ? NEGATIVE_FILL : POSITIVE_FILL)

function seriesOptions({ chart, chartType, seriesLabel, colors }: FactorChartInput, preferences: ChartPreferences) {
  // Has to match the number of entries in `yAxis` in factorChartOption.
  const axisCount = chartType === 'ic-sequence' ? 2 : 1
  return chart.series.map((series, index) => {
    const data = seriesValues(series)
    // The first series of an `ic-sequence` chart becomes signed bars, and the later ones become
    // lines that default to the right axis.
    const isCumulativeIc = chartType === 'ic-sequence' && index > 0
    const isBound = chartType === 'autocorr' && index > 0
    const isSigned =
      (chartType === 'ic-sequence' && index === 0) || (chartType === 'bar' && chart.key.includes('_decay'))
    // The colours repeat when there are more series than entries, so the list must not be empty.
    const paletteColor = colors[index % colors.length]
    const ownColor = isSigned ? POSITIVE_COLOR : paletteColor
    const color = (isBound && preferences.mutedForeground) || ownColor
    // ECharts throws on a series whose axis does not exist.
    const ownAxis = [0, 1].slice(0, axisCount).find((axis) => axis === series.yAxisIndex)
    // A valid axis of the series itself wins, even axis 0, which `||` would discard. Otherwise
    // cumulative lines go to axis 1 and the rest to axis 0.
    const common = { name: seriesLabel(series.name, index), data, color, yAxisIndex: ownAxis ?? Number(isCumulativeIc) }

    // Signed series must be caught here, because the first one of an `ic-sequence` chart would
    // otherwise be drawn as a line.
    if (isSigned || chartType === 'bar' || chartType === 'histogram') {
      return {
        ...common,
        type: 'bar',
        smooth: false,
        barWidth: chartType === 'histogram' ? '98%' : '60%',
        // Bars this wide only fit when the series share their slot.
        barGap: '-100%',
        itemStyle: { color: isSigned ? signedFill : chartVerticalGradient(color, 0xe6, 0x24) },
      }
    }
    // A line needs two points to be visible, so a series with one value among gaps gets a symbol
    // instead.
    const isLonePoint = data.filter((value) => value !== null).length === 1
    return {
      ...common,
      type: 'line',
      smooth: chartType === 'line',
      showSymbol: !isBound && (chartType === 'autocorr' || isCumulativeIc || isLonePoint),
      symbolSize: 5,
      lineStyle: { color, width: isBound ? 1 : 2, type: isBound ? 'dashed' : 'solid' },
      ...(chartType === 'line' && { areaStyle: { color: chartAreaGradient(color) } }),
    }
  })
}

function valueFormats(key: string) {
  if (!CUMULATIVE_KEYS.includes(key)) {
    const format = (value: unknown) => formatDecimal(chartValue(value), { percent: key === 'simple_return_chart' })
    return { tooltip: format, axis: format }
  }
  // Tooltips keep four decimals while the axis saves room: 1.25 keeps two decimals there, and 250
  // has none.
  return {
    tooltip: (value: unknown) => formatDecimal(chartValue(value), { fractionDigits: 4 }),
    axis: (value: number) => formatDecimal(value, { fractionDigits: Math.abs(value) >= 100 ? 0 : 2 }),
  }
}

export function factorChartOption(input: FactorChartInput, preferences = readChartPreferences()) {
  const { chart, chartType, colors } = input
  const { readsDates, dated, repeatsDates, zoomable } = categoryAxisOf(chart)
  const categories = chart.dates.map(String)
  // This depends on `readsDates` and not on `dated`, so one category that is not a date does not
  // stop the others from being shown as dates.
  const labelOf = readsDates ? dateOrCategoryText : categoryText
  const insets = chartGridInsets(categories.some((category) => labelOf(category).length > 12))
  // `filterMode: 'none'` keeps points outside the window, so lines still run to its edges. A span
  // of 1 leaves at least two neighbouring categories in view, and a chart with fewer than two is
  // locked to the full range.
  const zoom = { filterMode: 'none', ...(zoomable ? { minValueSpan: 1 } : { start: 0, end: 100 }), zoomLock: !zoomable }
  const formats = valueFormats(chart.key)
  const axisStyle = chartAxisStyle(preferences, 10)
  const valueStyle = chartValueAxisStyle(preferences, 10)
  // With `scale` the axis need not include zero, so small movements far from zero remain visible.
  const valueAxis = (formatter: (value: number) => string) => ({
    ...valueStyle,
    type: 'value',
    scale: true,
    axisLabel: { ...valueStyle.axisLabel, formatter },
  })
  const rightAxis = { ...valueAxis((value) => formatDecimal(value)), position: 'right', splitLine: { show: false } }

  // Both zooms share the same limits, so dragging inside the chart and moving the slider obey the
  // same rules. The date filter replaces the plain formatter only where dates repeat, and the axis
  // pointer keeps using `labelOf`, so it can name a category whose axis label is blank.
  return {
    animation: false,
    color: colors,
    textStyle: chartTextStyle(preferences, 12, preferences.foreground),
    legend: { show: false },
    tooltip: { ...chartTooltipStyle(preferences), trigger: 'axis', confine: true, valueFormatter: formats.tooltip },
    grid: { ...insets, top: 12, bottom: 28, outerBoundsMode: 'same', outerBoundsContain: 'axisLabel' },
    dataZoom: [
      { id: 'yune-factor-inside', type: 'inside', ...zoom },
      { id: FACTOR_SLIDER_ID, ...chartZoomSlider(preferences, insets), ...zoom },
    ],
    xAxis: {
      ...axisStyle,
      type: 'category',
      data: categories,
      boundaryGap: !CUMULATIVE_KEYS.includes(chart.key),
      axisLabel: {
        ...axisStyle.axisLabel,
        ...NON_OVERLAPPING_LABELS,
        ...(zoomable && { showMinLabel: true, showMaxLabel: true }),
        ...(dated && { interval: 'auto' }),
        formatter: repeatsDates ? dateLabelFilter(categories) : labelOf,
      },
      axisPointer: { label: { formatter: ({ value }: { value: unknown }) => labelOf(value) } },
    },
    yAxis: [valueAxis(formats.axis), ...(chartType === 'ic-sequence' ? [rightAxis] : [])],
    series: seriesOptions(input, preferences),
  }
}
