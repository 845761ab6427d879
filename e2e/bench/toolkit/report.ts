/**
 * Prints each figure with its limits and keeps the verdict in the process exit code, so a scenario
 * runs on after a miss.
 */
interface Budget {
  atMost?: number
  atLeast?: number
}

/** Prints a figure beside its budget. A missed budget fails the run, after the remaining figures. */
export function report(label: string, value: number, unit: string, { atMost, atLeast }: Budget = {}): void {
  // NaN fails both comparisons and counts as missed, even without a budget.
  const met = value <= (atMost ?? Infinity) && value >= (atLeast ?? -Infinity)
  const limits = [atLeast !== undefined && `≥ ${atLeast}`, atMost !== undefined && `≤ ${atMost}`].filter(Boolean)
  const budget = limits.length > 0 ? `budget ${limits.join(', ')}` : ''
  // Prints 3 as 3, 1.234 as 1.23 and 45.67 as 45.7.
  const figure = Number.isInteger(value) ? String(value) : value.toFixed(Math.abs(value) < 10 ? 2 : 1)
  const passed = budget ? '✓' : ' '
  const mark = met ? passed : '✗'
  console.log(`${mark} ${label.padEnd(64)}${figure.padStart(9)} ${unit.padEnd(6)} ${budget}`.trimEnd())
  if (!met) process.exitCode = 1
}

/**
 * An even count gives the upper middle value: 4, 1, 3, 2 gives 3.
 */
export function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]
}
