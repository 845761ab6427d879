import type { PlainObject } from './plain-object'
import type { GroupReturnSummary, PerformancePreview, RunBase, RunMetrics } from './runs'
import type { Figure } from './values'

/** One parameter set of a tuning batch. Factor tunings call it a trial. */
export interface TuningCandidate {
  trial_id?: string
  id?: string | number
  candidate_id?: string | number
  /** 0-based; strategies prefer `index`. */
  candidate_index?: number
  index?: number | string
  status?: string
  /** "authorizing" or "executing" while the status is "running". */
  execution_phase?: string | null
  /** Factors: only candidates without a phase or in "research" are shown. */
  phase?: string | null
  baseline?: boolean
  /** Strategies: "tuning_baseline" also marks the baseline. */
  purpose?: string | null
  run_id?: string | null
  objective_value?: Figure
  /** Factors: stands in for a missing RankIC mean. */
  score?: Figure
  metrics?: RunMetrics | null
  performance_preview?: PerformancePreview | null
  group_return_summary?: GroupReturnSummary | null
  analysis_parameters?: PlainObject | null
  factor_parameters?: PlainObject | null
  /** A strategy candidate's parameters are the first non-empty one of these five. */
  strategy_parameters?: PlainObject | null
  frozen_strategy_parameters?: PlainObject | null
  effective_strategy_parameters?: PlainObject | null
  baseline_parameters?: PlainObject | null
  parameters?: PlainObject | null
  equity?: PlainObject[]
}

/** A tuning batch. The record fills up while the batch runs, so every field is optional. */
export interface TuningTask extends Pick<RunBase, 'title' | 'factor_title' | 'strategy_title' | 'origin'> {
  id?: string
  tuning_id?: string
  factor_id?: string
  strategy_id?: string
  status?: string
  created_at?: string
  finished_at?: string | null
  cancel_requested?: boolean
  /** "applied" once a candidate's parameters were written to the asset. */
  apply?: { status?: string } | null
  objective?: string
  objective_label?: string
  best_candidate_id?: string | null
  /** Set by the client from the stream's `source_seq`, to order snapshots. */
  event_seq?: number
  candidates?: TuningCandidate[]
  /** Factor tunings may list their candidates here instead. */
  trials?: TuningCandidate[]
  results?: PlainObject[]
}

/** The runs and tunings that were started from one conversation. */
export interface SessionJobs<Run> {
  runs: Run[]
  tunings: TuningTask[]
}
