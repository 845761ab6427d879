/*
 * Turns a run's preview curve into points for a small line chart and those points into an SVG
 * path. `sparklineOf` scales the values and splits them at gaps; `monotoneSparklinePath` then
 * draws one segment as cubic curves, with tangents from `monotoneTangents`. The curve stays
 * between neighbouring points, so smoothing cannot invent an extreme.
 */
import { chartValue } from '@/renderer/research/foundation/charts/chart-style'
import { asRecord, asRecordList, firstPresent } from '@/renderer/research/results/records/readers'

const MAX_POINTS = 48

/** In a box of 100 × 34, from the top left. */
export interface SparklinePoint {
  x: number
  y: number
}

/** The runs of consecutive values, or none when there is nothing to draw. */
export function sparklineOf(preview: unknown): { segments: SparklinePoint[][]; tone: 'positive' | 'negative' } {
  const { curve, equity, total_return } = asRecord(preview)
  // `curve` takes precedence over `equity`. The cut comes before the values are read, so gaps
  // count towards the 48 points.
  const values = asRecordList(curve ?? equity)
    .slice(-MAX_POINTS)
    .map((point) => chartValue(firstPresent(point, ['v', 'equity', 'value'])))
  const known = values.filter((value) => value !== null)
  const min = Math.min(...known)
  // A flat curve has a span of 0; dividing by 1 instead puts it on the line y = 28.
  const range = Math.max(...known) - min || 1

  const segments: SparklinePoint[][] = [[]]
  values.forEach((value, index) => {
    // A gap starts a new segment. Leading or repeated gaps leave empty ones, which the return line
    // filters out.
    if (value === null) return void segments.push([])
    // A lone point sits in the middle, where the formula would divide 0 by 0.
    const x = values.length === 1 ? 50 : (index / (values.length - 1)) * 100
    // SVG's y axis points down, so the highest value lands at 4 and the lowest at 28.
    segments[segments.length - 1].push({ x, y: 28 - ((value - min) / range) * 24 })
  })
  const result = chartValue(total_return) ?? known.at(-1) ?? 0
  return { segments: segments.filter(({ length }) => length > 0), tone: result >= 0 ? 'positive' : 'negative' }
}

/** Weighted harmonic means of the neighbouring slopes, limited so that no segment overshoots. */
function monotoneTangents(widths: number[], slopes: number[]): number[] {
  const inner = slopes.slice(1).map((after, index) => {
    const before = slopes[index]
    const weightBefore = 2 * widths[index + 1] + widths[index]
    const weightAfter = widths[index + 1] + 2 * widths[index]
    // Where the direction turns or a side is flat the tangent is 0, which keeps the extreme at the
    // data point. With equal widths, slopes 1 and 2 give 18 / (9 + 4.5), about 1.33.
    return before * after <= 0 ? 0 : (weightBefore + weightAfter) / (weightBefore / before + weightAfter / after)
  })
  const tangents = [slopes[0], ...inner, slopes[slopes.length - 1]]
  slopes.forEach((slope, index) => {
    // Both ends of a flat segment must be level, and the division by `slope` below needs it to be
    // non-zero.
    if (slope === 0) return void tangents.fill(0, index, index + 2)
    const [a, b] = [tangents[index], tangents[index + 1]].map((tangent) => Math.max(0, tangent / slope))
    if (a + b <= 3) return
    // Scales both ratios down to a sum of 3: ratios of 3 and 3 become 1.5 and 1.5.
    tangents[index] = a * (3 / (a + b)) * slope
    tangents[index + 1] = b * (3 / (a + b)) * slope
  })
  return tangents
}

/** A smooth path that shows no peak or dip which the data lacks. */
export function monotoneSparklinePath(points: readonly SparklinePoint[]): string {
  if (points.length < 3) return points.map(({ x, y }, index) => `${index === 0 ? 'M' : 'L'}${x},${y}`).join(' ')
  const widths = points.slice(1).map(({ x }, index) => x - points[index].x)
  // Needs strictly rising x values, which hold within a segment from `sparklineOf`.
  const slopes = widths.map((width, index) => (points[index + 1].y - points[index].y) / width)
  const tangents = monotoneTangents(widths, slopes)

  const curves = widths.map((width, index) => {
    const [from, to] = [points[index], points[index + 1]]
    const within = (y: number) => Math.min(Math.max(y, Math.min(from.y, to.y)), Math.max(from.y, to.y))
    const first = within(from.y + (tangents[index] * width) / 3)
    // The second control point may not fall behind the first in the direction of the slope, so the
    // height never turns back within a segment.
    const second = (slopes[index] > 0 ? Math.max : Math.min)(first, within(to.y - (tangents[index + 1] * width) / 3))
    return ` C${from.x + width / 3},${first} ${to.x - width / 3},${second} ${to.x},${to.y}`
  })
  return `M${points[0].x},${points[0].y}${curves.join('')}`
}
