/*
 * Prepares the points of an equity curve for the line chart and words a single point. Missing
 * values become 0 or an empty text, so the series keep one entry per point and stay in step.
 */
import type { CurvePeriod, EquityCurvePoint } from '@/renderer/trading/api/live-trading/records'
import { axisSteps } from '@/renderer/trading/shared/line-chart/chart-geometry'
import { formatCliNumber } from '@/renderer/ui/format'

export const wholeYuan = (value = 0) => `¥${formatCliNumber(value, 0)}`

/**
 * A ratio of 0 is a known value and ends the search; just a missing one moves on to the next
 * field.
 */
export const positionRatioOf = (point?: EquityCurvePoint) =>
  point?.positionRatio ?? point?.positionRatioRate ?? point?.marginRatio

/** The line chart's series and axis labels. */
export function curveSeries(points: readonly EquityCurvePoint[]) {
  const values = points.map(({ equity }) => equity ?? 0)
  const ratios = points.map(positionRatioOf)
  // The right axis is worked out from known ratios alone, without the zeros that fill the gaps in
  // the series.
  const knownRatios = ratios.filter((ratio) => ratio !== undefined)
  return {
    values,
    secondValues: ratios.map((ratio) => ratio ?? 0),
    times: points.map(({ snapshotTime }) => snapshotTime ?? ''),
    leftLabels: axisSteps(values).map((value) => wholeYuan(value)),
    rightLabels: axisSteps(knownRatios).map((ratio) => `${(ratio * 100).toFixed(2)}%`),
  }
}

/** The clock time within a day; otherwise the date, in full for the tooltip. */
export function pointTime(point: EquityCurvePoint | undefined, period: CurvePeriod, inFull = false): string {
  const time = point?.snapshotTime?.replace('T', ' ')
  if (!time) return '—'
  // For 2026-01-05 09:31:00 this gives 09:31. A bare date has nothing from position 11 on, so it
  // is shown whole.
  if (period === '1D') return time.includes(':') ? time.slice(11, 16) : time
  return inFull ? time.slice(0, 16) : time.slice(5, 10)
}
