import { normalizeComposerDraft, type ComposerDraft, type MessageSnapshot } from './composer-draft'
import { keepUnsentMessage, readUnsentMessages } from './unsent-messages'
import { windowStore } from './window-store'
import { sentence } from '../sentences'

/** Stores each user's composer content by session, or by draft id for a new conversation. */

const PREFIX = 'yune-next.composer.v1:'

type Id = string | null | undefined

function keyOf(userId: Id, ...parts: string[]): string | undefined {
  return userId ? PREFIX + [encodeURIComponent(userId), ...parts].join(':') : undefined
}

function draftKey(userId: Id, sessionId: Id, draftId: Id): string | undefined {
  if (draftId) return keyOf(userId, '__draft__', encodeURIComponent(draftId))
  return keyOf(userId, sessionId ? encodeURIComponent(sessionId) : '__new__')
}

const linkKey = (userId: Id, draftId: string) => keyOf(userId, '__draft-link__', encodeURIComponent(draftId))

/** Messages that this window is sending. They outlive the page that sent them, but not a reload. */
const underway = new Set<string>()

const isOutgoing = (status: MessageSnapshot['status']) => status === 'waiting' || status === 'sending'

/** Keeps a message from counting as interrupted until the returned function is called. */
export function beginSending(requestId: string): () => void {
  underway.add(requestId)
  return () => underway.delete(requestId)
}

export function readComposerDraft(userId: Id, sessionId: Id, draftId?: Id): ComposerDraft {
  const key = draftKey(userId, sessionId, draftId)
  const record = normalizeComposerDraft(key && windowStore.readJson(key))
  const isInterrupted = ({ status, request_id }: MessageSnapshot) => isOutgoing(status) && !underway.has(request_id)
  if (!key || !record.snapshots.some(isInterrupted)) return record
  // The window was reloaded, so the outcome is unknown. What has waited since never goes out by itself.
  const snapshots = record.snapshots.map((snapshot): MessageSnapshot => {
    if (!isInterrupted(snapshot)) return snapshot
    return snapshot.status === 'waiting'
      ? { ...snapshot, status: 'failed', error: sentence('notSent') }
      : { ...snapshot, status: 'uncertain', error: sentence('reopened') }
  })
  const reopened = { ...record, snapshots }
  windowStore.writeJson(key, reopened)
  return reopened
}

export function writeComposerDraft(userId: Id, sessionId: Id, record: Partial<ComposerDraft>, draftId?: Id): void {
  const key = draftKey(userId, sessionId, draftId)
  if (!userId || !key) return
  const normalized = normalizeComposerDraft(record)
  windowStore.writeJson(key, normalized)
  keepUnsentMessage(userId, sessionId ?? null, draftId ?? null, normalized)
}

/**
 * Brings back what an earlier window left unsent. What this window has stored is newer, unless that could not be read
 * before: then an empty composer says nothing.
 */
export async function restoreKeptMessages(userId: string, isLate = false): Promise<void> {
  for (const { sessionId, draftId, record } of await readUnsentMessages(userId)) {
    const key = draftKey(userId, sessionId, draftId)
    const isFree = () => isLate && isEmptyDraft(readComposerDraft(userId, sessionId, draftId))
    if (key && (windowStore.read(key) === undefined || isFree())) {
      windowStore.writeJson(key, normalizeComposerDraft(record))
    }
  }
}

const isEmptyDraft = ({ draft, snapshots, workspace_uploads }: ComposerDraft): boolean =>
  draft.trim() === '' && snapshots.length === 0 && !workspace_uploads

export function updateComposerDraft(
  userId: Id,
  sessionId: Id,
  change: (record: ComposerDraft) => ComposerDraft,
  draftId?: Id,
): ComposerDraft {
  const record = normalizeComposerDraft(change(readComposerDraft(userId, sessionId, draftId)))
  writeComposerDraft(userId, sessionId, record, draftId)
  return record
}

/** The new conversations whose text, files or first message are still unsent. */
export function unsentDrafts(userId: string): string[] {
  const prefix = keyOf(userId, '__draft__', '')!
  return windowStore
    .keys(prefix)
    .map((key) => decodeURIComponent(key.slice(prefix.length)))
    .filter((draftId) => {
      const { draft, workspace_uploads, snapshots } = readComposerDraft(userId, null, draftId)
      return draft.trim() !== '' || workspace_uploads || snapshots.some(({ status }) => !isOutgoing(status))
    })
}

/** The session that a draft's first message created. */
export function readDraftLink(userId: Id, draftId: string): string | undefined {
  const key = linkKey(userId, draftId)
  return (key && windowStore.read(key)) || undefined
}

/** The draft's first message has created this session. Returns what else it held, which goes on there. */
export function linkDraftToSession(userId: Id, draftId: string, sessionId: string): ComposerDraft {
  const draft = readComposerDraft(userId, null, draftId)
  writeComposerDraft(userId, null, {}, draftId)
  const key = linkKey(userId, draftId)
  if (key) windowStore.write(key, sessionId)
  return draft
}
