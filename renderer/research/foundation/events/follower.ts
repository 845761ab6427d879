import { isPlainObject, type PlainObject } from '../records/plain-object'
import { applyResearchEvent, type ResearchEvent } from './research-event'
import type { ServerSentEvent } from './server-sent-events'

const REMEMBERED_CURSORS = 256

export type FollowerResult =
  | { event: ResearchEvent }
  /** Nothing to tell: a repeat, or a block that cannot be read. */
  | 'skipped'
  /** The events no longer follow each other: the next connection must begin with a snapshot. */
  | 'lost'

/** Turns the blocks of one run's stream, over all its connections, into the run's present value. */
export class ResearchEventFollower {
  value: PlainObject
  cursor: string | null
  /** Marked when this connection brought something unusable and nothing usable after it. */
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
      // Whatever it was, a later event may still follow the cursor.
      this.hasCursorProblem = true
      return 'skipped'
    }
    const event = { ...(isPlainObject(data) ? data : {}), event: block.event } as Partial<ResearchEvent>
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
