import type { PlainObject } from '../records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import type { ChartPreferences } from './preferences'

/** A whole ECharts option. */
export type ChartOption = PlainObject

export const chartTextStyle = ({ fontFamily, fontScale }: ChartPreferences, size: number, color?: string) => ({
  fontFamily,
  fontSize: size * fontScale,
  ...(color && { color }),
})

export function chartAxisStyle(preferences: ChartPreferences, size: number) {
  const line = { lineStyle: { color: preferences.border } }
  return {
    axisLabel: chartTextStyle(preferences, size, preferences.mutedForeground),
    ...(preferences.border && { axisLine: line, splitLine: line }),
  }
}

/**
 * Padding keeps the labels apart, and only counts when they have a background. With a text margin, ECharts may hide the
 * last label instead of its neighbour.
 */
export const NON_OVERLAPPING_LABELS = {
  hideOverlap: true,
  textMargin: 0,
  padding: [0, 3],
  backgroundColor: 'transparent',
}

/** With more points in view, smoothing cannot be seen but doubles the time to paint a line. */
export const MAX_SMOOTHED_POINTS = 500

/** An axis fitted to its data ends on odd values, which get neither a label nor a line. */
export function chartValueAxisStyle(preferences: ChartPreferences, size: number) {
  const style = chartAxisStyle(preferences, size)
  return {
    ...style,
    axisLabel: { ...style.axisLabel, showMinLabel: false, showMaxLabel: false },
    splitLine: { ...style.splitLine, showMinLine: false, showMaxLine: false },
  }
}

export const chartTooltipStyle = (preferences: ChartPreferences, size = 12) => ({
  textStyle: chartTextStyle(preferences, size, preferences.foreground),
  ...(preferences.card && { backgroundColor: preferences.card }),
  ...(preferences.border && { borderColor: preferences.border, borderWidth: 1 }),
})

export const chartGridInsets = (hasLongLabels: boolean) =>
  hasLongLabels ? { left: 28, right: 56 } : { left: 20, right: 32 }

/** The thin zoom bar under a plot. It has no handles of its own: `ChartZoomOverlay` draws them. */
export const chartZoomSlider = ({ border }: ChartPreferences, insets: { left: number; right: number }) => ({
  type: 'slider',
  ...insets,
  width: 'auto',
  bottom: 0,
  height: 8,
  showDetail: false,
  showDataShadow: false,
  brushSelect: false,
  borderColor: 'transparent',
  borderRadius: 4,
  handleSize: 0,
  ...(border && { backgroundColor: 'rgba(128, 128, 128, 0.1)', fillerColor: border }),
})

function withAlpha(color: string, alphaByte: number): string {
  if (/^#[\da-f]{6}$/i.test(color)) return color + alphaByte.toString(16).padStart(2, '0')
  return color.replace(/^rgb\((.+)\)$/, `rgba($1, ${alphaByte / 255})`)
}

export const chartVerticalGradient = (color: string, topAlphaByte: number, bottomAlphaByte: number) => ({
  type: 'linear',
  x: 0,
  y: 0,
  x2: 0,
  y2: 1,
  colorStops: [
    { offset: 0, color: withAlpha(color, topAlphaByte) },
    { offset: 1, color: withAlpha(color, bottomAlphaByte) },
  ],
})

export const chartAreaGradient = (color: string) => chartVerticalGradient(color, 0x24, 0x00)

/** The number in a datum, which may be wrapped in a `{ value }` record or be the last element of an array. */
export function chartValue(datum: unknown): number | null {
  if (Array.isArray(datum)) return chartValue(datum.at(-1))
  if (isRecord(datum)) return chartValue(datum.value)
  const value = typeof datum === 'string' && datum.trim() !== '' ? Number(datum) : datum
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

/** Series settings for a long line. ECharts inspects every item of a plain list at each redraw, but not a typed array. */
export function packedPoints(points: readonly { x: number; y: number | null }[]) {
  const data = new Float64Array(points.length * 2)
  points.forEach(({ x, y }, index) => {
    data[index * 2] = x
    data[index * 2 + 1] = y ?? NaN
  })
  return { dimensions: ['x', 'y'], encode: { x: 0, y: 1 }, data }
}
