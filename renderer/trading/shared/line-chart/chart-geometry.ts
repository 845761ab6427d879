/** The drawing box, which is stretched to the chart's element. Heights count from the top. */
export interface ChartFrame {
  width: number
  height: number
  /** The heights of a series' highest and lowest value. */
  top: number
  bottom: number
  gridLines: readonly number[]
  /** The height of a second series whose values are all equal; `bottom` by default. */
  flatSecondLine?: number
}

/** Epoch milliseconds of a local "YYYY-MM-DD[ HH:mm:ss]"; NaN when the text is no time. */
export function parseLocalTime(text: string): number {
  const iso = text.trim().replace(' ', 'T')
  if (!/^\d{4}-\d\d-\d\d/.test(iso)) return NaN
  // A date alone would be parsed as UTC.
  return Date.parse(iso.length === 10 ? `${iso}T00:00` : iso)
}

export interface TimeAxis {
  /** Each point's place across the chart, from 0 to 1. */
  places: number[]
  /** The index of the point nearest to a place; the earliest on a tie. */
  nearest(place: number): number
  /** The point that the middle label names. */
  middle: number
}

/** Places points by their times; evenly where the times are missing or do not advance. */
export function createTimeAxis(count: number, timeTexts: readonly string[] = []): TimeAxis {
  const last = count - 1
  const times = Array.from({ length: count }, (_, index) => parseLocalTime(timeTexts[index] ?? ''))
  const start = times[0] ?? NaN
  const span = (times[last] ?? NaN) - start
  const timed = span > 0

  function nearest(place: number): number {
    const share = Math.min(1, Math.max(0, place))
    if (!timed) return Math.round(share * last)
    const wanted = start + share * span
    let best = 0
    let bestDistance = Infinity
    // A scan, not a bisection: the backend does not promise that times ascend.
    times.forEach((time, index) => {
      const distance = Math.abs(time - wanted)
      if (distance < bestDistance) [best, bestDistance] = [index, distance]
    })
    return best
  }

  return {
    places: times.map((time, index) => (timed && !Number.isNaN(time) ? (time - start) / span : index / (last || 1))),
    nearest,
    middle: timed ? nearest(0.5) : Math.floor(last / 2),
  }
}

function rangeOf(values: readonly number[]) {
  let [low, high] = [Infinity, -Infinity]
  for (const value of values) [low, high] = [Math.min(low, value), Math.max(high, value)]
  return { low, high }
}

/** The height of each value; `flat` when all are equal. */
export function heightsOf(values: readonly number[], { top, bottom }: ChartFrame, flat = bottom): number[] {
  const { low, high } = rangeOf(values)
  return values.map((value) => (high === low ? flat : bottom - ((value - low) / (high - low)) * (bottom - top)))
}

/** Four axis values from the highest to the lowest; none without values. A flat line has its one value on all four. */
export function axisSteps(values: readonly number[]): number[] {
  if (!values.length) return []
  const { low, high } = rangeOf(values)
  const step = (high - low) / 3
  return [high, high - step, high - 2 * step, low]
}

export function linePath(places: readonly number[], heights: readonly number[], width: number): string {
  const round = (value: number) => Math.round(value * 100) / 100
  return heights.map((y, index) => `${index ? 'L' : 'M'}${round((places[index] ?? 0) * width)} ${round(y)}`).join('')
}
