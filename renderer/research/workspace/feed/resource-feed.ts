/*
 * Turns resources reported by run events into uniform updates and merges these into a list. The
 * projector from createResourceProjector fills in the session and run, rejects stale entries and
 * passes the rest to toResourceUpdate; files of a task update take a shorter way without the order
 * check. mergeResourceUpdates then folds the updates into a list without changing its input. The
 * projector remembers sequence numbers and finished resources between calls, so it has to see
 * events in the order they arrive until clear is called.
 */
import type { ConversationRunEvent } from '@/renderer/research/conversation-engine/runs/event'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import type { DraftPhase, ResourceReference, ResourceUpdate } from '@/renderer/research/foundation/records/resources'
import { isInArtifactTaskDir } from '@/renderer/research/foundation/resource-rules'
import { draftIdsOf } from '../tabs/tab-rules'

/** As the service sends it: a reference with the state of its output. */
export type Resource = ResourceReference & Partial<Omit<ResourceUpdate, 'ref'>>

/**
 * Copied into both the reference and the update itself.
 */
const SHARED_FIELDS = [
  'task_run_id',
  'artifact_reuse_version',
  'draft_id',
  'saved_draft_ids',
  'source_revision',
  'config_revision',
  'strategy_id',
  'code_sha256',
  'market',
  'code_type',
  'validation',
] as const
/**
 * In a resource_update event these may stand on the event instead of on its resource.
 */
const OUTPUT_FIELDS = ['content', 'etag', 'diff', 'tool_call_id', 'error'] as const
const UPDATE_FIELDS = [
  ...SHARED_FIELDS,
  ...OUTPUT_FIELDS,
  'title',
  'source_session_id',
  'source_run_id',
  'factor_id',
  'run_id',
  'task_dir',
  'read_only',
  'source',
  'version',
] as const
/**
 * Typed as unknown so that includes also accepts a missing phase.
 */
const TERMINAL_PHASES: unknown[] = ['written', 'saved', 'failed']

/**
 * Leaves out null and undefined but keeps false, 0 and empty strings. A field that was not sent is
 * thus absent and cannot overwrite a known value in a merge.
 */
const given = (source: object, fields: readonly string[]): Partial<Resource> =>
  Object.fromEntries(Object.entries(source).filter(([field, value]) => value != null && fields.includes(field)))

export const isResource = (value: unknown): value is Resource =>
  isRecord(value) && typeof value.kind === 'string' && typeof value.id === 'string'

export const taskFiles = (task: PlainObject): (PlainObject & { path: string })[] =>
  (Array.isArray(task.files) ? (task.files as unknown[]) : []).filter(
    (file): file is PlainObject & { path: string } => isRecord(file) && typeof file.path === 'string',
  )

export function toResourceUpdate(
  resource: Resource,
  phase: DraftPhase = resource.phase ?? 'written',
  live = false,
): ResourceUpdate {
  const { kind, id, workspace_id, path } = resource
  return {
    ref: { kind, id, workspace_id: workspace_id || 'personal', ...given(resource, SHARED_FIELDS) },
    ...(kind === 'file' && path && { path }),
    ...given(resource, UPDATE_FIELDS),
    // Always set, so that merging a later success clears an earlier failure.
    error: resource.error,
    phase,
    live,
  }
}

/**
 * The files come out as written and not live, by the defaults of toResourceUpdate. The task's own
 * task_run_id, if given, replaces the run id, and tasks of other protocol versions yield nothing.
 */
function taskFileUpdates(task: PlainObject, sessionId: string, runId: string): ResourceUpdate[] {
  if (task.task_protocol_version !== 2 || task.artifact_reuse_version !== 1) return []
  return taskFiles(task)
    .filter((file) => isInArtifactTaskDir(file.task_dir, file.path))
    .map((file) =>
      toResourceUpdate({
        kind: 'file',
        id: file.path,
        source_session_id: sessionId,
        source_run_id: runId,
        task_run_id: runId,
        artifact_reuse_version: 1,
        ...given(task, ['task_run_id']),
        ...given(file, ['path', 'title', 'task_dir', 'factor_id']),
      }),
    )
}

/** Turns run events into updates, dropping those that arrive out of order. */
export function createResourceProjector() {
  const highestSeqs = new Map<string, number>()
  const terminalMarks = new Map<string, { seq: number; toolCallId?: string }>()

  function accepts(key: string, { phase, tool_call_id }: Resource, seq: number | undefined): boolean {
    const highest = highestSeqs.get(key)
    // With 7 as the highest number so far, 6 is dropped while another 7 passes. Updates without a
    // number skip this test.
    if (seq !== undefined && seq < (highest ?? -Infinity)) return false
    const mark = terminalMarks.get(key)
    if (TERMINAL_PHASES.includes(phase)) {
      // With no number known at all, the mark gets the largest safe integer, so in practice only
      // an unnumbered update of another call can reopen the resource.
      terminalMarks.set(key, { seq: seq ?? highest ?? Number.MAX_SAFE_INTEGER, toolCallId: tool_call_id })
    } else if (mark) {
      // Only another, later tool call may reopen a finished resource.
      const isNewerCall = !!tool_call_id && tool_call_id !== mark.toolCallId && (seq === undefined || seq > mark.seq)
      // After call a finished at 10, call b at 11 is let through, but call a at 12 is not. The
      // mark stays, so later updates of b pass and stragglers of a remain shut out.
      if (!isNewerCall) return false
    }
    // Reached only by accepted updates, so a rejected one never raises the limit.
    if (seq !== undefined) highestSeqs.set(key, seq)
    return true
  }

  function project(
    event: ConversationRunEvent,
    { sessionId, runId }: { sessionId: string; runId: string },
  ): ResourceUpdate[] {
    if (event.type === 'task_update' && isRecord(event.task)) return taskFileUpdates(event.task, sessionId, runId)
    const isUpdate = event.type === 'resource_update'
    const resources: unknown[] = Array.isArray(event.resources) ? event.resources : [event.resource]
    return resources.filter(isResource).flatMap((resource) => {
      // Values on the event win over those on the resource. The spread makes a copy, so the
      // defaults filled in below do not alter the event.
      const entry = { ...resource, ...(isUpdate && given(event, ['phase', ...OUTPUT_FIELDS])) }
      entry.source_session_id ||= sessionId
      entry.source_run_id ||= runId
      // The key includes session and run, so each run numbers and finishes the same resource
      // independently.
      if (!accepts(JSON.stringify([sessionId, runId, entry.kind, entry.id]), entry, event.seq)) return []
      return {
        ...toResourceUpdate(entry, entry.phase ?? (isUpdate ? 'generating' : 'written'), true),
        stream_seq: event.seq,
      }
    })
  }

  // Afterwards old sequence numbers are accepted again and finished resources count as open.
  function clear(): void {
    highestSeqs.clear()
    terminalMarks.clear()
  }

  return { project, clear }
}

const isDraftOf = (saved: ResourceUpdate, { kind, id }: ResourceReference) =>
  kind.endsWith('_draft') && draftIdsOf(saved.ref).includes(id)

/** One entry per resource: an update of the same run is merged in place, one of another run moves it to the end. */
export function mergeResourceUpdates(
  list: readonly ResourceUpdate[],
  updates: readonly ResourceUpdate[],
  keepLiveState = false,
): ResourceUpdate[] {
  let merged = [...list]
  for (const update of updates) {
    // Otherwise a workbench that is opened later would show the draft again, beside what was saved from it.
    if (update.phase === 'saved') merged = merged.filter(({ ref }) => !isDraftOf(update, ref))
    const isSameResource = ({ ref }: ResourceUpdate) => ref.kind === update.ref.kind && ref.id === update.ref.id
    const at = merged.findIndex((entry) => isSameResource(entry) && entry.source_run_id === update.source_run_id)
    if (at < 0) {
      // With A of run 1 followed by B, an update of A from run 2 gives B, then the new A; nothing
      // of the old entry is carried over.
      merged = [...merged.filter((entry) => !isSameResource(entry)), update]
      continue
    }
    const { ref, phase, content, etag, diff, tool_call_id, error, live } = merged[at]
    // With keepLiveState the entry's output and phase outlast the update, even where they are
    // undefined. It has no effect on entries that are newly added.
    const kept = keepLiveState && { phase, content, etag, diff, tool_call_id, error, live }
    // The references are merged separately, because the spread alone would lose the fields that
    // only the older one has.
    merged[at] = { ...merged[at], ...update, ...kept, ref: { ...ref, ...update.ref } }
  }
  return merged
}
