import type { RuntimeStats, ToolDetail, ToolImage } from './run-events'

/** The full state of one run; every response about the run is this record or a part of it. */
export interface RunRecord {
  id: string
  /** The first run of the turn; later runs continue the same answer. */
  root_turn_id: string
  status: string
  /** The status of the whole turn, where it differs from the run's. */
  logical_status?: string
  created_at: string
  finished_at?: string
  duration_ms: number | null
  stage?: { code: string; at: string }
  last_seq: number
  timeline: Block[]
  process: ProcessItem[]
  message_boundaries: boolean
  final_message_id?: string
  model_id: string
  thinking_level?: string | null
  usage: TokenUsage
  usage_source: 'unavailable' | 'assistant_usage' | 'pi_rpc'
  context?: { tokens: number; limit: number; percent: number; source: 'pi_rpc' }
  native_stats: RuntimeStats | null
  stats_status: 'unavailable' | 'partial' | 'available'
  cost: { turn_usd: number | null; session_usd: number | null }
  command?: string
  target_session_id?: string
  session_operation?: { action: string }
  command_outcome?: string
  notice_code?: string
  error?: string
  error_code?: string
}

interface ProcessItem {
  id: string
  kind: 'text' | 'thinking' | 'tool' | 'compaction' | 'image'
  content: string
  status: string
  duration_ms: number | null
  started_at?: string
  finished_at?: string
  name?: string
  detail?: ToolDetail
  reason?: string
}

export interface Block extends ProcessItem {
  /** Sequence number of the event that started the block. */
  seq: number
  message_id?: string
  content_index?: number
  stop_reason?: string
  tool_call_id?: string
  operation_id?: string
  fingerprint?: string
  execution_status?: string
  execution_started_at?: string
  execution_finished_at?: string
  execution_success?: boolean
  user_input_id?: string
  image?: ToolImage
  image_run_id?: string
}

export interface TokenUsage {
  input_tokens: number
  uncached_input_tokens: number
  cache_read_tokens: number
  cache_write_tokens: number
  output_tokens: number
  total_tokens: number
  request_count: number
}

export const usageOf = (
  { input, output, cacheRead, cacheWrite }: { input: number; output: number; cacheRead: number; cacheWrite: number },
  request_count: number,
): TokenUsage => ({
  input_tokens: input + cacheRead + cacheWrite,
  uncached_input_tokens: input + cacheWrite,
  cache_read_tokens: cacheRead,
  cache_write_tokens: cacheWrite,
  output_tokens: output,
  total_tokens: input + cacheRead + cacheWrite + output,
  request_count,
})

export const NO_USAGE = usageOf({ input: 0, output: 0, cacheRead: 0, cacheWrite: 0 }, 0)

const ENDS = ['completed', 'failed', 'cancelled', 'suspended']
export const isOver = (status: string): boolean => ENDS.includes(status)
