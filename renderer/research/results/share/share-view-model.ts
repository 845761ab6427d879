/*
 * Turns a shared factor analysis or shared backtest into one view model, so that the same page or
 * poster can render either. A shared record lacks fields of a full run, so each builder first
 * wraps it as a succeeded run with a placeholder id, then passes that run to the parameter and
 * metric helpers used for ordinary results. Titles fall back to translated defaults, and the
 * context line is joined from market, universe or frequency, and period. Only the backtest path
 * fills in the chart.
 */
import type { Translate } from '@/renderer/research/foundation/i18n'
import { marketLabel } from '@/renderer/research/foundation/markets'
import type { BacktestChart } from '@/renderer/research/foundation/records/backtest-results'
import type { FactorAnalysis, StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import type { SharedBacktest, SharedFactorAnalysis } from '@/renderer/research/foundation/records/shares'
import { backtestMetricEntries } from '../metrics/backtest-metrics'
import { factorMetricEntries } from '../metrics/factor-metrics'
import type { MetricEntry } from '../metrics/metric-entry'
import { frequencyLabel } from '../parameters/parameter-labels'
import {
  backtestParameterEntries,
  etfUniverseText,
  factorParameterRows,
  factorParameterSummary,
  stockUniverseText,
  type ParameterRow,
} from '../parameters/parameter-rows'
import { asRecord } from '../records/readers'
import { joinWithDots } from '../records/text'

/** What the public page and the poster show. */
export interface ShareViewModel {
  run: FactorAnalysis & StrategyBacktest
  title: string
  /** Market, universe, period and frequency in one line. */
  context: string
  summary: string
  parameters: ParameterRow[]
  metrics: MetricEntry[]
  chart?: BacktestChart
}

/**
 * The fixed fields come after the spread, so they win over anything of the same name in the shared
 * record.
 */
const sharedFactorRun = (shared: SharedFactorAnalysis): FactorAnalysis => ({
  ...shared,
  id: 'shared-factor',
  factor_id: 'shared-factor',
  status: 'succeeded',
})

/**
 * Moves the flat shared fields into `parameters.backtest`, renaming two of them: `initial_balance`
 * becomes `init_balance` and `benchmark` becomes `standard_symbol`. A present account summary is
 * placed among the metrics, replacing one already there; an absent one adds no key.
 */
function sharedBacktestRun(shared: SharedBacktest): StrategyBacktest {
  const { period_start, period_end, frequency, commission_rate, slippage, margin_rate, account_summary } = shared
  return {
    id: 'shared-backtest',
    strategy_id: 'shared-backtest',
    status: 'succeeded',
    market: shared.market,
    parameters: {
      backtest: {
        period_start,
        period_end,
        frequency,
        init_balance: shared.initial_balance,
        standard_symbol: shared.benchmark,
        commission_rate,
        slippage,
        margin_rate,
      },
    },
    metrics: { ...asRecord(shared.metrics), ...(account_summary && { account_summary }) },
  }
}

const titleOf = ({ title }: { title?: unknown }) => (typeof title === 'string' ? title : '')

/**
 * Missing dates are filtered out before joining, so a lone start date is shown without a dangling
 * separator, and no dates give an empty string.
 */
const periodOf = ({ period_start, period_end }: { period_start?: unknown; period_end?: unknown }, t: Translate) =>
  [period_start, period_end].filter(Boolean).join(t(' 至 ', ' 至 ', ' to '))

function factorViewModel(shared: SharedFactorAnalysis, locale: string, t: Translate): ShareViewModel {
  const run = sharedFactorRun(shared)
  const params = asRecord(run.params)
  // ETF and stock universes have their own wording, while a futures run shows its raw
  // `market_type`, or nothing when that is absent.
  const universe = () => {
    if (run.market === 'etf') return etfUniverseText(params)
    return run.market === 'future' ? String(params.market_type ?? '') : stockUniverseText(run, locale, t)
  }
  return {
    run,
    title: titleOf(shared).trim() || t('因子分析结果', '因子分析結果', 'Factor analysis result'),
    context: joinWithDots([marketLabel(run.market, t), universe(), periodOf(params, t)]),
    summary: factorParameterSummary(run, t, locale),
    parameters: factorParameterRows(run, locale, t),
    metrics: factorMetricEntries(run, t),
  }
}

function backtestViewModel(shared: SharedBacktest, locale: string, t: Translate): ShareViewModel {
  const run = sharedBacktestRun(shared)
  const { entries, summary } = backtestParameterEntries(run, t, locale)
  return {
    run,
    title: titleOf(shared) || t('策略回测结果', '策略回測結果', 'Strategy backtest result'),
    context: joinWithDots([marketLabel(run.market, t), periodOf(shared, t), frequencyLabel(shared.frequency, t)]),
    summary,
    parameters: entries.map(({ label, value }) => [label, value]),
    metrics: backtestMetricEntries(run, locale),
    chart: { ...asRecord(shared.chart), run_id: run.id },
  }
}

/**
 * The builder is picked by `kind` alone; the shape of `shared` is not inspected, so the caller
 * must pass a matching pair.
 */
export const shareViewModel = (
  kind: 'factor' | 'strategy',
  shared: SharedFactorAnalysis | SharedBacktest,
  locale: string,
  t: Translate,
): ShareViewModel => (kind === 'factor' ? factorViewModel : backtestViewModel)(shared, locale, t)
