import { shallowReactive } from 'vue'
import { unsavedTextsCameLate } from '@/renderer/research/foundation/unsaved-texts'
import {
  EMPTY_DRAFT,
  normalizeComposerDraft,
  type ComposerDraft,
  type ComposerPlace,
  type MessageSnapshot,
} from './composer-draft'
import { keepUnsentMessage, readUnsentMessages } from './unsent-messages'
import { windowStore } from './window-store'
import { sentence } from '../sentences'

const PREFIX = 'yune-next.composer.v1:'

const userPrefix = (userId: string) => `${PREFIX}${encodeURIComponent(userId)}:`

const draftPrefix = (userId: string) => `${userPrefix(userId)}__draft__:`

function keyOf({ userId, sessionId, draftId }: ComposerPlace): string {
  if (draftId) return draftPrefix(userId) + encodeURIComponent(draftId)
  return userPrefix(userId) + encodeURIComponent(sessionId ?? '__new__')
}

const linkKey = (userId: string, draftId: string) =>
  `${userPrefix(userId)}__draft-link__:${encodeURIComponent(draftId)}`

/** The content of each composer that this page has used. What shows it follows every change. */
const records = new Map<string, ComposerDraft>()

/** Without a user it is empty. */
export function composerAt(place: ComposerPlace | null): Readonly<ComposerDraft> {
  return place ? recordOf(keyOf(place)) : EMPTY_DRAFT
}

function recordOf(key: string): ComposerDraft {
  const held = records.get(key)
  if (held) return held
  const record = shallowReactive(fromEarlierPage(windowStore.readJson(key)))
  records.set(key, record)
  return record
}

/** Every change goes through here, and so has a copy that survives a reload. Without a user it does nothing. */
export function changeComposer(
  place: ComposerPlace | null,
  change: (content: Readonly<ComposerDraft>) => Partial<ComposerDraft>,
): void {
  if (!place) return
  const key = keyOf(place)
  const record = recordOf(key)
  const content = { ...record, ...change(record) }
  Object.assign(record, content)
  windowStore.writeJson(key, content)
  keepUnsentMessage(place, content)
}

/** Does nothing once the composer no longer holds this message. */
export function changeMessage(
  place: ComposerPlace,
  { request_id }: MessageSnapshot,
  change: Partial<MessageSnapshot>,
): void {
  changeComposer(place, ({ snapshots }) => ({
    snapshots: snapshots.map((held) => (held.request_id === request_id ? { ...held, ...change } : held)),
  }))
}

/** The outcome of what that page was sending is unknown. What waited there never goes out by itself. */
function fromEarlierPage(stored: unknown): ComposerDraft {
  const record = normalizeComposerDraft(stored)
  const snapshots = record.snapshots.map((snapshot): MessageSnapshot => {
    if (snapshot.status === 'waiting') return { ...snapshot, status: 'failed', error: sentence('notSent') }
    if (snapshot.status === 'sending') return { ...snapshot, status: 'uncertain', error: sentence('reopened') }
    return snapshot
  })
  return { ...record, snapshots }
}

/** Brings back what an earlier window left unsent, also if that can only be read later. */
export async function restoreUnsentMessages(userId: string): Promise<void> {
  await restoreKeptMessages(userId, false)
  void restoreLateMessages(userId)
}

async function restoreLateMessages(userId: string): Promise<void> {
  if (await unsavedTextsCameLate()) await restoreKeptMessages(userId, true)
}

/** What this window has stored is newer, unless the rest could not be read before: then an empty composer says nothing. */
async function restoreKeptMessages(userId: string, isLate: boolean): Promise<void> {
  for (const { sessionId, draftId, record } of await readUnsentMessages(userId)) {
    const place = { userId, sessionId, draftId }
    const isNew = windowStore.read(keyOf(place)) === undefined
    if (isNew || (isLate && isEmpty(composerAt(place)))) changeComposer(place, () => fromEarlierPage(record))
  }
}

const isEmpty = ({ draft, snapshots, workspace_uploads }: ComposerDraft): boolean =>
  draft.trim() === '' && snapshots.length === 0 && workspace_uploads.length === 0

/** The new conversations whose text, files or first message are still unsent. */
export function unsentDrafts(userId: string): string[] {
  const prefix = draftPrefix(userId)
  return windowStore
    .keys(prefix)
    .map((key) => decodeURIComponent(key.slice(prefix.length)))
    .filter((draftId) => {
      const content = composerAt({ userId, sessionId: null, draftId })
      const snapshots = content.snapshots.filter(({ status }) => status !== 'waiting' && status !== 'sending')
      return !isEmpty({ ...content, snapshots })
    })
}

/** The session that a draft's first message created. */
export const readDraftLink = (userId: string, draftId: string): string | undefined =>
  windowStore.read(linkKey(userId, draftId)) || undefined

/** A draft may have become a session since. */
export function placeNow(place: ComposerPlace): ComposerPlace {
  const { userId, draftId } = place
  const sessionId = draftId && readDraftLink(userId, draftId)
  return sessionId ? { userId, sessionId, draftId: null } : place
}

/** The draft's first message has created this session, where all else that it held goes on. No text is lost. */
export function linkDraftToSession(userId: string, draftId: string, sessionId: string): void {
  const place = { userId, sessionId: null, draftId }
  const added = composerAt(place)
  changeComposer({ userId, sessionId, draftId: null }, ({ draft, snapshots, workspace_uploads }) => ({
    draft: [draft, added.draft].filter((text) => text.trim() !== '').join('\n\n'),
    snapshots: [...snapshots, ...added.snapshots],
    workspace_uploads: [...workspace_uploads, ...added.workspace_uploads],
  }))
  changeComposer(place, () => EMPTY_DRAFT)
  windowStore.write(linkKey(userId, draftId), sessionId)
}
