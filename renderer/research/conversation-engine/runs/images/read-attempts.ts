/*
 * Keeps the list of files that a run's "read" calls tried to open, with one attempt per run and
 * call. The list is either built at once from a whole record or updated event by event, and both
 * ways leave it sorted by seq. Paths must lie in the workspace, or the attempt is left out. Other
 * code finds the path behind an image by looking up its run and call here.
 */
import {
  READ_ATTEMPT_STATUSES,
  type ImageReadAttempt,
  type ReadAttemptStatus,
  type TimelineBlock,
  type ToolDetail,
} from '@/renderer/research/foundation/records/conversation-run'
import { isSafeCount, isRecord } from '@/renderer/utils/values'
import { MAX_CALL_ID } from './tool-images'
import { filledText, oneOf } from '../values'
import { workspaceRelativePath } from '../workspace-path'

/**
 * Both words for success become one. A missing or unfamiliar status becomes "uncertain", so it is
 * never taken for a success or a failure.
 */
export function readAttemptStatus(status: unknown): ReadAttemptStatus {
  if (status === 'failed' || status === 'cancelled') return 'failed'
  if (status === 'completed' || status === 'succeeded') return 'succeeded'
  return status === 'running' ? 'running' : 'uncertain'
}

/** The attempts reported by the service, or else those derived from the timeline's "read" calls. */
export function buildImageReadAttempts(
  given: readonly unknown[] | undefined,
  runId: string,
  timeline: readonly TimelineBlock[],
): ImageReadAttempt[] {
  const attempts = new Map<string, ImageReadAttempt>()
  // An empty given list counts as an answer and yields no attempts; only undefined falls back to
  // the timeline.
  const sources = given ?? timeline.filter(({ kind, name }) => kind === 'tool' && name === 'read')
  for (const source of sources) {
    const attempt = isRecord(source) ? attemptOf(source, given !== undefined, runId) : undefined
    if (!attempt) continue
    const key = JSON.stringify([attempt.run_id, attempt.tool_call_id])
    const earlier = attempts.get(key)
    // A repeated call takes its newest data but keeps its lowest seq: entries with seq 4 and then
    // 9 leave one attempt at 4, so it stays where the call began.
    attempts.set(key, earlier ? { ...attempt, seq: Math.min(earlier.seq, attempt.seq) } : attempt)
  }
  return [...attempts.values()].sort(inOrder)
}

function attemptOf(source: Record<string, unknown>, isGiven: boolean, runId: string): ImageReadAttempt | undefined {
  const id = filledText(source.id)
  // Without a call id, the id of a tool step still contains it: "tool:c7" gives "c7".
  const callId = filledText(source.tool_call_id) ?? (id?.startsWith('tool:') ? id.slice('tool:'.length) : undefined)
  const path = workspaceRelativePath(isGiven ? source.path : (source.detail as ToolDetail | undefined)?.path)
  if (!callId || callId.length > MAX_CALL_ID || !path) return undefined
  return {
    run_id: (isGiven && filledText(source.run_id)) || runId,
    tool_call_id: callId,
    path,
    seq: isSafeCount(source.seq) ? source.seq : 0,
    status: (isGiven && oneOf(READ_ATTEMPT_STATUSES, source.status)) || readAttemptStatus(source.status),
  }
}

/** Updates an attempt from one more event of its "read" call. */
export function upsertImageReadAttempt(
  attempts: readonly ImageReadAttempt[] = [],
  runId: string,
  callId: string | undefined,
  detail: ToolDetail | undefined,
  seq: number,
  status: ReadAttemptStatus,
): readonly ImageReadAttempt[] {
  if (!callId) return attempts
  const existing = findAttempt(attempts, runId, callId)
  const reported = detail?.path
  // An event without a path keeps the known one; an event with a path replaces it, even if that
  // leaves none.
  const path = reported === undefined ? existing?.path : workspaceRelativePath(reported)
  if (!path && !existing) return attempts
  // The call turned out to read something outside the workspace.
  if (!path) return attempts.filter((attempt) => attempt !== existing)
  // The seq argument is ignored here, since a later event must not move the attempt.
  if (existing) return attempts.map((attempt) => (attempt === existing ? { ...existing, path, status } : attempt))
  const attempt = { run_id: runId, tool_call_id: callId, path, seq, status }
  const last = attempts.at(-1)
  // New calls normally belong at the end, so sorting is needed only when the last attempt would
  // come after the new one.
  return last && inOrder(last, attempt) > 0 ? [...attempts, attempt].sort(inOrder) : [...attempts, attempt]
}

/** Lookups are usually for the latest call. */
export const findAttempt = (attempts: readonly ImageReadAttempt[], runId: string, callId: string | undefined) =>
  attempts.findLast((attempt) => attempt.run_id === runId && attempt.tool_call_id === callId)

const inOrder = (a: ImageReadAttempt, b: ImageReadAttempt) =>
  a.seq - b.seq || a.run_id.localeCompare(b.run_id) || a.tool_call_id.localeCompare(b.tool_call_id)
