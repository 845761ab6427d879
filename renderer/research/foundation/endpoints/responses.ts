import { isPlainObject } from '../records/plain-object'
import type { TuningTask } from '../records/tunings'
import { invalidResponseError } from '../requests/core'
import { dropMistypedFields } from './field-types'

// These check the outline of a response once, so that callers can read its fields and loop over its lists.
// A field may still be absent.

/** Rejects with an `ApiError` unless the response is a JSON object. */
export const expectRecord = <T extends object>(request: Promise<unknown>): Promise<T> => expectLists<T>(request)

type ListKey<T> = { [Key in keyof T]-?: NonNullable<T[Key]> extends readonly unknown[] ? Key : never }[keyof T]

/** Like `expectRecord`; in addition each named field is passed through `recordList`. */
export async function expectLists<T extends object>(request: Promise<unknown>, ...keys: ListKey<T>[]): Promise<T> {
  const body = await request
  if (!isPlainObject(body)) throw invalidResponseError()
  const lists = keys.map((key) => [key, recordList(body[key as string])])
  return dropMistypedFields({ ...body, ...Object.fromEntries(lists) }) as T
}

/** The objects of a list, which may be wrapped in `items`. A missing list is empty; any other value is an error. */
export function recordList<T extends object>(value: unknown): T[] {
  const list = isPlainObject(value) ? value.items : (value ?? [])
  if (!Array.isArray(list)) throw invalidResponseError()
  return list.filter(isPlainObject) as T[]
}

/** For requests that may respond with the changed record or with nothing. */
export async function optionalRecord<T extends object>(request: Promise<unknown>): Promise<T | undefined> {
  const body = await request
  return isPlainObject(body) ? (dropMistypedFields(body) as T) : undefined
}

/** Tunings come as a bare list or under `tunings` or `tasks`. */
export async function expectTunings(request: Promise<unknown>): Promise<TuningTask[]> {
  const body = dropMistypedFields(await request)
  if (Array.isArray(body)) return recordList(body)
  if (!isPlainObject(body)) throw invalidResponseError()
  return recordList(body.tunings ?? body.tasks ?? body.items)
}
