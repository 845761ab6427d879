import type { EditHistory } from '@/renderer/research/documents/editor/editor-pane'
import type { DraftPhase, ResourceUpdate } from '@/renderer/research/foundation/records/resources'
import type { FileSaveRequest, WorkspaceFileContent } from '@/renderer/research/foundation/records/workspace'
import { isMarkdownFile, isPreviewFile } from '../paths'
import type { ReadingPlace } from '../previews/reading-place'

/** A workspace file as the workbench holds it. */
export interface FileDocument extends Omit<WorkspaceFileContent, 'etag'> {
  /** Stays the same when the file moves or is read anew, and its editor with it. */
  editorId?: number
  /** While the file has a tab. */
  history?: EditHistory & ReadingPlace
  /** The text in the editor; `content` is the text last known to be on disk. */
  draft: string
  /** Unknown until the file has been read. */
  etag?: string
  loading?: boolean
  saving?: boolean
  error?: string
  /** The save in progress or the last failed one, which the next save repeats unchanged. */
  request?: FileSaveRequest
  /** A different version found on disk while the draft had unsaved changes. */
  conflict?: WorkspaceFileContent
  /** The text is the agent's proposal and not on disk. */
  unconfirmed?: boolean
  phase?: DraftPhase
  diff?: ResourceUpdate['diff']
  /** Incremented to draw a preview file again. */
  previewVersion?: number
  /** Its editor has the keyboard. */
  isFocused?: boolean
  /** Somebody typed in it as it got the name of a page or preview, so its editor stays until the tab is shown anew. */
  keepsEditor?: boolean
}

type Appearance = Pick<FileDocument, 'path' | 'keepsEditor'>

/** A byte-order mark stays in the file, out of sight. */
export const markOf = (text: string): string => (text.startsWith('\uFEFF') ? '\uFEFF' : '')
export const withoutMark = (text: string): string => text.slice(markOf(text).length)

/** Neither is edited in its tab. */
export const isPreview = ({ path, keepsEditor }: Appearance): boolean => isPreviewFile(path) && !keepsEditor
export const isPage = ({ path, keepsEditor }: Appearance): boolean => isMarkdownFile(path) && !keepsEditor

export const isEdited = (document: FileDocument | undefined): boolean =>
  !!document && document.draft !== document.content

export const hasUnsavedText = (document: FileDocument | undefined): boolean =>
  !!document && !document.unconfirmed && (isEdited(document) || !!document.request || !!document.saving)

/** A page shows unsaved text as well, a preview only what is on disk. */
export function needsEditorAt(path: string, document: FileDocument): boolean {
  if (isPreviewFile(path)) return !!document.isFocused || hasUnsavedText(document)
  return isMarkdownFile(path) && !!document.isFocused && !isPage(document)
}

/** Neither its text nor its version is known, so there is nothing to edit. */
export const isUnread = ({ etag, unconfirmed }: FileDocument): boolean => etag === undefined && !unconfirmed

const versionOf = ({ content, etag, revision }: WorkspaceFileContent) => ({ content, etag, revision: revision ?? null })

const metadataOf = (file: WorkspaceFileContent, document: FileDocument) => ({
  language: file.language ?? document.language,
  read_only: file.read_only ?? document.read_only,
  source: file.source ?? document.source,
  version: file.version ?? document.version,
})

export function adoptFile(document: FileDocument, file: WorkspaceFileContent, draft = file.content): FileDocument {
  const settled = { conflict: undefined, request: undefined, error: undefined, saving: false }
  return { ...document, ...versionOf(file), ...metadataOf(file, document), ...settled, draft }
}

/**
 * Combines the open document with a fresh copy from the service, without ever losing unsaved text. A conflict is no
 * error: it has its own notice, with what can be done.
 */
export function mergeFileDocument(document: FileDocument, fresh: WorkspaceFileContent): FileDocument {
  const { draft, content, request, conflict } = document

  if (request?.content === fresh.content) {
    const isUntouched = draft === request.content
    // Our save has landed, but somebody else has written since.
    const hasLaterVersion = conflict && conflict.etag !== fresh.etag && conflict.etag !== request.base_etag
    if (!hasLaterVersion) return adoptFile(document, fresh, draft)
    if (isUntouched || draft === conflict.content) return adoptFile(document, conflict)
    return { ...document, ...versionOf(fresh), request: undefined, saving: false, error: undefined }
  }

  // The user may have chosen to write just this text over another version.
  const isUnchanged = draft === content && request?.content !== draft
  if (draft === fresh.content || isUnchanged) return adoptFile(document, fresh)
  if (fresh.content !== content) return { ...document, conflict: fresh, saving: false, error: undefined }
  return { ...document, ...versionOf(fresh), ...metadataOf(fresh, document), conflict: undefined, error: undefined }
}

/** A response without text or etag must not pass for an empty file. */
export function expectFileContent(file: WorkspaceFileContent): WorkspaceFileContent {
  if (typeof file.content !== 'string' || typeof file.etag !== 'string') throw new Error('Invalid workspace file')
  return file
}

export function editorLanguage({ language, path }: FileDocument): string {
  const extension = /\.(py|json|md)$/i.exec(path)?.[1].toLowerCase() as 'py' | 'json' | 'md' | undefined
  return language || (extension ? { py: 'python', json: 'json', md: 'markdown' }[extension] : 'plaintext')
}
