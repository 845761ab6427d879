/*
 * Collects the previews run by run and reuses earlier work on two levels: per run object, and for
 * the list as a whole, where an equal result gives way to the previous array.
 */
import { computed } from 'vue'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { skillReadPreview, type ToolPreview } from '@/renderer/research/conversation-view/steps/step-paths'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'

/** The skill files that the conversation's steps have read. The list stays the same object while an answer streams. */
export function useSkillPreviews(conversation: Pick<ConversationSession, 'entries'>) {
  // Keyed by identity: a longer timeline counts only when it comes in a new run object.
  const byRun = new WeakMap<ConversationRun, ToolPreview[]>()

  function previewsOf(run: ConversationRun): ToolPreview[] {
    const previews = byRun.get(run) ?? run.timeline.flatMap((block) => skillReadPreview(run.id, block) ?? [])
    byRun.set(run, previews)
    return previews
  }

  const isSame = (one: ToolPreview, other: ToolPreview) =>
    (Object.keys(one) as (keyof ToolPreview)[]).every((field) => one[field] === other[field])

  // `last` is undefined at first, so even an empty list is then returned as new.
  return computed<ToolPreview[]>((last) => {
    const next = conversation.entries.flatMap((entry) => (entry.kind === 'message' ? [] : previewsOf(entry.run)))
    return last?.length === next.length && next.every((preview, at) => isSame(preview, last[at])) ? last : next
  })
}
