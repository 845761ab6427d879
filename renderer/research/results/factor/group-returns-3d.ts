/*
 * Builds the chart option for a 3D bar view of grouped returns, with dates along x, groups along y
 * and the return as bar height. Each bar is a triple of day index, group index and value, and that
 * triple ties the parts together: the colour map reads its second place, the hover label its
 * third, and the tooltip uses the first two to look up the date and the group name again. The
 * order of the dates and series must therefore stay fixed while an option is in use. The group
 * names on the axis and in the tooltip come from one helper, so they agree.
 */
import { formatDecimal } from '@/renderer/research/foundation/amounts/rounding'
import {
  chartAxisStyle,
  chartTextStyle,
  chartTooltipStyle,
  type ChartOption,
} from '@/renderer/research/foundation/charts/chart-style'
import type { ChartPreferences } from '@/renderer/research/foundation/charts/preferences'
import type { Translate } from '@/renderer/research/foundation/i18n'
import { ownEntry } from '@/renderer/utils/values'
import { groupNumberOf, PORTFOLIO_LABELS, seriesValues, type FactorChartData } from '../charts/factor-chart-data'
import { asRecord } from '../records/readers'
import { translatorFor } from '../records/text'
import { escapeHtml } from '@/common/html'

/**
 * Compared with the number of dates, not of bars: 120 dates keep the bevel, 121 lose it.
 */
const MAX_BEVELLED_DAYS = 120
/**
 * Chosen by group index and reused in a circle, so a ninth group (index 8, 8 % 8 = 0) has the
 * colour of the first.
 */
const GROUP_3D_PALETTE = ['#E06A82', '#5BD0A0', '#5BA9F6', '#F5D74E', '#7C5BD0', '#5BD0CB', '#F59E5B', '#D0915B']

const percent = (value: unknown) => formatDecimal(value, { percent: true })

/** The lowest value would be drawn over the first date. */
const valueLabel = (value: number, index: number) => (index === 0 ? '' : percent(value))

/** Worded more tightly than the legends and the group table, to fit along the depth axis. */
function chartGroupLabel(name: unknown, index: number, t: Translate): string {
  // Only an empty name takes its number from the position. A name without a number goes on to the
  // label table, and failing that is shown as it is.
  const number = name ? groupNumberOf(name) : index + 1
  if (number) return t(`第${number}组`, `第 ${number} 組`, `Group ${number}`)
  const label = ownEntry(PORTFOLIO_LABELS, name)
  return label ? t(...label) : String(name)
}

/**
 * Returns an HTML string, or an empty one when the hovered item does not carry whole day and group
 * indices.
 */
function groupReturns3dTooltip(chart: FactorChartData, item: unknown, t: Translate): string {
  // Accepts a single item as well as a list of items, of which the first counts.
  const { value } = asRecord([item].flat()[0])
  if (!Array.isArray(value) || !Number.isInteger(value[0]) || !Number.isInteger(value[1])) return ''
  const [day, group, gain] = value as [number, number, unknown]
  const label = chartGroupLabel(chart.series[group]?.name, group, t)
  // The chart inserts this string as HTML, so date and label are escaped separately and only the
  // line break stays markup.
  return `${escapeHtml(chart.dates[day] ?? '')}<br>${escapeHtml(label + t('：', '：', ': ') + percent(gain))}`
}

/**
 * Null values get no bar, but the day index is counted before they are dropped, so the remaining
 * bars stay at their own dates.
 */
export function groupReturns3dOption(
  chart: FactorChartData,
  preferences: ChartPreferences,
  locale = 'zh-CN',
): ChartOption {
  const t = translatorFor(locale)
  const lastDay = chart.dates.length - 1
  // Aims at about five steps between labels. Without dates lastDay is -1, and the lower bound
  // keeps the step at 1, so the remainder below never divides by zero.
  const labelStep = Math.max(1, Math.ceil(lastDay / 5))
  const style = chartAxisStyle(preferences, 9)
  // Labels passed in are spread last and so win over the shared axis style.
  const axis = (labels: object = {}) => ({
    ...style,
    name: '',
    nameTextStyle: chartTextStyle(preferences, 10, preferences.mutedForeground),
    axisLabel: { ...style.axisLabel, ...labels },
  })

  return {
    animation: false,
    textStyle: chartTextStyle(preferences, 12, preferences.foreground),
    tooltip: {
      ...chartTooltipStyle(preferences),
      trigger: 'item',
      confine: true,
      formatter: (item: unknown) => groupReturns3dTooltip(chart, item, t),
    },
    visualMap: {
      show: false,
      type: 'piecewise',
      dimension: 1,
      pieces: chart.series.map((_, value) => ({ value, color: GROUP_3D_PALETTE[value % GROUP_3D_PALETTE.length] })),
    },
    grid3D: {
      boxWidth: 220,
      boxDepth: 100,
      boxHeight: 80,
      // The camera aims a little to the right, which leaves room for long group names.
      viewControl: { center: [15, 0, -13], distance: 280, alpha: 25, beta: 40, autoRotate: false },
      light: { main: { intensity: 1, shadow: false }, ambient: { intensity: 0.4 } },
      axisPointer: { lineStyle: { color: preferences.mutedForeground || undefined } },
    },
    xAxis3D: {
      ...axis({
        // First and last day are labelled whatever the step, and a regular label too close to the
        // last is left out. With 24 dates lastDay is 23 and the step 5: labels stand at 0, 5, 10,
        // 15 and 23, while 20 is dropped because 23 - 20 is less than 5.
        interval: (day: number) =>
          day === 0 || day === lastDay || (day % labelStep === 0 && lastDay - day >= labelStep),
        // Both 20240315 and 2024-03-15 become 03-15. The groups of the alternative that did not
        // match are replaced by nothing, so one replacement serves both forms, and other text
        // passes unchanged.
        formatter: (date: string) => date.replace(/^\d{4}(\d{2})(\d{2})$|^\d{4}-(\d{2})-(\d{2}).*/, '$1$3-$2$4'),
      }),
      type: 'category',
      data: chart.dates.map((date) => String(date).slice(0, 10)),
    },
    yAxis3D: {
      ...axis(),
      type: 'category',
      data: chart.series.map(({ name }, index) => chartGroupLabel(name, index, t)),
    },
    zAxis3D: { ...axis({ formatter: valueLabel }), type: 'value', axisPointer: { label: { formatter: percent } } },
    series: [
      {
        type: 'bar3D',
        shading: 'lambert',
        // A bevel is invisible on thin bars, yet multiplies the triangles by eleven.
        bevelSize: chart.dates.length > MAX_BEVELLED_DAYS ? 0 : 0.08,
        itemStyle: { opacity: 0.78 },
        emphasis: { label: { show: true, formatter: ({ value }: { value: number[] }) => percent(value[2]) } },
        data: chart.series.flatMap((series, group) =>
          seriesValues(series).flatMap((value, day) => (value === null ? [] : [[day, group, value]])),
        ),
      },
    ],
  }
}
