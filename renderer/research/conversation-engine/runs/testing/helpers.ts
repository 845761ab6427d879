/*
 * Runs a list of events through the reducer for tests, starting from a normalized running record.
 * Each result is frozen before it becomes the next input, so a reducer step that writes to its
 * input throws.
 */
import type { ConversationRunEvent } from '../event'
import { normalizeRun } from '../normalize-run'
import type { ConversationRun, RunSource } from '@/renderer/research/foundation/records/conversation-run'
import { applyRunEvent } from '../reducer/apply-run-event'

export type Event = Partial<ConversationRunEvent> & { type: string }

const START = Date.parse('2025-03-01T01:00:00.000Z')
export const second = (count: number) => new Date(START + count * 1000).toISOString()

/** Numbers the events, one second apart. Returned records are frozen to catch mutation. */
export function fold(events: readonly Event[], start: RunSource | ConversationRun = { id: 'r1' }): ConversationRun {
  const first = freeze(normalizeRun({ status: 'running', created_at: second(0), ...start }))
  return events.reduce((run, event) => {
    const seq = (run.last_seq ?? 0) + 1
    // The event is spread last, so a test can set its own seq or at.
    return freeze(applyRunEvent(run, { seq, at: second(seq), ...event }))
  }, first)
}

function freeze<T>(value: T): T {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return value
  // Children are frozen before their parent, and parts already frozen are not walked again.
  Object.values(value).forEach(freeze)
  return Object.freeze(value)
}
