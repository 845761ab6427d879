/*
 * Reads the figures of candidates from the various fields that may hold them, and compares and
 * formats them. Factor candidates get all their figures at once from `factorCandidateMetrics`;
 * strategy candidates are read one figure at a time by `candidateMetric`. A missing figure is null
 * from the readers onwards: `compareFigures` puts it last and `formatTuningMetric` writes it as
 * `MISSING`.
 */
import type { TuningCandidate } from '@/renderer/research/foundation/records/tunings'
import { formatNumber, numberFormat } from '@/renderer/research/results/records/formatters'
import { asRecord, firstPresent, toFiniteNumber } from '@/renderer/research/results/records/readers'
import { MISSING } from '@/renderer/research/results/records/text'
import type { RunKind } from '../../run/run-api'

const CANDIDATE_METRIC_ALIASES = {
  totalReturn: ['total_return', 'return'],
  sharpe: ['sharpe', 'sharpe_ratio'],
  maxDrawdown: ['max_drawdown', 'maximum_drawdown'],
}

export type StrategyMetricKey = keyof typeof CANDIDATE_METRIC_ALIASES
export type MetricKey = StrategyMetricKey | 'rankIc' | 'icIr' | 'samples'

export interface CandidateSort {
  key: MetricKey
  direction: 'asc' | 'desc'
}

/**
 * Goes on to the next value when one is not a number. The test is against null, so a figure of 0
 * counts as found.
 */
const firstNumber = (values: unknown[], read = toFiniteNumber) =>
  values.map(read).find((value) => value !== null) ?? null

/** Group summaries write their drawdown as text, such as "-12.5%". */
function toRatio(value: unknown): number | null {
  // "-12.5%" is captured as "-12.5" and becomes -0.125. A value without the sign is taken to be a
  // ratio already and is not divided.
  const percentText = typeof value === 'string' ? /^(.*)%\s*$/.exec(value)?.[1] : undefined
  const number = toFiniteNumber(percentText ?? value)
  return number !== null && percentText !== undefined ? number / 100 : number
}

export function factorCandidateMetrics(candidate: TuningCandidate): Record<MetricKey, number | null> {
  const metrics = asRecord(candidate.metrics)
  const preview = asRecord(candidate.performance_preview)
  // The order in each list is the precedence. A `total_return` of 0.1234 in the preview beats a 9
  // in the metrics, and `score` stands in for a missing `rank_ic_mean` before `rank_ic` is tried.
  return {
    rankIc: firstNumber([metrics.rank_ic_mean, candidate.score, metrics.rank_ic]),
    icIr: firstNumber([metrics.ic_ir, metrics.icir, preview.ic_ir, preview.icir]),
    totalReturn: firstNumber([preview.total_return, metrics.total_return]),
    maxDrawdown: firstNumber(
      [preview.max_drawdown, metrics.max_drawdown, candidate.group_return_summary?.maxDrawdown],
      toRatio,
    ),
    sharpe: firstNumber([preview.sharpe, metrics.sharpe]),
    samples: firstNumber([metrics.valid_sample_count, metrics.valid_samples, metrics.sample_count]),
  }
}

export const strategyPreviewOf = (candidate: TuningCandidate) =>
  asRecord(candidate.performance_preview ?? candidate.metrics?.performance_preview)

/** Of a strategy candidate. Unlike a factor's, the first value present decides, even when it is not a number. */
export function candidateMetric(candidate: TuningCandidate, key: StrategyMetricKey): number | null {
  // The preview is asked for all the aliases before the metrics are. With a `sharpe` of 0 in the
  // metrics and 2 in their preview, the result is 2.
  const aliases = CANDIDATE_METRIC_ALIASES[key]
  return toFiniteNumber(firstPresent(strategyPreviewOf(candidate), aliases) ?? firstPresent(candidate.metrics, aliases))
}

/** Orders figures with the missing ones last, in either direction. */
export function compareFigures(a: number | null, b: number | null, direction: CandidateSort['direction']): number {
  // With just `a` missing this is 1 - 0, which puts `a` after `b` without regard to the direction.
  // Two missing figures give 0 and leave the order to the caller's next criterion.
  if (a === null || b === null) return Number(a === null) - Number(b === null)
  return direction === 'asc' ? a - b : b - a
}

/** Of a factor, whose figures keep their sign also where they round to zero. */
export function formatTuningMetric(value: unknown, percent = false, digits?: number): string {
  const number = toFiniteNumber(value)
  if (number === null) return MISSING
  // Takes a ratio, so 0.1234 gives "12.34%". `digits` has no effect here.
  if (percent) return `${(number * 100).toFixed(2)}%`
  // With `digits` the number of decimals is fixed, so 0.05 with 4 gives "0.0500"; without it up to
  // eight are shown and none are padded.
  const format = {
    minimumFractionDigits: digits ?? 0,
    maximumFractionDigits: digits ?? 8,
    signDisplay: 'auto',
  } as const
  return numberFormat('zh-CN', format).format(number)
}

export function tuningMetricText(kind: RunKind, value: unknown, key: MetricKey, locale = 'zh-CN'): string {
  const percent = key === 'totalReturn' || key === 'maxDrawdown'
  if (kind === 'strategy') return formatNumber(value, { locale, percent })
  // `locale` plays no part for factors, whose figures are formatted the same way in every
  // language.
  return formatTuningMetric(value, percent, key === 'rankIc' || key === 'icIr' ? 4 : undefined)
}
