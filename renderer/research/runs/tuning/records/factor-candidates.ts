/*
 * Writes the parameters of factor candidates as text and decides whether a candidate may be
 * applied. Analysis parameters and the factor's own parameters are joined into one record, which
 * `candidateParameterLabel` compares with the batch's baseline to keep the labels short. The
 * function it returns holds on to that comparison, so it has to be made anew when the task
 * changes.
 */
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import type { TuningCandidate, TuningTask } from '@/renderer/research/foundation/records/tunings'
import { isOverseasMarket, stockPoolLabel } from '@/renderer/research/results/parameters/market-tables'
import { directionLabel } from '@/renderer/research/results/parameters/parameter-labels'
import { asRecord, jsonEqual } from '@/renderer/research/results/records/readers'
import { textForLocale, translatorFor, type TextTriple } from '@/renderer/research/results/records/text'
import { ownEntry } from '@/renderer/utils/values'
import { candidateState, researchCandidates, tuningCounts } from './candidates'
import { factorCandidateMetrics } from './metrics'

/**
 * Keeps a factor's own parameter apart from an analysis parameter of the same name once both are
 * in one record. `labelOf` cuts it off again for display.
 */
const OWN_PARAMETER = 'FACTOR_PARAMS.'

const FACTOR_PARAMETER_LABELS: Record<string, TextTriple> = {
  adjustment_cycle: ['调仓周期', '調倉週期', 'Rebalance cycle'],
  group_number: ['分组数', '分組數', 'Group count'],
  factor_direction: ['方向', '方向', 'Direction'],
  stock_pool: ['股票池', '股票池', 'Stock universe'],
  market_type: ['期货类型', '期貨類型', 'Futures type'],
}

/**
 * Objects and arrays are written as JSON, since `String` would show a plain object as "[object
 * Object]".
 */
export const parameterValueText = (value: unknown): string =>
  typeof value === 'object' ? JSON.stringify(value) : String(value)

function factorCandidateParameters(candidate: TuningCandidate): PlainObject {
  const own = Object.entries(asRecord(candidate.factor_parameters)).map(([key, value]) => [OWN_PARAMETER + key, value])
  return { ...asRecord(candidate.analysis_parameters), ...Object.fromEntries(own) }
}

function labelOf(key: string, locale: string): string {
  if (key.startsWith(OWN_PARAMETER)) return key.slice(OWN_PARAMETER.length)
  const label = ownEntry(FACTOR_PARAMETER_LABELS, key)
  return label ? textForLocale(label, locale) : key
}

function valueOf(key: string, value: unknown, market: string, locale: string): string {
  if (key === 'stock_pool' && isOverseasMarket(market)) return stockPoolLabel(value, market, locale)
  // A direction without a label falls through to the plain text of its value.
  return (key === 'factor_direction' && directionLabel(value, translatorFor(locale))) || parameterValueText(value)
}

/**
 * Labels the candidates of one batch, finding its baseline only once. The short label has what differs from the
 * baseline and, of the baseline, what another candidate changes; the full one has everything, an entry a line.
 */
export function candidateParameterLabel(task: TuningTask, market = 'stock', locale = 'zh-CN') {
  const candidates = researchCandidates(task)
  // Without a marked baseline the first candidate takes its place; in an empty batch the baseline
  // has no parameters, so every entry differs from it.
  const baseline = factorCandidateParameters(
    candidates.find((candidate) => candidate.baseline === true) ?? candidates[0] ?? {},
  )
  // Looks just at entries the candidate has. A key found in the baseline alone is not reported as
  // a difference.
  const differs = ([key, value]: [string, unknown]) => !jsonEqual(value, baseline[key])
  const changes = candidates.flatMap((candidate) =>
    Object.entries(factorCandidateParameters(candidate)).filter(differs),
  )
  const varied = new Set(changes.map(([key]) => key))

  return (candidate: TuningCandidate, full = false): string => {
    // The period bounds are left out of the short and the full label alike.
    const entries = Object.entries(factorCandidateParameters(candidate)).filter(
      ([key]) => key !== 'period_start' && key !== 'period_end',
    )
    // The baseline can't differ from itself, so it shows the keys that others change. With a
    // window of 20 in the baseline and 60 elsewhere, the labels are "window=20" and "window=60".
    const isTelling = candidate.baseline === true ? ([key]: [string, unknown]) => varied.has(key) : differs
    // An empty list means that all entries are shown: on purpose for the full label, and as the
    // fallback when nothing differs.
    const changed = full ? [] : entries.filter(isTelling)
    const text = (changed.length > 0 ? changed : entries)
      .map(([key, value]) => `${labelOf(key, locale)}=${valueOf(key, value, market, locale)}`)
      .join(full ? '\n' : ' · ')
    return text || textForLocale(['运行默认配置', '執行預設設定', 'Using default configuration'], locale)
  }
}

export function isFactorCandidateApplicable(task: TuningTask, candidate: TuningCandidate): boolean {
  if (task.cancel_requested || task.status === 'cancelled') return false
  // Applying has to wait until the whole batch has ended, not just this candidate. The check on
  // `total` keeps an empty batch, where 0 equals 0, from passing.
  const { total, terminal } = tuningCounts(researchCandidates(task))
  return (
    total > 0 &&
    terminal === total &&
    candidateState(candidate) === 'succeeded' &&
    factorCandidateMetrics(candidate).rankIc !== null
  )
}
