import type { UploadDraft } from '@/renderer/research/conversation-engine/drafts/composer-draft'
import { serializeInlineReference } from '@/renderer/research/conversation-engine/references/inline-reference'
import { WorkspaceUploadError } from '@/renderer/research/foundation/endpoints/upload-client'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { currentLocale } from '@/renderer/research/foundation/messages/locale'
import { uploadErrorText } from '@/renderer/research/foundation/messages/upload-messages'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { UploadLimits } from '@/renderer/research/foundation/records/uploads'

/** `referencesHeld` counts the message's references and pending uploads. */
export function fitsLimits(files: readonly { size: number }[], referencesHeld: number, limits: UploadLimits): boolean {
  return (
    files.length <= limits.max_batch_files &&
    files.every(({ size }) => size <= limits.max_file_bytes) &&
    files.reduce((sum, { size }) => sum + size, 0) <= limits.max_batch_bytes &&
    referencesHeld + files.length <= limits.max_references
  )
}

/** References cannot name hidden files, among others. */
export const isReferable = (name: string): boolean =>
  serializeInlineReference({ kind: 'file', path: name, label: name }) !== ''

export const newUploadDraft = ({ name, size, type }: File, place: number): UploadDraft => ({
  request_id: randomUuid(),
  name,
  size,
  media_type: type,
  media_kind: type.startsWith('image/') ? 'image' : 'file',
  status: 'preparing',
  progress: 0,
  place,
})

/** Cells of a spreadsheet bring a picture of themselves: their text counts. Plain text alone may be a file's name. */
export function pastedFiles({ files, items, types }: DataTransfer): File[] {
  if (types.includes('text/plain') && types.includes('text/html')) return []
  return files.length > 0 ? [...files] : [...items].flatMap((item) => item.getAsFile() ?? [])
}

export function formatFileSize(bytes: number): string {
  const inUnit = (size: number, unit: string) => `${size.toFixed(size < 10 ? 1 : 0)} ${unit}`
  if (bytes < 1024) return `${bytes} B`
  if (bytes < 1024 ** 2) return inUnit(bytes / 1024, 'KB')
  if (bytes < 1024 ** 3) return inUnit(bytes / 1024 ** 2, 'MB')
  return inUnit(bytes / 1024 ** 3, 'GB')
}

/** The upload client writes its errors in zh-CN, so they are looked up again by code. */
export function uploadFailureText(error: unknown, fallback: string): string {
  if (!(error instanceof WorkspaceUploadError)) return resolveErrorMessage(error, fallback)
  return uploadErrorText(error.code, fallback, currentLocale())
}

/** The service has decided; any other failure may pass. */
export function isUploadRefused(error: unknown): boolean {
  const { status = 0 } = error instanceof WorkspaceUploadError ? error : {}
  return status >= 400 && status < 500 && status !== 408 && status !== 429
}
