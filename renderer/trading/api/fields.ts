// Tolerant readers for response data: any field may be null, missing or of another type.

export type Fields = Record<string, unknown>

export const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The value when it is a record, else an empty record. */
export const recordOf = <Shape = Fields>(value: unknown) => (isRecord(value) ? value : {}) as Shape

/** A string or number as text; anything else is "". */
export const textOf = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')

/** A finite number, also from numeric text. Null and "" are undefined, not 0. */
export function numberOf(value: unknown): number | undefined {
  const text = textOf(value).trim()
  return text && Number.isFinite(Number(text)) ? Number(text) : undefined
}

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
