/*
 * Shares a run's results by a token in the link. Posting to a run's share route puts a random
 * token on the run and returns it with the public record, and deleting clears it, so the link
 * finds nothing. The public route takes no run id: it searches the runs of this kind for the
 * token, then answers with the record, price bars or a page of results.
 */
import { randomBytes } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import { paramsOf, type Access } from '../assets/access'
import { NAMES } from '../assets/asset'
import { runsOf } from '../assets/lab'
import { conflict, missing } from '../refusal'
import type { Query } from '../market/routes'
import { accountSummary, equityChart } from './backtest-results'
import { CHART_POINTS, resultPage, symbolBars } from './result-routes'
import type { Run } from './run'

const PUBLIC_FACTOR_FIELDS =
  'params metrics performance_preview group_return_summary last_date_top_factor factor_data return_chart ic_charts'

/** What anybody with the link may see: results, but neither the code nor an id. */
function publicRecord({ draft, value, backtest }: Run) {
  const head = { market: draft.market, title: draft.title }
  if (!backtest) {
    return {
      ...head,
      ...Object.fromEntries(PUBLIC_FACTOR_FIELDS.split(' ').map((field) => [field, value[field]])),
      charts_sampled: false,
      latest_values_total: (value.last_date_top_factor as unknown[]).length,
    }
  }
  // The rest object is only read for two named fields, so a new backtest setting stays private
  // until it is added here.
  const { period_start, period_end, frequency, commission_rate, slippage, margin_rate, ...settings } = backtest.settings
  return {
    ...head,
    period_start,
    period_end,
    frequency,
    commission_rate,
    slippage,
    margin_rate,
    initial_balance: settings.init_balance,
    benchmark: settings.standard_symbol,
    metrics: value.metrics,
    account_summary: accountSummary(backtest),
    chart: equityChart(backtest, CHART_POINTS),
    trade_markers_unavailable: false,
  }
}

export function registerShareRoutes(api: FastifyInstance, access: Access): void {
  const { lab, kind } = access
  const { runCollection } = NAMES[kind]

  api.post(`/${runCollection}/:id/share`, async (request) => {
    const run = access.run(request)
    if (run.value.status !== 'succeeded') throw conflict('conflict')
    // Sharing again returns the token the run already has, so links handed out earlier keep
    // working. After a delete, the next share makes a new one.
    run.shareToken ??= randomBytes(32).toString('base64url')
    return { token: run.shareToken, result: publicRecord(run) }
  })

  api.delete(`/${runCollection}/:id/share`, async (request, reply) => {
    access.run(request).shareToken = undefined
    return reply.code(204).send()
  })

  api.get(`/public/${runCollection}/:token`, async (request) => {
    // Deleted assets are left out on each request, so deleting an asset also ends the links to its
    // runs.
    const assets = lab.allAssets.filter((asset) => asset.kind === kind && !asset.deleted_at)
    const run = runsOf(assets).find(({ shareToken }) => shareToken === paramsOf(request).token)
    if (!run) throw missing('not_found')
    const query = request.query as Query
    // A factor run ignores the field and gives its whole record.
    if (kind === 'factor' || !query.field) return publicRecord(run)
    return query.field === 'klines' ? symbolBars(lab.market, run, query.symbol) : resultPage(run, query)
  })
}
