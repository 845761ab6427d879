/*
 * Holds one run and leads its events through a single method: `emit` numbers and stores an event,
 * applies it to the record and then sends it to the subscribers. `play` feeds it from the beats of
 * a script, and `subscribe` starts with the stored events that a client has missed. The event that
 * ends the run also closes the stream and calls `onEnd`.
 */
import { randomUUID } from 'node:crypto'
import type { PassThrough } from 'node:stream'
import type { BillingCase } from '../costs'
import { applyEvent } from './apply-event'
import type { RunEvent, RunEventBody } from './run-events'
import { RunStream, type StreamFault } from './run-stream'
import { isOver, NO_USAGE, type RunRecord } from './run-record'
import type { Beat } from '../script'

export interface RunOrigin {
  /** Absent for a run that answers a new question. */
  root_turn_id?: string
  model_id: string
  thinking_level?: string | null
  command?: string
  session_operation?: { action: string }
}

/** One run of the agent: its events, their subscribers, and the record built from them. */
export class AgentRun {
  readonly id = randomUUID()
  readonly record: RunRecord
  /** Bytes of the images that its tools made. */
  readonly images = new Map<string, Buffer>()
  readonly events: RunEvent[] = []
  billing: BillingCase = 'settled'
  /**
   * Called after the ending event has been sent and the stream closed. Nothing should be emitted
   * after that event, as each further one would call this again.
   */
  onEnd?: () => void
  private readonly stream: RunStream

  constructor({ root_turn_id, ...origin }: RunOrigin, faults: StreamFault[] = [], createdAt = new Date()) {
    this.stream = new RunStream(faults)
    // `NO_USAGE` can be shared between runs because `applyEvent` replaces the usage with a new sum
    // and does not change the object.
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

  emit(body: RunEventBody, at = new Date()): void {
    const event: RunEvent = { ...body, at: at.toISOString() }
    // Stage events are passing: they get no number and are not stored, so later subscribers do not
    // receive them. The others count from 1, which puts event n at index n - 1.
    if (event.type !== 'stage') this.events.push(Object.assign(event, { seq: this.events.length + 1 }))
    // The record comes before the stream, so whoever reads it on hearing an event finds that event
    // applied. The check for the end below relies on the updated status too.
    applyEvent(this.record, event)
    this.stream.send(event, this.events)
    if (!this.isOver) return
    this.stream.end()
    this.onEnd?.()
  }

  play({ body, image }: Beat, at?: Date): void {
    // Stored before the event goes out, so a client that hears of the image can fetch it at once.
    if (image) this.images.set(image.id, image.bytes)
    if (body) this.emit(body, at)
  }

  refusal = (): number | undefined => this.stream.refusal()

  /**
   * Since event n sits at index n - 1, slicing from 5 starts with event 6: nothing is repeated or
   * left out.
   */
  subscribe = (after: number): PassThrough => this.stream.subscribe(this.events.slice(after), this.isOver)
}
