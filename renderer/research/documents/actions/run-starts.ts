import { createLoginRecords } from '@/renderer/research/foundation/login-records'
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'

interface Outcome {
  /** Undefined when the start has failed. */
  run?: ResearchRun
  error?: string
  /** The run that was selected at the press. */
  selectedBefore: string
  /** The user has gone on since the press. */
  hasActed(): boolean
}

const startOf = createLoginRecords(() => ({
  /** The service has been asked for a run. */
  isUnderWay: false,
  /** Until a document has shown it. */
  outcome: undefined as Outcome | undefined,
  /** By request. Each stays until its request succeeds, so that a retry cannot write twice. */
  requestIds: new Map<string, string>(),
}))

/** What the user has started from a document, which may close before the service responds. */
export const runStartOf = (kind: ResearchAssetKind, assetId: string) => startOf(`${kind}:${assetId}`)
