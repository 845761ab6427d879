import type { NativeEvent, NativeSessionStats, RunCost, StatsStatus } from './native-stats'
import type { ToolImage } from './tool-images'

/** The client's record of one agent run. Records are deeply immutable, so they can be compared by identity. */
export interface ConversationRun {
  /** In the record of a logical turn, the turn's root. */
  id: string
  /** One of those below, or "unknown". */
  status: string
  /** The service's figures for the whole logical turn. */
  logical_status?: string
  /** Absent when the run is its own turn. */
  root_turn_id?: string
  created_at?: string
  finished_at?: string
  duration_ms: number | null
  /** Logical turns only: when the latest run started. */
  active_segment_created_at?: string
  stage?: RunStage
  last_seq?: number

  process: readonly ProcessItem[]
  timeline: readonly TimelineBlock[]
  /** Number of items stored by the service. */
  process_count?: number
  process_loaded?: boolean
  process_has_more?: boolean
  process_loading?: boolean
  process_cursor?: string | null
  /** Text and thinking blocks carry the id of their message. */
  message_boundaries?: boolean
  /** Text without a message id that arrives after this event starts a new block. */
  timeline_text_boundary_seq?: number
  final_message_id?: string
  final_summary?: FinalSummary
  website_sources?: readonly unknown[]
  /** Read-only history inherited by a branched conversation; it has no complete answer of its own. */
  inherited_partial?: boolean

  usage: TokenUsage
  /** The sum of the model's own reports. */
  reported_usage?: TokenUsage
  usage_source?: UsageSource
  summary_usage?: SummaryUsage
  /** Whether `usage` already includes the summary's usage. */
  summary_usage_counted: boolean
  context: ContextUsage
  native_events?: readonly NativeEvent[]
  native_stats?: NativeSessionStats | null
  stats_status?: StatsStatus
  cost?: RunCost
  model_id?: string
  thinking_level?: string

  /** "clone", "fork" or "compact". */
  command?: string
  target_session_id?: string
  /** Present when the run copies or branches a session. */
  session_operation?: unknown
  command_outcome?: 'skipped'
  command_result?: { outcome: 'skipped'; notice_code: string; notice: string }
  notice_code?: string
  notice?: string
  error?: string
  error_code?: string
  warnings: readonly RunWarning[]
  image_read_attempts: readonly ImageReadAttempt[]
  /** Logical turns only: the runs, oldest first. */
  included_run_ids?: readonly string[]
  /** Turns of several runs only: what has been added to the sequence numbers of each run. */
  run_offsets?: Readonly<Record<string, number>>
}

export interface RunStage {
  code: string
  at: string
}

type UsageSource = 'assistant_usage' | 'pi_rpc' | 'combined' | 'unavailable'
export type BlockStatus =
  | 'running'
  | 'completed'
  | 'failed'
  | 'cancelled'
  | 'suspended'
  /** The tool ended, but its effect on the workspace was not reported. */
  | 'observed'
  | 'uncertain'
  | 'waiting_user_input'
  | 'answered'
  | 'stale'
  | 'interrupted'

export const EXECUTION_STATUSES = ['executing', 'executed', 'failed', 'uncertain'] as const
export type ExecutionStatus = (typeof EXECUTION_STATUSES)[number]

/** Step fields shared by the timeline and the condensed process list. */
interface RunStep {
  id: string
  content: string
  status: BlockStatus
  duration_ms: number | null
  started_at?: string
  finished_at?: string
  name?: string
  detail?: ToolDetail
  /** Compactions only: "manual", "threshold", "overflow" or "unknown". */
  reason?: string
}

export const BLOCK_KINDS = ['text', 'thinking', 'tool', 'compaction', 'image'] as const
export type BlockKind = (typeof BLOCK_KINDS)[number]

export interface ProcessItem extends RunStep {
  kind: Exclude<BlockKind, 'text' | 'image'>
}

export interface TimelineBlock extends RunStep {
  kind: BlockKind
  /** The event that created the block. */
  seq: number
  message_id?: string
  content_index?: number
  stop_reason?: string
  tool_call_id?: string

  operation_id?: string
  fingerprint?: string
  file_fingerprint?: unknown
  post_file_fingerprint?: unknown
  execution_status?: ExecutionStatus
  execution_started_at?: string
  execution_finished_at?: string
  execution_success?: boolean
  execution_is_error?: boolean
  execution_error?: string | null
  execution_error_code?: string

  user_input_id?: string
  image?: ToolImage
  /** The physical run that made the image. */
  image_run_id?: string
  /** The workspace file that a "read" call showed. */
  image_source_path?: string
}

export const TOOL_DETAIL_KINDS = ['file', 'command', 'search', 'fetch', 'generic', 'user_input'] as const

export interface ToolDetail {
  kind: (typeof TOOL_DETAIL_KINDS)[number]
  path?: string
  command?: string
  query?: string
  output?: string
  error?: string
  truncated?: boolean
  exitCode?: number
  request_id?: string
  status?: string
  questions?: readonly unknown[]
  answers?: Record<string, unknown>
  search_type?: 'image' | 'visual'
  image_results?: readonly unknown[]
  host?: string
  title?: string
  content_chars?: number
}

/** An unknown count is null, and so is any sum that includes it. */
export interface TokenUsage {
  /** Cached or not. */
  input_tokens: number | null
  /** Input and cache writes. */
  uncached_input_tokens: number | null
  cache_read_tokens: number | null
  cache_write_tokens: number | null
  output_tokens: number | null
  total_tokens: number | null
  /** Model responses counted. */
  request_count: number
}

export interface SummaryUsage {
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
}

export interface FinalSummary {
  text: string
  source: 'model' | 'fallback'
}

export interface ContextUsage {
  tokens: number | null
  limit: number | null
  percent: number | null
  source: 'unavailable' | 'last_model_usage' | 'pi_rpc'
}

export const RUN_WARNINGS = ['workspace_unarchived_files', 'workspace_archive_failed'] as const

export interface RunWarning {
  id: string
  code: (typeof RUN_WARNINGS)[number]
}

/** One call of the "read" tool on an image file. */
export interface ImageReadAttempt {
  run_id: string
  tool_call_id: string
  path: string
  seq: number
  status: ReadAttemptStatus
}

export const READ_ATTEMPT_STATUSES = ['running', 'succeeded', 'failed', 'uncertain'] as const
export type ReadAttemptStatus = (typeof READ_ATTEMPT_STATUSES)[number]

const ACTIVE_STATUSES: readonly unknown[] = ['preparing', 'queued', 'running']
const TERMINAL_STATUSES: readonly unknown[] = ['completed', 'failed', 'cancelled', 'suspended']

export const isRunActive = ({ status }: Pick<ConversationRun, 'status'>): boolean => ACTIVE_STATUSES.includes(status)

/** Accepts both run statuses and event types. */
export const isTerminalRunStatus = (status: unknown): boolean => TERMINAL_STATUSES.includes(status)

/** The logical turn that a run belongs to. */
export const rootOf = ({ id, root_turn_id }: Pick<ConversationRun, 'id' | 'root_turn_id'>): string => root_turn_id ?? id

/** A run as sent by the service, or a partial local record. */
export type RunSource = { id: string } & Partial<ConversationRun>
