export type PlainObject = Record<string, unknown>

/** True for any non-null object that is not an array. */
export const isPlainObject = (value: unknown): value is PlainObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
