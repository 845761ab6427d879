/*
 * Describes a shared research result as a token plus a payload, with one payload shape for factor
 * analyses and one for backtests.
 */
import type { ResearchMarket } from '../markets'
import type { AccountSummary, BacktestChart } from './backtest-results'
import type { FactorAnalysis, RunMetrics } from './runs'
import type { Figure } from './values'

/** 43 URL-safe characters; validate with `isShareToken`. Anyone who has it can read the shared result. */
export type ShareToken = string

export interface ShareRecord<Result> {
  token: ShareToken
  /**
   * Optional, so a record may carry the token alone.
   */
  result?: Result
}

/**
 * Picked fields keep the types of `FactorAnalysis`; a field added there stays out until it is
 * listed here.
 */
export interface SharedFactorAnalysis extends Pick<
  FactorAnalysis,
  | 'market'
  | 'title'
  | 'params'
  | 'metrics'
  | 'performance_preview'
  | 'group_return_summary'
  | 'last_date_top_factor'
  | 'factor_data'
  | 'return_chart'
  | 'ic_charts'
> {
  charts_sampled?: boolean
  latest_values_total?: number
}

/**
 * Declared on its own, so changes to `StrategyBacktest` don't carry over.
 */
export interface SharedBacktest {
  market?: ResearchMarket
  title?: string
  period_start?: string
  period_end?: string
  frequency?: string
  initial_balance?: Figure
  benchmark?: string | null
  commission_rate?: Figure
  slippage?: Figure
  margin_rate?: Figure
  metrics?: RunMetrics | null
  account_summary?: AccountSummary | null
  chart?: BacktestChart | null
  trade_markers_unavailable?: boolean
}
