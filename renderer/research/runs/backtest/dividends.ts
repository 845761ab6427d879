import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import type { CashDividend } from '@/renderer/research/foundation/records/backtest-results'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { toFiniteNumber } from '@/renderer/research/results/records/readers'
import { cashDividendsFromPage } from '@/renderer/research/results/records/rows'

/** The dividends that the run's record carries itself; undefined when it has no list. */
export const recordedDividends = (run: StrategyBacktest): CashDividend[] | undefined =>
  [run.metrics?.account_summary?.cash_dividends, run.account_summary?.cash_dividends]
    .find((list) => Array.isArray(list))
    ?.filter((dividend) => typeof dividend?.symbol === 'string' && dividend.symbol !== '')

export const hasCreditedDividends = (run: StrategyBacktest): boolean =>
  run.market === 'stock' && (toFiniteNumber(run.metrics?.cash_dividend_count) ?? 0) > 0

/** Empty when the read fails: the table is a supplement, and neither the panel nor the report should fail for it. */
export async function readDividends(runId: string, signal: AbortSignal): Promise<CashDividend[]> {
  try {
    return cashDividendsFromPage(await strategiesApi.runResult(runId, 'account_summary', 0, 1, { signal }), runId) ?? []
  } catch {
    return []
  }
}
