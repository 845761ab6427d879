export interface DomainPoint {
  x: number
  y: number | null
  /** The line does not run from the previous point to this one. */
  breakBefore?: boolean
}

export interface DomainSeries {
  axisIndex: number
  /** "line", "bar", or anything else for bare points. */
  kind: string
  visible?: boolean
  smooth?: boolean
  points: readonly DomainPoint[]
}

export type Domain = [min: number, max: number]

type ValidPoint = DomainPoint & { y: number }

const isValid = (point: DomainPoint | undefined): point is ValidPoint =>
  point !== undefined && Number.isFinite(point.x) && Number.isFinite(point.y)

/** Halved differences and a weighted sum cannot overflow. */
function interpolate(from: ValidPoint, to: ValidPoint, x: number): number {
  const fraction = (x / 2 - from.x / 2) / (to.x / 2 - from.x / 2)
  return from.y * (1 - fraction) + to.y * fraction
}

function visitVisibleValues(
  { kind, smooth, points }: DomainSeries,
  low: number,
  high: number,
  visit: (y: number) => void,
) {
  let previous: DomainPoint | undefined
  for (const point of points) {
    const from = previous
    previous = point
    if (point.x < low || !isValid(point)) continue
    if (point.x <= high) {
      visit(point.y)
      if (kind === 'bar') visit(0)
    }
    if (kind !== 'line' || point.breakBefore || !isValid(from) || from.x >= point.x || from.x > high) continue
    const start = Math.max(low, from.x)
    const end = Math.min(high, point.x)
    // A smooth curve may swing towards a neighbour outside the window.
    const swings = smooth && start < end
    visit(swings ? from.y : interpolate(from, point, start))
    visit(swings ? point.y : interpolate(from, point, end))
  }
}

function withMargin([min, max]: Domain): Domain {
  const magnitude = Math.max(Math.abs(min), Math.abs(max))
  const span = max - min
  let margin = Math.max(span * 0.05, magnitude * (4 * Number.EPSILON))
  if (span === 0 || !Number.isFinite(span)) margin = Math.max(magnitude * 0.05, 0.000001)
  const low = Number.isFinite(min - margin) ? min - margin : min
  const high = Number.isFinite(max + margin) ? max + margin : max
  return low < high ? [low, high] : [min, max]
}

/** For each y axis, the range of what is visible between two x values; null when nothing is. */
export function visibleYDomains(
  series: readonly DomainSeries[],
  [x0, x1]: readonly [number, number],
  axisCount: number,
): (Domain | null)[] {
  return Array.from({ length: Math.max(0, Math.floor(axisCount)) }, (_, axisIndex) => {
    if (!Number.isFinite(x0) || !Number.isFinite(x1)) return null
    let min = Infinity
    let max = -Infinity
    for (const one of series) {
      if (one.axisIndex !== axisIndex || one.visible === false) continue
      visitVisibleValues(one, Math.min(x0, x1), Math.max(x0, x1), (y) => {
        min = Math.min(min, y)
        max = Math.max(max, y)
      })
    }
    return min <= max ? withMargin([min, max]) : null
  })
}

/** The axis settings for a domain; without one the axis scales itself. */
export const axisBounds = (domain: Domain | null | undefined) => (domain ? { min: domain[0], max: domain[1] } : {})
