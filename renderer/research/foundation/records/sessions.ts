import type { ProcessItem, RunSource, TimelineBlock } from './conversation-run'

/** Records of the sessions API, limited to the fields that the client reads. */

export interface ResearchSession {
  id: string
  title: string
  pinned: boolean
  active_run_id: string | null
  current_path_id: string | null
  /** When it changes, the loaded turns are stale. */
  path_revision: string
  activity?: SessionActivity
  updated_at: string
  source_channel?: string | null
}

export interface SessionActivity {
  /** Absent counts as idle. */
  state?: 'running' | 'queued' | 'awaiting_approval' | 'idle'
  /** The higher revision wins. */
  revision?: number
  /** Number of the latest finished logical turn, and of the latest that the user has seen. */
  completion_seq?: number
  read_completion_seq?: number
  last_completion?: { status: string; root_turn_id: string } | null
}

export interface SessionListPage {
  pinned_sessions?: ResearchSession[]
  sessions: ResearchSession[]
  next_cursor: string | null
  has_more: boolean
}

export interface SessionSnapshot {
  session: ResearchSession
  queue: SessionQueue
  context?: SessionContext | null
  user_inputs: { requests: UserInputRequest[]; blocked: boolean }
  active_run?: RunSource | null
}

export interface SessionQueue {
  messages: readonly QueuedMessage[]
  paused: boolean
  active_run_id: string | null
}

export type DeliveryMode = 'queue' | 'steer'

export interface QueuedMessage {
  id: string
  text: string
  workspace_references?: readonly WorkspaceReference[]
  asset_references?: readonly AssetReference[]
  model_id: string
  thinking_level?: string | null
  delivery_mode: DeliveryMode
  /** "pending", "dispatching", "delivering", "accepted", "uncertain", "rejected", "applied" and others. */
  status: string
  error_code?: string | null
  /** "schedule" for a message that a schedule sent. */
  source?: string | null
  created_at: string
}

export interface ConversationMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  run_id?: string | null
  delivery_mode?: DeliveryMode | null
  event_seq?: number | null
  created_at?: string
  can_edit?: boolean
  /** "unverified" until checked against the session's context. */
  edit_capability_state?: string
  inherited_partial?: boolean
  workspace_references?: readonly WorkspaceReference[]
  asset_references?: readonly AssetReference[]
}

export interface ConversationTurn {
  id: string
  /** Position in the path. */
  ordinal: number
  messages: readonly ConversationMessage[]
  runs: readonly RunSource[]
  feedback?: readonly { run_id?: string; message_id?: string; rating?: Rating | null }[]
  /** Cursor for the turns older than this one. */
  before_cursor?: string | null
}

export interface TurnPage {
  turns: readonly ConversationTurn[]
  path_revision?: string
}

export type Rating = 'up' | 'down'

export interface SessionContext {
  /** "recovering", "recovery_required" and "unavailable" block steering and compaction. */
  state: string
  revision: number
  reason?: string | null
  job?: ContextJob | null
  messages?: readonly { id: string; can_edit: boolean }[]
}

export interface ContextJob {
  id: string
  /** "completed" and "failed" are final. */
  status: string
  error?: string | { code?: string; message?: string } | null
  error_code?: string | null
  reason?: string | null
}

/** One to three questions that the agent waits for. */
export interface UserInputRequest {
  id: string
  session_id: string
  path_id?: string | null
  run_id: string
  root_turn_id?: string
  version: number
  status: 'pending' | 'answered' | 'cancelled' | 'stale'
  delivery_state?: 'rpc_sent' | 'consumed' | 'resuming' | 'uncertain' | 'failed' | 'resumed' | null
  allow_skip?: boolean
  questions: readonly UserInputQuestion[]
  answers?: Record<string, UserInputAnswer> | null
}

export interface UserInputQuestion {
  id: string
  header: string
  question: string
  multi_select: boolean
  options: readonly { id: string; label: string; description?: string }[]
}

export interface UserInputAnswer {
  selected_option_ids: readonly string[]
  custom_text: string | null
  skipped?: boolean
}

export interface WorkspaceReference {
  kind: 'file' | 'directory'
  path: string
}

export const ASSET_KINDS = [
  'factor',
  'factor_analysis',
  'factor_tuning',
  'factor_version',
  'strategy',
  'strategy_backtest',
  'strategy_tuning',
] as const

export type AssetKind = (typeof ASSET_KINDS)[number]

export interface AssetReference {
  kind: AssetKind
  id: string
}

export interface TurnProcessPage {
  path_revision: string
  root_turn_id: string
  segments: readonly {
    run_id: string
    timeline?: readonly TimelineBlock[]
    process?: readonly ProcessItem[]
  }[]
  has_more: boolean
  next_cursor?: string | null
}

/** What the service started for a message or a session operation. */
export interface Submission {
  run_id?: string
  command?: string
  /** Set when the work continues in another session. */
  target_session_id?: string
}

export interface AnsweredUserInput {
  request: UserInputRequest
  run_id?: string
}
