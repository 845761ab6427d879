/*
 * Checks the figures for backtests, accounts and factor analyses from raw record to displayed
 * text. The fixtures give many fields competing values in several sources, so a wrong precedence
 * shows up as a wrong number. Entries are mostly compared as flat lines of label, value and tone,
 * which also fixes their order. One factor analysis is shared by several tests and is varied by
 * copying, never changed in place.
 */
import { expect, test } from 'vitest'
import type { FactorAnalysis } from '@/renderer/research/foundation/records/runs'
import { groupReturnCellTone, groupReturnsTable } from '../factor/factor-tables'
import { factorMetricPills } from '../factor/metric-pills'
import { translatorFor } from '../records/text'
import { accountSummaryFigures } from './account-figures'
import { backtestMetricEntries } from './backtest-metrics'
import { factorMetricEntries, factorMetricPairs } from './factor-metrics'
import type { MetricEntry } from './metric-entry'

/**
 * A missing tone becomes an empty string and the trailing space is trimmed, so a line ending in
 * its value means no tone.
 */
const lines = (entries: MetricEntry[]) =>
  entries.map(({ label, value, tone = '' }) => `${label} ${value} ${tone}`.trim())

test('ties each backtest figure to its field', () => {
  // The preview's total_return of 9 and the current equity of 7 are decoys: the first loses to the
  // alias in metrics, the second must not appear in a finished run.
  const run = {
    market: 'stock' as const,
    final_equity: '1100000',
    performance_preview: { total_return: 9, annualized_return: -0.02 },
    metrics: {
      return: 0.1,
      max_drawdown: 0.15,
      sharpe: 1.5,
      total_trades: 1234,
      current_equity: 7,
      cash_dividend_total: 88,
      benchmark_return: 0.03,
      // Rounds to zero, and so is neither a gain nor a loss.
      benchmark_return_year: -0.00001,
      sortino_ratio: 2.5,
      calmar_ratio: -3.5,
      risk_free_rate: 0.02,
      volatility: 0.005,
    },
  }
  const entries = backtestMetricEntries(run)
  expect(lines(entries)).toEqual([
    '总收益 10.00% positive',
    '年化收益 -2.00% negative',
    '最大回撤 15.00% negative',
    '夏普比率 1.50 positive',
    '交易笔数 1,234',
    '最终权益 ¥1,100,000.00',
    '现金分红 ¥88.00',
    '基准收益 3.00% positive',
    '基准年化收益 0.00%',
    '索提诺比率 2.50 positive',
    '卡玛比率 -3.50 negative',
  ])
  // Position 3 is the Sharpe ratio, whose help must mention both the threshold of 0.02 and the low
  // volatility of 0.005.
  expect(entries[3].help).toMatch(/采用 2\.00% .*波动率为 0\.50%/)
  const running = lines(backtestMetricEntries({ ...run, status: 'running', market: 'hk' }))
  // Eleven entries lose three: the dividends, which belong to the stock market only, and the
  // benchmark pair, as this run names no benchmark.
  expect(running).toHaveLength(8)
  // The same record now shows the current equity, under its active label and in the currency of
  // the new market.
  expect(running).toContain('当前权益 HK$7.00')
})

test('takes each account figure from the first summary that has it', () => {
  // The margin of true is not a number, so the outer 5 is used, whereas the text '2' converts and
  // beats 9. Market value is in neither summary and stays null.
  const run = {
    metrics: { account_summary: { margin: true, total_fee: '2' } },
    account_summary: { margin: 5, total_fee: 9 },
  }
  expect(accountSummaryFigures(run)).toEqual({ market_value: null, margin: 5, total_fee: 2 })
})

/**
 * Direction -1 makes group_1 the target while group_10 is the top group, so the two drawdown
 * fallbacks give different figures. The group order also names one group that has no record.
 */
const analysis: FactorAnalysis = {
  params: { group_number: 10, factor_direction: -1 },
  metrics: {
    total_return: 9,
    rank_ic_mean: 0.03,
    IC_std: 0.12,
    ic_ir: 0.4,
    IR: 1.6,
    'P(IC<-0.02)': 0.33,
    'P(IC>0.02)': 0.55,
  },
  performance_preview: { total_return: 0.405, ic: -0.021, 'p-value': 0.002, t_stat: 9 },
  factor_data: [
    { indicator: 'factor.series.t_stat', factor1: 3.2 },
    { indicator: 'monotonicity', factor_value: '0.99' },
  ],
  group_return_summary: {
    group_order: ['group_10', 'gone', 'group_1'],
    by_key: {
      group_1: { sharpeRatio: 1.4, annualizedReturn: '12.5%', maxDrawdown: 0.08 },
      group_10: { annualizedReturn: -0.3, maxDrawdown: 0.1234567 },
    },
  },
}

test('ties each factor figure to its field', () => {
  // Sharpe ratio, annual return and drawdown all come from group_1. The return of 40.50% is the
  // preview's 0.405 beating 9, and 3.2 is the factor row beating the preview.
  expect(lines(factorMetricEntries(analysis))).toEqual([
    '因子收益 40.50% positive',
    '夏普比率 1.4 positive',
    '年化收益 12.50% positive',
    '最大回撤 8% negative',
    'IC 均值 -0.021 negative',
    'Rank IC 0.0300 positive',
    'IC 标准差 0.12 neutral',
    'IC IR 0.4 positive',
    'IR 1.6 positive',
    'P(IC < -0.02) 0.33 neutral',
    'P(IC > 0.02) 0.55 neutral',
    't 统计量 3.2 positive',
    'p 值 0.002 neutral',
    '单调性 0.99 positive',
  ])
  // Position 3 is the drawdown. Pairs fall back to the top group, whose 0.1234567 becomes 12.3457
  // points without a percent sign; the slice leaves out the lookup key.
  expect(factorMetricPairs({ ...analysis, market: 'future' })[3].slice(0, 2)).toEqual([
    '最高组最大回撤（百分点）',
    '12.3457',
  ])
})

test.each(['zh-TW', 'en'])('every factor metric keeps its help and tone in %s', (locale) => {
  // Without an argument this gives the zh-CN pills, the baseline for the tones of the other
  // locales.
  const pillsIn = (t = translatorFor()) => factorMetricPills(factorMetricPairs(analysis, t), 'stock', t)
  const pills = pillsIn(translatorFor(locale))
  // Comparing with an empty list makes a failure show the pills that lack help.
  expect(pills.filter(({ help }) => !help)).toEqual([])
  expect(pills.map(({ tone }) => tone)).toEqual(pillsIn().map(({ tone }) => tone))
  // Position 8 is the row labelled IR, which the pills rename by way of its key.
  expect(pills[8].label).toBe(locale === 'en' ? 'Information ratio' : '資訊比率')
})

test('lists the groups in their order, with futures drawdowns in points', () => {
  const { rows, columns } = groupReturnsTable({ ...analysis, market: 'future' }, translatorFor())
  expect(columns[3].label).toBe('最大回撤（百分点）')
  // The listed group without a record yields no row, and the others keep the given order, 10
  // before 1. A missing ratio is shown as a dash.
  expect(rows).toMatchObject([
    { group: '分组10', annualizedReturn: '-0.3', maxDrawdown: '12.3457', sharpeRatio: '—' },
    { group: '分组1', annualizedReturn: '12.5%', maxDrawdown: '8', sharpeRatio: '1.4' },
  ])
  // Uses the row of group 1. Its Sharpe ratio is neutral despite being positive, and a column the
  // group has no value for is neutral as well.
  const tones = ['annualizedReturn', 'maxDrawdown', 'sharpeRatio', 'excessAnnualized'].map((key) =>
    groupReturnCellTone(rows[1], key),
  )
  expect(tones).toEqual(['positive', 'negative', 'neutral', 'neutral'])
})
