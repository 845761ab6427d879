import type { PlainObject } from '../records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import { applyResearchEvent, type ResearchEvent } from './research-event'
import type { ServerSentEvent } from '@/renderer/utils/server-sent-events'

const REMEMBERED_CURSORS = 256

export type FollowerResult =
  | { event: ResearchEvent }
  /** Nothing to deliver: a duplicate or an unreadable event. */
  | 'skipped'
  /** Events are out of sequence: the next connection must start with a snapshot. */
  | 'lost'

/** Folds a run's stream events, across connections, into the run's current value. */
export class ResearchEventFollower {
  value: PlainObject
  cursor: string | null
  /** Set when this connection delivered an unusable event and no usable one after it. */
  hasCursorProblem = false
  private recovering = false
  private readonly applied = new Set<string>()

  constructor(
    initialValue: PlainObject | undefined,
    cursor: string | undefined,
    private readonly expectedId?: string,
    private readonly expectedKind?: string,
  ) {
    this.value = { ...initialValue }
    this.cursor = cursor ?? null
  }

  take(block: ServerSentEvent): FollowerResult {
    let data: unknown
    try {
      data = JSON.parse(block.data)
    } catch {
      // A later event may still match the cursor.
      this.hasCursorProblem = true
      return 'skipped'
    }
    const event = { ...(isRecord(data) ? data : {}), event: block.event } as Partial<ResearchEvent>
    event.cursor ||= block.id ?? undefined
    if (event.cursor && this.applied.has(event.cursor)) return 'skipped'
    if (this.recovering && event.event === 'patch') return this.lose()

    const asApplied = this.recovering && event.event === 'snapshot' ? { ...event, event: 'reset' } : event
    const result = applyResearchEvent(this.value, this.cursor, asApplied, this.expectedId, this.expectedKind)
    if (!result) return this.lose()
    if (result.ignored) return 'skipped'

    this.value = result.value
    this.cursor = result.cursor
    this.remember(result.cursor as string)
    this.hasCursorProblem = false
    this.recovering = false
    return { event: (result.reset ? { ...event, reset: true } : event) as ResearchEvent }
  }

  private lose(): FollowerResult {
    this.cursor = null
    this.recovering = true
    this.applied.clear()
    this.hasCursorProblem = true
    return 'lost'
  }

  private remember(cursor: string): void {
    this.applied.add(cursor)
    if (this.applied.size <= REMEMBERED_CURSORS) return
    const [oldest] = this.applied
    this.applied.delete(oldest)
  }
}
