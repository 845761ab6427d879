import { computed, toRaw, type ComputedRef } from 'vue'

/** Compares JSON-like values by content; functions and shared branches by identity. */
export function isSameValue(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  if (Array.isArray(a) || Array.isArray(b)) {
    if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false
    return a.every((item, index) => isSameValue(item, b[index]))
  }
  const entries = Object.entries(a)
  return (
    entries.length === Object.keys(b).length && entries.every(([key, value]) => isSameValue(value, Reflect.get(b, key)))
  )
}

/**
 * A computed value that keeps its identity while its content is the same. Every live update replaces the run record;
 * this keeps the charts whose own data did not change from being rebuilt.
 */
export const useStable = <Value>(read: () => Value): ComputedRef<Value> =>
  computed((previous) => {
    const value = toRaw(read())
    return isSameValue(previous, value) ? (previous as Value) : value
  })
