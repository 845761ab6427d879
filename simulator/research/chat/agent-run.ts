/*
 * Turns the news of one agent run into timed events, a running record and a stream for listeners.
 * Whatever happens passes through `tell`, which stores the event, folds it into the record and
 * sends it on the line, in this order. The stored events also serve listeners who come later.
 */
import { randomUUID } from 'node:crypto'
import type { PassThrough } from 'node:stream'
import { fold } from './fold'
import type { RunEvent, RunNews } from './run-events'
import { RunLine, type LineTrouble } from './run-line'
import { isOver, NO_USAGE, type RunRecord } from './run-record'
import type { Moment } from './script'

export interface RunOrigin {
  /** Absent for a run that answers a new question. */
  root_turn_id?: string
  model_id: string
  thinking_level?: string | null
  command?: string
  session_operation?: { action: string }
}

/** One run of the agent: what it told, who listens, and the record that comes of it. */
export class AgentRun {
  readonly id = randomUUID()
  readonly record: RunRecord
  /** Bytes of the images that its tools made. */
  readonly images = new Map<string, Buffer>()
  private readonly told: RunEvent[] = []
  private readonly line: RunLine

  constructor({ root_turn_id, ...origin }: RunOrigin, troubles: LineTrouble[] = [], createdAt = new Date()) {
    this.line = new RunLine(troubles)
    // Without a given root the run opens its turn, and its own id becomes the root.
    this.record = {
      ...origin,
      id: this.id,
      root_turn_id: root_turn_id ?? this.id,
      status: 'running',
      created_at: createdAt.toISOString(),
      duration_ms: null,
      last_seq: 0,
      timeline: [],
      process: [],
      message_boundaries: false,
      usage: NO_USAGE,
      usage_source: 'unavailable',
      native_stats: null,
      stats_status: 'unavailable',
      cost: { turn_usd: null, session_usd: null },
    }
  }

  get isOver(): boolean {
    return isOver(this.record.status)
  }

  tell(news: RunNews, at = new Date()): void {
    const event: RunEvent = { ...news, at: at.toISOString() }
    // Stages get no number and aren't kept, so they leave no gap: the stored event at index 0 has
    // `seq` 1.
    if (event.type !== 'stage') this.told.push(Object.assign(event, { seq: this.told.length + 1 }))
    fold(this.record, event)
    this.line.send(event, this.told)
    // Asked last, because the status comes from the record that has just been folded.
    if (this.isOver) this.line.end()
  }

  play({ news, image }: Moment, at?: Date): void {
    if (image) this.images.set(image.id, image.bytes)
    this.tell(news, at)
  }

  refusal = (): number | undefined => this.line.refusal()

  /**
   * `after` is the last number already received: 4 skips the indexes 0 to 3 and begins with `seq`
   * 5.
   */
  follow = (after: number): PassThrough => this.line.follow(this.told.slice(after), this.isOver)
}
