import type { PlainObject } from '../records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import type { TuningTask } from '../records/tunings'
import { invalidResponseError } from '../requests/core'
import { anyRecord, listOfRecords, type Read } from './readers/reader'
import { readTuning } from './readers/runs'

// These check the outline of a response once, so that callers can read its fields and loop over its lists.
// A field may still be absent.

/** Rejects with an `ApiError` unless the response is a JSON object. */
export async function expectRecord<T extends object>(request: Promise<unknown>, read: Read<T> = anyRecord): Promise<T> {
  const record = read(await request)
  if (!record) throw invalidResponseError()
  return record
}

type ListReaders<T> = {
  [Key in keyof T as NonNullable<T[Key]> extends readonly unknown[] ? Key : never]?: Read<
    NonNullable<T[Key]> extends readonly (infer Item)[] ? Item : never
  >
}

/** Like `expectRecord`, for responses whose own lists matter: each one named is read with `recordList`. */
export async function expectLists<T extends object>(
  request: Promise<unknown>,
  lists: ListReaders<T>,
  read?: Read<object>,
): Promise<T> {
  const body = await expectRecord<PlainObject>(request, read as Read<PlainObject>)
  const readers = Object.entries(lists as Record<string, Read<object>>)
  return { ...body, ...Object.fromEntries(readers.map(([key, item]) => [key, recordList(body[key], item)])) } as T
}

/** A list of records. A missing list is empty; any other value is an error. */
export function recordList<T extends object>(value: unknown, read: Read<T> = anyRecord): T[] {
  const list = listOfRecords(read)(value ?? [])
  if (!list) throw invalidResponseError()
  return list
}

/** For requests that may respond with the changed record or with nothing. */
export const optionalRecord = async <T extends object>(
  request: Promise<unknown>,
  read: Read<T> = anyRecord,
): Promise<T | undefined> => read(await request)

/** Tunings come as a bare list or under `tunings` or `tasks`. */
export async function expectTunings(request: Promise<unknown>): Promise<TuningTask[]> {
  const body = await request
  if (Array.isArray(body)) return recordList(body, readTuning)
  if (!isRecord(body)) throw invalidResponseError()
  return recordList(body.tunings ?? body.tasks ?? body.items, readTuning)
}
