/*
 * Reads fields, ids, statuses and numbers from values whose shape is not known. Most record
 * readers go through `asRecord`, which swaps anything that is not a record for an empty one, so a
 * lookup yields undefined instead of throwing. The id readers then settle which of several alias
 * fields counts.
 */
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { API_MESSAGES } from '@/renderer/research/foundation/messages/api-messages'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isRecord } from '@/renderer/utils/values'

export const asRecord = (value: unknown): PlainObject => (isRecord(value) ? value : {})

/**
 * Entries that are not records become empty ones, so length and positions are kept.
 */
export const asRecordList = (value: unknown): PlainObject[] => (Array.isArray(value) ? value.map(asRecord) : [])

/**
 * Undefined has no JSON text to parse back, so it is returned directly. Inside objects, undefined
 * fields are lost and dates become strings.
 */
export const cloneJson = <Value>(value: Value): Value =>
  value === undefined ? value : (JSON.parse(JSON.stringify(value)) as Value)

/** Key order counts. */
export const jsonEqual = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b)

export const errorText = (error: unknown): string => resolveErrorMessage(error, API_MESSAGES.request_failed[0])

export const isBlank = (value: unknown): value is null | undefined | '' =>
  value === null || value === undefined || value === ''

/** The value of the first key that is neither null nor absent. */
export function firstPresent(record: unknown, keys: readonly string[]): unknown {
  const fields = asRecord(record)
  // Zero, false and the empty string count as present: { a: null, b: 0 } gives 0 for the keys a
  // and b.
  return keys.map((key) => fields[key]).find((value) => value !== null && value !== undefined)
}

/** Unlike `firstPresent`, also skips empty strings. */
export const firstFilled = (...values: unknown[]): unknown => values.find((value) => !isBlank(value))

export function assetIdOf(asset: unknown): string {
  const record = asRecord(asset)
  // Once the `factor_id` key exists, `strategy_id` is ignored; an empty `factor_id` falls through
  // to `id`.
  return String(('factor_id' in record ? record.factor_id : record.strategy_id) || record.id || '')
}

export function runIdOf(run: unknown): string | undefined {
  const record = asRecord(run)
  const id = firstFilled(record.run_id, record.id)
  return id === undefined ? undefined : String(id)
}

export const attemptKeyOf = (run: unknown): string =>
  String(firstPresent(run, ['attempt_id', 'attempt', 'attempts', 'attempt_number', 'generation']) ?? 'default')

const ACTIVE_STATUSES = ['queued', 'pending', 'running', 'authorizing', 'validating', 'cancelling', 'processing']

export const isActiveRunStatus = (status: unknown): boolean =>
  typeof status === 'string' && ACTIVE_STATUSES.includes(status.toLowerCase())

/** Numbers and numeric strings, in any notation that `Number` accepts. */
export function toFiniteNumber(value: unknown): number | null {
  // A blank string is left alone because `Number(' ')` would make it 0. It then fails the type
  // check and gives null, as does `true`.
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : null
}
