/*
 * Reads the service's candidate records and reduces them to an id, an index, a state and a colour.
 * `candidateState` is the base of the labels and, through `countStates`, of the progress figures.
 * `researchCandidates` picks and orders a factor tuning's candidates and notes each one's list
 * position, on which `candidateIndex` falls back.
 */
import type { TuningCandidate, TuningTask } from '@/renderer/research/foundation/records/tunings'
import { nonNegativeInteger } from '@/renderer/research/foundation/amounts/billing'
import { scalarText, isRecord } from '@/renderer/utils/values'
import { isCancelledStatus } from '../../run/run-facts'

export type CandidateState = 'waiting' | 'authorizing' | 'running' | 'succeeded' | 'failed' | 'cancelled'

export type CandidateCounts = Record<CandidateState | 'total' | 'terminal' | 'percent', number>

/** A factor candidate that remembers its place in the service's list. */
export type ListedCandidate = TuningCandidate & { listPosition?: number }

export const candidateId = (candidate: TuningCandidate): string =>
  scalarText(candidate.trial_id) || scalarText(candidate.id)

/**
 * The list position stands in only for a missing index. One that `nonNegativeInteger` turns down
 * becomes 0.
 */
export const candidateIndex = (candidate: ListedCandidate): number =>
  nonNegativeInteger(candidate.candidate_index ?? candidate.listPosition) ?? 0

export function candidateState({ status, execution_phase: phase }: TuningCandidate): CandidateState {
  if (status === 'succeeded' || status === 'completed' || status === 'complete') return 'succeeded'
  if (status === 'failed' || status === 'authorizing') return status
  if (isCancelledStatus(status)) return 'cancelled'
  if (status === 'running' && phase === 'authorizing') return 'authorizing'
  // A running candidate whose phase is neither known value counts as waiting;
  // `candidateStateLabel` tells that case apart in its text.
  return status === 'running' && phase === 'executing' ? 'running' : 'waiting'
}

export const isTerminalState = (state: CandidateState): boolean =>
  state === 'succeeded' || state === 'failed' || state === 'cancelled'

const STATE_LABELS: Record<CandidateState, string> = {
  waiting: '等待执行',
  authorizing: '授权中',
  running: '执行中',
  succeeded: '已完成',
  failed: '失败',
  cancelled: '已停止',
}

export function candidateStateLabel(candidate: TuningCandidate): string {
  const state = candidateState(candidate)
  return state === 'waiting' && candidate.status === 'running' ? '等待执行（阶段未记录）' : STATE_LABELS[state]
}

/** The candidates of a factor tuning that are shown and counted, in candidate order. */
export function researchCandidates({ candidates, trials }: TuningTask): ListedCandidate[] {
  // The first of the two that is an array wins, even an empty one.
  const listed = [candidates, trials].find((list) => Array.isArray(list)) ?? []
  // Positions are taken before filtering, so a research candidate behind one of another phase
  // keeps position 1. A missing phase counts as research. The entries are copies in a new array,
  // which leaves the task's own list and order untouched.
  return listed
    .flatMap((candidate, listPosition) =>
      isRecord(candidate) && (candidate.phase ?? 'research') === 'research' ? [{ ...candidate, listPosition }] : [],
    )
    .sort((a, b) => candidateIndex(a) - candidateIndex(b))
}

export function countStates(states: readonly CandidateState[]): CandidateCounts {
  const counts = { waiting: 0, authorizing: 0, running: 0, succeeded: 0, failed: 0, cancelled: 0 }
  for (const state of states) counts[state]++
  const total = states.length
  const terminal = states.filter(isTerminalState).length
  // Failed and cancelled candidates count as progress too: 8 ended of 40 give 20. An empty list
  // gives 0 instead of NaN.
  return { ...counts, total, terminal, percent: total === 0 ? 0 : (terminal / total) * 100 }
}

export const tuningCounts = (candidates: readonly TuningCandidate[]): CandidateCounts =>
  countStates(candidates.map(candidateState))

/** The hue is an FNV-1a hash of the id, so a candidate keeps its colour in any order. */
export function candidateColor(candidate: ListedCandidate): string {
  let hash = 2166136261
  for (const character of candidateId(candidate) || String(candidateIndex(candidate))) {
    // `Math.imul` keeps the product within 32 bits; a plain multiplication could exceed exact
    // integers and lose its low digits.
    hash = Math.imul(hash ^ character.charCodeAt(0), 16777619)
  }
  // The hash is signed at this point. `>>> 0` makes it unsigned, as a negative remainder would
  // give a negative hue.
  return `hsl(${(hash >>> 0) % 360} 60% 58%)`
}
