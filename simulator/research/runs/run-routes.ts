/*
 * Wires runs and tunings to HTTP: starting, reading, following, cancelling, and copying their
 * settings back to the asset. Both share one set of following routes, which differ only in how a
 * request finds its run. Routes that change an asset compare revisions first, so a refused request
 * leaves the asset as it was.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { bodyOf, checkRevisions, invalid, paramsOf, type Access } from '../assets/access'
import { NAMES } from '../assets/asset'
import { parameterDiagnostics } from '../assets/parameters'
import { runSummary, sourceRecord } from '../assets/records'
import { checkSource } from '../assets/source'
import { conflict, missing } from '../refusal'
import type { Query } from '../market/routes'
import type { LiveRun } from './live-run'
import type { PlannedRuns } from './planned-runs'

/**
 * Finds what the request names. A run and a tuning both fit this shape, which is all that the
 * shared routes need.
 */
type Owned = (request: FastifyRequest) => { live: LiveRun; cancel(): void }

/** What runs and tunings have in common: their record, their event stream and their cancellation. */
function registerFollowing(api: FastifyInstance, collection: string, planned: PlannedRuns, owned: Owned): void {
  // A planned run goes first and is found by collection and id alone. Only when there is none does
  // the lookup through the request's own access take place.
  const liveOf = (request: FastifyRequest) => planned.find(collection, paramsOf(request).id) ?? owned(request).live

  api.get(`/${collection}/:id`, async (request) => liveOf(request).value)

  api.get(`/${collection}/:id/events`, async (request, reply) => {
    const live = liveOf(request)
    // Reading a refusal also uses it up, so it must be read once per connection: each planned
    // status turns away one attempt, and the next attempt gets through.
    const refusal = live.refusal()
    if (refusal) return reply.code(refusal).send({ detail: 'live output temporarily unavailable' })
    const { cursor } = request.query as Query
    // Without a cursor the stream opens with a snapshot, with a known one it resumes after it, and
    // with an unknown one it sends a reset.
    return reply.type('text/event-stream').header('Cache-Control', 'no-store').send(live.follow(cursor))
  })

  api.post(`/${collection}/:id/cancel`, async (request) => {
    // Goes past the planned runs, since a bare live run has no way to be cancelled.
    const own = owned(request)
    own.cancel()
    return own.live.value
  })
}

export function registerRunRoutes(api: FastifyInstance, access: Access, planned: PlannedRuns): void {
  const { lab, kind } = access
  const { assets, runs, runCollection } = NAMES[kind]
  registerFollowing(api, runCollection, planned, (request) => access.run(request))

  api.get(`/${assets}/:id/${runs}`, async (request) => ({ runs: access.asset(request).runs.map(runSummary) }))

  api.post(`/${assets}/:id/${runs}`, async (request) => {
    const asset = access.asset(request)
    checkRevisions(asset, request)
    // Source faults stand before parameter faults, and only the first of them reaches the caller.
    const [fault] = [...checkSource(kind, asset.code_type, asset.code), ...parameterDiagnostics(kind, asset.parameters)]
    if (fault) throw invalid(fault.code)
    return lab.startRun(asset).value
  })

  api.post(`/${assets}/:id/${runs}/:run/restore`, async (request) => {
    const asset = access.asset(request)
    const run = access.run(request, paramsOf(request).run, asset)
    checkRevisions(asset, request)
    lab.restore(asset, run.draft)
    return { [kind]: sourceRecord(asset) }
  })
}

export function registerTuningRoutes(api: FastifyInstance, access: Access, planned: PlannedRuns): void {
  const { lab, kind } = access
  const collection = `${kind}-tunings`
  const tuningOf = (request: FastifyRequest) => {
    const tuning = lab.findTuning(access.userId(request), paramsOf(request).id)
    // A missing tuning has no kind either, so it gets the same answer as a tuning of the other
    // kind.
    if (tuning?.asset.kind !== kind) throw missing('not_found')
    return tuning
  }
  registerFollowing(api, collection, planned, tuningOf)

  api.get(`/${NAMES[kind].assets}/:id/tunings`, async (request) => ({
    tunings: access.asset(request).tunings.map(({ value }) => value),
  }))

  api.post(`/${collection}/:id/rerun`, async (request) => {
    const { asset, draft, sessionId } = tuningOf(request)
    // Starts from the draft that the earlier tuning used, so edits made to the asset since then
    // don't enter the new one.
    return lab.startTuning(access.asset(request, asset.id), { sessionId }, draft).value
  })

  api.post(`/${collection}/:id/apply`, async (request) => {
    const tuning = tuningOf(request)
    const asset = access.asset(request, tuning.asset.id)
    const id = bodyOf(request)[kind === 'factor' ? 'trial_id' : 'candidate_id']
    const run = tuning.candidate(id)
    if (!run) throw missing('not_found')
    // The whole tuning must have ended, not just the chosen candidate, and that candidate must
    // have succeeded.
    if (!tuning.live.hasEnded || run.value.status !== 'succeeded') throw conflict('conflict')
    checkRevisions(asset, request)
    // The parameters change before the candidate is marked, so the mark never stands for a change
    // that threw.
    lab.applyParameters(asset, run.draft)
    tuning.markApplied(id)
    return { [kind]: sourceRecord(asset) }
  })
}
