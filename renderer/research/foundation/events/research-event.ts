/*
 * Decides whether a stream event may be applied to a run's value and computes the value that
 * follows. A valid event on the current cursor is ignored, and a patch must name that cursor as
 * its base, while snapshots and resets may follow any cursor. Patches run their operations; the
 * others are merged into the value, which is first cut down to its kept fields on a reset or a new
 * attempt. ResearchEventFollower answers an undefined result by dropping its cursor.
 */
import type { PlainObject } from '../records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import { applyPatchOps } from './patch'
import { cleanCopy, memberOf, mergeResearchValue } from './values'

const KINDS = ['factor_analysis', 'strategy_backtest', 'factor_tuning', 'strategy_tuning'] as const
/**
 * The order is a precedence: attemptOf takes the first field that is set.
 */
const ATTEMPT_FIELDS = ['attempt_id', 'attempt', 'attempts', 'attempt_number', 'generation']

/** The fields that are kept when a run's state is reset. */
const RESET_KEPT_FIELDS = [
  'id',
  'factor_id',
  'strategy_id',
  'tuning_id',
  'title',
  'code',
  'source',
  'source_code',
  'params',
  'parameters',
  'parameters_draft',
  'factor_binding',
  'factor_version_snapshot',
  'source_revision',
  'config_revision',
  'origin',
  'created_at',
]

export type ResearchEventKind = (typeof KINDS)[number]

/** One event of a run's stream; unlisted fields are passed through. */
export interface ResearchEvent {
  protocol: 2
  id: string
  kind: ResearchEventKind
  event: 'snapshot' | 'patch' | 'reset'
  cursor: string
  base_cursor: string | null
  /**
   * Not checked by isResearchEvent: rebuilt refuses a value that is not a record, and patched
   * refuses ops that are not a list.
   */
  value?: PlainObject
  ops?: unknown[]
  result_versions?: PlainObject
  terminal?: boolean
  /** Set on delivery when the value was rebuilt. */
  reset?: true
  [member: string]: unknown
}

export interface AppliedEvent {
  value: PlainObject
  cursor: string | null
  reset: boolean
  ignored: boolean
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

function isResearchEvent(event: unknown, expectedId?: string, expectedKind?: string): event is ResearchEvent {
  return (
    isRecord(event) &&
    event.protocol === 2 &&
    isText(event.id) &&
    isText(event.cursor) &&
    (event.base_cursor === null || typeof event.base_cursor === 'string') &&
    KINDS.includes(event.kind as ResearchEventKind) &&
    ['snapshot', 'patch', 'reset'].includes(event.event as string) &&
    (expectedId === undefined || event.id === expectedId) &&
    (expectedKind === undefined || event.kind === expectedKind)
  )
}

/** The value after the event, or undefined when the event is invalid or does not follow the cursor. */
export function applyResearchEvent(
  value: PlainObject,
  cursor: string | null,
  event: unknown,
  expectedId?: string,
  expectedKind?: string,
): AppliedEvent | undefined {
  if (!isResearchEvent(event, expectedId, expectedKind)) return undefined
  if (event.cursor === cursor) return { value, cursor, reset: false, ignored: true }
  // A patch leaves the other members in place, so one that addresses an attempt field is refused;
  // otherwise results of the old attempt would stay under the new one.
  if (event.event === 'patch' && (event.base_cursor !== cursor || touchesAttempt(event.ops))) return undefined

  const versions = isRecord(event.result_versions) ? event.result_versions : undefined
  const reset = event.event === 'reset' || isOtherAttempt(value, event.value)
  // A patch that also carries a value from another attempt is rebuilt from that value, and its
  // operations are not run.
  const next =
    event.event === 'patch' && !reset
      ? patched(value, event.ops, versions)
      : rebuilt(value, event.value, versions, reset)
  return next && { value: next, cursor: event.cursor, reset, ignored: false }
}

const touchesAttempt = (ops: unknown) =>
  Array.isArray(ops) &&
  ops.some((op) => isRecord(op) && Array.isArray(op.path) && ATTEMPT_FIELDS.includes(op.path[0] as string))

function isOtherAttempt(value: PlainObject, incoming: unknown): boolean {
  const current = attemptOf(value)
  const next = isRecord(incoming) ? attemptOf(incoming) : undefined
  // An attempt missing on either side counts as no change.
  return current !== undefined && next !== undefined && current !== next
}

function attemptOf(value: PlainObject): string | undefined {
  const attempt = ATTEMPT_FIELDS.map((field) => memberOf(value, field)).find(
    (identity) => identity !== undefined && identity !== null,
  )
  if (attempt === undefined) return undefined
  // Compared as text, so 2 and "2" are the same attempt.
  return typeof attempt === 'object' ? JSON.stringify(attempt) : String(attempt)
}

function patched(value: PlainObject, ops: unknown, versions?: PlainObject): PlainObject | undefined {
  const next = Array.isArray(ops) ? applyPatchOps(value, ops) : undefined
  // Assigning is possible because applyPatchOps returns a copy of its own. The new versions go
  // over those from before the patch.
  if (next && versions) next.result_versions = withVersions(value, versions)
  return next
}

function rebuilt(
  value: PlainObject,
  incoming: unknown,
  versions: PlainObject | undefined,
  reset: boolean,
): PlainObject | undefined {
  if (!isRecord(incoming)) return undefined
  const next = mergeResearchValue(reset ? keptOf(value) : value, incoming)
  // On a reset the event's versions stand alone, since older ones belong to discarded results. If
  // it has none, the member is removed even when the incoming value contains one.
  if (versions) next.result_versions = reset ? cleanCopy(versions) : withVersions(value, versions)
  else if (reset) delete next.result_versions
  return next
}

/**
 * Copies just the fields that are present, so a reset does not add undefined members.
 */
const keptOf = (value: PlainObject): PlainObject =>
  Object.fromEntries(
    RESET_KEPT_FIELDS.filter((field) => Object.hasOwn(value, field)).map((field) => [field, cleanCopy(value[field])]),
  )

const withVersions = ({ result_versions: current }: PlainObject, versions: PlainObject): PlainObject => ({
  ...(isRecord(current) ? current : {}),
  ...(cleanCopy(versions) as PlainObject),
})
