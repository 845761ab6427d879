/*
 * Converts between time ranges and the window that the equity chart shows. A requested range is
 * completed from the chart's extent, and the resulting window selects the points or trading days
 * that overlap it. These give the span with data and tell whether a record covers the window. In
 * the other direction, a chart's zoom option is turned back into a time range. A null end means
 * that the time is unknown, and the overlap test treats it as open.
 */
import type { ChartOption } from '@/renderer/research/foundation/charts/chart-style'
import { windowOfEntry, zoomEntries } from '@/renderer/research/foundation/charts/zoom-window'
import type { TimeRange } from '@/renderer/research/foundation/records/backtest-results'
import type { DomainPoint } from '../charts/visible-domains'
import {
  chartExtent,
  curvePoints,
  hasValue,
  orderedSpan,
  parseChartInstant,
  spanOfRange,
  tradingDayAnchors,
  type ChartRecord,
  type TimeSpan,
} from './chart-record'

export const EQUITY_SLIDER_ID = 'strategy-equity-slider'
export const EQUITY_INSIDE_ID = 'strategy-equity-inside'

/** The host's range; the chart's extent stands in for a missing end. */
export function requestedWindow(axisRecord: ChartRecord, range?: TimeRange | null): TimeSpan {
  const extent = chartExtent(axisRecord)
  const [from, to] = spanOfRange(range)
  const window = orderedSpan([from ?? extent[0], to ?? extent[1]])
  // One unknown end discards the window, so a caller gets either two known ends or the extent as
  // it is, which may itself hold nulls.
  return window.includes(null) ? extent : window
}

/**
 * Both ends are inclusive, so a point exactly on the edge of the window counts.
 */
const overlaps = (from: number, to: number, [start, end]: TimeSpan) =>
  to >= (start ?? -Infinity) && from <= (end ?? Infinity)

export const pointsIn = (points: DomainPoint[], window: TimeSpan): DomainPoint[] =>
  points.filter((point) => hasValue(point) && overlaps(point.x, point.x, window))

const anchorsIn = (record: ChartRecord, window: TimeSpan, market?: string) =>
  tradingDayAnchors(record, market).filter(({ from, to }) => overlaps(from, to, window))

/** From the first to the last time in the window that has data, so that no tick names a day before or after it. */
export function visibleDataSpan(
  record: ChartRecord,
  axisRecord: ChartRecord,
  window: TimeSpan,
  market?: string,
): TimeSpan {
  // The first and last points are taken by position, so this relies on the points being in time
  // order. Without points in the window, the trading days of the axis record decide.
  const points = pointsIn(curvePoints(record?.points), window)
  if (points.length > 0) return [points[0].x, points.at(-1)!.x]
  const anchors = anchorsIn(axisRecord, window, market)
  return [anchors.at(0)?.from ?? null, anchors.at(-1)?.to ?? null]
}

/** Whether the record has the points of the whole window, apart from its days without trading. */
export function windowLoaded(record: ChartRecord, [start, end]: readonly [number, number], market?: string): boolean {
  const [from, to] = spanOfRange(record?.range)
  // A record that does not state both ends of its range cannot be shown to cover anything.
  if (from === null || to === null) return false
  const anchors = anchorsIn(record, [start, end], market)
  // Only the part between the first and last trading day in the window has to be covered. If the
  // window opens on a Saturday and its first trading day is Monday, a record from Monday is
  // enough. Without trading days the whole window is required.
  return from <= Math.max(start, anchors.at(0)?.from ?? start) && to >= Math.min(end, anchors.at(-1)?.to ?? end)
}

/**
 * A range with only a start gives "from|", which stays distinct from one with only an end, "|to".
 */
export const rangeKey = ({ from = '', to = '' }: TimeRange): string => (from || to ? `${from}|${to}` : '')

/**
 * Spreading false adds nothing, so an unknown end is left out of the range instead of being
 * present as null.
 */
const rangeOfSpan = ([from, to]: TimeSpan): TimeRange => ({
  ...(from !== null && { from: new Date(from).toISOString() }),
  ...(to !== null && { to: new Date(to).toISOString() }),
})

/** The time range that the chart is zoomed to. */
export function rangeFromZoomOption(option: ChartOption | undefined, extent: TimeSpan): TimeRange | null {
  const entries = zoomEntries(option)
  const withId = (wanted: string) => entries.find(({ id }) => id === wanted)
  // The slider wins over the inside zoom, and the first entry serves options whose entries carry
  // neither id.
  const entry = withId(EQUITY_SLIDER_ID) ?? withId(EQUITY_INSIDE_ID) ?? entries.at(0)
  if (!entry) return null
  const [first, last] = extent
  const percents = windowOfEntry(entry)
  // With an extent of days 0 to 10, 50 percent gives day 5. Percentages are useless without both
  // ends of the extent, hence the null.
  const byPercent = (end: 0 | 1) =>
    percents && first !== null && last !== null ? first + ((last - first) * percents[end]) / 100 : null
  // Each end is settled on its own: an explicit value wins, and the percentage is used only when
  // that value cannot be read.
  const start = parseChartInstant(entry.startValue) ?? byPercent(0)
  const end = parseChartInstant(entry.endValue) ?? byPercent(1)
  if (start === null || end === null) return null
  if (first === null || last === null || first === last) return rangeOfSpan(extent)
  // Clamping comes with sorting because the two ends may arrive reversed: day 12 and day 3 in an
  // extent of 0 to 10 become 3 to 10.
  const [from, to] = [start, end].map((time) => Math.min(last, Math.max(first, time))).sort((a, b) => a - b)
  // Ends within 1 ms of the extent count as the full extent, so rounding does not turn a complete
  // view into a slightly shorter range.
  return rangeOfSpan(from - first <= 1 && last - to <= 1 ? extent : [from, to])
}
