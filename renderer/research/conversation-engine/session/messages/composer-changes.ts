/*
 * Changes a composer's text, message snapshots and uploads wherever they are held at the moment.
 * `changeComposer` is the common path for writing: it edits the live state if the conversation is
 * showing, and the stored draft otherwise. `changeSnapshots` and `persistUploads` go through it,
 * and `findSnapshot` makes the same choice for reading. `withDraft` and `withChange` only compute
 * new content and store nothing.
 */
import type { ComposerDraft, MessageSnapshot, UploadDraft } from '../../drafts/composer-draft'
import { readComposerDraft, updateComposerDraft } from '../../drafts/composer-store'
import type { UploadScope } from '../contract'
import { conversationShowing } from '../on-screen'
import type { SessionState } from '../state'
import { idOf, placeNow, storeComposer, type ComposerPlace } from './composer'

export type ComposerContent = Pick<SessionState, 'draft' | 'snapshots' | 'uploadDrafts'>

/** Changes the content of a conversation's composer: on the screen if it is there, and where it is stored. */
export function changeComposer(
  place: ComposerPlace,
  change: (content: ComposerContent) => Partial<ComposerContent>,
): void {
  const { userId, sessionId, draftId } = place
  const core = conversationShowing(idOf(place))?.core
  if (core) {
    // Fields that `change` does not return keep their value. The state is updated first because
    // `storeComposer` gets nothing but the core to store from.
    Object.assign(core.state, change(core.state))
    storeComposer(core)
    return
  }
  const changeStored = (record: ComposerDraft) => {
    // The stored record calls the uploads `workspace_uploads`. They are renamed on the way in and
    // back on the way out, so that `change` sees the same shape in both places.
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

export const withChange = (
  snapshots: readonly MessageSnapshot[],
  { request_id }: MessageSnapshot,
  change: Partial<MessageSnapshot>,
): readonly MessageSnapshot[] =>
  snapshots.map((held) => (held.request_id === request_id ? { ...held, ...change } : held))

/**
 * Looks up by `request_id`, so the result is the record as it is held now, perhaps with another
 * status than the one passed in, or `undefined` once it is gone.
 */
export function findSnapshot(place: ComposerPlace, { request_id }: MessageSnapshot): MessageSnapshot | undefined {
  const shown = conversationShowing(idOf(place))?.core.state
  const { snapshots } = shown ?? readComposerDraft(place.userId, place.sessionId, place.draftId)
  return snapshots.find((held) => held.request_id === request_id)
}

export function persistUploads(
  { userId: user, sessionId: session, draftId: draft }: UploadScope,
  uploadDrafts: readonly UploadDraft[],
): void {
  // A session id takes precedence: with session a and draft d1 the uploads go to a, and d1 is
  // dropped.
  const draftId = session === null ? draft : null
  changeComposer(placeNow({ userId: String(user), sessionId: session, draftId }), () => ({ uploadDrafts }))
}
