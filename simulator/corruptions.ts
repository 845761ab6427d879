type Corrupt = (body: unknown) => unknown
type Fields = Record<string, unknown>

/** Leaves a trace if it is parsed as HTML, in text or in an attribute. */
const MARKUP = `"'><img src="x" onerror="window.injected=1"><script>window.injected=1</script>`

/** The fields by which a page finds its later reads and decides what to render. */
const STRUCTURAL = /(^|_)(ids?|path|status|state|type|kind|role|mode|market|revision)$|(Ids?|Status|Type|Mode)$/

const isRecord = (value: unknown): value is Fields => typeof value === 'object' && !!value && !Array.isArray(value)

function mapChildren(value: unknown, change: (child: unknown, key: string) => unknown, key = ''): unknown {
  if (Array.isArray(value)) return value.map((item) => change(item, key))
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([name, child]) => [name, change(child, name)]))
}

const isEnvelope = (body: unknown): body is Fields => isRecord(body) && 'data' in body && 'code' in body

/** An envelope keeps its success code, so that the page reads on. */
const inData = (change: (data: unknown) => unknown) => (body: unknown) =>
  isEnvelope(body) ? { ...body, data: change(body.data) } : change(body)

/** Replaces an envelope's data, or each field of a plain body. */
const asData = (data: unknown) => (body: unknown) =>
  isEnvelope(body) ? { ...body, data } : mapChildren(body, () => data)

function leaves(change: (leaf: unknown) => unknown, keep?: RegExp): Corrupt {
  const walk = (value: unknown, key = ''): unknown => {
    if (typeof value === 'object' && value) return mapChildren(value, walk, key)
    return keep?.test(key) ? value : change(value)
  }
  return inData(walk)
}

function lists(change: (items: unknown[]) => unknown[]): Corrupt {
  const walk = (value: unknown): unknown => {
    const walked = mapChildren(value, walk)
    return Array.isArray(walked) ? change(walked) : walked
  }
  return inData(walk)
}

/** Replaces the lists and records that are fields at this depth; a list's items count as the list's own depth. */
function branches(depth: number, replacement: unknown): Corrupt {
  const walk = (value: unknown, level: number): unknown => {
    if (Array.isArray(value)) return value.map((item) => walk(item, level))
    return mapChildren(value, (child) =>
      level === depth && typeof child === 'object' ? replacement : walk(child, level + 1),
    )
  }
  return inData((data) => walk(data, 1))
}

const otherType = (leaf: unknown) => (typeof leaf === 'string' ? 7 : 'many')
const withMarkup = (leaf: unknown) => (typeof leaf === 'string' ? leaf + MARKUP : leaf)

/** Ways to spoil a real response, whatever its shape. */
export const CORRUPTIONS = {
  'null body': () => null,
  'empty body': () => ({}),
  'null data': asData(null),
  'empty data': asData({}),
  'null items': lists((items) => [null, ...items, null]),
  'empty items': lists((items) => [{}, ...items]),
  'wrong types': leaves(otherType),
  'markup everywhere': leaves(withMarkup),
  'null values': leaves(() => null, STRUCTURAL),
  'missing values': leaves(() => undefined, STRUCTURAL),
  'values of other types': leaves(otherType, STRUCTURAL),
  'records as values': leaves(() => ({}), STRUCTURAL),
  'markup in values': leaves(withMarkup, STRUCTURAL),
  'null branches': branches(1, null),
  'null inner branches': branches(2, null),
  'texts as branches': branches(1, 'many'),
  'texts as inner branches': branches(2, 'many'),
  'texts as deep branches': branches(3, 'many'),
} satisfies Record<string, Corrupt>

export type Corruption = keyof typeof CORRUPTIONS
