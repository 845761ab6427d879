/** An event of a run's stream. All but "stage" events are numbered from 1. */
export type RunEvent = RunEventBody & { seq?: number; at: string }

/**
 * A body is what a script yields in a beat; it has no seq or at, which RunEvent adds. The `type`
 * field picks the variant, and related events are matched by message_id, tool_call_id or
 * compaction_id rather than by their position in the stream.
 */
export type RunEventBody =
  | { type: 'stage'; stage: { code: string; at: string } }
  | { type: 'started'; pi_reused: boolean }
  | { type: 'assistant_message_start' }
  | { type: 'thinking_delta' | 'text_delta'; message_id: string; content_index: number; delta: string }
  | { type: 'assistant_message_end'; message_id: string; blocks: MessageBlock[]; stop_reason: string }
  | { type: 'usage'; usage: ModelUsage }
  | { type: 'session_stats'; phase: 'baseline' | 'final'; stats: RuntimeStats; collected_at: string }
  | { type: 'tool_start'; tool_call_id: string; name: string; detail: ToolDetail }
  | { type: 'tool_update'; tool_call_id: string; name: string; detail: ToolDetail }
  | { type: 'tool_end'; tool_call_id: string; name: string; detail: ToolDetail; is_error: boolean; duration_ms: number }
  | { type: 'tool_operation_started'; tool_call_id: string; tool: string; operation_id: string; fingerprint: string }
  | {
      /**
       * Follows tool_operation_started with the same operation_id, and comes before tool_end. When
       * the outcome is uncertain, useTool sends tool_operation_uncertain instead and stops, so
       * neither this event nor tool_end follows.
       */
      type: 'tool_operation_finished'
      tool_call_id: string
      tool: string
      operation_id: string
      success: boolean
      duration_ms: number
    }
  | { type: 'tool_operation_uncertain'; tool_call_id: string; tool: string; operation_id: string }
  | { type: 'tool_images'; tool_call_id: string; tool: string; images: ToolImage[] }
  | ({ type: 'resource_update'; tool_call_id: string } & ResourceUpdate)
  | { type: 'task_update'; task: { run_id: string; files: { path: string }[]; [field: string]: unknown } }
  | { type: 'workspace_changed'; paths: string[] }
  | { type: 'compaction_start'; compaction_id: string; reason: string }
  | { type: 'compaction_end'; compaction_id: string; status: string; duration_ms: number }
  | { type: 'command_result'; command: string; target_session_id?: string; outcome?: string; notice_code?: string }
  | {
      type: 'steering_applied'
      message_id: string
      text: string
      workspace_references?: object[]
      asset_references?: object[]
    }
  | { type: UserInputEvent; user_input: UserInput; tool_call_id: string }
  | ({ type: RunEnd } & Ending)

/**
 * The same four words are listed in ENDS in run-record.ts. A new ending has to go into both, or
 * isOver would still call such a run unfinished.
 */
export type RunEnd = 'completed' | 'failed' | 'cancelled' | 'suspended'

export type UserInputEvent =
  'user_input_requested' | 'user_input_answered' | 'user_input_delivered' | 'user_input_cancelled'

export interface Ending {
  final_message_id?: string
  error_code?: string
  user_message?: string
  command?: string
  command_outcome?: string
  notice_code?: string
}

/** A file, a factor, a strategy, or the draft of one, as the workbench identifies it. */
export interface Resource {
  kind: string
  id: string
  path?: string
  draft_id?: string
  /**
   * Leaves room for fields that depend on the kind: resourceOf adds `factor_id` or `strategy_id`,
   * and a started job adds `run_id` or `tuning_id`.
   */
  [field: string]: unknown
}

export interface ResourceUpdate {
  resource: Resource
  phase: 'generating' | 'proposed' | 'written' | 'saved' | 'failed'
  content?: string
  diff?: { oldText: string; newText: string }
  etag?: string
  error?: string
}

export interface MessageBlock {
  kind: 'text' | 'thinking'
  /**
   * Counts only the parts that are not empty: text has index 1 after thinking, but 0 when there is
   * no thinking. The deltas carry the same index.
   */
  content_index: number
  content: string
}

export interface ToolDetail {
  kind: 'file' | 'command' | 'search' | 'fetch' | 'generic' | 'user_input'
  /**
   * Holds `exitCode` and `output`, among others. While a tool runs, exitCode is undefined even if
   * the script already knows it; tool_end brings the real one.
   */
  [field: string]: unknown
}

export interface ToolImage {
  content_index: number
  /** SHA-256 of the bytes. */
  image_id: string
  mime_type: string
  size_bytes: number
}

/**
 * Here `input` leaves out tokens read from the cache, while usageOf adds them: input 100,
 * cacheRead 6200 and output 30 become 6300 input tokens and 6330 in total.
 */
export interface ModelUsage {
  input: number
  output: number
  cacheRead: number
  cacheWrite: number
  totalTokens: number
}

/** Totals of the agent's runtime session. */
export interface RuntimeStats {
  sessionId: string
  userMessages: number
  assistantMessages: number
  toolCalls: number
  toolResults: number
  /**
   * User and assistant messages plus tool results; toolCalls are not added.
   */
  totalMessages: number
  tokens: { input: number; output: number; cacheRead: number; cacheWrite: number; total: number }
  /** In US dollars. */
  cost: number
  /**
   * `percent` runs on a scale of 100, not 1: 32,000 tokens in a window of 128,000 give 25.
   */
  contextUsage: { tokens: number; contextWindow: number; percent: number }
}

export interface UserInput {
  id: string
  session_id: string
  path_id: string
  run_id: string
  root_turn_id: string
  version: number
  status: 'pending' | 'answered' | 'cancelled'
  delivery_state: 'rpc_sent' | 'resuming' | 'consumed' | 'failed' | null
  allow_skip: boolean
  questions: Question[]
  answers: Record<string, Answer> | null
}

export interface Question {
  id: string
  header: string
  question: string
  multi_select: boolean
  options: { id: string; label: string; description?: string }[]
}

export interface Answer {
  selected_option_ids: string[]
  custom_text: string | null
  skipped?: boolean
}
