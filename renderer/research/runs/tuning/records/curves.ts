/*
 * Builds the return curves of succeeded tuning candidates, with one builder for factor batches and
 * one for strategy batches. Each picks a candidate's raw list, has `readOnce` turn it into points
 * in time order, and drops the curves that have fewer than two known values. Factor values are
 * taken as returns already, while equity figures of strategies are first rebased by `returnsOf`.
 * Parsed points are remembered by the identity of the raw list, so a list must not be changed in
 * place once it has been read.
 */
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import type { TuningCandidate, TuningTask } from '@/renderer/research/foundation/records/tunings'
import { asRecord, asRecordList, firstPresent, toFiniteNumber } from '@/renderer/research/results/records/readers'
import { textForLocale } from '@/renderer/research/results/records/text'
import { candidateColor, candidateId, candidateIndex, candidateState, researchCandidates } from './candidates'
import { curveDateKey, normaliseCurveTimestamp } from './curve-times'
import { candidateParameterLabel } from './factor-candidates'
import { strategyPreviewOf } from './metrics'
import type { CandidateView } from './strategy-candidates'

const TIME_KEYS = ['ts', 't', 'date', 'datetime', 'trade_date', 'time']
/**
 * The order is the precedence. The presence of a key decides, so a point with a null `equity` and
 * a good `balance` is read as null.
 */
const EQUITY_KEYS = ['equity', 'total_value', 'value', 'net_value', 'balance']

interface CurvePoint {
  /** Sorts as time. */
  date: string
  /** The return so far, as a ratio. */
  value: number | null
}

export interface CandidateCurve {
  id: string
  index: number
  label: string
  color: string
  baseline: boolean
  points: CurvePoint[]
}

/** In time order; of two points with the same date the later one stays. */
const inTimeOrder = <Point extends CurvePoint>(points: Point[]): Point[] =>
  [...new Map(points.map((point) => [point.date, point])).values()].sort((a, b) => (a.date < b.date ? -1 : 1))

/**
 * The points read from each of the service's lists. A live event changes one candidate out of perhaps thousands, and
 * leaves the lists of the others as they are.
 */
const pointsOf = new WeakMap<object, { market: string; points: CurvePoint[] }>()

/**
 * The market is checked as well, because one instant has different texts on different clocks;
 * reading for another market replaces the entry. The array returned is the remembered one, so
 * callers must not modify it.
 */
function readOnce(list: unknown, market: string, read: (points: PlainObject[]) => CurvePoint[]): CurvePoint[] {
  if (!Array.isArray(list)) return []
  const known = pointsOf.get(list)
  if (known?.market === market) return known.points
  const points = read(asRecordList(list))
  pointsOf.set(list, { market, points })
  return points
}

/**
 * Null points stay in the curve as gaps but don't count towards the two values a line needs.
 */
const isDrawable = ({ points }: CandidateCurve) => points.filter(({ value }) => value !== null).length >= 2

/**
 * Indexes count from zero and are shown from one: index 2 reads "#3".
 */
const numbered = (index: number, baseline: boolean, locale: string) =>
  `#${index + 1}${baseline ? ` ${textForLocale(['基线', '基準', 'Baseline'], locale)}` : ''}`

const factorPoints = (list: PlainObject[]): CurvePoint[] =>
  inTimeOrder(
    list.flatMap(({ t, v }) => {
      // A point without a readable day is dropped, but one with an unreadable value stays as null.
      const date = curveDateKey(t)
      return date ? [{ date, value: toFiniteNumber(v) }] : []
    }),
  )

export function factorCandidateCurves(task: TuningTask, market = 'stock', locale = 'zh-CN'): CandidateCurve[] {
  // Made once for the whole batch, because making it compares the parameters of all candidates.
  const parametersOf = candidateParameterLabel(task, market, locale)
  return researchCandidates(task)
    .filter((candidate) => candidateState(candidate) === 'succeeded' && candidateId(candidate))
    .map((candidate) => {
      const index = candidateIndex(candidate)
      const baseline = candidate.baseline === true
      const label = `${numbered(index, baseline, locale)} · ${parametersOf(candidate)}`
      return {
        id: candidateId(candidate),
        index,
        baseline,
        label,
        color: candidateColor(candidate),
        points: readOnce(candidate.performance_preview?.curve, market, factorPoints),
      }
    })
    .filter(isDrawable)
}

/**
 * The preview's curve comes first, then the lists in the metrics, then the candidate's own
 * `equity`. The first array ends the search even when it is empty.
 */
function strategyCurveList(candidate: TuningCandidate): unknown {
  const { equity_curve, equity, curve, net_value_series } = asRecord(candidate.metrics)
  return [strategyPreviewOf(candidate).curve, equity_curve, equity, curve, net_value_series, candidate.equity].find(
    Array.isArray,
  )
}

/** Reads each time once: all candidates have the same ones, and the market's clock is slow to format. */
function timeReader(market: string): (time: unknown) => string | null {
  const known = new Map<unknown, string | null>()
  return (time) => {
    // Tests with `has`, not the value, so that an unreadable time, kept as null, isn't parsed
    // again for the next candidate.
    if (!known.has(time)) known.set(time, normaliseCurveTimestamp(time, market))
    return known.get(time)!
  }
}

function readStrategyPoint(
  point: PlainObject,
  readTime: ReturnType<typeof timeReader>,
): (CurvePoint & { isEquity: boolean })[] {
  const date = readTime(firstPresent(point, TIME_KEYS))
  // A point with `v` and a non-null `t` holds a return already and must not be rebased; otherwise
  // the first equity key present is used. The result is a list of one or none, ready for
  // `flatMap`.
  const valueKey = 'v' in point && point.t != null ? 'v' : EQUITY_KEYS.find((key) => key in point)
  return date && valueKey ? [{ date, value: toFiniteNumber(point[valueKey]), isEquity: valueKey !== 'v' }] : []
}

/** Equity figures become returns since the first of them. */
function returnsOf(list: PlainObject[], readTime: ReturnType<typeof timeReader>): CurvePoint[] {
  const points = inTimeOrder(list.flatMap((point) => readStrategyPoint(point, readTime)))
  // The base is the earliest known equity figure, which is why the points are sorted first. Equity
  // of 100 and then 110 gives 0 and 0.1. A base of 0 gives NaN or Infinity, which become null, so
  // such a curve ends up undrawable.
  const base = points.find(({ isEquity, value }) => isEquity && value !== null)?.value ?? NaN
  return points.map(({ date, value, isEquity }) => ({
    date,
    value: isEquity && value !== null ? toFiniteNumber((value - base) / base) : value,
  }))
}

export function strategyCandidateCurves(
  views: readonly CandidateView[],
  market = 'stock',
  locale = 'zh-CN',
): CandidateCurve[] {
  // Shared by all views of this call, so that a time found in many candidates is formatted once.
  const readTime = timeReader(market)
  return views
    .filter(({ state }) => state === 'succeeded')
    .map(({ candidate, id, index, baseline }) => ({
      id,
      index,
      baseline,
      label: numbered(index, baseline, locale),
      color: candidateColor({ ...candidate, id, candidate_index: index }),
      points: readOnce(strategyCurveList(candidate), market, (list) => returnsOf(list, readTime)),
    }))
    .filter(isDrawable)
}
