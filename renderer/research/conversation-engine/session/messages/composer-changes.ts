import type { ComposerDraft, UploadDraft } from '../../drafts/composer-draft'
import { readDraftLink, updateComposerDraft } from '../../drafts/composer-store'
import type { UploadScope } from '../contract'
import { conversationShowing } from '../on-screen'
import type { SessionState } from '../state'
import { storeComposer, type ComposerPlace } from './composer'

export type ComposerContent = Pick<SessionState, 'draft' | 'snapshots' | 'uploadDrafts'>

/** Changes the content of a conversation's composer: on the screen if it is there, and where it is stored. */
export function changeComposer(
  place: ComposerPlace,
  change: (content: ComposerContent) => Partial<ComposerContent>,
): void {
  const { userId, sessionId, draftId } = place
  const core = conversationShowing(sessionId ?? draftId ?? '')?.core
  if (core) {
    Object.assign(core.state, change(core.state))
    storeComposer(core)
    return
  }
  const changeStored = (record: ComposerDraft) => {
    const content = { ...record, uploadDrafts: record.workspace_uploads ?? [] }
    const { uploadDrafts, ...changed } = { ...content, ...change(content) }
    return { ...changed, workspace_uploads: uploadDrafts }
  }
  updateComposerDraft(userId, sessionId, changeStored, draftId)
}

/** The session's composer content, and what the draft that became the session held. Neither text is lost. */
export const withDraft = (
  { draft, snapshots, uploadDrafts }: ComposerContent,
  added: ComposerDraft,
): ComposerContent => ({
  draft: [draft, added.draft].filter((text) => text.trim() !== '').join('\n\n'),
  snapshots: [...snapshots, ...added.snapshots],
  uploadDrafts: [...uploadDrafts, ...(added.workspace_uploads ?? [])],
})

export const changeSnapshots = (
  place: ComposerPlace,
  change: (snapshots: ComposerContent['snapshots']) => ComposerContent['snapshots'],
): void => changeComposer(place, ({ snapshots }) => ({ snapshots: change(snapshots) }))

export function persistUploads(
  { userId: user, sessionId: session, draftId: draft }: UploadScope,
  uploadDrafts: readonly UploadDraft[],
): void {
  const userId = String(user)
  // The draft may have become a session while another conversation was shown.
  const sessionId = session ?? (draft && readDraftLink(userId, draft)) ?? null
  changeComposer({ userId, sessionId, draftId: sessionId === null ? draft : null }, () => ({ uploadDrafts }))
}
