import { shallowReactive } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { ResourceUpdate } from '@/renderer/research/foundation/records/resources'
import type { FileRevision, WorkspaceEntry } from '@/renderer/research/foundation/records/workspace'
import { unsavedTextsCameLate } from '@/renderer/research/foundation/unsaved-texts'
import { steadyNow } from '@/renderer/utils/steady-now'
import { isPreviewFile } from '../paths'
import { failureText } from '../status-line'
import { isReadOnlyWorkspacePath, pathAfter } from '../tree/path-rules'
import { useLifetime } from '../use-lifetime'
import {
  adoptFile,
  expectFileContent,
  hasUnsavedText,
  isEdited,
  isPreview,
  isUnread,
  mergeFileDocument,
  needsEditorAt,
  withoutMark,
  type FileDocument,
} from './file-document'
import { followKeptDrafts, keepDrafts, keptPathsInside, readKeptDraft } from './kept-drafts'

/** A first read that takes longer may never end, so the next press begins another one. */
const PATIENCE_MS = 15_000

type ReadOnlyMarks = Pick<WorkspaceEntry, 'read_only' | 'source'> | undefined

export interface FileDocumentsOptions {
  /** The agent is working in the workspace. */
  isExecuting(): boolean
  /** The path's tree entry and tab. */
  marksOf(path: string): ReadOnlyMarks[]
  /** A read has left a draft that can be saved. */
  onDraftLeft(path: string): void
}

export type FileDocuments = ReturnType<typeof useFileDocuments>

/**
 * The files that the panel has loaded, with or without a tab. A document is changed in place, so a response that finds
 * another object under its path is stale.
 */
export function useFileDocuments({ isExecuting, marksOf, onDraftLeft }: FileDocumentsOptions) {
  const lifetime = useLifetime()
  const documents = shallowReactive(new Map<string, FileDocument>())
  const readsBegun = new WeakMap<FileDocument, number>()
  let editors = 0
  let isChecking = false
  keepDrafts(documents)

  const get = (path: string | undefined) => (path === undefined ? undefined : documents.get(path))
  const isCurrent = (document: FileDocument) => !lifetime.aborted && documents.get(document.path) === document
  const isReadOnly = (path: string) => isReadOnlyWorkspacePath(path, get(path), ...marksOf(path))
  /** The agent may yet replace what a save has brought to the disk. */
  const isUndecided = ({ request }: FileDocument) => isExecuting() && !!request

  function create(path: string, fields: Partial<FileDocument> = {}): FileDocument {
    editors += 1
    const { editorId = editors, history = {} } = get(path) ?? {}
    const document = shallowReactive<FileDocument>({ content: '', draft: '', editorId, history, ...fields, path })
    documents.set(path, document)
    return document
  }

  /** Reads the file and merges it into its document. A proposal stays as it is. */
  async function loadFileDocument(path: string): Promise<void> {
    const document = get(path) ?? create(path)
    const mayHang = isUnread(document) && steadyNow() - (readsBegun.get(document) ?? 0) >= PATIENCE_MS
    if (isPreview(document) || (document.loading && !mayHang) || document.unconfirmed) return
    readsBegun.set(document, steadyNow())
    document.loading = true
    let { etag } = document
    try {
      if (isUnread(document)) Object.assign(document, await readKeptDraft(path, lifetime))
      etag = document.etag
      if (isUndecided(document)) return
      const fresh = expectFileContent(await workspaceApi.file(path, lifetime))
      // A save that finished meanwhile, or is under way, is newer than this response.
      if (!isCurrent(document) || document.saving || document.etag !== etag || isUndecided(document)) return
      Object.assign(document, mergeFileDocument(document, fresh))
      if (isEdited(document) && !document.conflict) onDraftLeft(path)
      else if (etag === undefined) void showLateDraft(document)
    } catch (error) {
      if (isCurrent(document) && document.etag === etag) document.error = failureText(error)
    } finally {
      document.loading = false
    }
  }

  async function showLateDraft(document: FileDocument): Promise<void> {
    const kept = (await unsavedTextsCameLate()) && (await readKeptDraft(document.path, lifetime))
    const { etag, content } = document
    if (!kept || !isCurrent(document) || hasUnsavedText(document) || etag === undefined) return
    Object.assign(document, mergeFileDocument({ ...document, ...kept }, { ...document, etag, content }))
    if (isEdited(document) && !document.conflict) onDraftLeft(document.path)
  }

  /** Also notes the revision that is drawn, so that the next check does not mistake it for a change. */
  async function redrawPreview(path: string): Promise<void> {
    const previewVersion = (get(path)?.previewVersion ?? -1) + 1
    const document = create(path, { read_only: true, previewVersion, loading: true })
    // Asked for along with the preview: whatever is written later has to count as a change.
    const revisions = workspaceApi.fileRevisions([path], lifetime).catch(() => undefined)
    // Typed while the file got its name, and not saved since.
    if (previewVersion === 0 && 'draft' in (await readKeptDraft(path, lifetime))) {
      if (!isCurrent(document)) return
      create(path, { keepsEditor: true })
      return loadFileDocument(path)
    }
    // Without the revision, the next check merely draws the preview once more.
    Object.assign(document, { revision: (await revisions)?.revisions[0]?.revision, loading: false })
  }

  /** Replaces a proposal that was never written by the file on disk. Without such a file it stays, read-only. */
  async function settleProposal(path: string): Promise<void> {
    const proposal = get(path)
    if (!proposal?.unconfirmed || proposal.loading) return
    proposal.loading = true
    try {
      const unread = { path, content: '', draft: '', ...(await readKeptDraft(path, lifetime)) }
      const fresh = expectFileContent(await workspaceApi.file(path, lifetime))
      if (!isCurrent(proposal)) return
      const error = proposal.phase === 'failed' ? proposal.error : undefined
      const document = create(path, { ...mergeFileDocument(unread, fresh), error })
      if (isEdited(document) && !document.conflict) onDraftLeft(path)
    } catch (error) {
      proposal.error ||= failureText(error)
    } finally {
      proposal.loading = false
    }
  }

  const reload = (path: string): Promise<void> =>
    isPreview(get(path) ?? { path }) ? redrawPreview(path) : loadFileDocument(path)

  /** Before the files at or inside the path are copied, deleted or packed: an earlier page may have left text unsaved. */
  async function openKeptInside(path: string): Promise<void> {
    const unopened = (await keptPathsInside(path)).filter((kept) => !documents.has(kept))
    await Promise.all(unopened.map(reload))
  }

  /** Shows the file as it is on disk now. The preview of an unchanged file is left alone. */
  async function refresh(path: string): Promise<void> {
    const document = get(path)
    if (!document?.revision || document.error || !isPreview(document)) return reload(path)
    const response = await workspaceApi.fileRevisions([path], lifetime).catch(() => undefined)
    if (isCurrent(document)) response?.revisions.forEach(applyRevision)
  }

  /** Gives a tab its document. A failed one is read again, which keeps its draft, and so is one whose first read hangs. */
  function open(path: string): void {
    const document = get(path)
    if (!document || document.error) void reload(path)
    else if (document.loading) void loadFileDocument(path)
  }

  function propose(path: string, { content, diff, phase }: Partial<ResourceUpdate>): void {
    if (hasUnsavedText(get(path)) || isPreviewFile(path)) return
    // Written anew, piece by piece. What could be undone in the old text fits none of them, so they get another editor.
    if (phase === 'generating' && !diff && !get(path)?.unconfirmed) documents.delete(path)
    const text = content ?? diff?.newText ?? ''
    create(path, { content: text, draft: text, read_only: true, unconfirmed: true, phase, diff })
  }

  /** The proposal is on disk now. Its etag is unknown until the file is read. */
  function confirmProposal(path: string): void {
    const proposal = get(path)
    if (proposal?.unconfirmed) create(path, { content: proposal.draft, draft: proposal.draft, diff: proposal.diff })
  }

  function discardFileDraft(path: string): void {
    const document = get(path)
    if (document?.conflict) Object.assign(document, adoptFile(document, document.conflict))
    else if (document) Object.assign(document, { draft: document.content, request: undefined, error: undefined })
    if (document?.history) document.history.chosen = withoutMark(document.draft)
  }

  function forgetHistory(path: string | undefined): void {
    const document = get(path)
    if (document) document.history = {}
  }

  /** The tab is shown anew: as a page or preview, if its name says so and no text has to be saved first. */
  function releaseEditor(path: string): void {
    const document = get(path)
    if (!document?.keepsEditor || hasUnsavedText(document)) return
    document.keepsEditor = false
    if (isPreview(document)) void redrawPreview(path)
  }

  /** Forgets the documents at or inside a deleted path, or moves them along with a relocated one. */
  function followPath(from: string, to?: string): void {
    for (const [path, document] of [...documents]) {
      const moved = pathAfter(path, from, to)
      if (moved === path) continue
      documents.delete(path)
      if (moved === undefined) continue
      // A new extension can turn a preview file into text and back.
      const keepsEditor = needsEditorAt(moved, document)
      if (isPreview(document) || (isPreviewFile(moved) && !keepsEditor)) {
        documents.delete(moved)
        continue
      }
      // A save under way may have reached the old path before the move, or failed there.
      const request = document.request && { ...document.request, path: moved, request_id: randomUuid() }
      create(moved, { ...document, loading: false, saving: false, request, language: undefined, keepsEditor })
    }
    followKeptDrafts(from, to)
  }

  function idleDocument(path: string): FileDocument | undefined {
    const document = get(path)
    return document?.loading || document?.saving || document?.request || document?.unconfirmed ? undefined : document
  }

  function applyRevision({ path, status, revision }: FileRevision): void {
    const document = idleDocument(path)
    if (!document) return
    if (status === 'missing' || status === 'not_file') document.error = '文件已被删除或移动；当前草稿已保留'
    else if (status === 'file' && (revision ?? null) !== (document.conflict?.revision ?? document.revision ?? null))
      void reload(path)
  }

  async function checkOpenFileRevisions(openPaths: readonly string[]): Promise<void> {
    const paths = openPaths.filter(idleDocument)
    if (isChecking || paths.length === 0) return
    isChecking = true
    // The next tick asks again.
    const response = await workspaceApi.fileRevisions(paths, lifetime).catch(() => undefined)
    isChecking = false
    response?.revisions.forEach(applyRevision)
  }

  return {
    documents,
    get,
    isCurrent,
    isReadOnly,
    open,
    reload,
    openKeptInside,
    refresh,
    loadFileDocument,
    propose,
    confirmProposal,
    settleProposal,
    discardFileDraft,
    forgetHistory,
    releaseEditor,
    followPath,
    checkOpenFileRevisions,
  }
}
