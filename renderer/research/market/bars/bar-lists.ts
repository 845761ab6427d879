import { isFiniteNumber, isNonNegative } from '@/renderer/utils/values'
import type { MarketBar } from '../api/records'

export type Figure = number | null | undefined

export const isPositive = (value: unknown): value is number => isFiniteNumber(value) && value > 0

/** Ascending, one bar per timestamp; the newer list wins. */
export function mergeBarsByTimestamp(older: readonly MarketBar[], newer: readonly MarketBar[]): MarketBar[] {
  const byTime = new Map<number, MarketBar>()
  for (const bars of [older, newer]) for (const bar of bars) byTime.set(bar.timestamp, bar)
  return [...byTime.values()].sort((a, b) => a.timestamp - b.timestamp)
}

/** Ascending and unique. A list that already is comes back as it is. */
export function sortedBars(bars: MarketBar[]): MarketBar[] {
  for (let index = 1; index < bars.length; index++) {
    if (bars[index].timestamp <= bars[index - 1].timestamp) return mergeBarsByTimestamp([], bars)
  }
  return bars
}

/** Rewrites only the bars from a time on, so that a tick costs the same however much history is loaded. */
export function updateTail(bars: MarketBar[], from: number, update: (tail: MarketBar[]) => MarketBar[]): MarketBar[] {
  let start = bars.length
  while (start > 0 && bars[start - 1].timestamp >= from) start--
  const tail = bars.slice(start)
  const updated = update(tail)
  return updated === tail ? bars : bars.slice(0, start).concat(updated)
}

export function groupBars(bars: MarketBar[], keyOf: (bar: MarketBar) => number): Map<number, MarketBar[]> {
  const groups = new Map<number, MarketBar[]>()
  for (const bar of bars) {
    const key = keyOf(bar)
    const group = groups.get(key)
    if (group) group.push(bar)
    else groups.set(key, [bar])
  }
  return groups
}

export const highestOf = (bars: MarketBar[], ...others: Figure[]): number =>
  bars.reduce((high, bar) => Math.max(high, bar.high), Math.max(...others.filter(isFiniteNumber)))

export const lowestOf = (bars: MarketBar[], ...others: Figure[]): number =>
  bars.reduce((low, bar) => Math.min(low, bar.low), Math.min(...others.filter(isFiniteNumber)))

/** Null as soon as one bar lacks the figure: a partial sum would pass for the whole. */
export function completeSum(bars: MarketBar[], field: 'volume' | 'turnover'): number | null {
  let sum = 0
  for (const bar of bars) {
    const value = bar[field]
    if (!isFiniteNumber(value)) return null
    sum += value
  }
  return sum
}

/** The sum over the bars that have the figure; null when none has. */
export function knownSum(bars: MarketBar[], field: 'volume' | 'turnover'): number | null {
  const known = bars.filter((bar) => isNonNegative(bar[field]))
  return known.length ? completeSum(known, field) : null
}

/** One bar over a non-empty, ascending list. */
export const combineBars = (bars: MarketBar[], timestamp: number): MarketBar => ({
  timestamp,
  open: bars[0].open,
  high: highestOf(bars),
  low: lowestOf(bars),
  close: bars.at(-1)!.close,
  volume: completeSum(bars, 'volume'),
  turnover: completeSum(bars, 'turnover'),
})

/** Pass null for a future without a multiplier: undefined takes the default and would allow a wrong estimate. */
export function resolveBarTurnover(
  { turnover, volume, close }: Pick<MarketBar, 'turnover' | 'volume' | 'close'>,
  multiplier: number | null = 1,
  mayEstimate = true,
): { value?: number; estimated: boolean } {
  if (isNonNegative(turnover) && (turnover > 0 || volume === 0)) return { value: turnover, estimated: false }
  if (mayEstimate && isPositive(multiplier) && isNonNegative(volume) && isPositive(close)) {
    return { value: close * volume * multiplier, estimated: true }
  }
  return { estimated: false }
}

export const turnoverMultiplier = (
  market: string,
  source: { contract_multiplier?: Figure } | undefined,
): number | null => (market === 'future' ? (source?.contract_multiplier ?? null) : 1)
