import { formatCliNumber } from '@/renderer/ui/format'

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

/** Losses grow upward like gains, so the axis measures size: from the tallest column down to zero, in thirds. */
export function columnAxis(columns: readonly Bar[]): { text: string; height: number }[] {
  const largest = Math.max(0, ...columns.map(({ value = 0 }) => Math.abs(value)))
  const tallest = Math.max(0, ...columns.map(({ size }) => size))
  // Below 1 the columns are too short to hold more labels.
  return (largest < 1 ? [0] : [3, 2, 1, 0]).map((thirds) => ({
    text: formatCliNumber((largest * thirds) / 3, 2),
    height: (tallest * thirds) / 3,
  }))
}
