/*
 * Does the arithmetic of the tuning chart's axes: which dates exist, where each lies, which ticks
 * get a label and which y range fits. Dates become whole positions through `tuningCategories` and
 * `positionsOf`, while a zoom window in percent becomes fractional positions through
 * `windowPositions`. Label step, label formatter and y range all start from those same window
 * positions, so they agree on what is visible.
 */
import type { ZoomWindow } from '@/renderer/research/foundation/charts/zoom-window'
import { dateKey } from '@/renderer/research/results/charts/date-axis'
import { visibleYDomains } from '@/renderer/research/results/charts/visible-domains'
import { MISSING } from '@/renderer/research/results/records/text'
import type { CandidateCurve } from '../records/curves'

// The x axis counts positions: 0 is the common origin, then comes every date that any curve has.

export const ORIGIN_LABEL = '起点'
/**
 * Absorbs rounding in the percent arithmetic. Without it, an end computed as 10.0000000001 would
 * be rounded up to 11 and lose its date.
 */
const EPSILON = 1e-9

/**
 * The dates are sorted as text, which is chronological only while they are written year first with
 * padded parts.
 */
export const tuningCategories = (curves: readonly CandidateCurve[], originLabel = ORIGIN_LABEL): string[] => [
  originLabel,
  ...[...new Set(curves.flatMap(({ points }) => points.map(({ date }) => date)))].sort(),
]

export const positionsOf = (categories: readonly string[]) => new Map(categories.map((category, at) => [category, at]))

/** Every curve starts at the origin. */
export const plottedPoints = ({ points }: CandidateCurve, positions: Map<string, number>) => [
  { x: 0, y: 0 },
  ...points.filter(({ date }) => positions.has(date)).map(({ date, value }) => ({ x: positions.get(date)!, y: value })),
]

export const tuningCategoryLabel = (value: unknown): string => dateKey(value) ?? String(value ?? '')

export function tuningValueAxisLabel(value: unknown, formatValue?: (value: number) => string): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return MISSING
  // Small negative values round to `-0.00`, which loses its sign here: -0.001 is shown as `0.00`.
  // Text from `formatValue` is left alone.
  return formatValue?.(value) ?? value.toFixed(2).replace(/^-0\.00$/, '0.00')
}

export const formatReturnPercent = (value: number): string => `${Number((value * 100).toFixed(2))}%`

const lastPosition = (categories: readonly string[]) => Math.max(0, categories.length - 1)

/** The window's ends as fractional positions, the lower one first. */
function windowPositions(categories: readonly string[], window: ZoomWindow): [number, number] {
  // With 41 categories the last position is 40, so the window [25, 75] becomes 10 to 30.
  // Percentages outside 0 to 100 are clamped first.
  const [a, b] = window.map((percent) => (Math.min(100, Math.max(0, percent)) * lastPosition(categories)) / 100)
  return [Math.min(a, b), Math.max(a, b)]
}

export function tuningLabelStep(categories: readonly string[], window: ZoomWindow): number {
  const [from, to] = windowPositions(categories, window)
  // About six steps fit the window: 40 positions give a step of 7, 20 positions a step of 4. It
  // never falls below 1.
  return Math.max(1, Math.ceil((to - from) / 6))
}

function visibleCategoryWindow(categories: readonly string[], window: ZoomWindow): [first: number, last: number] {
  const [from, to] = windowPositions(categories, window)
  return [Math.max(0, Math.ceil(from - EPSILON)), Math.floor(to + EPSILON)]
}

export function tuningAxisLabelFormatter(
  categories: readonly string[],
  window: ZoomWindow,
  originLabel = ORIGIN_LABEL,
  format = tuningCategoryLabel,
) {
  const [first, last] = visibleCategoryWindow(categories, window)
  const [from, to] = windowPositions(categories, window)
  const clearance = 2 * tuningLabelStep(categories, window)
  // The origin's label carries the first date.
  const firstDated = Math.max(1, first)

  return (value: number): string => {
    // Written as a negation so that NaN also gets no label.
    if (!(value > first - 1 && value < last + 1)) return ''
    const position = Math.min(last, Math.max(first, Math.round(value)))
    // The ends of a zoomed axis lie between positions and carry these two dates already.
    const isInside = value > from + EPSILON && value < to - EPSILON
    if (isInside && (position === first || position === last)) return ''
    if (position === 0) return categories.length > 1 ? `${originLabel}\n${format(categories[1])}` : originLabel
    // Inner labels keep two steps away from the dates at both ends. Over 41 categories the
    // clearance is 14, so position 15 stays blank and 16 is the first inner label.
    const isClearOfEnds = position > firstDated + clearance && position < last - clearance
    return position === first || position === last || categories.length <= 12 || isClearOfEnds
      ? format(categories[position])
      : ''
  }
}

/** The y range that fits what the window shows of the curves. */
export function tuningVisibleYRange(
  curves: readonly CandidateCurve[],
  categories: readonly string[],
  window: ZoomWindow,
) {
  const positions = positionsOf(categories)
  const series = curves.map((curve) => ({
    axisIndex: 0,
    kind: 'line',
    visible: true,
    smooth: true,
    points: plottedPoints(curve, positions),
  }))
  return visibleYDomains(series, windowPositions(categories, window), 1)[0]
}
