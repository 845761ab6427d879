import { watch } from 'vue'
import type { ComposerDraft, UploadDraft } from '../../drafts/composer-draft'
import { readComposerDraft, readDraftLink, updateComposerDraft, writeComposerDraft } from '../../drafts/composer-store'
import type { UploadScope } from '../contract'
import { coreShowing, type ComposerPlace, type SessionCore } from '../core'
import type { SessionState } from '../state'

export type ComposerContent = Pick<SessionState, 'draft' | 'snapshots' | 'uploadDrafts'>

/** Changes the content of a conversation's composer: on the screen if it is there, and where it is stored. */
export function changeComposer(
  place: ComposerPlace,
  change: (content: ComposerContent) => Partial<ComposerContent>,
): void {
  const { userId, sessionId, draftId } = place
  const core = coreShowing(sessionId ?? draftId ?? '')
  if (core) {
    Object.assign(core.state, change(core.state))
    return core.operations.storeComposer()
  }
  const changeStored = (record: ComposerDraft) => {
    const content = { ...record, uploadDrafts: record.workspace_uploads ?? [] }
    const { uploadDrafts, ...changed } = { ...content, ...change(content) }
    return { ...changed, workspace_uploads: uploadDrafts }
  }
  updateComposerDraft(userId, sessionId, changeStored, draftId)
}

export const changeSnapshots = (
  place: ComposerPlace,
  change: (snapshots: ComposerContent['snapshots']) => ComposerContent['snapshots'],
): void => changeComposer(place, ({ snapshots }) => ({ snapshots: change(snapshots) }))

/** The composer's content and its stored copy, which survives a reload. */
export function createComposer(core: SessionCore) {
  const { state } = core

  let draftEdits = 0

  watch(() => [state.draft, state.snapshots, state.uploadDrafts], storeComposer)
  watch(
    () => state.draft,
    () => draftEdits++,
    { flush: 'sync' },
  )

  function composerPlace(): ComposerPlace | null {
    const { userId } = core
    const sessionId = state.composerSessionId
    return userId === null ? null : { userId, sessionId, draftId: sessionId === null ? state.draftId : null }
  }

  function storeComposer(): void {
    const place = composerPlace()
    if (!place) return
    const { draft, snapshots, uploadDrafts } = state
    writeComposerDraft(
      place.userId,
      place.sessionId,
      { draft, snapshots, workspace_uploads: uploadDrafts },
      place.draftId,
    )
  }

  /** The session created from the current draft. */
  function linkedSession(): string | undefined {
    const place = composerPlace()
    return place?.draftId ? readDraftLink(place.userId, place.draftId) : undefined
  }

  function showStoredDraft(): void {
    state.composerId = core.conversationId
    const place = composerPlace()
    if (!place) return
    const stored = readComposerDraft(place.userId, place.sessionId, place.draftId)
    state.draft = stored.draft
    state.uploadDrafts = stored.workspace_uploads ?? []
    state.snapshots = stored.snapshots
  }

  async function restoreDraft(): Promise<void> {
    const linked = linkedSession()
    if (!linked) return showStoredDraft()
    core.page.navigate(linked)
    await core.operations.open(linked)
  }

  function persistUploads({ userId, sessionId, draftId }: UploadScope, uploadDrafts: readonly UploadDraft[]): void {
    const place = { userId: String(userId), sessionId, draftId: sessionId === null ? draftId : null }
    changeComposer(place, () => ({ uploadDrafts }))
  }

  return {
    storeComposer,
    linkedSession,
    showStoredDraft,
    restoreDraft,
    composerPlace,
    persistUploads,
    draftEdits: () => draftEdits,
  }
}
