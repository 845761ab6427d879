/*
 * Describes the activity responses twice: as types for the compiler and as rules that check the
 * data at run time. Small predicates for numbers, texts and dates are combined by `record` and
 * `listOf` into one validator for usage and one for runs, and the exported guards turn unknown
 * data into typed values. The two descriptions are not linked, so a changed field has to be
 * changed in both. The rules also demand some fields that the interfaces leave out, such as the
 * streaks, and they ignore keys they do not list.
 */
import { isNonNegative, isRecord } from '@/renderer/utils/values'
import { oneOf, optional, orNull, type Rule } from '@/renderer/research/foundation/rules'

/**
 * `as const` keeps the literal names, so the type below follows this list. A new entry makes each
 * `Record<ActivityMetric, …>` fail to compile until it has an entry too.
 */
export const ACTIVITY_METRICS = ['compute', 'token', 'factor', 'strategy'] as const
export type ActivityMetric = (typeof ACTIVITY_METRICS)[number]
export type RunMetric = 'factor' | 'strategy'

/**
 * As a type predicate it also narrows the other branch: where it is false, the metric is 'compute'
 * or 'token'.
 */
export const isRunMetric = (metric: ActivityMetric): metric is RunMetric => metric === 'factor' || metric === 'strategy'

export interface UsageDay {
  date: string
  tokens: number
  /** Credits, here and below, are plain decimal texts. */
  compute: string
}

interface RankedChoice {
  id: string
  count: number
  name?: string
}

interface ResearchComputeSpend {
  compute_lifetime: string
  compute_last_365_days: string
  compute_last_7_days: string
}

interface UsageInsights {
  total_tokens: number
  peak_daily_tokens: number
  total_compute: string
  peak_daily_compute: string
  most_used_model: RankedChoice | null
  most_used_thinking: RankedChoice | null
  web_search_count?: number
  research_compute?: Record<RunMetric, ResearchComputeSpend>
}

export interface UsageActivity {
  start_date: string
  end_date: string
  timezone: string
  missing_usage_runs: number
  pending_compute_runs: number
  summary_status: 'backfilling' | 'ready' | 'catching_up'
  updated_at: string | null
  days: UsageDay[]
  insights: UsageInsights
}

interface RunDay {
  date: string
  runs: number
}

interface RunInsights {
  total_runs: number
  active_days: number
  peak_daily_runs: number
  peak_daily_runs_date: string | null
  runs_today: number
  runs_last_7_days: number
  runs_last_30_days: number
  positive_return_runs: number
  versions_created: number
  average_runs_on_active_days: number
  /** A ratio: 0.1 is 10 %. */
  max_total_return: number | null
  max_peak_rss_bytes: number | null
  avg_peak_rss_bytes: number | null
}

export interface RunActivity {
  start_date: string
  end_date: string
  timezone: string
  days: RunDay[]
  insights: RunInsights
}

export type Activity = UsageActivity | RunActivity

/** Tells the two kinds of a validated response apart. */
export const isUsage = (activity: Activity | null | undefined): activity is UsageActivity =>
  !!activity && 'summary_status' in activity

/**
 * Returns a rule itself, so records can be nested. A missing key is tested as undefined, which
 * makes a field required unless its own rule accepts undefined.
 */
const record =
  (fields: Record<string, Rule>): Rule =>
  (value) =>
    isRecord(value) && Object.entries(fields).every(([key, rule]) => rule(value[key]))
/**
 * An empty list passes, since there is no item that could break the rule.
 */
const listOf =
  (rule: Rule): Rule =>
  (value) =>
    Array.isArray(value) && value.every(rule)

const text: Rule = (value) => typeof value === 'string'
const filledText: Rule = (value) => text(value) && value !== ''
/**
 * 0 and 17 pass; 1.5 and -1 do not.
 */
const count: Rule = (value) => isNonNegative(value) && Number.isInteger(value)
/**
 * Amounts stay texts, so that no digits are lost to floating point. '4' and '0.00' pass, while
 * '1e3', '-1', '.5' and the number 1 fail.
 */
const decimal: Rule = (value) => typeof value === 'string' && /^\d+(\.\d+)?$/.test(value)
/**
 * `date` needs this check before `toISOString`, which throws on an invalid date: '2025-13-01' fits
 * the digit pattern but names no month.
 */
const time: Rule = (value) => typeof value === 'string' && !Number.isNaN(Date.parse(value))
/** `Date` rolls 29 February over into March, so the day must print back unchanged. */
const date: Rule = (value) =>
  typeof value === 'string' &&
  /^\d{4}-\d{2}-\d{2}$/.test(value) &&
  time(value) &&
  new Date(value).toISOString().startsWith(value)

/**
 * Shared by the model and the thinking level; only the model must also have a name.
 */
const choice = {
  id: filledText,
  count,
  percentage: (value: unknown) => isNonNegative(value) && (value as number) <= 100,
}
const spend = record({ compute_lifetime: decimal, compute_last_365_days: decimal, compute_last_7_days: decimal })

/**
 * The two optional insights may be absent but not null, whereas `updated_at` and the most used
 * choices may be null but not absent.
 */
const usageActivity = record({
  start_date: date,
  end_date: date,
  timezone: filledText,
  missing_usage_runs: count,
  pending_compute_runs: count,
  summary_status: oneOf('backfilling', 'ready', 'catching_up'),
  updated_at: orNull(time),
  days: listOf(record({ date, tokens: count, compute: decimal })),
  insights: record({
    total_runs: count,
    active_days: count,
    total_tokens: count,
    peak_daily_tokens: count,
    total_compute: decimal,
    peak_daily_compute: decimal,
    longest_streak: count,
    current_streak: count,
    most_used_model: orNull(record({ ...choice, name: text })),
    most_used_thinking: orNull(record(choice)),
    web_search_count: optional(count),
    research_compute: optional(record({ factor: spend, strategy: spend })),
  }),
})

/**
 * Most figures must not be negative, but a return can be a loss, so `max_total_return` accepts a
 * finite number of either sign, or null.
 */
const runActivity = record({
  start_date: date,
  end_date: date,
  timezone: oneOf('Asia/Shanghai'),
  // With this key the view would take the response for usage and wait for runs forever.
  summary_status: oneOf(undefined),
  days: listOf(record({ date, runs: count })),
  insights: record({
    total_runs: count,
    active_days: count,
    peak_daily_runs: count,
    peak_daily_runs_date: orNull(date),
    runs_today: count,
    runs_last_7_days: count,
    runs_last_30_days: count,
    positive_return_runs: count,
    versions_created: count,
    average_runs_on_active_days: isNonNegative,
    max_total_return: orNull(Number.isFinite),
    max_peak_rss_bytes: orNull(isNonNegative),
    avg_peak_rss_bytes: orNull(isNonNegative),
  }),
})

/**
 * The compiler takes the predicate's word for it and does not compare the rules with the
 * interface.
 */
export const isUsageActivity = (value: unknown): value is UsageActivity => usageActivity(value)
export const isRunActivity = (value: unknown): value is RunActivity => runActivity(value)
