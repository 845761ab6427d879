import type { AssetReference, DeliveryMode, WorkspaceReference } from '@/renderer/research/foundation/records/sessions'
import { isSafeCount, isRecord } from '@/renderer/utils/values'
import { normalizeAssetReferences, normalizeWorkspaceReferences } from '../references/reference-lists'
import { filledText, oneOf, textOf } from '../runs/values'

/** Where a message is written: in a session, or in the draft of a new conversation. */
export interface ComposerPlace {
  userId: string
  sessionId: string | null
  draftId: string | null
}

/** The content of a conversation's composer. */
export interface ComposerDraft {
  /** Includes inline reference links. */
  draft: string
  workspace_references: readonly WorkspaceReference[]
  asset_references: readonly AssetReference[]
  workspace_uploads: readonly UploadDraft[]
  snapshots: readonly MessageSnapshot[]
}

/** The copy of a message that the conversation has not been seen to hold yet. */
export interface MessageSnapshot {
  /** Reused on every retry, so that the service can deduplicate. */
  request_id: string
  text: string
  workspace_references?: readonly WorkspaceReference[]
  asset_references?: readonly AssetReference[]
  /** Empty once the service has refused the model. It is then sent with the one that is chosen by that time. */
  model_id: string
  thinking_level?: string
  delivery_mode: DeliveryMode
  /** Steering messages only: the run that was active when it was written. */
  target_run_id?: string
  retry_source_run_id?: string
  retry_message_id?: string
  /** It was taken back from the queue, where it had this id. The service knows of no request to repeat. */
  queue_id?: string
  /** It was written in a place that has gone, such as an edited message, and was never sent. */
  displaced?: true
  sent_after?: SentAfter
  status: (typeof MESSAGE_STATUSES)[number]
  /** The run that the service has started for it. */
  run_id?: string
  error?: string
  created_at: string
}

/** The conversation before a message was sent, by which the message is recognized in it. */
export interface SentAfter {
  /** The last turn's ordinal. */
  turn: number
  /** How often the same text stood in that turn and in the queue. */
  copies: number
}

const MESSAGE_STATUSES = ['waiting', 'sending', 'accepted', 'failed', 'uncertain'] as const

export interface UploadDraft {
  request_id: string
  upload_id?: string
  name: string
  size: number
  media_type?: string
  status: (typeof UPLOAD_STATUSES)[number]
  /** 0 to 100. */
  progress: number
  media_kind?: 'image' | 'file'
  reference?: { kind: 'file'; path: string }
  /** Where the text will refer to it: at the caret as it was when the file was chosen. */
  place?: number
  error?: string
}

/** Only what its owner has held or holds now is the owner's to change: others may have joined the message. */
export function replaceUploads(
  stored: readonly UploadDraft[],
  before: readonly UploadDraft[],
  next: readonly UploadDraft[],
): readonly UploadDraft[] {
  const own = new Set([...before, ...next].map(({ request_id }) => request_id))
  return [...stored.filter(({ request_id }) => !own.has(request_id)), ...next]
}

const UPLOAD_STATUSES = ['preparing', 'uploading', 'saving', 'failed', 'uncertain', 'reselect', 'ready'] as const

export const EMPTY_DRAFT: ComposerDraft = {
  draft: '',
  workspace_references: [],
  asset_references: [],
  workspace_uploads: [],
  snapshots: [],
}

export function normalizeComposerDraft(value: unknown): ComposerDraft {
  if (!isRecord(value)) return EMPTY_DRAFT
  return {
    draft: textOf(value.draft) ?? '',
    workspace_references: normalizeWorkspaceReferences(value.workspace_references),
    asset_references: normalizeAssetReferences(value.asset_references),
    workspace_uploads: listOf(value.workspace_uploads, normalizeUpload),
    snapshots: listOf(value.snapshots, normalizeMessageSnapshot),
  }
}

const listOf = <T>(value: unknown, read: (entry: unknown) => T | undefined): T[] =>
  (Array.isArray(value) ? (value as unknown[]) : []).map(read).filter((entry) => entry !== undefined)

/** Omits empty fields. */
const filled = <T extends object>(fields: T): Partial<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<T>

function normalizeMessageSnapshot(value: unknown): MessageSnapshot | undefined {
  if (!isRecord(value)) return undefined
  const request_id = filledText(value.request_id)
  const text = textOf(value.text)
  const model_id = textOf(value.model_id) ?? ''
  const delivery_mode = oneOf(['queue', 'steer'], value.delivery_mode)
  const status = oneOf(MESSAGE_STATUSES, value.status)
  const created_at = textOf(value.created_at)
  if (!request_id || text === undefined || !delivery_mode || !status || created_at === undefined) return undefined
  const workspace = normalizeWorkspaceReferences(value.workspace_references)
  const assets = normalizeAssetReferences(value.asset_references)
  return {
    request_id,
    text,
    model_id,
    delivery_mode,
    status,
    created_at,
    ...(workspace.length > 0 && { workspace_references: workspace }),
    ...(assets.length > 0 && { asset_references: assets }),
    ...filled({
      thinking_level: textOf(value.thinking_level),
      target_run_id: textOf(value.target_run_id),
      retry_source_run_id: filledText(value.retry_source_run_id),
      retry_message_id: filledText(value.retry_message_id),
      queue_id: filledText(value.queue_id),
      displaced: value.displaced === true || undefined,
      sent_after: sentAfterOf(value.sent_after),
      run_id: filledText(value.run_id),
      error: textOf(value.error),
    }),
  }
}

function sentAfterOf(value: unknown): SentAfter | undefined {
  if (!isRecord(value) || !isSafeCount(value.turn) || !isSafeCount(value.copies)) return undefined
  return { turn: value.turn, copies: value.copies }
}

function normalizeUpload(value: unknown): UploadDraft | undefined {
  if (!isRecord(value)) return undefined
  const { size, progress, reference, place } = value
  const request_id = filledText(value.request_id)
  const name = filledText(value.name)
  const status = oneOf(UPLOAD_STATUSES, value.status)
  if (!request_id || !name || !isSafeCount(size) || !status) return undefined
  const path = isRecord(reference) && reference.kind === 'file' ? textOf(reference.path) : undefined
  return {
    request_id,
    name,
    size,
    status,
    progress: Number.isFinite(progress) ? Math.min(100, Math.max(0, progress as number)) : 0,
    ...filled({
      upload_id: textOf(value.upload_id),
      media_type: textOf(value.media_type),
      media_kind: oneOf(['image', 'file'], value.media_kind),
      reference: path === undefined ? undefined : { kind: 'file' as const, path },
      place: isSafeCount(place) ? place : undefined,
      error: textOf(value.error),
    }),
  }
}
