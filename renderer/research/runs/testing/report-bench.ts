/*
 * Runs the real report export on a made-up backtest whose size the caller picks. `exportReport`
 * builds the run and its equity points, replaces two methods of the shared `strategiesApi` object
 * with answers from memory, and then awaits `exportRunReport`. The replacements are not put back,
 * so later calls in the same process still get them.
 */
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { signInIdentityKey } from '@/renderer/research/foundation/sign-in-identity'
import { exportRunReport } from '../report/export-report'

const CODE = [
  'def handle_data(context, data):',
  '    for symbol in context.universe:  # 均线之上持有',
  '        close = data.history(symbol, "close", context.params["slow"])',
  '        if close.tail(context.params["fast"]).mean() > close.mean():',
  '            order_target_percent(symbol, 0.95 / len(context.universe), reason="调仓")',
]

/** Exports the report of a backtest with this much code, this many symbols and as many dividends. */
export async function exportReport(lineCount: number, symbolCount: number, dividendCount: number): Promise<void> {
  // The amounts agree with quantity times `per_share`: entry 2 has 1002 shares at 0.25, which is
  // 250.5.
  const dividends = Array.from({ length: dividendCount }, (_, at) => ({
    credit_date: '2025-06-20',
    symbol: `${600000 + at}.SH`,
    quantity: 1000 + at,
    per_share: 0.25,
    amount: 250 + at / 4,
  }))
  const run = {
    id: 'r1',
    status: 'succeeded',
    market: 'stock',
    code: Array.from({ length: lineCount }, (_, at) => CODE[at % CODE.length]).join('\n'),
    account_summary: { cash_dividends: dividends },
  } as StrategyBacktest
  // `Date.UTC` carries surplus days into later months, so day 749 becomes 2025-01-19.
  const points = Array.from({ length: 750 }, (_, day) => ({
    ts: new Date(Date.UTC(2023, 0, 1 + day)).toISOString(),
    equity: 1_000_000 + 50_000 * Math.sin(day / 40),
  }))
  strategiesApi.runChart = async () => ({ run_id: 'r1', points }) as never
  strategiesApi.runResult = async (_id, field, offset = 0, limit = 0) => {
    // Serves one page: of 250 symbols, offset 200 and limit 100 give 50 rows and `has_more` false.
    // An offset past the end makes the length negative, which `Array.from` treats as zero.
    const rows = Array.from({ length: Math.min(limit, symbolCount - offset) }, (_, at) => ({
      symbol: `${600000 + offset + at}.SH`,
      name: `标的 ${offset + at}`,
      trade_count: at,
      net_pnl: 1000 * Math.sin(at),
    }))
    return { run_id: 'r1', field, offset, rows, total: symbolCount, has_more: offset + rows.length < symbolCount }
  }
  await exportRunReport({
    kind: 'strategy',
    runId: 'r1',
    run,
    capturedAt: Date.now(),
    panel: null,
    identityKey: signInIdentityKey(),
    signal: new AbortController().signal,
  })
}
