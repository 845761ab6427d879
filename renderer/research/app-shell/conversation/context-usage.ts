/*
 * Chooses the context figure to show, preferring the last matching report among the runs, and
 * compares two figures.
 */
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import type { ContextUsage } from '@/renderer/research/foundation/records/conversation-run'

type Source = Pick<ConversationSession, 'runs' | 'messages' | 'models' | 'config'>

/** How full the configured model's context is. Only the agent's runtime knows; another model's figure does not apply. */
export function contextUsage({ runs, messages, models, config }: Source): ContextUsage {
  // A map keeps insertion order, so the last match is the run added latest.
  const reported = [...runs.values()].findLast(
    (run) => !run.session_operation && run.model_id === config.model_id && run.context.source === 'pi_rpc',
  )
  if (reported) return reported.context
  // No messages means 0 tokens and also 0 percent, so one value serves both fields. With messages
  // but no report the fill is unknown, hence null.
  const used = messages.length === 0 ? 0 : null
  const limit = models.find(({ id }) => id === config.model_id)?.context_window ?? null
  return { tokens: used, limit, percent: used, source: 'unavailable' }
}

/**
 * The source is left out, so equal numbers from different sources count as the same.
 */
export const isSameUsage = (a: ContextUsage, b: ContextUsage): boolean =>
  a.tokens === b.tokens && a.limit === b.limit && a.percent === b.percent
