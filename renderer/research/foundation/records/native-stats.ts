export const TOKEN_COUNTS = ['input', 'output', 'cacheRead', 'cacheWrite', 'total'] as const
export const MESSAGE_COUNTS = [
  'userMessages',
  'assistantMessages',
  'toolCalls',
  'toolResults',
  'totalMessages',
] as const

type NativeTokens = Record<(typeof TOKEN_COUNTS)[number], number>

/** The agent runtime's cumulative statistics for its own session, which may span several runs. */
export interface NativeSessionStats extends Record<(typeof MESSAGE_COUNTS)[number], number> {
  sessionId: string
  tokens: NativeTokens
  /** US dollars. */
  cost: number
  sessionFile?: string
  collected_at?: string
  contextUsage?: { tokens: number | null; contextWindow: number; percent: number | null }
}

export interface NativeEvent {
  phase: 'baseline' | 'update' | 'final'
  /** Raw statistics from the runtime; absent when it could not collect them. */
  stats?: unknown
  error?: string
  collected_at?: string
}

export type StatsStatus = 'available' | 'partial' | 'unavailable' | 'legacy'

/** US dollars. */
export interface RunCost {
  turn_usd: number | null
  session_usd: number | null
}

export interface NativeSummary {
  native_stats: NativeSessionStats | null
  usage_delta: NativeTokens | null
  cost: RunCost
  stats_status: StatsStatus
}
