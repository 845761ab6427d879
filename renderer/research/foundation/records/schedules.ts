export type ScheduleKind = 'date' | 'interval' | 'cron'

export interface Schedule {
  id: string
  title: string
  prompt: string
  kind: ScheduleKind
  /** Five fields; weekdays count from Monday = 0. */
  cron?: string | null
  interval_seconds?: number | null
  run_at?: string | null
  timezone?: string | null
  enabled: boolean
  /** Sent back unchanged as `expected_version`. */
  version?: number
  /** Null for a one-time task that has ended. */
  next_run_at?: string | null
  /** Empty for a task that runs in a research conversation. */
  providers: string[]
}

export interface ScheduleInput {
  title: string
  prompt: string
  kind: ScheduleKind
  timezone: string
  model_id: null
  providers: string[]
  interval_seconds?: number
  run_at?: string
  cron?: string
}

/** The run and the delivery for one IM provider. */
export interface OccurrenceDelivery {
  provider: string
  /** Missing until the run exists. */
  execution_status?: string | null
  status?: string | null
  run_id?: string | null
  session_id?: string | null
  execution_error?: string | null
  error?: string | null
}

export interface ScheduleOccurrence {
  id: string
  /** The schedule may have been deleted since. */
  schedule_id: string
  title?: string | null
  scheduled_at?: string | null
  status?: string | null
  run_status?: string | null
  run?: { status?: string | null; error?: string | null } | null
  reason?: string | null
  skip_reason?: string | null
  error?: string | null
  session_id?: string | null
  deliveries: OccurrenceDelivery[]
}

export interface OccurrencePage {
  occurrences: ScheduleOccurrence[]
  next_cursor?: string | null
}

export interface ScheduleRunResult {
  /** Anything but "failed", "skipped", "pending" and "queued" means accepted. */
  status?: string
  error?: string | null
  reason?: string | null
}

/** An IM provider as a delivery target. */
export interface ChannelTarget {
  provider: string
  bound?: boolean
  requires_pairing?: boolean
  push_state?: string | null
  reason?: string | null
}
