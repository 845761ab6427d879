import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { replaceUploads, type ComposerPlace, type UploadDraft } from '../../drafts/composer-draft'
import { changeComposer, placeNow, readDraftLink } from '../../drafts/composer-store'
import type { UploadScope } from '../contract'
import type { SessionCore } from '../core'

export const idOf = ({ sessionId, draftId }: ComposerPlace): string => sessionId ?? draftId ?? ''

/** The composer belongs to another conversation now. */
export function beginComposer({ state, conversationId }: SessionCore): void {
  state.composerId = conversationId
  state.error = ''
}

/** A conversation begins with one message. Another one is written in a draft of its own, without the one before it. */
export function leaveUnsentMessage(core: SessionCore): void {
  const { state } = core
  const { draft, uploadDrafts } = state
  // Empties the draft that is left: from the new `draftId` on, `state` shows another one.
  Object.assign(state, { draft: '', uploadDrafts: [] })
  state.draftId = randomUuid()
  Object.assign(state, { draft, uploadDrafts, composerId: state.draftId })
  core.page.navigate(null, state.draftId)
}

/** The session created from the current draft. */
export function linkedSession({ composerPlace: place }: SessionCore): string | undefined {
  return place?.draftId ? readDraftLink(place.userId, place.draftId) : undefined
}

export function persistUploads(
  { userId, sessionId, draftId }: UploadScope,
  uploads: readonly UploadDraft[],
  before: readonly UploadDraft[],
): void {
  const place = placeNow({ userId: String(userId), sessionId, draftId: sessionId === null ? draftId : null })
  changeComposer(place, ({ workspace_uploads }) => ({
    workspace_uploads: replaceUploads(workspace_uploads, before, uploads),
  }))
}
