import { escapeHtml } from '@/common/html'
import { formatFixed } from '../formats'
import { isFiniteNumber } from '@/renderer/utils/values'
import { equityAxisRange, type EquitySeries } from './equity-series'

interface TooltipEntry {
  axisValueLabel: string
  marker: string
  value?: number | null
}

/** The tooltip is HTML, and its label comes from the backend. */
const tooltipHtml = (entries: TooltipEntry[]) =>
  [
    escapeHtml(entries[0]?.axisValueLabel ?? ''),
    ...entries.map(({ marker, value }) => marker + formatFixed(value)),
  ].join('<br>')

/** `token` resolves a design token: a canvas cannot read CSS variables. */
export function equityOption(series: EquitySeries, token: (name: string) => string) {
  const line = token('--rise')
  const last = series.labels.length - 1
  const axisLabel = { color: token('--chart-tick'), fontSize: 11, hideOverlap: true }
  const fade = [
    { offset: 0, color: `${line}40` },
    { offset: 1, color: `${line}00` },
  ]
  return {
    animation: false,
    backgroundColor: 'transparent',
    textStyle: { fontFamily: token('--font') },
    grid: { left: 16, right: 16, top: 8, bottom: 4, outerBoundsMode: 'same', outerBoundsContain: 'axisLabel' },
    tooltip: {
      trigger: 'axis',
      confine: true,
      backgroundColor: token('--surface-2'),
      borderColor: token('--line-2'),
      textStyle: { color: token('--text-1'), fontSize: 12 },
      formatter: tooltipHtml,
    },
    xAxis: {
      type: 'category',
      data: series.labels,
      boundaryGap: false,
      axisTick: { show: false },
      axisLine: { lineStyle: { color: token('--chart-axis') } },
      axisLabel: {
        ...axisLabel,
        // Only these, aligned to the ends: a label centred near the end would push the line away from the frame.
        interval: (index: number) => index === 0 || index === Math.floor(last / 2) || index === last,
        alignMinLabel: 'left',
        alignMaxLabel: 'right',
        // A minute's label goes without its year, so that all three fit beside the open agent panel.
        formatter: (label: string) => (label.length > 'YYYY-MM-DD'.length ? label.slice('YYYY-'.length) : label),
      },
    },
    yAxis: {
      type: 'value',
      ...equityAxisRange(series),
      axisLabel: { ...axisLabel, formatter: (value: number) => (isFiniteNumber(value) ? value.toFixed(2) : '') },
      splitLine: { lineStyle: { type: 'dashed', color: token('--chart-grid') } },
    },
    series: [
      {
        type: 'line',
        data: series.values,
        smooth: true,
        // A line needs two points.
        showSymbol: series.values.length === 1,
        color: line,
        lineStyle: { width: 1.5 },
        areaStyle: { color: { type: 'linear', x: 0, y: 0, x2: 0, y2: 1, colorStops: fade } },
      },
    ],
  }
}
