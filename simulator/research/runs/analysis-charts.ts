/*
 * Measures how well a factor foretold returns and draws the result as chart data. Each period
 * yields one correlation between factor values and returns, and the metrics and charts are built
 * from that series. Replacing both sides by their ranks first gives the rank variant through the
 * same code.
 */
import { round } from '../market/random'
import { correlation, deviation, mean, ranks, ratio } from './statistics'

/** A rebalancing day: each instrument's factor value, and its return until the next one. */
export interface Period {
  day: string
  /**
   * Values and returns are matched by position: the same index means the same instrument in both.
   */
  values: number[]
  returns: number[]
}

const LAGS = Array.from({ length: 10 }, (_, at) => at + 1)
const BINS = 20

export const lineChart = (categories: unknown[], series: Record<string, number[]>) => ({
  x: [{ data: categories }],
  y: Object.entries(series).map(([name, data]) => ({ name, data: data.map((value) => round(value, 4)) })),
})

const ranked = (periods: Period[]): Period[] =>
  periods.map(({ day, values, returns }) => ({ day, values: ranks(values), returns: ranks(returns) }))

/** How well the factor foretold the returns of the period that begins `skip` periods later. */
const icSeries = (periods: Period[], skip = 0) =>
  periods.slice(skip).map(({ returns }, at) => correlation(periods[at].values, returns))

export function icMetrics(periods: Period[]) {
  const series = icSeries(periods)
  const rankIc = round(mean(icSeries(ranked(periods))), 4)
  const icIr = ratio(mean(series), deviation(series))
  // The ratio times the root of the number of periods: 0.5 over 16 periods gives 2, and below a
  // p-value of about 0.0451.
  const t = Math.abs(icIr * Math.sqrt(series.length))
  return {
    Rank_IC: rankIc,
    rank_ic_mean: rankIc,
    IC_IR: round(icIr, 4),
    ic_ir: round(icIr, 4),
    IC_mean: round(mean(series), 4),
    IC_std: round(deviation(series), 4),
    'P(IC<-0.02)': round(mean(series.map((ic) => Number(ic < -0.02))), 4),
    'P(IC>0.02)': round(mean(series.map((ic) => Number(ic > 0.02))), 4),
    t_stat: round(t * Math.sign(icIr), 4),
    // A close approximation of both tails of the normal distribution.
    'p-value': round(Math.exp(-0.717 * t - 0.416 * t * t), 4),
  }
}

function chartsOf(name: 'ic' | 'rank_ic', periods: Period[]) {
  const series = icSeries(periods)
  const label = `factor.series.${name}`
  const days = periods.map(({ day }) => day)
  let total = 0
  const cumulative = series.map((ic) => (total += ic))

  const least = Math.min(...series)
  // If all values are equal the width would be 0, so 1 is used to keep the divisions finite.
  const width = (Math.max(...series) - least) / BINS || 1
  const density = Array.from({ length: BINS }, () => 0)
  // The largest value would land one past the end and is put into the last bin. Each value adds 1
  // / count / width, so the bars' total area is 1.
  for (const ic of series) density[Math.min(BINS - 1, Math.floor((ic - least) / width))] += 1 / series.length / width
  const middles = density.map((_, at) => round(least + (at + 0.5) * width, 3))

  // The usual 95 percent bound for a series without self-correlation: 49 periods give 0.28.
  const bound = 1.96 / Math.sqrt(series.length)
  // Decay lag 1 is a period's own return, hence the lag - 1; lag 3 pairs each factor value with
  // the return two periods later. Self-correlation instead compares the series with itself,
  // shifted by the full lag.
  return {
    [`${name}_seq_chart`]: lineChart(days, { [label]: series, [`factor.series.cumulative_${name}`]: cumulative }),
    [`${name}_den_chart`]: lineChart(middles, { 'factor.series.density': density }),
    [`${name}_decay_chart`]: lineChart(LAGS, { [label]: LAGS.map((lag) => mean(icSeries(periods, lag - 1))) }),
    [`${name}_self_correlation_chart`]: lineChart(LAGS, {
      [label]: LAGS.map((lag) => correlation(series.slice(lag), series.slice(0, -lag))),
      'factor.series.lower_confidence': LAGS.map(() => -bound),
      'factor.series.upper_confidence': LAGS.map(() => bound),
    }),
  }
}

export const icCharts = (periods: Period[]) => ({ ...chartsOf('ic', periods), ...chartsOf('rank_ic', ranked(periods)) })
