import { labelled } from '@/renderer/research/foundation/i18n'
import { shortName } from '@/renderer/research/foundation/unseen-failure'
import { toast } from '@/renderer/ui/overlays/toast'
import { parseInlineReferences } from '../../references/message-references'
import { conversationShowing, wayTo } from '../on-screen'
import type { ComposerPlace } from '../../drafts/composer-draft'
import { idOf } from './composer'

/** Whoever does not see the conversation of a message is told why it was not sent, and led there. */
export function tellUnsent(place: ComposerPlace, text: string, reason: string, login: AbortSignal): void {
  const isSeen = conversationShowing(idOf(place))?.core.page.isShown()
  if (!isSeen && !login.aborted) toast.error(labelled(nameOf(text), reason), wayTo(place.sessionId, place.draftId))
}

/** The beginning of its text, with the names of what it refers to. */
function nameOf(text: string): string {
  const plain = parseInlineReferences(text).reduceRight(
    (rest, { from, to, reference }) => rest.slice(0, from) + reference.label + rest.slice(to),
    text,
  )
  return shortName(plain)
}
