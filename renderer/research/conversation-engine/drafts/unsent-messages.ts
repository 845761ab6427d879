import { isRecord } from '@/renderer/utils/values'
import { dropUnsavedText, keepUnsavedText, readUnsavedTexts } from '@/renderer/research/foundation/unsaved-texts'
import type { ComposerDraft, ComposerPlace } from './composer-draft'

// Session storage ends with the window, which an expired login closes. This copy comes back in the next one.

/** The page may still store a user's last text when another one has signed in. */
const placeOf = (userId: string, id = '') => `message:${userId}:${id}`

interface UnsentMessage {
  sessionId: string | null
  draftId: string | null
  /** Not normalized. */
  record: object
}

export function keepUnsentMessage({ userId, sessionId, draftId }: ComposerPlace, record: ComposerDraft): void {
  const place = placeOf(userId, draftId ?? sessionId ?? 'new')
  const { draft, snapshots, workspace_uploads } = record
  const isUnsent = snapshots.some(({ status }) => status !== 'accepted')
  if (draft.trim() !== '' || isUnsent || workspace_uploads.length > 0) {
    keepUnsavedText(place, { sessionId, draftId, record } satisfies UnsentMessage)
  } else dropUnsavedText(place)
}

export async function readUnsentMessages(userId: string): Promise<UnsentMessage[]> {
  const values = [...(await readUnsavedTexts(placeOf(userId))).values()]
  return values.filter((value): value is UnsentMessage => isRecord(value) && isRecord(value.record))
}
