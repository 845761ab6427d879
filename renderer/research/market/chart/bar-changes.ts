import type { MarketBar } from '../api/records'

const DRAWN_FIELDS = ['timestamp', 'open', 'high', 'low', 'close', 'volume', 'turnover'] as const

const looksAlike = (a: MarketBar, b: MarketBar) =>
  a === b || DRAWN_FIELDS.every((field) => (a[field] ?? null) === (b[field] ?? null))

/**
 * The bars to push so that a chart showing `shown` shows `next`; both are ascending. Undefined when that takes a
 * reset, because a chart can only update its last bar or append one.
 */
export function barsToPush(shown: MarketBar[], next: MarketBar[]): MarketBar[] | undefined {
  const last = shown.length - 1
  if (last < 0 || next[last]?.timestamp !== shown[last].timestamp) return undefined
  for (let index = 0; index < last; index++) {
    if (!looksAlike(shown[index], next[index])) return undefined
  }
  return next.slice(looksAlike(shown[last], next[last]) ? last + 1 : last)
}
