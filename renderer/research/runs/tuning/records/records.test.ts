/*
 * Checks how raw batch records become rows, labels, curves and merged snapshots. Small literal
 * batches go through the public functions, and many of their fields contradict each other on
 * purpose, so that a changed precedence shows up as a different figure. The factor and strategy
 * batches are shared between tests and must not be modified by them.
 */
import { expect, it } from 'vitest'
import type { TuningCandidate, TuningTask } from '@/renderer/research/foundation/records/tunings'
import { defaultSort, factorRows, isRowApplicable, strategyRows } from '../candidate-rows'
import { candidateColor } from './candidates'
import { normaliseCurveTimestamp } from './curve-times'
import { factorCandidateCurves, strategyCandidateCurves } from './curves'
import { tuningMetricText } from './metrics'
import { mergeTuningSnapshot } from './snapshots'
import { strategyCandidateViews } from './strategy-candidates'

/**
 * Shared by the baseline and the best trial, so the direction is no difference and appears in the
 * full label alone.
 */
const analysis_parameters = { period_start: '2024-01-01', factor_direction: -1 }
/**
 * The best trial has a usable figure and a misleading one for the same metric: a return of 9
 * beside the preview's 0.1234, and a drawdown of "abc" beside the group summary's "-12.5%". Its
 * curve is out of order and has a day that doesn't exist.
 */
const FACTOR_TUNING: TuningTask = {
  trials: [
    { trial_id: 'base', baseline: true, status: 'failed', analysis_parameters, factor_parameters: { window: 20 } },
    { trial_id: 'hidden', phase: 'validation', status: 'running' },
    {
      trial_id: 'best',
      status: 'completed',
      score: 0.05,
      analysis_parameters,
      factor_parameters: { window: 60 },
      metrics: { icir: 0.3, total_return: 9, max_drawdown: 'abc', sharpe: 1.5, valid_samples: 1234 },
      performance_preview: {
        total_return: 0.1234,
        curve: [
          { t: '20240103', v: 0.2 },
          { t: '2024-01-02', v: 0.1 },
          { t: '2024-02-30', v: 1 },
        ],
      },
      group_return_summary: { maxDrawdown: '-12.5%' },
    },
  ],
}

it('ties each figure of a factor candidate to its field, and names what differs from the baseline', () => {
  // An empty `others` shows that the validation trial gets no row.
  const [best, baseline, ...others] = factorRows(FACTOR_TUNING, defaultSort('factor'))
  const texts = (['rankIc', 'icIr', 'totalReturn', 'maxDrawdown', 'sharpe', 'samples'] as const).map((key) =>
    tuningMetricText('factor', best.metrics[key], key),
  )
  // The rank IC comes from `score`, as the metrics have none. The drawdown skips "abc" and arrives
  // at the group summary's text.
  expect(texts).toEqual(['0.0500', '0.3000', '12.34%', '-12.50%', '1.5', '1,234'])
  // The index is 2 although only two rows are shown, so the validation trial still takes up a
  // number.
  expect(best).toMatchObject({ index: 2, params: 'window=60', fullParams: '方向=反向\nwindow=60' })
  expect({ params: baseline.params, others }).toEqual({ params: 'window=20', others: [] })
  // The failed baseline has no curve. The two good days are sorted and written alike, and 30
  // February is gone.
  expect(factorCandidateCurves(FACTOR_TUNING)).toMatchObject([
    {
      label: '#3 · window=60',
      points: [
        { date: '2024-01-02', value: 0.1 },
        { date: '2024-01-03', value: 0.2 },
      ],
    },
  ])
})

/**
 * The failed candidate has the highest Sharpe ratio, so ranking by the figure alone would put it
 * first.
 */
const CANDIDATES: TuningCandidate[] = [
  { id: 'a', status: 'failed', metrics: { sharpe: 9 } },
  { id: 'b', status: 'succeeded', metrics: { return: 0.15, sharpe_ratio: 1.234, maximum_drawdown: 0.07 } },
  { id: 'c', status: 'succeeded', metrics: { sharpe: 0, performance_preview: { sharpe: 2 } } },
]

it('ranks only the strategy candidates that succeeded', () => {
  const order = (direction: 'asc' | 'desc') =>
    strategyRows({ candidates: CANDIDATES }, { key: 'sharpe', direction })
      .map(({ id }) => id)
      .join('')
  // The figures are 2 for `c`, from its preview, and 1.234 for `b`; `a` counts as missing and
  // stays last in both directions.
  expect(order('desc')).toBe('cba')
  expect(order('asc')).toBe('bca')
  expect(strategyRows({ candidates: CANDIDATES }, undefined)[1].metrics).toEqual({
    totalReturn: 0.15,
    sharpe: 1.234,
    maxDrawdown: 0.07,
  })
})

// The first case is the control; each of the others changes one thing that must rule out applying.
it.each<[TuningTask, boolean]>([
  [{}, true],
  [{ cancel_requested: true }, false],
  [{ status: 'no_valid_candidates' }, false],
  [{ apply: { status: 'applied' } }, false],
  [{ candidates: [{ id: 'a', status: 'running' }, CANDIDATES[1]] }, false],
  [{ candidates: [CANDIDATES[0], { ...CANDIDATES[1], objective_value: null }] }, false],
])('decides whether a candidate of %j may be applied', (changes, expected) => {
  // The changes are spread last, so a case that has `candidates` replaces the whole list. The
  // second row stays the one under test.
  const task = { candidates: CANDIDATES, ...changes }
  const rows = strategyRows(task, undefined)
  expect(isRowApplicable('strategy', task, rows, rows[1])).toBe(expected)
})

it('turns equity into returns since the first figure', () => {
  // The later day is listed first, and the two points use different keys for time and equity. The
  // number 20240102 has to be read as a day, not as an epoch time.
  const candidate = (first: number) => ({
    status: 'succeeded',
    equity: [
      { ts: '2024-01-03', equity: 110 },
      { date: 20240102, balance: first },
    ],
  })
  const curves = strategyCandidateCurves(strategyCandidateViews({ candidates: [candidate(100), candidate(0)] }))
  // The first figure of 100 turns 110 into 0.1. The candidate that starts at 0 has no usable
  // returns and is left out.
  expect(curves).toMatchObject([{ id: 'candidate-0', points: [{ value: 0 }, { value: 0.1 }] }])
})

// 1704418200 and 02:30 at +0100 are both 01:30 UTC, which is 09:30 in Shanghai. The last case is
// the first instant beyond the accepted range.
it.each([
  ['2024/01/05', '2024-01-05'],
  ['2024-02-30', null],
  ['2024-01-05 09:30', '2024-01-05 09:30:00.000'],
  ['2024-01-05T02:30:00.5+0100', '2024-01-05 09:30:00.500'],
  [1704418200, '2024-01-05 09:30:00.000'],
  [Date.UTC(2101, 0, 1), null],
])('reads the curve time %j', (value, expected) => expect(normaliseCurveTimestamp(value, 'stock')).toBe(expected))

it('orders snapshots by their sequence number', () => {
  const current = {
    id: 't',
    event_seq: 10,
    status: 'succeeded',
    candidates: [{ id: 'a', strategy_parameters: { fast: 5 } }],
  }
  // Number 5 is older than 10, so its status loses, but the objective that the current snapshot
  // lacks is still taken over.
  expect(mergeTuningSnapshot(current, { id: 't', event_seq: 5, status: 'running', objective: 'sharpe' })).toEqual({
    ...current,
    objective: 'sharpe',
  })
  // The incoming candidate lacks its parameters, which are filled in from the current one. Nothing
  // has changed then, and `toBe` checks that the very same object comes back.
  expect(mergeTuningSnapshot(current, { id: 't', candidates: [{ id: 'a' }] })).toBe(current)
  expect(mergeTuningSnapshot(current, { id: 'other' })).toEqual({ id: 'other' })
})

it('colours a candidate by its id', () => {
  // Exact colours are pinned, so a change to how they are derived can't go unnoticed. A candidate
  // without an id gets one too.
  expect(candidateColor({ id: 'abc' })).toBe('hsl(251 60% 58%)')
  expect(candidateColor({})).toBe('hsl(183 60% 58%)')
})
