/*
 * Reads a backtest, whole or cut short, into the shapes in which it is shown: headline figures,
 * tables of rows and chart points. Nothing here changes the backtest or keeps state, so the same
 * functions serve a run that is still growing and one that is done. The figures and rows rest on
 * the closings being in day order, with the last one standing for the present state. A backtest
 * without closings yields zeros, the initial capital or empty lists.
 */
import { groupBy } from '../market/klines'
import { round, sum } from '../market/random'
import type { Backtest, Trade } from './backtest'
import { performanceOf, RISK_FREE_RATE, sample } from './statistics'

const LISTED_TRADES = 8

export const SECTIONS = ['symbol_performance', 'trades', 'logs'] as const
export type Section = (typeof SECTIONS)[number]

/**
 * Margin follows from the last closing's market value: 500,000 at a margin rate of 0.12 gives
 * 60,000. Outside futures the rate is 0, so the margin is 0 as well.
 */
export const accountSummary = ({ closings, trades, marginRate }: Backtest) => ({
  market_value: closings.at(-1)?.marketValue ?? 0,
  margin: round((closings.at(-1)?.marketValue ?? 0) * marginRate),
  total_fee: round(sum(trades.map(({ commission }) => commission))),
})

export function backtestFigures(result: Backtest) {
  const { closings, trades, dividends, settings, draft } = result
  const capital = Number(settings.init_balance)
  // Dividing by the capital turns money into growth factors, so 1,050,000 on a capital of
  // 1,000,000 enters as 1.05.
  const own = performanceOf(closings.map(({ equity }) => equity / capital))
  const benchmark = performanceOf(closings.map((closing) => closing.benchmark / capital))
  const equity = closings.at(-1)?.equity ?? capital
  const { total_return, sharpe, max_drawdown } = own
  return {
    metrics: {
      ...own,
      risk_free_rate: RISK_FREE_RATE,
      trade_count: trades.length,
      current_equity: equity,
      final_equity: equity,
      benchmark_return: benchmark.total_return,
      benchmark_return_year: benchmark.annual_return,
      account_summary: accountSummary(result),
      ...(draft.market === 'stock' && {
        cash_dividend_count: dividends.length,
        cash_dividend_total: round(sum(dividends.map(({ amount }) => amount))),
      }),
    },
    performance_preview: { total_return, sharpe, max_drawdown, curve: previewCurve(result) },
  }
}

/** Begins with the initial capital, so that returns counted from its first point are the backtest's own. */
export function previewCurve({ closings, settings }: Backtest, most?: number) {
  if (closings.length === 0) return []
  // The opening point must lie before the first closing. For a closing stamped at minute 900 of
  // the day, 5.5 hours back is minute 570, the minute that trades carry.
  const opening = {
    ts: new Date(Date.parse(closings[0].ts) - 5.5 * 3_600_000).toISOString(),
    equity: Number(settings.init_balance),
  }
  return sample([opening, ...closings.map(({ ts, equity }) => ({ ts, equity }))], most)
}

function symbolRows({ universe, closings, trades, draft }: Backtest) {
  const bySymbol = new Map(groupBy(trades, ({ symbol }) => symbol))
  return universe
    .flatMap(({ symbol, name }, at) => {
      const own = bySymbol.get(symbol)
      if (!own) return []
      // The sides of the opening trades tell the direction: only sells make it short, both kinds
      // make it mixed. Closing trades are left out because closing a long position also sells.
      const opened = new Set(own.filter(({ offset }) => offset === 'open').map(({ side }) => side))
      const onlyDirection = opened.has('sell') ? 'short' : 'long'
      const direction = opened.size > 1 ? 'mixed' : onlyDirection
      // Profits are stored in the order of the universe, so the position there is the index here.
      // A symbol with trades implies at least one closing, which keeps this lookup from failing.
      const net_pnl = closings[closings.length - 1].profits[at]
      return [{ symbol, name, net_pnl, trade_count: own.length, ...(draft.market === 'future' && { direction }) }]
    })
    .sort((a, b) => b.net_pnl - a.net_pnl)
}

function logRows({ closings, trades, settings, universe }: Backtest) {
  const tradesOf = new Map(groupBy(trades, ({ day }) => day))
  let peak = 0
  let isWarned = false
  const rows = closings.flatMap(({ day, ts, equity }, at) => {
    const own = (tradesOf.get(day) ?? []).map(({ ts, side, symbol, quantity, price }) => ({
      ts,
      level: 'INFO',
      message: `filled ${side} ${quantity} ${symbol} @ ${price}`,
    }))
    if (at === 0) {
      const message = `initialized: ${universe.length} symbols, capital ${Number(settings.init_balance)}`
      // The first row borrows the time of the first fill, which comes before the day's closing
      // time, so the log doesn't step back in time.
      own.unshift({ ts: own[0]?.ts ?? ts, level: 'INFO', message })
    }
    peak = Math.max(peak, equity)
    const warns = !isWarned && equity < peak * 0.95
    if (warns) own.push({ ts, level: 'WARNING', message: `equity ${equity} is more than 5% below its peak ${peak}` })
    // Warns once for each fall. With a peak of 100, a closing at 94 warns, 93 and 97 stay silent,
    // and only a return to 100 or more arms the warning again.
    isWarned = warns || (isWarned && equity < peak)
    return own
  })
  // Numbers are given after the days are joined. Since a shorter backtest's rows are the first
  // rows of a longer one, a row keeps its id while the run grows.
  return rows.map((row, at) => ({ log_id: `L${at + 1}`, ...row }))
}

export function sectionRows(result: Backtest, section: Section): object[] {
  if (section === 'trades') return result.trades
  return section === 'logs' ? logRows(result) : symbolRows(result)
}

/**
 * One marker stands for all trades of a day with the same side and offset. Trades without an
 * offset are grouped by day and side alone.
 */
export const tradeMarkers = (trades: Trade[]) =>
  groupBy(trades, ({ day, side, offset }) => `${day} ${side} ${offset}`).map(([, own]) => ({
    day: own[0].day,
    side: own[0].side,
    offset: own[0].offset,
    count: own.length,
    trades: own.map(({ ts, price, quantity, commission }) => ({ display_ts: ts, price, quantity, fee: commission })),
  }))

/** The equity curve between two instants, thinned to `most` points. */
export function equityChart({ closings, trades, settings }: Backtest, most: number, from = -Infinity, to = Infinity) {
  const inRange = closings.filter(({ ts }) => Date.parse(ts) >= from && Date.parse(ts) <= to)
  const shown = sample(inRange, Math.max(2, most))
  const tradesOf = new Map(groupBy(trades, ({ day }) => day))
  const extent = { from: closings[0]?.ts, to: closings.at(-1)?.ts }
  // An open end is infinite, and a Date made of that would throw in toISOString, so the end of the
  // whole extent takes its place.
  const instant = (time: number, otherwise?: string) =>
    Number.isFinite(time) ? new Date(time).toISOString() : otherwise
  return {
    points: shown.map(({ ts, equity }) => ({ ts, equity })),
    benchmark: settings.standard_symbol
      ? {
          standard_symbol: settings.standard_symbol,
          points: shown.map(({ ts, benchmark }) => ({ ts, equity: benchmark })),
        }
      : null,
    extent,
    range: { from: instant(from, extent.from), to: instant(to, extent.to) },
    date_anchors: closings.map(({ day, ts }) => ({ day, from: ts, to: ts })),
    trade_days: inRange.flatMap(({ day, ts, equity }) => {
      // Traded days come from the full range and not from the thinned points, so a day keeps its
      // entry even when its point was dropped.
      const own = tradesOf.get(day)
      if (!own) return []
      const buys = own.filter(({ side }) => side === 'buy').length
      const counts = { buy_count: buys, sell_count: own.length - buys, total: own.length }
      // The counts cover all of the day's trades, while the list stops at eight.
      return [{ day, ts, equity, ...counts, trades: own.slice(0, LISTED_TRADES) }]
    }),
    sampled: shown.length < inRange.length,
    source_count: inRange.length,
  }
}
