import { isRecord } from '@/renderer/utils/values'

// The service gives a field name the same type in every record, so one pass can check all responses.

/** Never made of a number: an editor would save that over the real text. */
const SOURCE = /^(code|content)$/
const TEXT = /(^|_)(title|name|username|label|description|message|text|prompt|symbol|timezone|language|url|reason)$/
/** Text or a number. */
const SCALAR =
  /(^|_)(id|at|date|day|count|total|index|offset|percent|ms|seconds)$|^(version|ts|total_rows|total_units)$/
const RECORD_LIST =
  /^(messages|runs|timeline|process|feedback|questions|options|diagnostics|candidates|trials|points|sheets|blocks)$|^(workspace|asset)_references$/
/** Records whose field names the user or the agent chose. */
const FREE_FORM = /param|by_|^(answers|native_events)$/

function checked(name: string, value: unknown): unknown {
  if (SOURCE.test(name)) return typeof value === 'string' ? value : undefined
  if (TEXT.test(name) && typeof value !== 'string') return typeof value === 'number' ? String(value) : undefined
  if (SCALAR.test(name) && typeof value === 'object') return undefined
  if (!RECORD_LIST.test(name)) return value
  const list = isRecord(value) ? value.items : value
  return Array.isArray(list) ? list.filter(isRecord) : undefined
}

/** Removes the fields of a wrong type from a response, in place: pages then treat them as not sent. */
export function dropMistypedFields<Body>(body: Body): Body {
  if (Array.isArray(body)) body.forEach(dropMistypedFields)
  if (!isRecord(body)) return body
  for (const [name, value] of Object.entries(body)) {
    if (FREE_FORM.test(name) || (value === null && !RECORD_LIST.test(name))) continue
    const kept = dropMistypedFields(checked(name, value))
    if (kept === undefined) delete body[name]
    else if (kept !== value) Object.assign(body, { [name]: kept })
  }
  return body
}
