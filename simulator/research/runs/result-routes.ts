/*
 * Serves what a strategy backtest has produced: pages of its rows, its equity chart and the price
 * bars of a symbol over its period. Each route first resolves the run through the access object,
 * then shapes whatever that run shows at the moment. A run without results so far gets empty data
 * instead of an error.
 */
import type { FastifyInstance } from 'fastify'
import { invalid, type Access } from '../assets/access'
import { missing } from '../refusal'
import { findInstrument } from '../market/instruments'
import { dailyBar } from '../market/klines'
import type { Market } from '../market/market'
import { limitOf, matches, offsetOf, type Query } from '../market/routes'
import { accountSummary, equityChart, sectionRows, SECTIONS, tradeMarkers } from './backtest-results'
import type { Value } from './live-run'
import type { Run } from './run'

export const CHART_POINTS = 2000

export function resultPage({ backtest, value }: Run, { field, symbol, ...query }: Query) {
  const offset = offsetOf(query.offset)
  // Anything but success counts as partial, so a failed or cancelled run stays marked so after it
  // has ended.
  const head = { field, offset, partial: value.status !== 'succeeded', available_from: 0 }
  if (field === 'account_summary') {
    // The account summary is a single object and not one of the sections, so it is answered before
    // the section lookup, which would reject its name.
    const data = backtest ? { ...accountSummary(backtest), cash_dividends: backtest.dividends } : {}
    return { ...head, data, total: 1, has_more: false }
  }
  const section = SECTIONS.find((name) => name === field)
  if (!section) throw invalid()
  // Filters come before paging, so the total counts matches. Log rows carry no symbol field, so
  // asking for a symbol leaves none of them.
  const found = ((backtest ? sectionRows(backtest, section) : []) as Value[])
    .filter((row) => !symbol || row.symbol === symbol)
    .filter((row) => matches(query.q, row.symbol, row.name, row.message, row.remark))
  const rows = found.slice(offset, offset + limitOf(query.limit, 50, 5000))
  // Markers are built from all trades of the symbol. Neither the page nor the search text narrows
  // them, so a chart can mark trades that the current page doesn't list.
  const ownTrades = backtest?.trades.filter((trade) => trade.symbol === symbol) ?? []
  return {
    ...head,
    rows,
    total: found.length,
    has_more: offset + rows.length < found.length,
    ...(symbol && section === 'trades' && { trade_markers: tradeMarkers(ownTrades) }),
  }
}

export function symbolBars(market: Market, { draft }: Run, symbol: string | undefined) {
  const instrument = findInstrument(symbol)
  // An unknown symbol has no market and fails this comparison too, so both cases end in the same
  // refusal.
  if (instrument?.market !== draft.market) throw missing('market_instrument_not_found')
  const { period_start, period_end } = draft.parameters.backtest as Record<string, string>
  const days = market.days(instrument).filter(({ day }) => day >= period_start && day <= period_end)
  return { symbol, bars: days.map((day) => dailyBar(instrument, day)) }
}

export function registerResultRoutes(api: FastifyInstance, access: Access): void {
  api.get('/strategy-backtests/:id/result', async (request) => {
    const run = access.run(request)
    return { run_id: run.id, ...resultPage(run, request.query as Query) }
  })

  api.get('/strategy-backtests/:id/chart', async (request) => {
    const { id, backtest } = access.run(request)
    const { max_points, from = '', to = '' } = request.query as Query
    if (!backtest) return { run_id: id, points: [], trade_days: [], sampled: false, source_count: 0 }
    const most = limitOf(max_points, CHART_POINTS, 10_000)
    // A time that is absent or can't be parsed becomes NaN and then undefined, which lets the
    // chart's own open ends apply.
    return { run_id: id, ...equityChart(backtest, most, Date.parse(from) || undefined, Date.parse(to) || undefined) }
  })

  api.get('/strategy-backtests/:id/symbol-klines', async (request) =>
    symbolBars(access.lab.market, access.run(request), (request.query as Query).symbol),
  )
}
