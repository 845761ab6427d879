/*
 * Builds made-up backtest and factor records of any length for the chart bench. The values come
 * from sines of the day number and a seed, without randomness, so the same number of days gives
 * equal records each time.
 */
import type { BacktestChart } from '@/renderer/research/foundation/records/backtest-results'
import type { FactorAnalysis, StrategyBacktest } from '@/renderer/research/foundation/records/runs'

const FIRST_CLOSE = Date.parse('2015-01-01T07:00:00Z')

/**
 * One time for each calendar day, weekends included: day 0 is 2015-01-01T07:00Z and day 1 is
 * 2015-01-02T07:00Z.
 */
const closeTimes = (days: number) =>
  Array.from({ length: days }, (_, day) => new Date(FIRST_CLOSE + day * 86_400_000).toISOString())

/** A rising line with waves; each seed gives another one. */
const walk = (day: number, seed: number) =>
  (day * seed) / 5000 + Math.sin(day / (7 + seed)) / 20 + Math.sin(day * seed) / 200

export function sampleAnalysis(days: number): FactorAnalysis {
  const data = closeTimes(days).map((time) => time.slice(0, 10))
  const y = ['group_1', 'group_2', 'group_3', 'group_4', 'group_5', 'long_short'].map((name, index) => ({
    name,
    data: data.map((_, day) => walk(day, index + 1)),
  }))
  return { id: 'analysis', status: 'running', market: 'stock', return_chart: { x: [{ data }], y } }
}

export const sampleBacktest = (): StrategyBacktest => ({
  id: 'backtest',
  status: 'running',
  market: 'stock',
  parameters: { backtest: { init_balance: 1_000_000, standard_symbol: 'csi300' } },
})

/**
 * Day 10 of seed 2 is worth about 1,053,000. Every tenth day counts as a trade day, so 25 days
 * give three: 0, 10 and 20.
 */
export function sampleCurve(days: number): BacktestChart {
  const times = closeTimes(days)
  const curve = (seed: number) => times.map((ts, day) => ({ ts, equity: 1_000_000 * (1 + walk(day, seed)) }))
  const range = { from: times[0], to: times.at(-1) }
  return {
    points: curve(2),
    benchmark: { standard_symbol: 'csi300', points: curve(1) },
    extent: range,
    range,
    trade_days: curve(2)
      .filter((_, day) => day % 10 === 0)
      .map((point) => ({ ...point, buy_count: 1 })),
  }
}
