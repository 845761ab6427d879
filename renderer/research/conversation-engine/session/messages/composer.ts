import { watch } from 'vue'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import { unsavedTextsCameLate } from '@/renderer/research/foundation/unsaved-texts'
import { readComposerDraft, readDraftLink, restoreKeptMessages, writeComposerDraft } from '../../drafts/composer-store'
import type { SessionCore } from '../core'
import { conversationOnScreen, takeMissedFailure } from '../on-screen'

/** Where a message was written: in a session, or in the draft of a new conversation. */
export interface ComposerPlace {
  userId: string
  sessionId: string | null
  draftId: string | null
}

/** The composer's content has a stored copy, which survives a reload. */
export function keepComposerStored(core: SessionCore): void {
  const { state } = core
  watch(
    () => [state.draft, state.snapshots, state.uploadDrafts],
    () => storeComposer(core),
  )
}

export function composerPlace({ userId, state }: SessionCore): ComposerPlace | null {
  if (userId === null) return null
  const sessionId = state.composerSessionId
  return { userId, sessionId, draftId: sessionId === null ? state.draftId : null }
}

export const idOf = ({ sessionId, draftId }: ComposerPlace): string => sessionId ?? draftId ?? ''

/** A draft may have become a session since. */
export function placeNow(place: ComposerPlace): ComposerPlace {
  const sessionId = place.draftId && readDraftLink(place.userId, place.draftId)
  return sessionId ? { userId: place.userId, sessionId, draftId: null } : place
}

export function storeComposer(core: SessionCore): void {
  const place = composerPlace(core)
  if (!place) return
  const { draft, snapshots, uploadDrafts } = core.state
  const content = { draft, snapshots, workspace_uploads: uploadDrafts }
  writeComposerDraft(place.userId, place.sessionId, content, place.draftId)
}

export function showStoredDraft(core: SessionCore): void {
  core.state.composerId = core.conversationId
  core.state.error = takeMissedFailure(core.conversationId)
  showStoredContent(core)
}

export function showStoredContent(core: SessionCore): void {
  const { state } = core
  const place = composerPlace(core)
  if (!place) return
  const stored = readComposerDraft(place.userId, place.sessionId, place.draftId)
  state.draft = stored.draft
  state.uploadDrafts = stored.workspace_uploads ?? []
  state.snapshots = stored.snapshots
}

/** Brings back what an earlier window left unsent, later also into the conversation that is shown by then. */
export async function restoreUnsentMessages(userId: string): Promise<void> {
  await restoreKeptMessages(userId)
  void restoreLateMessages(userId)
}

async function restoreLateMessages(userId: string): Promise<void> {
  if (!(await unsavedTextsCameLate())) return
  await restoreKeptMessages(userId, true)
  const core = conversationOnScreen()?.core
  if (core?.userId === userId) showStoredContent(core)
}

/** A conversation begins with one message. Another one is written in a draft of its own, without the one before it. */
export function leaveUnsentMessage(core: SessionCore): void {
  const { state } = core
  const { draft, uploadDrafts } = state
  Object.assign(state, { draft: '', uploadDrafts: [] })
  storeComposer(core)
  Object.assign(state, { draftId: randomUuid(), snapshots: [], draft, uploadDrafts })
  state.composerId = core.conversationId
  core.page.navigate(null, state.draftId)
}

/** The session created from the current draft. */
export function linkedSession(core: SessionCore): string | undefined {
  const place = composerPlace(core)
  return place?.draftId ? readDraftLink(place.userId, place.draftId) : undefined
}
