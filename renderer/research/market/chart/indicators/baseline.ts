/*
 * Draws the closing prices as a line shaded towards a horizontal base price and coloured by the
 * side it lies on. drawBaseline converts the bars to pixels, baselineSegments cuts the line at the
 * base, and the pieces are gathered into one area and one line per side.
 */
import type { Coordinate, IndicatorDrawParams } from 'klinecharts'
import { isPositive } from '../../bars/bar-lists'
import type { MarketColors } from '../chart-colors'

/** About 22 % opacity, appended to a six-digit colour. */
const SHADE_ALPHA = '38'

interface Segment {
  from: Coordinate
  to: Coordinate
  side: 'up' | 'down'
}

/** The price line in pixels, cut where it crosses the baseline. */
export function baselineSegments(points: Coordinate[], baseY: number): Segment[] {
  // Pixel y grows downwards, so a larger y means a price below the base.
  const sideOf = ({ y }: Coordinate) => (y > baseY ? 'down' : 'up')
  return points.slice(1).flatMap((to, index): Segment[] => {
    const from = points[index]
    const [before, after] = [from.y - baseY, to.y - baseY]
    if (before * after >= 0) return [{ from, to, side: sideOf(to) }]
    // With before = -30 and after = 10 the cut lies 30/40, or three quarters, of the way from
    // from.x to to.x. The signs differ here, so the divisor cannot be zero.
    const crossing = { x: from.x + ((to.x - from.x) * before) / (before - after), y: baseY }
    return [
      { from, to: crossing, side: sideOf(from) },
      { from: crossing, to, side: sideOf(to) },
    ]
  })
}

function trace(path: Path2D, points: Coordinate[]): void {
  points.forEach(({ x, y }, index) => (index ? path.lineTo(x, y) : path.moveTo(x, y)))
}

export function drawBaseline(
  { ctx, chart, bounding, xAxis, yAxis }: Omit<IndicatorDrawParams<unknown, unknown, unknown>, 'indicator'>,
  base: number | undefined,
  colors: MarketColors,
  baselineColor: string,
): boolean {
  if (!isPositive(base)) return true
  const baseY = yAxis.convertToPixel(base)
  const points = chart
    .getDataList()
    .map((bar, index) => ({ x: xAxis.convertToPixel(index), y: yAxis.convertToPixel(bar.close) }))
  const segments = baselineSegments(points, baseY)
  ctx.save()
  ctx.setLineDash([])
  ctx.lineCap = 'round'
  ctx.lineWidth = 1.5
  // One path per side: separate fills would leave seams between the bars.
  for (const side of ['up', 'down'] as const) {
    const [area, line] = [new Path2D(), new Path2D()]
    for (const { from, to } of segments.filter((segment) => segment.side === side)) {
      // Runs up from the base, along the piece and back down; fill closes the shape along the
      // base.
      trace(area, [{ x: from.x, y: baseY }, from, to, { x: to.x, y: baseY }])
      trace(line, [from, to])
    }
    ctx.fillStyle = colors[side] + SHADE_ALPHA
    ctx.fill(area)
    ctx.strokeStyle = colors[side]
    ctx.stroke(line)
  }
  ctx.fillStyle = baselineColor
  // Comes last so that the base line lies over the shading.
  ctx.fillRect(0, baseY, bounding.width, 1)
  ctx.restore()
  return true
}
