/*
 * Exposes the performance views of one account as GET routes, plus the report as an HTML response.
 * Each request resolves the account, then a book for the account or for the unit named in the
 * query, and passes both to a view function. The JSON routes share the view helper, which wraps
 * the result with ok; the report route repeats the same steps because it sends a raw document.
 */
import type { FastifyInstance } from 'fastify'
import { ok, paged, type IdRoute } from '../../responses'
import { accountBook, unitBook, type Book } from '../../world/performance'
import type { Account } from '../../world/state'
import { Refusal, type World } from '../../world/world'
import { curveRecord } from '../units/overview'
import { reportDocument } from './report'
import { chartAnalysis, realtimeMetrics, stageSummary, tradeReviews, type ReviewQuery } from './views'

const BASE = '/api/v1/performanceReview/realAccounts/:id'

type ReviewRoute = IdRoute & { Querystring: ReviewQuery }

/** The performance of an account, or of one of its units. */
export function reviewRoutes(service: FastifyInstance, world: World): void {
  // A unit of another account is refused, so the account in the path bounds what a query can read.
  const bookOf = (account: Account, { assetUnitId }: ReviewQuery) => {
    if (!assetUnitId) return accountBook(world.state, account, world.now())
    const unit = world.unit(assetUnitId)
    if (unit.accountId !== account.id) throw new Refusal('资金单元不属于该期货账号')
    return unitBook(world.state, unit, world.now())
  }
  // The book is built before read runs, so a foreign unit is refused even on routes that ignore
  // the book.
  const view = (path: string, read: (book: Book, query: ReviewQuery, account: Account) => unknown) =>
    service.get<ReviewRoute>(`${BASE}/${path}`, async ({ params, query }) => {
      const account = world.account(Number(params.id))
      return ok(read(bookOf(account, query), query, account))
    })

  // The metrics describe the whole account, while the curve follows the selected unit if there is
  // one.
  view('overview', (book, { period, curveLimit }, account) => ({
    ...realtimeMetrics(world, account),
    equityCurve: curveRecord(book, period, curveLimit),
  }))
  view('realtimeMetrics', (_book, _query, account) => realtimeMetrics(world, account))
  view('chartAnalysis', chartAnalysis)
  view('stageSummary', stageSummary)
  view('tradeReviews', (book, query) => paged(tradeReviews(book, query), query))

  service.get<ReviewRoute>(`${BASE}/report/download`, async ({ params, query }, reply) => {
    const account = world.account(Number(params.id))
    const report = reportDocument(world, account, bookOf(account, query), query)
    return reply.type('text/html; charset=utf-8').send(report)
  })
}
