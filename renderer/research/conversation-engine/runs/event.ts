import type { RunStage } from '@/renderer/research/foundation/records/conversation-run'

/**
 * One event of a run. Types and fields come from the service unvalidated: readers check each field, and unknown types
 * only advance the sequence.
 */
export interface ConversationRunEvent {
  type: string
  /** From 1 without gaps; only "stage" events have none. */
  seq?: number
  at?: string
  stage?: RunStage
  [field: string]: unknown
}
