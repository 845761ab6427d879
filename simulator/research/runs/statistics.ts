import { round, sum } from '../market/random'

export const DAYS_A_YEAR = 252
export const RISK_FREE_RATE = 0.02
const PREVIEW_POINTS = 48

/** What the code or its settings ask for cannot be computed: the run fails with this message. */
export class RunFailure extends Error {}

export const mean = (values: readonly number[]): number => sum(values) / (values.length || 1)

export function deviation(values: readonly number[]): number {
  const middle = mean(values)
  return Math.sqrt(mean(values.map((value) => (value - middle) ** 2)))
}

export const ratio = (above: number, below: number): number => (below ? above / below : 0)

export function correlation(a: readonly number[], b: readonly number[]): number {
  const [meanA, meanB] = [mean(a), mean(b)]
  let [both, onlyA, onlyB] = [0, 0, 0]
  for (let at = 0; at < a.length; at++) {
    both += (a[at] - meanA) * (b[at] - meanB)
    onlyA += (a[at] - meanA) ** 2
    onlyB += (b[at] - meanB) ** 2
  }
  return ratio(both, Math.sqrt(onlyA * onlyB))
}

/** The place of each value in ascending order, from 0. */
export function ranks(values: readonly number[]): number[] {
  const places = values.map(() => 0)
  const order = values.map((_, at) => at).sort((a, b) => values[a] - values[b])
  order.forEach((at, place) => (places[at] = place))
  return places
}

/** Net values after each of the daily returns, beginning from 1. */
export function compound(returns: readonly number[]): number[] {
  let value = 1
  return returns.map((daily) => (value *= 1 + daily))
}

export function performanceOf(netValues: readonly number[]) {
  const returns = netValues.map((value, at) => value / (netValues[at - 1] ?? 1) - 1)
  const last = netValues.at(-1) ?? 1
  const annual = Math.max(0, last) ** (DAYS_A_YEAR / (netValues.length || 1)) - 1
  const volatility = deviation(returns) * Math.sqrt(DAYS_A_YEAR)
  const downside = Math.sqrt(mean(returns.map((daily) => Math.min(0, daily) ** 2)) * DAYS_A_YEAR)
  let [peak, drawdown] = [1, 0]
  for (const value of netValues) {
    peak = Math.max(peak, value)
    drawdown = Math.max(drawdown, 1 - value / peak)
  }
  return {
    total_return: round(last - 1, 6),
    annual_return: round(annual, 6),
    max_drawdown: round(drawdown, 6),
    volatility: round(volatility, 6),
    sharpe: round(ratio(annual - RISK_FREE_RATE, volatility), 4),
    sortino: round(ratio(annual - RISK_FREE_RATE, downside), 4),
    kama_ratio: round(ratio(annual, drawdown), 4),
  }
}

/** At most this many items, evenly spread, with the first and the last among them. */
export function sample<Item>(items: readonly Item[], most = PREVIEW_POINTS): Item[] {
  if (items.length <= most) return [...items]
  return Array.from({ length: most }, (_, at) => items[Math.round((at * (items.length - 1)) / (most - 1))])
}
