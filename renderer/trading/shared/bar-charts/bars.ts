import { formatCliNumber } from '@/renderer/ui/format'
import { axisSteps } from '../line-chart/chart-geometry'

export interface Bar {
  label: string
  value?: number
  /** The value as shown. */
  text: string
  /** Percent of the track in a bar list, pixels in a column chart. */
  size: number
}

/** Sizes values against the largest of them, which counts as at least 1. */
export function barScale(values: readonly (number | undefined)[], full: number, least: number) {
  const largest = Math.max(1, ...values.map((value = 0) => Math.abs(value)))
  return (value = 0) => Math.max(least, (Math.abs(value) / largest) * full)
}

/** Four labels from the top down, over a range that includes zero. */
export function columnAxisLabels(values: readonly (number | undefined)[]): string[] {
  const known = values.filter((value) => value !== undefined)
  return known.length ? axisSteps([0, ...known], () => 1).map((value) => formatCliNumber(value, 2)) : []
}
