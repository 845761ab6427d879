/*
 * Holds the working state of one event between the previous run record and the next. The
 * constructor makes a shallow copy with the new sequence number and opens a BlockList for each of
 * the two lists; handlers change the draft, and finish() comes last to write the pending list
 * changes into the copy. Nested values are still shared with the previous record, so handlers must
 * replace them rather than alter them in place.
 */
import { isNonNegative } from '@/renderer/utils/values'
import type { ConversationRunEvent } from '../event'
import { findAttempt, upsertImageReadAttempt } from '../images/read-attempts'
import type {
  ConversationRun,
  ProcessItem,
  ReadAttemptStatus,
  TimelineBlock,
  ToolDetail,
} from '@/renderer/research/foundation/records/conversation-run'
import { mergeToolDetail } from '../tool-detail'
import { durationBetween, filledText, textOf, timeOf, toIsoTime } from '../values'
import { BlockList } from './block-list'

/** A run's next record while one event is applied, with helpers shared by several event types. */
export class RunDraft {
  readonly run: ConversationRun
  readonly timeline: BlockList<TimelineBlock>
  readonly process: BlockList<ProcessItem>
  /** The event's timestamp, if it has one. */
  readonly at: string | undefined

  constructor(
    readonly before: ConversationRun,
    readonly event: ConversationRunEvent,
    readonly seq: number,
    private readonly now: number,
  ) {
    this.run = { ...before, last_seq: seq }
    this.timeline = new BlockList(before.timeline)
    this.process = new BlockList(before.process)
    this.at = toIsoTime(event.at)
  }

  finish(): ConversationRun {
    this.run.timeline = this.timeline.finish()
    this.run.process = this.process.finish()
    return this.run
  }

  /** A stage needs a timestamp; it defaults to now. */
  get stageTime(): string {
    return this.at ?? new Date(this.now).toISOString()
  }

  /** Stages only move forward in time. */
  setStage(code: string): void {
    const stage = { code, at: this.stageTime }
    const current = timeOf(this.run.stage?.at)
    // Equal times are accepted, so of two stages with the same timestamp the later call wins.
    if (current === undefined || Date.parse(stage.at) >= current) this.run.stage = stage
  }

  /**
   * Looks at the last process step only; any step appended after the thinking hides it from this
   * check.
   */
  closeThinkingStep(): void {
    const { last } = this.process
    if (last?.kind === 'thinking' && last.status === 'running') this.process.change(last, { status: 'completed' })
  }

  /** Completes the streaming blocks of one kind or of both. */
  closeWriting(kind?: 'text' | 'thinking'): void {
    // running() keeps list order, so findLast picks the matching block furthest down the timeline,
    // and that one alone is closed.
    const block = this.timeline
      .running()
      .findLast((candidate) =>
        kind ? candidate.kind === kind : candidate.kind === 'text' || candidate.kind === 'thinking',
      )
    if (block) this.timeline.change(block, { status: 'completed', ...this.endOf(block) })
  }

  endOf({ started_at }: { started_at?: string }) {
    return { finished_at: this.at, duration_ms: durationBetween(started_at, this.at) }
  }

  get toolName(): string | undefined {
    // Prefers name over tool, whereas operation events are read in the opposite order.
    return textOf(this.event.name) ?? textOf(this.event.tool)
  }

  get callId(): string | undefined {
    return filledText(this.event.tool_call_id)
  }

  /**
   * Undefined for an invalid value, so that callers can fall back to a computed duration with ??.
   */
  get validDuration(): number | undefined {
    return isNonNegative(this.event.duration_ms) ? this.event.duration_ms : undefined
  }

  detailOver(previous?: ToolDetail): ToolDetail | undefined {
    return mergeToolDetail(this.event.detail ?? this.event.tool_detail, previous)
  }

  /** Tracks "read" calls, so that their images can name the source file. */
  updateReadAttempt(name: string | undefined, detail: ToolDetail | undefined, status: ReadAttemptStatus): void {
    if (name !== 'read') return
    const { run, callId } = this
    run.image_read_attempts = upsertImageReadAttempt(run.image_read_attempts, run.id, callId, detail, this.seq, status)
    const path = findAttempt(run.image_read_attempts, run.id, callId)?.path
    if (!path || !callId) return
    for (const image of this.timeline.imagesOf(callId)) {
      // An image without a run id counts as this run's own; one that belongs to another run keeps
      // its path.
      if ((image.image_run_id ?? run.id) === run.id) this.timeline.change(image, { image_source_path: path })
    }
  }
}
