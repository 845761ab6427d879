/*
 * Turns the service's untyped job lists into activities and the references that open them. Each
 * item is checked field by field, and one that lacks an id, a chat run or the right session is
 * left out without an error.
 */
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { isRecord } from '@/renderer/utils/values'
import type { ResourceReference } from '@/renderer/research/foundation/records/resources'
import { textOf } from '@/renderer/research/conversation-engine/runs/values'

export type ActivityKind = 'factor_analysis' | 'factor_tuning' | 'strategy_backtest' | 'strategy_tuning'

/** A research job that the agent started. */
export interface ResearchActivity {
  ownerId: string
  sessionId: string
  chatRunId: string
  kind: ActivityKind
  id: string
  title?: string
  status: string
}

export interface ReadActivity {
  activity: ResearchActivity
  /** What the workbench opens for it; absent when the job names no asset. */
  reference?: ResourceReference
}

/**
 * A status outside this list counts as closed, and so does the empty one given to a job without a
 * status.
 */
const OPEN_STATUSES = ['queued', 'pending', 'preparing', 'authorizing', 'running', 'validating', 'cancelling']

export const isOpenActivity = ({ status }: ResearchActivity): boolean => OPEN_STATUSES.includes(status)

/** The jobs of one list that were started in the given session. */
export function readActivities(
  kind: ActivityKind,
  items: readonly unknown[],
  { ownerId, sessionId }: Pick<ResearchActivity, 'ownerId' | 'sessionId'>,
): ReadActivity[] {
  return items.filter(isRecord).flatMap((item) => {
    const { id, origin, title, status } = item
    if (typeof id !== 'string' || !isRecord(origin) || origin.session_id !== sessionId) return []
    const chatRunId = textOf(origin.chat_run_id)
    if (chatRunId === undefined) return []
    const activity = { ownerId, sessionId, chatRunId, kind, id, title: textOf(title), status: textOf(status) ?? '' }
    return { activity, reference: referenceOf(activity, item) }
  })
}

function referenceOf({ kind, id, title }: ResearchActivity, item: PlainObject): ResourceReference | undefined {
  // The kind's prefix picks the fields to read: `factor_tuning` reads `factor_id` and
  // `factor_title`.
  const asset = kind.startsWith('factor') ? 'factor' : 'strategy'
  const assetId = textOf(item[`${asset}_id`])
  if (!assetId) return undefined
  // The reference's `id` is the asset, and the job goes into `tuning_id` or `run_id`. A backtest
  // `b1` of strategy `st` gives `id` and `strategy_id` `st`, `run_id` `b1` and the tab `analyses`.
  // The title falls back to the job's own, then to an empty text.
  return {
    kind: asset,
    id: assetId,
    workspace_id: 'personal',
    title: textOf(item[`${asset}_title`]) ?? title ?? '',
    [`${asset}_id`]: assetId,
    ...(kind.endsWith('tuning') ? { tuning_id: id, view_tab: 'tuning' } : { run_id: id, view_tab: 'analyses' }),
  }
}
