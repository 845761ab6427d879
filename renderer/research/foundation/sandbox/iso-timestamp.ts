const ISO_TIMESTAMP =
  /^\d{4}-\d{2}-\d{2}T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d+)?(?:Z|[+-](?:[01]\d|2[0-3]):[0-5]\d)$/

/** A complete time with its zone, on a day that the calendar has. */
export function isIsoTimestamp(value: unknown): value is string {
  if (typeof value !== 'string' || !ISO_TIMESTAMP.test(value)) return false
  const date = value.slice(0, 10)
  const midnight = new Date(`${date}T00:00:00Z`)
  // 30 February is read as a day in March, or not at all.
  return !Number.isNaN(midnight.getTime()) && midnight.toISOString().startsWith(date)
}
