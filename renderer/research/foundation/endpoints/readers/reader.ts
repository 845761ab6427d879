import { isRecord } from '@/renderer/utils/values'

/** Gives the value that pages may use, or undefined when it counts as not sent. */
export type Read<Value = unknown> = (value: unknown) => Value | undefined

interface CheckedFields<Shape> {
  /** Shown, searched or split. A number becomes text. */
  texts?: string
  /** Text that an editor saves again: made of a number, it would replace the real text. */
  sources?: string
  /** Ids, times and counts: text or a number. */
  scalars?: string
  /** Records and lists inside the record. */
  inner?: { [Key in keyof Shape]?: Read }
}

const source: Read = (value) => (typeof value === 'string' ? value : undefined)
const text: Read = (value) => (typeof value === 'number' ? String(value) : source(value))
const scalar: Read = (value) => (typeof value === 'object' ? undefined : value)

/**
 * Makes the reader of one kind of record. It removes the named fields that have a wrong type and passes all others on
 * untouched, so that what the client sends back is what the service sent. Null stays null.
 */
export function reader<Shape extends object>({ texts, sources, scalars, inner = {} }: CheckedFields<Shape>) {
  const named = (names = '', read: Read) => (names.match(/\S+/g) ?? []).map((name) => [name, read] as const)
  const checks = [
    ...named(texts, text),
    ...named(sources, source),
    ...named(scalars, scalar),
    ...(Object.entries(inner) as [string, Read][]),
  ]
  return (value: unknown): Shape | undefined => {
    if (!isRecord(value)) return undefined
    const record = { ...value }
    for (const [name, read] of checks) {
      if (record[name] == null) continue
      const kept = read(record[name])
      if (kept === undefined) delete record[name]
      else record[name] = kept
    }
    return record as Shape
  }
}

/** For records whose fields are checked where they are used. */
export const anyRecord = <Shape extends object>(value: unknown): Shape | undefined =>
  isRecord(value) ? (value as Shape) : undefined

/** A list of records, which may be wrapped in `items`. Other entries are dropped. */
export const listOfRecords =
  <Item>(read: Read<Item>): Read<Item[]> =>
  (value) => {
    const list = isRecord(value) ? value.items : value
    return Array.isArray(list) ? list.map(read).filter((item) => item !== undefined) : undefined
  }
