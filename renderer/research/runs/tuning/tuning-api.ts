/*
 * Gives factor and strategy batches one set of request functions, so that a caller states the kind
 * once. Most are passed on as they are; `subscribe` and `applyCandidate` even out the differences
 * between the two services.
 */
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { subscribeFactorTuningEvents } from '@/renderer/research/foundation/events/subscriptions'
import type { ExpectedRevisions } from '@/renderer/research/foundation/records/assets'
import type { RunKind } from '../run/run-api'

/** The tuning requests of both kinds under the same names. */
export const tuningApiFor = (kind: RunKind) => {
  const { tunings, tuningDetail, cancelTuning, rerunTuning } = kind === 'factor' ? factorsApi : strategiesApi
  return {
    tunings,
    tuningDetail,
    cancelTuning,
    rerunTuning,
    subscribe: kind === 'factor' ? subscribeFactorTuningEvents : strategiesApi.subscribeTuningEvents,
    // The services name the candidate's id differently. It is spread in last, so nothing in
    // `revisions` can replace it.
    applyCandidate: (taskId: string, candidateId: string, revisions: ExpectedRevisions) =>
      kind === 'factor'
        ? factorsApi.applyTuning(taskId, { ...revisions, trial_id: candidateId })
        : strategiesApi.applyTuning(taskId, { ...revisions, candidate_id: candidateId }),
  }
}
