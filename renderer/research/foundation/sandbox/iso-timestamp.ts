const ISO_TIMESTAMP =
  /^\d{4}-\d{2}-\d{2}T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d+)?(?:Z|[+-](?:[01]\d|2[0-3]):[0-5]\d)$/

/** A full timestamp with a time zone and a valid calendar date. */
export function isIsoTimestamp(value: unknown): value is string {
  if (typeof value !== 'string' || !ISO_TIMESTAMP.test(value)) return false
  const date = value.slice(0, 10)
  const midnight = new Date(`${date}T00:00:00Z`)
  // 30 February either rolls over into March or fails to parse.
  return !Number.isNaN(midnight.getTime()) && midnight.toISOString().startsWith(date)
}
