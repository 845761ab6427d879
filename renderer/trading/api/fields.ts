import { isFiniteNumber, isRecord, scalarText } from '@/renderer/utils/values'

// Tolerant readers for response data: any field may be null, missing or of another type.

export type Fields = Record<string, unknown>

/** The value when it is a record, else an empty record. */
export const recordOf = <Shape = Fields>(value: unknown) => (isRecord(value) ? value : {}) as Shape

export const textOf = scalarText

/** A finite number, also from numeric text. Null and "" are undefined, not 0. */
export function numberOf(value: unknown): number | undefined {
  const text = textOf(value).trim()
  return text && isFiniteNumber(Number(text)) ? Number(text) : undefined
}

/** Within a record that has figures an absent count is 0. Without any, 0 would be an all-clear that nobody gave. */
export const hasFigures = (record: object | undefined) => Object.values(record ?? {}).some(Number.isFinite)

/** The records of a list that may come bare or wrapped in an object. Entries that are not records are dropped. */
export function unwrapItems<Item = Fields>(data: unknown): Item[] {
  const { items, records, list, realAccounts } = recordOf(data)
  const entries: unknown[] = [data, items, records, list, realAccounts].find(Array.isArray) ?? []
  return entries.filter(isRecord) as Item[]
}

/** A copy of a record in which the named fields are sure to be lists of records. */
export function withLists<Shape = Fields>(value: unknown, ...names: (keyof Shape & string)[]): Shape {
  const record = recordOf(value)
  return { ...record, ...Object.fromEntries(names.map((name) => [name, unwrapItems(record[name])])) } as Shape
}

/** A copy of a record in which the named fields are sure to be strings. */
export function withTexts<Shape = Fields>(value: unknown, ...names: (keyof Shape & string)[]): Shape {
  const record = recordOf(value)
  return { ...record, ...Object.fromEntries(names.map((name) => [name, textOf(record[name])])) } as Shape
}

/** The names in a list of fields; of "a|b" it is a. */
type NamesIn<List extends string, Found = never> = List extends `${infer Line}\n${infer Rest}`
  ? NamesIn<Rest, Found | NamesInLine<Line>>
  : Found | NamesInLine<List>
type NamesInLine<Line extends string, Found = never> = Line extends `${infer Entry} ${infer Rest}`
  ? NamesInLine<Rest, Found | NameOf<Entry>>
  : Found | NameOf<Line>
type NameOf<Entry extends string> = Entry extends `${infer Name}|${string}` ? Name : Entry

/** The fields of this type alone: an amount that may be a number or text is neither. */
type FieldsOf<Shape, Type> = {
  [Name in keyof Shape]-?: NonNullable<Shape[Name]> extends Type ? Name : never
}[keyof Shape]

/** Makes the compiler name the fields that a reader has forgotten. */
type Complete<Forgotten> = [Forgotten] extends [never] ? unknown : { forgotten: Forgotten }

/**
 * Makes a reader that converts the listed fields and passes all others on. "a|b" stores b as a when a is absent. A
 * field that was not sent stays unset, so that the record can be laid over an older one. Every text and number of the
 * record must be listed. `Excepted` are ids that go back to the service as they came, and fields that the caller sets.
 */
export function reader<Shape, Excepted extends keyof NonNullable<Shape> = never>() {
  return <const Texts extends string = '', const Numbers extends string = ''>(
    fields: { texts?: Texts; numbers?: Numbers } & Complete<
      | Exclude<FieldsOf<NonNullable<Shape>, string>, NamesIn<Texts> | Excepted>
      | Exclude<FieldsOf<NonNullable<Shape>, number>, NamesIn<Numbers> | Excepted>
    >,
  ) => {
    const parse = (list = '', convert: (value: unknown) => unknown) =>
      (list.match(/\S+/g) ?? []).map((entry) => ({ names: entry.split('|') as [string, ...string[]], convert }))
    const rules = [...parse(fields.texts, textOf), ...parse(fields.numbers, numberOf)]

    return (value: unknown): Shape => {
      const record = { ...recordOf(value) }
      for (const { names, convert } of rules) {
        const present = names.find((name) => record[name] != null)
        if (present) record[names[0]] = convert(record[present])
        else if (names[0] in record) record[names[0]] = undefined
      }
      return record as Shape
    }
  }
}

export interface ListPage<Row> {
  rows: Row[]
  total: number
  /** At least 1. */
  pageCount: number
}

/** One page of a list. Without `totalPages` the count follows from `pageSize`, or is 1 when that is not given. */
export function readListPage<Row>(data: unknown, readRow: (row: Fields) => Row, pageSize = Infinity): ListPage<Row> {
  const rows = unwrapItems(data).map(readRow)
  const top = recordOf(data)
  const count = (name: string) => numberOf(recordOf(top.pagination)[name]) ?? numberOf(top[name])
  const total = count('total') ?? rows.length
  return { rows, total, pageCount: Math.max(1, count('totalPages') ?? Math.ceil(total / pageSize)) }
}
