/*
 * Keeps one up-to-date record of a tuning batch from snapshots that may be partial or late.
 * `tuningOfStreamValue` takes the batch out of a stream value, and `mergeTuningSnapshot` lays the
 * newer of two snapshots over the older one, carrying over strategy parameters that the newer
 * candidates lack.
 */
import { isSameValue } from '@/renderer/research/foundation/charts/use-stable'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import type { TuningTask } from '@/renderer/research/foundation/records/tunings'
import { asRecord, asRecordList, firstPresent, isActiveRunStatus } from '@/renderer/research/results/records/readers'
import { scalarText } from '@/renderer/utils/values'

export const tuningIdOf = (task: TuningTask): string => scalarText(task.id) || scalarText(task.tuning_id)

export const isActiveTuning = (task: TuningTask | undefined): boolean =>
  isActiveRunStatus(task?.status) || task?.status === 'preparing'

/** The batch in a stream value, which may wrap it. */
export function tuningOfStreamValue(value: PlainObject): TuningTask {
  const wrapped = asRecord(firstPresent(value, ['tuning', 'task', 'study', 'data']))
  // Without a filled record under one of those keys, the value itself is taken to be the batch.
  return Object.keys(wrapped).length > 0 ? wrapped : value
}

const mergeKey = (candidate: PlainObject) => firstPresent(candidate, ['id', 'candidate_id', 'trial_id'])

/**
 * The newer list decides which candidates exist; the older one just lends its parameters. A
 * candidate is copied when it gets some and is otherwise passed on as the same object.
 */
function withKnownParameters(list: unknown[], olderList: unknown): PlainObject[] {
  const known = new Map(
    asRecordList(olderList).map((candidate) => [mergeKey(candidate), candidate.strategy_parameters]),
  )
  // Candidates without an id are not each other's twins.
  known.delete(undefined)
  return asRecordList(list).map((candidate) => {
    const parameters = known.get(mergeKey(candidate))
    return parameters && !candidate.strategy_parameters ? { ...candidate, strategy_parameters: parameters } : candidate
  })
}

/** The newer snapshot by `event_seq` wins field by field. Returns `current` itself when nothing changed. */
export function mergeTuningSnapshot(current: TuningTask | undefined, incoming: TuningTask): TuningTask {
  if (!current || tuningIdOf(current) !== tuningIdOf(incoming)) return incoming
  // Late only if both snapshots are numbered and the current number is higher. With equal or
  // missing numbers, the incoming snapshot counts as newer.
  const isLate =
    typeof current.event_seq === 'number' &&
    typeof incoming.event_seq === 'number' &&
    current.event_seq > incoming.event_seq
  const [older, newer] = isLate ? [incoming, current] : [current, incoming]

  const merged: TuningTask = { ...older, ...newer }
  for (const key of ['candidates', 'trials', 'results'] as const) {
    // The spread above lets a null list in the newer snapshot hide the older list; this brings the
    // older one back.
    const list = newer[key] ?? older[key]
    if (Array.isArray(list)) merged[key] = withKnownParameters(list, older[key])
  }
  return isSameValue(merged, current) ? current : merged
}
