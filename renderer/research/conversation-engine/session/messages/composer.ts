import { watch } from 'vue'
import type { MessageSnapshot, UploadDraft } from '../../drafts/composer-draft'
import { readComposerDraft, readDraftLink, updateComposerDraft, writeComposerDraft } from '../../drafts/composer-store'
import type { UploadScope } from '../contract'
import type { ComposerPlace, SessionCore } from '../core'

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

  function isShown(place: ComposerPlace): boolean {
    const shown = composerPlace()
    return (
      shown !== null && Object.entries(shown).every(([name, value]) => place[name as keyof ComposerPlace] === value)
    )
  }

  /** Updates the unconfirmed messages of a session or draft, whether it is open or only stored. */
  function changeSnapshots(
    place: ComposerPlace,
    change: (snapshots: readonly MessageSnapshot[]) => readonly MessageSnapshot[],
  ): void {
    if (isShown(place)) {
      state.snapshots = change(state.snapshots)
      storeComposer()
      return
    }
    const { userId, sessionId, draftId } = place
    updateComposerDraft(userId, sessionId, (record) => ({ ...record, snapshots: change(record.snapshots) }), draftId)
  }

  function persistUploads(scope: UploadScope, uploads: readonly UploadDraft[]): void {
    const place = { ...scope, userId: String(scope.userId), draftId: scope.sessionId === null ? scope.draftId : null }
    if (isShown(place)) {
      state.uploadDrafts = uploads
      return storeComposer()
    }
    const { userId, sessionId, draftId } = place
    updateComposerDraft(userId, sessionId, (record) => ({ ...record, workspace_uploads: uploads }), draftId)
  }

  return {
    storeComposer,
    linkedSession,
    showStoredDraft,
    restoreDraft,
    composerPlace,
    changeSnapshots,
    persistUploads,
    draftEdits: () => draftEdits,
  }
}
