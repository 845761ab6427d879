/** A JSON schema. */
export type Shape = Record<string, unknown>

export const anyText: Shape = { type: 'string' }
/** Not blank. */
export const text: Shape = { type: 'string', pattern: '\\S' }
export const uuid: Shape = { type: 'string', format: 'uuid' }
export const flag: Shape = { type: 'boolean' }
export const whole = (minimum = 0, maximum?: number): Shape => ({
  type: 'integer',
  minimum,
  ...(maximum && { maximum }),
})
export const among = (values: readonly unknown[]): Shape => ({ enum: values })
export const listOf = (items: Shape, limits: { minItems?: number; maxItems?: number } = {}): Shape => ({
  type: 'array',
  items,
  ...limits,
})
export const orNull = (shape: Shape): Shape => ({ anyOf: [{ type: 'null' }, shape] })

/** Exactly these fields. */
export const record = (required: Record<string, Shape>, optional: Record<string, Shape> = {}): Shape => ({
  type: 'object',
  additionalProperties: false,
  required: Object.keys(required),
  properties: { ...required, ...optional },
})
export const EMPTY = record({})

/** A record whose fields depend on the value of one of them. */
export const depending = (shape: Shape, field: string, rules: Record<string, Shape>): Shape => ({
  ...shape,
  allOf: Object.entries(rules).map(([value, then]) => ({
    if: { properties: { [field]: { const: value } }, required: [field] },
    then,
  })),
})
export const having = (...fields: string[]): Shape => ({ required: fields })
export const without = (...fields: string[]): Shape => ({
  properties: Object.fromEntries(fields.map((field) => [field, false])),
})

/** Whole numbers and dates as they stand in a query. */
export const digits: Shape = { type: 'string', pattern: '^\\d+$' }
export const day: Shape = { type: 'string', format: 'date' }

/** What a request may carry; without a shape it carries neither a query nor a body. */
interface RequestShape {
  query?: Shape
  body?: Shape
}
/** By method and path. */
export type RequestShapes = Record<string, RequestShape>
