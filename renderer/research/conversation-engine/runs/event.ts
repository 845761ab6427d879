import type { RunStage } from '@/renderer/research/foundation/records/conversation-run'

/**
 * One event of a run. The types and their fields are the service's: whoever reads a field checks it, and a type that
 * is not known only counts.
 */
export interface ConversationRunEvent {
  type: string
  /** From 1 without gaps; only "stage" events have none. */
  seq?: number
  at?: string
  stage?: RunStage
  [field: string]: unknown
}
