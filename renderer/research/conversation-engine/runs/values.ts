import { serverTime } from '@/renderer/research/foundation/server-time'

/** Readers for service data: a value of the wrong type counts as absent. */
export const textOf = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined)

export const filledText = (value: unknown): string | undefined => textOf(value) || undefined

export const isSet = (value: unknown): boolean => value !== undefined && value !== null

export const oneOf = <T extends string>(known: readonly T[], value: unknown): T | undefined =>
  known.find((candidate) => candidate === value)

/** Merges the later record over the earlier one, skipping undefined fields. */
export function overlay<T extends object>(earlier: T, later: Partial<T>): T {
  const result = { ...earlier }
  for (const key in later) if (later[key] !== undefined) result[key] = later[key] as T[typeof key]
  return result
}

/** The same instant in UTC with milliseconds. */
export function toIsoTime(text: unknown): string | undefined {
  const time = timeOf(text)
  return time === undefined ? undefined : new Date(time).toISOString()
}

/** Milliseconds since the epoch. */
export function timeOf(text: unknown): number | undefined {
  const time = serverTime(text)
  return Number.isNaN(time) ? undefined : time
}

export function durationBetween(start: unknown, end: unknown): number | null {
  const from = timeOf(start)
  const to = timeOf(end)
  return from === undefined || to === undefined ? null : Math.max(0, to - from)
}

const COUNT_FORMAT = new Intl.NumberFormat('en-US')

export const formatCount = (value: number | null | undefined): string =>
  value === null || value === undefined ? '—' : COUNT_FORMAT.format(value)
