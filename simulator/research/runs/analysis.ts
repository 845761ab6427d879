/*
 * Backtests a factor: it ranks the instruments on each rebalancing day, splits them into groups
 * and follows each group's daily returns. The same loop records factor values with the returns
 * that followed, which feed the correlation metrics and charts. Group returns then become curves,
 * performance records and a long-short portfolio, from which the summary figures are taken.
 * Throughout, arrays about instruments share the order of the universe, and arrays about
 * portfolios share the order of the groups.
 */
import type { Draft } from '../assets/asset'
import { findInstrument, INSTRUMENTS, type Instrument } from '../market/instruments'
import type { Market } from '../market/market'
import { round } from '../market/random'
import { icCharts, icMetrics, lineChart } from './analysis-charts'
import { periodOf, signalOf } from './signal'
import {
  compound,
  correlation,
  DAYS_A_YEAR,
  deviation,
  mean,
  performanceOf,
  ranks,
  ratio,
  RunFailure,
  sample,
} from './statistics'

/**
 * Ranges of positions in the market's instrument list, with the end excluded. They overlap, so an
 * instrument can belong to several pools.
 */
const POOLS: Record<string, [from: number, to: number]> = { 沪深300: [0, 80], 中证500: [30, 110], 中证1000: [50, 126] }
const LATEST_VALUES = 20

function universeOf({ market, parameters }: Draft): Instrument[] {
  if (market === 'etf' && Array.isArray(parameters.symbols)) {
    // Symbols that are not found are dropped, because flatMap flattens the empty array away.
    return parameters.symbols.flatMap((symbol) => findInstrument(String(symbol)) ?? [])
  }
  const pool = String(parameters.stock_pool)
  // An unknown pool means the whole market. The own-property check keeps inherited names such as
  // "toString" from counting as pools.
  return Object.hasOwn(POOLS, pool) ? INSTRUMENTS[market].slice(...POOLS[pool]) : INSTRUMENTS[market]
}

/** Sorts the universe into groups by the factor on every rebalancing day, and holds them until the next. */
export function analyse(market: Market, draft: Draft) {
  const { parameters } = draft
  const [cycle, groupCount] = [Number(parameters.adjustment_cycle), Number(parameters.group_number)]
  const universe = universeOf(draft)
  if (universe.length < groupCount)
    throw new RunFailure(`有效标的只有 ${universe.length} 个，少于分组数量 ${groupCount}。`)
  const histories = universe.map((instrument) => market.history(instrument))
  // The places come from the first instrument but index every history, so all histories must hold
  // the same day at the same position.
  const { places, days } = periodOf(market, universe[0], parameters.period_start, parameters.period_end)
  // Three full cycles need one day more than their length: with a cycle of 5, 15 days fail and 16
  // pass.
  if (places.length <= cycle * 3) throw new RunFailure('分析区间太短，不足三个调仓周期。')
  const signal = signalOf(draft)
  const returnsOver = (from: number, to: number) => histories.map((bars) => bars[to].close / bars[from].close - 1)

  // Returns start with a 0 for the first day, on which nothing has been earned yet, so they line
  // up with the days. The baseline does the same.
  const groups = Array.from({ length: groupCount }, () => ({ returns: [0], turnovers: [] as number[] }))
  const baseline = [0]
  const periods = []
  let held: number[] = []
  // The last period may be shorter: 17 days with a cycle of 5 start at 0, 5, 10 and 15, and the
  // last one covers a single day's return.
  for (let start = 0; start < places.length - 1; start += cycle) {
    const end = Math.min(start + cycle, places.length - 1)
    const values = histories.map((bars) => signal(bars, places[start]))
    const before = held
    // Scales a rank to a group number: with 10 instruments and 5 groups, places 0 and 1 fall into
    // group 0 and place 9 into group 4.
    const chosen = ranks(values).map((place) => Math.floor((place * groupCount) / universe.length))
    const members = groups.map((_, group) => chosen.flatMap((own, at) => (own === group ? [at] : [])))
    // Turnover is the share of members that were not in this group before. In the first period
    // nothing was held, so every member counts as new.
    groups.forEach(({ turnovers }, group) =>
      turnovers.push(mean(members[group].map((at) => Number(before[at] !== group)))),
    )
    // Members weigh equally in each day's mean. The baseline is the same mean over the whole
    // universe.
    for (let day = start; day < end; day++) {
      const daily = returnsOver(places[day], places[day + 1])
      baseline.push(mean(daily))
      groups.forEach(({ returns }, group) => returns.push(mean(members[group].map((at) => daily[at]))))
    }
    periods.push({ day: days[start], values, returns: returnsOver(places[start], places[end]) })
    // Must come after the turnovers, which compare with the previous grouping.
    held = chosen
  }

  const isInverted = parameters.factor_direction === -1
  // Normally the group with the highest factor values is the target; a direction of -1 swaps the
  // two ends.
  const [worst, target] = isInverted ? [groups[groupCount - 1], groups[0]] : [groups[0], groups[groupCount - 1]]
  // Long the target and short the worst group: daily returns of 1% and 0.4% leave 0.6%. Its
  // turnover averages over both sides.
  const longShort = {
    returns: target.returns.map((daily, at) => daily - worst.returns[at]),
    turnovers: [...target.turnovers, ...worst.turnovers],
  }
  const portfolios = [...groups, longShort].map(({ returns, turnovers }, at) => {
    // The long-short portfolio, last in the list, is already a difference between groups, so no
    // baseline is taken off.
    const excess = at === groupCount ? returns : returns.map((daily, day) => daily - baseline[day])
    const [values, excessValues] = [compound(returns), compound(excess)]
    return {
      key: at === groupCount ? 'long_short' : `group_${at + 1}`,
      values,
      excessValues,
      own: performanceOf(values),
      excess: performanceOf(excessValues),
      excessAnnual: mean(excess) * DAYS_A_YEAR,
      turnover: mean(turnovers),
    }
  })

  const percent = (value: number) => `${(value * 100).toFixed(2)}%`
  // Drawdowns of futures are sent as ratios; the client shows them in percentage points.
  const drawdown = (value: number) => (draft.market === 'future' ? value : percent(value))
  const informationRatio = ({ excessAnnual, excess }: (typeof portfolios)[number]) =>
    round(ratio(excessAnnual, excess.volatility), 4)
  const records = portfolios.map((portfolio) => ({
    group: portfolio.key,
    annualizedReturn: percent(portfolio.own.annual_return),
    excessAnnualized: percent(portfolio.excessAnnual),
    maxDrawdown: drawdown(portfolio.own.max_drawdown),
    excessMaxDrawdown: drawdown(portfolio.excess.max_drawdown),
    annualizedVolatility: percent(portfolio.own.volatility),
    excessAnnualizedVolatility: percent(portfolio.excess.volatility),
    turnoverRate: percent(portfolio.turnover),
    sharpeRatio: portfolio.own.sharpe,
    informationRatio: informationRatio(portfolio),
  }))

  // Finds the target by object identity, which works because portfolios keep the order of the
  // groups.
  const chosen = portfolios[groups.indexOf(target)]
  const { total_return, annual_return, sharpe } = chosen.own
  const max_drawdown = round(chosen.own.max_drawdown, 4)
  // The slice leaves out the long-short portfolio. Correlating these returns with the group
  // numbers gives the monotonicity, made absolute so that a steady fall scores as high as a steady
  // rise.
  const annuals = portfolios.slice(0, groupCount).map(({ own }) => own.annual_return)
  const order = annuals.map((_, at) => at)
  const ic = icMetrics(periods)
  // Turns a compounded value into a gain: 1.05 becomes 0.05.
  const curveOf = (values: number[]) => values.map((value) => round(value - 1, 4))
  const chartOf = (field: 'values' | 'excessValues') =>
    lineChart(days, Object.fromEntries(portfolios.map((portfolio) => [portfolio.key, curveOf(portfolio[field])])))

  // Evaluated on the last day of the range, which need not be a rebalancing day.
  const latest = histories.map((bars) => signal(bars, places[places.length - 1]))
  // Used to standardise the latest values: with mean 2 and deviation 0.5, a raw value of 3 becomes
  // 2.
  const [middle, spread] = [mean(latest), deviation(latest)]
  return {
    metrics: {
      total_return,
      annual_return,
      max_drawdown,
      sharpe,
      ...ic,
      IR: informationRatio(chosen),
      monotonicity: round(Math.abs(correlation(annuals, order))),
      valid_sample_count: periods.length * universe.length,
    },
    performance_preview: {
      total_return,
      max_drawdown,
      sharpe,
      curve: sample(curveOf(chosen.values).map((v, at) => ({ t: days[at], v }))),
    },
    factor_data: (['IC_mean', 'Rank_IC', 't_stat'] as const).map((name) => ({
      indicator: `factor.series.${name}`,
      factor_value: ic[name],
    })),
    group_return_summary: {
      group_order: records.map(({ group }) => group),
      by_key: Object.fromEntries(records.map((record) => [record.group, record])),
    },
    last_date_top_factor: universe
      .map(({ symbol, name }, at) => ({
        date: days[days.length - 1],
        symbol,
        name,
        value: round(ratio(latest[at] - middle, spread), 4),
        raw_value: round(latest[at], 4),
      }))
      .sort((a, b) => b.value - a.value)
      .slice(0, LATEST_VALUES),
    return_chart: { return_chart: chartOf('values'), excess_chart: chartOf('excessValues') },
    ic_charts: icCharts(periods),
  }
}

export type Analysis = ReturnType<typeof analyse>
