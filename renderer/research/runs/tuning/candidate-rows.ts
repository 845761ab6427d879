/*
 * Turns the candidates of a factor or strategy tuning into one common row shape and decides which
 * row may be applied. `factorRows` and `strategyRows` read ids, states and metrics through the
 * record helpers and return the rows already sorted. The sort comes from `defaultSort` or
 * `toggledSort`, whose keys are those of `METRIC_COLUMNS`.
 */
import type { TuningCandidate, TuningTask } from '@/renderer/research/foundation/records/tunings'
import { scalarText } from '@/renderer/utils/values'
import type { RunKind } from '../run/run-api'
import { isCancelledStatus } from '../run/run-facts'
import {
  candidateId,
  candidateIndex,
  candidateState,
  isTerminalState,
  researchCandidates,
  type CandidateState,
} from './records/candidates'
import { isFactorCandidateApplicable, candidateParameterLabel } from './records/factor-candidates'
import {
  candidateMetric,
  compareFigures,
  factorCandidateMetrics,
  type CandidateSort,
  type MetricKey,
} from './records/metrics'
import { sortCandidates, strategyCandidateViews } from './records/strategy-candidates'

/** What the progress deck, the chart and the table show of one candidate of either kind. */
export interface CandidateRow {
  raw: TuningCandidate
  id: string
  index: number
  /** The id of its analysis or backtest; empty until that exists. */
  run: string
  state: CandidateState
  baseline: boolean
  params: string
  fullParams: string
  metrics: Partial<Record<MetricKey, number | null>>
}

/**
 * The order matters: `defaultSort` takes the first column of each kind, so moving a column to the
 * front changes the initial ranking.
 */
export const METRIC_COLUMNS: Record<RunKind, { key: MetricKey; header: string }[]> = {
  factor: [
    { key: 'rankIc', header: 'RankIC 均值' },
    { key: 'icIr', header: 'ICIR' },
    { key: 'totalReturn', header: '累计收益' },
    { key: 'maxDrawdown', header: '最大回撤' },
    { key: 'sharpe', header: '夏普' },
    { key: 'samples', header: '有效样本' },
  ],
  strategy: [
    { key: 'totalReturn', header: '总收益' },
    { key: 'sharpe', header: '夏普' },
    { key: 'maxDrawdown', header: '最大回撤' },
  ],
}

export const defaultSort = (kind: RunKind): CandidateSort => ({ key: METRIC_COLUMNS[kind][0].key, direction: 'desc' })

/**
 * A new column starts descending. A second call with the same key gives ascending and a third
 * descending again; there is no way back to unsorted here.
 */
export const toggledSort = (sort: CandidateSort | undefined, key: MetricKey): CandidateSort => ({
  key,
  direction: sort?.key === key && sort.direction === 'desc' ? 'asc' : 'desc',
})

export function factorRows(
  task: TuningTask,
  { key, direction }: CandidateSort,
  market?: string,
  locale?: string,
): CandidateRow[] {
  const labelOf = candidateParameterLabel(task, market, locale)
  // `researchCandidates` delivers candidate order and the sort is stable, so rows that
  // `compareFigures` rates equal stay in that order.
  return researchCandidates(task)
    .map((raw) => ({
      raw,
      id: candidateId(raw),
      index: candidateIndex(raw),
      run: scalarText(raw.run_id),
      state: candidateState(raw),
      baseline: raw.baseline === true,
      params: labelOf(raw),
      fullParams: labelOf(raw, true),
      metrics: factorCandidateMetrics(raw),
    }))
    .sort((a, b) => compareFigures(a.metrics[key], b.metrics[key], direction))
}

/** In candidate order until the user sorts. */
export function strategyRows(task: TuningTask, sort: CandidateSort | undefined): CandidateRow[] {
  const views = strategyCandidateViews(task)
  const ordered = sort ? sortCandidates(views, sort) : views.sort((a, b) => a.index - b.index)
  // `candidate` and `shortParams` are renamed to the row's `raw` and `params`; what remains of the
  // view is taken over as it is.
  return ordered.map(({ candidate: raw, shortParams: params, ...view }) => ({
    ...view,
    raw,
    params,
    run: scalarText(raw.run_id),
    metrics: {
      totalReturn: candidateMetric(raw, 'totalReturn'),
      sharpe: candidateMetric(raw, 'sharpe'),
      maxDrawdown: candidateMetric(raw, 'maxDrawdown'),
    },
  }))
}

export const paramsText = ({ params, baseline }: CandidateRow): string =>
  params || (baseline ? '默认参数' : '参数未提供')

/** A batch is applied once, and only after all of its candidates have ended. */
export function isRowApplicable(
  kind: RunKind,
  task: TuningTask,
  rows: readonly CandidateRow[],
  row: CandidateRow,
): boolean {
  // These bars hold for both kinds. A row without an id cannot be applied, even if its run
  // succeeded.
  if (task.cancel_requested || task.apply?.status === 'applied' || !row.id) return false
  if (kind === 'factor') return isFactorCandidateApplicable(task, row.raw)
  // Strategy rows need every row of the batch in a terminal state, so `rows` must be the whole
  // batch and not a filtered part. Only an explicit null objective bars a row; an absent one does
  // not.
  return (
    row.state === 'succeeded' &&
    row.raw.objective_value !== null &&
    !isCancelledStatus(task.status) &&
    task.status !== 'no_valid_candidates' &&
    rows.every(({ state }) => isTerminalState(state))
  )
}
