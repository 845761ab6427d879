/*
 * Turns a backtest run into the ordered list of metric entries to display. Each figure is read as
 * a number or null under its current key or an older alias, formatted for the locale, and only
 * then given a tone, which is judged from the formatted text. Labels and help come from one table
 * of texts, whose keys are also the keys of the entries. Dividends, benchmark figures and the
 * wording of equity depend on the run's market and status, so the length of the list varies.
 */
import type { RunBase } from '@/renderer/research/foundation/records/runs'
import { initialBalanceOf } from '../equity/chart-record'
import { backtestBenchmarkOf, isOverseasMarket } from '../parameters/market-tables'
import { formatMoney, formatNumber } from '../records/formatters'
import { isActiveRunStatus } from '../records/readers'
import { textForLocale, translatorFor, type TextTriple, type Tone } from '../records/text'
import {
  drawdownTone,
  formatPercentRatio,
  formatRatio,
  metricValueOf,
  signTone,
  type MetricEntry,
} from './metric-entry'

interface MetricTexts {
  /**
   * The three texts stand in the order zh-CN, zh-TW, en.
   */
  label: TextTriple
  /** Used while the run is active. */
  activeLabel?: TextTriple
  help: TextTriple
}

/**
 * Checked with satisfies rather than annotated, so the exact keys survive for MetricKey and a
 * misspelt key in a call fails to compile.
 */
const BACKTEST_METRICS = {
  total_return: {
    label: ['总收益', '總收益', 'Total return'],
    help: [
      '回测区间内，账户权益相对初始资金的累计涨跌幅。',
      '回測期間內，帳戶權益相對初始資金的累計漲跌幅。',
      'Cumulative change in account equity relative to initial capital over the backtest period.',
    ],
  },
  annual_return: {
    label: ['年化收益', '年化收益', 'Annualized return'],
    help: [
      '把区间收益按一年折算；回测区间很短时数值可能被放大。',
      '把期間收益按一年折算；回測期間很短時數值可能被放大。',
      'Annualized period return; short backtests can amplify this value.',
    ],
  },
  max_drawdown: {
    label: ['最大回撤', '最大回撤', 'Maximum drawdown'],
    help: [
      '以期初权益和每日收盘权益计算从峰值到后续谷值的最大跌幅。',
      '以期初權益和每日收盤權益計算從峰值到後續谷值的最大跌幅。',
      'Uses initial equity as the first point, followed by each day’s closing equity, and measures the largest decline from a prior peak to a later trough.',
    ],
  },
  sharpe: {
    label: ['夏普比率', '夏普比率', 'Sharpe ratio'],
    help: [
      '单位波动承担的收益，数值越高表示风险调整后的表现越好。',
      '每單位波動對應的收益；數值越高，代表風險調整後的表現越好。',
      'Return per unit of volatility; higher values indicate better risk-adjusted performance.',
    ],
  },
  trade_count: {
    label: ['交易笔数', '交易筆數', 'Trades'],
    help: [
      '回测期间成交的买卖或开平仓记录数量。',
      '回測期間成交的買賣或開平倉紀錄數量。',
      'Number of buy/sell or open/close records during the backtest.',
    ],
  },
  final_equity: {
    label: ['最终权益', '最終權益', 'Final equity'],
    activeLabel: ['当前权益', '目前權益', 'Current equity'],
    help: [
      '回测结束时的账户权益，等于初始资金加累计盈亏；运行中显示当前权益。',
      '回測結束時的帳戶權益，等於初始資金加累計盈虧；執行中顯示目前權益。',
      'Account equity at the end of the backtest, or current equity while running.',
    ],
  },
  cash_dividend_total: {
    label: ['现金分红', '現金股利', 'Cash dividends'],
    help: [
      '回测期间实际入账的现金分红总额。',
      '回測期間實際入帳的現金股利總額。',
      'Total cash dividends actually credited during the backtest.',
    ],
  },
  benchmark_return: {
    label: ['基准收益', '基準收益', 'Benchmark return'],
    help: [
      '回测区间内基准的累计收益率。',
      '回測期間內基準的累計收益率。',
      'Cumulative benchmark return over the backtest period.',
    ],
  },
  benchmark_return_year: {
    label: ['基准年化收益', '基準年化收益', 'Annualized benchmark return'],
    help: ['把基准区间收益按一年折算。', '把基準期間收益按一年折算。', 'Annualized benchmark return.'],
  },
  sortino: {
    label: ['索提诺比率', '索提諾比率', 'Sortino ratio'],
    help: [
      '按下行风险调整后的收益，越高越好。',
      '按下行風險調整後的收益，越高越好。',
      'Return adjusted for downside risk.',
    ],
  },
  kama_ratio: {
    label: ['卡玛比率', '卡瑪比率', 'Calmar ratio'],
    help: [
      '年化收益除以最大回撤，越高越好。',
      '年化收益除以最大回撤，越高越好。',
      'Annualized return divided by maximum drawdown.',
    ],
  },
} satisfies Record<string, MetricTexts>

type MetricKey = keyof typeof BACKTEST_METRICS

/**
 * An entry without a tone has no tone property at all, rather than one set to undefined.
 */
function metricEntry(key: MetricKey, locale: string, value: string, tone?: Tone, active = false): MetricEntry {
  // The wider type is needed because only one metric declares activeLabel; the others fall back to
  // their normal label even while active.
  const { label, activeLabel = label, help }: MetricTexts = BACKTEST_METRICS[key]
  return {
    key,
    label: textForLocale(active ? activeLabel : label, locale),
    help: textForLocale(help, locale),
    value,
    ...(tone && { tone }),
  }
}

/**
 * Extends the fixed help with sentences about this run. Volatility defaults to null, so the
 * Sortino call, which passes none, never gets the sentence that speaks of the Sharpe ratio.
 */
function ratioMetricEntry(
  key: 'sharpe' | 'sortino',
  value: number | null,
  riskFreeRate: number | null,
  locale: string,
  volatility: number | null = null,
): MetricEntry {
  const t = translatorFor(locale)
  const text = formatRatio(value, locale)
  const entry = metricEntry(key, locale, text, signTone(text))
  const sentences = [entry.help]
  // A rate of zero is still a threshold and is mentioned; only a missing one is passed over.
  if (riskFreeRate !== null) {
    const rate = formatPercentRatio(riskFreeRate, locale)
    sentences.push(
      t(
        `本次回测采用 ${rate} 的年化收益门槛。`,
        `本次回測採用 ${rate} 的年化收益門檻。`,
        `This backtest uses a ${rate} annual return threshold.`,
      ),
    )
  }
  // Ratios count 1 as 100%, so this covers volatility above 0% and below 1%. A value of 0.005 adds
  // a sentence with 0.50%, while exactly 0.01 adds none.
  if (value !== null && volatility !== null && volatility > 0 && volatility < 0.01) {
    const rate = formatPercentRatio(volatility, locale)
    sentences.push(
      t(
        `本次年化波动率为 ${rate}，夏普比率对收益变化较敏感。`,
        `本次年化波動率為 ${rate}，夏普比率對收益變化較敏感。`,
        `Annualized volatility is ${rate}, so the Sharpe ratio is sensitive to changes in returns.`,
      ),
    )
  }
  return { ...entry, help: sentences.join(' ') }
}

export function backtestMetricEntries(run: RunBase, locale = 'zh-CN'): MetricEntry[] {
  // Tries the key and all aliases in metrics first, then in the preview, then on the run itself.
  // With metrics.return at 0.1 and a preview total_return of 9, the total return is 10.00%.
  const read = (key: string, ...aliases: string[]) => metricValueOf(run, key, aliases)
  // The key serves both for reading the value and for finding the texts, so it must be a key of
  // the table; aliases serve for reading only.
  const signedPercent = (key: MetricKey, ...aliases: string[]) => {
    const text = formatPercentRatio(read(key, ...aliases), locale)
    return metricEntry(key, locale, text, signTone(text))
  }
  const isActive = isActiveRunStatus(run.status)
  // An active run prefers its current equity and falls back to the final one. A run that is not
  // active ignores current_equity, which may be left over from its progress.
  const equity = isActive ? read('current_equity', 'equity', 'final_equity') : read('final_equity', 'equity')
  // Shown with the sign it was stored with; the tone is negative for 0.15 and -0.15 alike.
  const drawdown = formatPercentRatio(read('max_drawdown', 'maximum_drawdown'), locale)
  const riskFreeRate = read('risk_free_rate')
  const calmar = formatRatio(read('kama_ratio', 'calmar_ratio'), locale)
  // Read from metrics alone and without conversion, unlike the other figures, so a dividend stored
  // as text counts as absent.
  const dividends = run.metrics?.cash_dividend_total
  // Zero is shown as a real total; missing, negative or non-finite values hide the entry.
  // Number.isFinite does not narrow the type, hence the conversion before the comparison.
  const hasDividends = run.market === 'stock' && Number.isFinite(dividends) && Number(dividends) >= 0
  // Overseas markets show the benchmark pair only if the run has a benchmark. In other markets the
  // pair is present even when its figures are missing.
  const hasBenchmark = !isOverseasMarket(run.market) || backtestBenchmarkOf(run) !== undefined

  // The array order is the display order. Optional entries are spread in place, so the positions
  // after them shift from run to run.
  return [
    signedPercent('total_return', 'return'),
    signedPercent('annual_return', 'annualized_return'),
    metricEntry('max_drawdown', locale, drawdown, drawdownTone(drawdown)),
    ratioMetricEntry(
      'sharpe',
      read('sharpe', 'sharpe_ratio'),
      riskFreeRate,
      locale,
      read('volatility', 'annualized_volatility'),
    ),
    metricEntry('trade_count', locale, formatNumber(read('trade_count', 'total_trades'), { locale, digits: 0 })),
    {
      ...metricEntry('final_equity', locale, formatMoney(equity, run.market, locale), undefined, isActive),
      // The columns stay as they are when the first figure arrives.
      room: formatMoney(initialBalanceOf(run), run.market, locale),
    },
    ...(hasDividends ? [metricEntry('cash_dividend_total', locale, formatMoney(dividends, 'stock', locale))] : []),
    ...(hasBenchmark ? [signedPercent('benchmark_return'), signedPercent('benchmark_return_year')] : []),
    ratioMetricEntry('sortino', read('sortino', 'sortino_ratio'), riskFreeRate, locale),
    metricEntry('kama_ratio', locale, calmar, signTone(calmar)),
  ]
}
