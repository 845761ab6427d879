import { createLoginRecords } from '@/renderer/research/foundation/login-records'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { TuningTask } from '@/renderer/research/foundation/records/tunings'
import type { RunKind } from '../run/run-api'

const workOf = createLoginRecords(() => {
  const requestIds = new Map<string, string>()
  return {
    /** "start", "cancel", "rerun", or the id of the candidate that is being applied. */
    busyAction: '',
    /** The service is writing a candidate's parameters into the asset. */
    isApplying: false,
    error: '',
    /** A batch that was started after its panel had closed, and the one that it repeats. */
    rerun: undefined as { batch: TuningTask; taskId: string } | undefined,
    requestIds,
    /** A retry carries the id of the request that failed, so the service never carries it out twice. */
    requestIdFor(key: string): string {
      const id = requestIds.get(key) ?? randomUuid()
      requestIds.set(key, id)
      return id
    },
  }
})

/** What the user has started on an asset's tuning batches, which goes on when another tab is shown. */
export const tuningWorkOf = (kind: RunKind, assetId: string) => workOf(`${kind}:${assetId}`)
