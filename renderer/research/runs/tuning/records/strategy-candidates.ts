/*
 * Turns raw strategy candidates into views with a settled id, index, state and parameter text, and
 * ranks those views. Each view keeps its raw candidate, from which `sortCandidates` reads the
 * figure to compare. The position in the task's list stands in for a missing id or index, so views
 * have to be built from the whole list.
 */
import { nonNegativeInteger } from '@/renderer/research/foundation/amounts/billing'
import type { TuningCandidate, TuningTask } from '@/renderer/research/foundation/records/tunings'
import { asRecord, asRecordList } from '@/renderer/research/results/records/readers'
import { scalarText } from '@/renderer/utils/values'
import { candidateState, type CandidateState } from './candidates'
import { parameterValueText } from './factor-candidates'
import { candidateMetric, compareFigures, type CandidateSort, type StrategyMetricKey } from './metrics'

/**
 * The order is the precedence: the first of these records that has entries is used alone, and they
 * are not merged.
 */
const STRATEGY_PARAMETER_KEYS = [
  'strategy_parameters',
  'frozen_strategy_parameters',
  'effective_strategy_parameters',
  'baseline_parameters',
  'parameters',
] as const

/**
 * `shortParams` and `fullParams` hold the same entries and differ in the separator alone.
 */
export interface CandidateView {
  candidate: TuningCandidate
  id: string
  index: number
  state: CandidateState
  baseline: boolean
  shortParams: string
  fullParams: string
}

function strategyCandidateView(candidate: TuningCandidate, position: number): CandidateView {
  // An index given as digits, such as "3", is converted to a number below; other text is not.
  const index = candidate.index ?? candidate.candidate_index
  const entries = STRATEGY_PARAMETER_KEYS.map((key) => Object.entries(asRecord(candidate[key]))).find(
    ({ length }) => length > 0,
  )
  const parameters = (entries ?? []).map(([key, value]) => `${key}=${parameterValueText(value)}`)
  return {
    candidate,
    id: scalarText(candidate.id ?? candidate.candidate_id) || `candidate-${position}`,
    index: nonNegativeInteger(typeof index === 'string' && /^\d+$/.test(index) ? Number(index) : index) ?? position,
    state: candidateState(candidate),
    baseline: candidate.baseline === true || candidate.purpose === 'tuning_baseline',
    shortParams: parameters.join(' · '),
    fullParams: parameters.join('\n'),
  }
}

export const strategyCandidateViews = (task: TuningTask): CandidateView[] =>
  asRecordList(task.candidates).map(strategyCandidateView)

/** Only succeeded candidates are ranked; the others follow in candidate order. */
export function sortCandidates(views: readonly CandidateView[], { key, direction }: CandidateSort): CandidateView[] {
  const figureOf = ({ state, candidate }: CandidateView) =>
    state === 'succeeded' ? candidateMetric(candidate, key as StrategyMetricKey) : null
  // Sorts a copy, since `views` belongs to the caller. Equal or missing figures give 0, and the
  // index then decides.
  return [...views].sort((a, b) => compareFigures(figureOf(a), figureOf(b), direction) || a.index - b.index)
}
