const WITHOUT_ZONE = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(?::\d{2}(?:\.\d+)?)?$/

/**
 * Milliseconds since the epoch of a time from the research service, which is UTC when it names no zone; NaN when it is
 * not a time. Market data and releases have their own clocks.
 */
export function serverTime(value: unknown): number {
  if (typeof value !== 'string') return NaN
  const joined = value.trim().replace(' ', 'T')
  return Date.parse(WITHOUT_ZONE.test(joined) ? `${joined}Z` : joined)
}
