import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { isPlainObject } from '@/renderer/research/foundation/records/plain-object'
import { dropUnsavedText, keepUnsavedText, readUnsavedTexts } from '@/renderer/research/foundation/unsaved-texts'
import type { ComposerDraft } from './composer-draft'

// Session storage ends with the window, which an expired login closes. This copy comes back in the next one.

const PLACE = 'message:'

interface UnsentMessage {
  sessionId: string | null
  draftId: string | null
  /** Not normalized. */
  record: object
}

/** The new conversation whose draft is kept. */
let keptDraftId: string | null = null

/** Of the conversations that have no session yet, only the latest is kept: nothing leads to an earlier one. */
export function keepUnsentMessage(sessionId: string | null, draftId: string | null, record: ComposerDraft): void {
  const place = PLACE + (draftId ? 'new' : (sessionId ?? 'new'))
  const { draft, snapshots, workspace_uploads = [] } = record
  if (draft.trim() !== '' || snapshots.length + workspace_uploads.length > 0) {
    if (draftId) keptDraftId = draftId
    keepUnsavedText(place, { sessionId, draftId, record } satisfies UnsentMessage)
  } else if (draftId === null || draftId === keptDraftId) dropUnsavedText(place)
}

export async function readUnsentMessages(): Promise<UnsentMessage[]> {
  const values = [...(await readUnsavedTexts(PLACE)).values()]
  return values.filter((value): value is UnsentMessage => isPlainObject(value) && isPlainObject(value.record))
}

let unsentDraftId: string | null = null

/** The next new conversation continues this draft. */
export const continueDraft = (draftId: string): void => void (unsentDraftId = keptDraftId = draftId)

export function nextDraftId(): string {
  const draftId = unsentDraftId ?? randomUuid()
  unsentDraftId = null
  return draftId
}
