/*
 * Lets a client follow a run from a chosen event on, hands out image bytes held in memory, and
 * plays the recovery of a context with a timer. Ensuring or restoring stores a job and marks the
 * context as recovering; when the timer fires, the same job object is completed and the context
 * gets its final state. Asking for the job by its id therefore shows its progress.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'
import type { ContextJob } from '../conversation'
import { conflict, missing } from '../../refusal'
import { conversationOf, type StoreOf } from './session-routes'

/**
 * How long a recovery job stays running, in milliseconds.
 */
const JOB_MS = 1500

/** Run event streams and images, and the recovery of a conversation's context. */
export function registerRunRoutes(api: FastifyInstance, storeOf: StoreOf): void {
  api.get('/runs/:id/events', async (request, reply) => {
    const run = storeOf(request).run((request.params as { id: string }).id)
    // Asked before subscribing, so a connection that is to fail never becomes a subscriber.
    const refusal = run.refusal()
    if (refusal) return reply.code(refusal).send({ error_code: 'runtime_event_log_unavailable' })
    // The number of the last event that the client already has; without it the stream starts at
    // the first.
    const { after = '0' } = request.query as { after?: string }
    return reply
      .type('text/event-stream')
      .header('Cache-Control', 'no-store')
      .send(run.subscribe(Number(after)))
  })
  api.get('/runs/:id/images/:image', async (request, reply) => {
    const { id, image } = request.params as { id: string; image: string }
    const bytes = storeOf(request).run(id).images.get(image)
    // An unknown image of a known run gets the same code as a missing run.
    if (!bytes) throw missing('runtime_run_missing')
    return reply.type('image/png').send(bytes)
  })

  api.get('/sessions/:id/context', async (request) => conversationOf(storeOf(request), request).context())
  for (const action of ['ensure', 'restore']) {
    api.post(`/sessions/:id/context/${action}`, async (request) => {
      const store = storeOf(request)
      const conversation = conversationOf(store, request)
      const { expected_revision } = request.body as { expected_revision: number }
      // Refuses a recovery asked for from an outdated view of the context.
      if (expected_revision !== conversation.contextRevision) throw conflict('session_path_changed')
      const job: ContextJob = { id: randomUUID(), status: 'running' }
      // Settled now, because the state read here is about to become `recovering`. A restore ends
      // ready; an ensure does so only if the context was ready before.
      const restored = conversation.contextState === 'ready' || action === 'restore' ? 'ready' : 'recovery_required'
      store.jobs.set(job.id, job)
      conversation.changeContext('recovering', job)
      // The request does not wait for the timer, so the job is returned while still running.
      // Without a reference the timer does not keep the process alive either.
      void sleep(JOB_MS, undefined, { ref: false }).then(() => {
        job.status = 'completed'
        conversation.isContextVerified = true
        conversation.changeContext(restored, null)
      })
      return job
    })
  }
  api.get('/session-context-jobs/:id', async (request) => {
    const job = storeOf(request).jobs.get((request.params as { id: string }).id)
    if (!job) throw missing('session_not_found')
    return job
  })
}
