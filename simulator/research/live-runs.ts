/*
 * Keeps planned runs in memory and serves them over HTTP, as a snapshot or as an event stream. A
 * run must be planned before its routes find it, and both routes then read the same LiveRun.
 */
import type { FastifyInstance } from 'fastify'
import { LiveRun, type RunStep } from './live-run'

/**
 * The keys serve as route segments and as the collection part of a run's key; a collection absent
 * here gets no routes.
 */
const KINDS: Record<string, string> = {
  'factor-analyses': 'factor_analysis',
  'factor-tunings': 'factor_tuning',
  'strategy-backtests': 'strategy_backtest',
  'strategy-tunings': 'strategy_tuning',
}

/** A run to come: `POST /simulator/research/<edition>/runs` plans one, and following it sets it going. */
export interface RunPlan {
  collection: string
  id: string
  value?: Record<string, unknown>
  steps: RunStep[]
}

export class LiveRuns {
  private readonly runs = new Map<string, LiveRun>()

  plan({ collection, id, value = {}, steps }: RunPlan): void {
    // Planning the same collection and id again replaces the earlier run. The spread comes last,
    // so value can override the status "running".
    this.runs.set(`${collection}/${id}`, new LiveRun(KINDS[collection], id, { id, status: 'running', ...value }, steps))
  }

  find = (collection: string, id: string): LiveRun | undefined => this.runs.get(`${collection}/${id}`)
}

export function registerLiveRuns(api: FastifyInstance, runs: LiveRuns): void {
  for (const collection of Object.keys(KINDS)) {
    const missing = { error_code: collection === 'factor-analyses' ? 'ANALYSIS_NOT_FOUND' : 'RUN_NOT_FOUND' }

    api.get(`/${collection}/:id`, async (request, reply) => {
      const run = runs.find(collection, (request.params as { id: string }).id)
      return run ? run.value : reply.code(404).send(missing)
    })

    api.get(`/${collection}/:id/events`, async (request, reply) => {
      const run = runs.find(collection, (request.params as { id: string }).id)
      if (!run) return reply.code(404).send(missing)
      // A refusal is itself the HTTP status to answer with, and it is checked before follow is
      // called.
      const refusal = run.refusal()
      if (refusal) return reply.code(refusal).send({ detail: 'live output temporarily unavailable' })
      const { cursor } = request.query as { cursor?: string }
      return reply.type('text/event-stream').header('Cache-Control', 'no-store').send(run.follow(cursor))
    })
  }
}
