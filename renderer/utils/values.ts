// Readers for data that came from outside and may have any shape.

/** True for any non-null object that is not an array. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const isSafeCount = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0

/** Exchanges send the largest number, 1.8e308, in place of a price that they do not have. Here it is none. */
export const isFiniteNumber = (value: unknown): value is number =>
  Number.isFinite(value) && Math.abs(value as number) < 1e300

export const isNonNegative = (value: unknown): value is number => isFiniteNumber(value) && value >= 0

/** A string or number as text; anything else is "". */
export const scalarText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''

/** Anything but a list is an empty list. The items are not checked. */
export function listOf<Item>(value: Item[] | null | undefined): Item[]
export function listOf(value: unknown): unknown[]
export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** Own properties only, so that a key such as "constructor" finds nothing. */
export const ownEntry = <Value>(table: Readonly<Record<string, Value>>, key: unknown): Value | undefined =>
  typeof key === 'string' && Object.hasOwn(table, key) ? table[key] : undefined

/** Undefined for text that is not strict JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    // The caller decides what such a text means.
    return undefined
  }
}

/** Joins pages: an id that is already listed keeps its place and takes the newer record. */
export const mergeById = <Item extends { id: string }>(listed: readonly Item[], page: readonly Item[]): Item[] => [
  ...new Map([...listed, ...page].map((item) => [item.id, item])).values(),
]
