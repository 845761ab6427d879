import type { ResearchMarket } from '../markets'
import type { AccountSummary, BacktestLogItem, BacktestSymbolResult, BacktestTrade } from './backtest-results'
import type { FactorBinding, FactorVersionSnapshot } from './factor-binding'
import type { PlainObject } from './plain-object'
import type { CodeType, Figure } from './values'

/** Metrics come under several alias keys, so only the common ones are listed. */
export interface RunMetrics extends PlainObject {
  total_return?: Figure
  annual_return?: Figure
  max_drawdown?: Figure
  sharpe?: Figure
  account_summary?: AccountSummary | null
  performance_preview?: PerformancePreview | null
}

export interface PerformancePreview extends PlainObject {
  total_return?: Figure
  max_drawdown?: Figure
  sharpe?: Figure
  /** Factors: {t, v}. Strategies: {ts, equity} or aliases. */
  curve?: PlainObject[]
  equity?: PlainObject[]
}

export interface StageTiming {
  started_at?: string | null
  finished_at?: string | null
  elapsed_ms?: number | null
}

interface RunProgress {
  stage?: string
  percent?: number | null
  stage_timings?: Record<string, StageTiming>
}

interface TuningOrigin {
  tuning_id?: string | null
  tuning_task_id?: string | null
  tuning_candidate_id?: string | null
}

/** What factor analyses and backtests share. The record fills up while the run executes, so every field is optional. */
export interface RunBase extends TuningOrigin {
  id?: string
  /** Preferred to `id`. */
  run_id?: string
  factor_id?: string
  strategy_id?: string
  factor_title?: string
  strategy_title?: string
  title?: string
  status?: string
  execution_phase?: string | null
  cancel_requested?: boolean
  purpose?: string | null
  origin?: (TuningOrigin & { session_id?: string; chat_run_id?: string }) | null
  created_at?: string
  started_at?: string | null
  finished_at?: string | null
  completed_at?: string | null
  market?: ResearchMarket
  code?: string
  code_type?: CodeType
  factor_kind?: string
  code_sha256?: string
  source_revision?: number
  config_revision?: number
  params?: PlainObject | null
  parameters?: PlainObject | null
  progress?: RunProgress | null
  error?: string | { message?: string; diagnostic?: unknown } | null
  metrics?: RunMetrics | null
  performance_preview?: PerformancePreview | null
  /** By result section; a new version invalidates the pages loaded from that section. */
  result_versions?: Record<string, number | string>
  result_storage?: unknown
  /** The first of these five that is present identifies the attempt. */
  attempt_id?: string | number
  attempt?: string | number
  attempts?: number
  attempt_number?: number
  generation?: number
  peak_rss_bytes?: number | null
  usage_complete?: boolean
  billing_mode?: string | null
  billing_status?: string | null
  charged_credits?: Figure
  refunded_credits?: Figure
}

interface GroupReturn {
  group?: string
  annualizedReturn?: Figure
  excessAnnualized?: Figure
  maxDrawdown?: Figure
  excessMaxDrawdown?: Figure
  annualizedVolatility?: Figure
  excessAnnualizedVolatility?: Figure
  turnoverRate?: Figure
  sharpeRatio?: Figure
  informationRatio?: Figure
}

export interface GroupReturnSummary extends GroupReturn {
  group_order?: string[]
  /** Keys are "group_1" and so on, "long_short" and "long_short_2". */
  by_key?: Record<string, GroupReturn>
}

export interface ChartSeries {
  name?: string
  data?: unknown[]
  yAxisIndex?: number
}

/** Axes and series come under either pair of keys, possibly wrapped in `option`. */
interface ChartPayload {
  option?: ChartPayload
  x?: ChartSeries[]
  y?: ChartSeries[]
  xAxis?: ChartSeries[]
  series?: ChartSeries[]
}

interface FactorValueRow extends PlainObject {
  date?: string
  symbol?: string
  name?: string
  value?: Figure
  raw_value?: Figure
}

export interface FactorAnalysis extends RunBase {
  factor_data?: { indicator?: string; factor_value?: Figure; factor1?: Figure }[]
  group_return_summary?: GroupReturnSummary | null
  last_date_top_factor?: FactorValueRow[]
  return_chart?: ChartPayload | null
  ic_charts?: ChartPayload | null
  candidate_index?: number
  parent_tuning_id?: string | null
}

export interface StrategyBacktest extends RunBase {
  parameters?: (PlainObject & { backtest?: PlainObject }) | null
  factor_binding?: FactorBinding | null
  factor_version_snapshot?: FactorVersionSnapshot | null
  strategy_parameters?: PlainObject | null
  frozen_strategy_parameters?: PlainObject | null
  effective_strategy_parameters?: PlainObject | null
  account_summary?: AccountSummary | null
  final_equity?: Figure
  /** Live rows; `live_windows` says which slice of each section they are. */
  symbol_performance?: BacktestSymbolResult[]
  trades?: BacktestTrade[]
  logs?: BacktestLogItem[]
  live_windows?: Record<string, { offset?: number; total?: number }>
}

export type ResearchRun = FactorAnalysis | StrategyBacktest
