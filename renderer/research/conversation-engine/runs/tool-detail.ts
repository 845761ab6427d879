/*
 * Reduces the loosely typed details of tool events to known, checked fields and merges them over
 * what earlier events said. Values of the wrong type are left out, so they cannot overwrite good
 * ones. Fetch details take a separate path that builds a new record from a fixed set of fields,
 * whereas other kinds keep their previous fields.
 */
import { TOOL_DETAIL_KINDS, type ToolDetail } from '@/renderer/research/foundation/records/conversation-run'
import { isSafeCount, isRecord } from '@/renderer/utils/values'
import { oneOf, textOf } from './values'

const FETCH_ERRORS = [
  'fetch_failed',
  'empty_content',
  'unavailable',
  'invalid_input',
  'invalid_context',
  'web_fetch_budget_exhausted',
  'web_fetch_budget_pending',
] as const
const MAX_IMAGE_RESULTS = 10

/** Merges a tool event's details over the known ones. */
export function mergeToolDetail(next: unknown, previous?: ToolDetail): ToolDetail | undefined {
  if (!isRecord(next)) return previous
  // An unknown kind falls back to the previous one, so an update that lacks a kind still merges as
  // the same sort of detail.
  const kind = oneOf(TOOL_DETAIL_KINDS, next.kind) ?? previous?.kind ?? 'generic'
  return kind === 'fetch' ? fetchDetail(next, previous) : { ...previous, ...fieldsOf(next, kind, previous), kind }
}

function fieldsOf(next: Record<string, unknown>, kind: ToolDetail['kind'], previous?: ToolDetail): Partial<ToolDetail> {
  // Only fields with a usable value are set. An undefined entry here would erase the previous
  // value when the objects are spread.
  const fields: Partial<ToolDetail> = {}
  for (const name of ['path', 'command', 'query', 'output', 'error', 'request_id', 'status'] as const) {
    const text = textOf(next[name])
    if (text !== undefined) fields[name] = text
  }
  const searchType = oneOf(['image', 'visual'], next.search_type)
  if (kind === 'search' && searchType) {
    fields.search_type = searchType
    if (Array.isArray(next.image_results)) fields.image_results = next.image_results.slice(0, MAX_IMAGE_RESULTS)
  }
  // Once true, truncated stays true: a later false does not clear it.
  if (typeof next.truncated === 'boolean') fields.truncated = next.truncated || previous?.truncated === true
  if (Number.isSafeInteger(next.exitCode)) fields.exitCode = next.exitCode as number
  if (Array.isArray(next.questions)) fields.questions = next.questions
  if (isRecord(next.answers)) fields.answers = next.answers
  return fields
}

/** A fetched page keeps only a few fixed fields. */
function fetchDetail(next: Record<string, unknown>, previous?: ToolDetail): ToolDetail {
  // Details of another kind are not carried over into a fetch.
  const earlier = previous?.kind === 'fetch' ? previous : undefined
  const detail: ToolDetail = { kind: 'fetch' }
  const host = textOf(next.host) ?? earlier?.host
  const title = textOf(next.title) ?? earlier?.title
  const chars = isSafeCount(next.content_chars) ? next.content_chars : earlier?.content_chars
  const error = fetchError(next.error, earlier?.error)
  if (host !== undefined) detail.host = host
  if (title !== undefined) detail.title = title
  if (chars !== undefined) detail.content_chars = chars
  if (error !== undefined) detail.error = error
  if (next.truncated === true || earlier?.truncated === true) detail.truncated = true
  return detail
}

/**
 * An error outside the list becomes 'fetch_failed', so its own text is not stored. An empty or
 * absent error keeps the earlier one if that is in the list.
 */
function fetchError(next: unknown, earlier: string | undefined): string | undefined {
  const isNew = next !== undefined && next !== null && next !== ''
  return isNew ? (oneOf(FETCH_ERRORS, next) ?? 'fetch_failed') : oneOf(FETCH_ERRORS, earlier)
}
