import { onScopeDispose } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { FileSaveRequest } from '@/renderer/research/foundation/records/workspace'
import { expectFileContent, hasUnsavedText, isEdited, mergeFileDocument, type FileDocument } from './file-document'
import type { FileDocuments } from './use-file-documents'

const AUTOSAVE_DELAY_MS = 1500

export interface FileSavesOptions {
  files: FileDocuments
  /** The agent is working in the workspace, so nothing may be edited or saved. */
  isExecuting(): boolean
  onEdit(path: string): void
  onSaved(path: string): void
}

export type FileSaves = ReturnType<typeof useFileSaves>

/** Editing, autosave and saving: one save per document at a time. */
export function useFileSaves({ files, isExecuting, onEdit, onSaved }: FileSavesOptions) {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const composing = new Set<string>()
  const savesInFlight = new WeakMap<FileDocument, Promise<boolean>>()
  onScopeDispose(() => timers.forEach(clearTimeout))

  const isLocked = (path: string) => isExecuting() || files.isReadOnly(path) || !!files.get(path)?.unconfirmed

  function inFlight(path: string): Promise<boolean> | undefined {
    const document = files.get(path)
    return document && savesInFlight.get(document)
  }

  function cancelAutosave(path: string): void {
    clearTimeout(timers.get(path))
    timers.delete(path)
  }

  function scheduleAutosave(path: string): void {
    cancelAutosave(path)
    if (!composing.has(path))
      timers.set(
        path,
        setTimeout(() => void saveFileDocument(path, false, false), AUTOSAVE_DELAY_MS),
      )
  }

  function editFileDraft(path: string, text: string): void {
    const document = files.get(path)
    if (!document || isLocked(path)) return
    document.draft = text
    onEdit(path)
    scheduleAutosave(path)
  }

  function setComposing(path: string, isComposing: boolean): void {
    if (isComposing) composing.add(path)
    else if (composing.delete(path)) scheduleAutosave(path)
  }

  /** Undefined when the file's version is unknown or the read settled the matter. */
  async function nextRequest(document: FileDocument, overwrite: boolean): Promise<FileSaveRequest | undefined> {
    const { path } = document
    if (document.request && !overwrite) return document.request
    if (!document.etag && !document.conflict) {
      // Without a base etag the service could not tell that the save overwrites a newer version.
      const fresh = expectFileContent(await workspaceApi.file(path))
      Object.assign(document, mergeFileDocument(document, fresh))
      if (document.conflict || !isEdited(document) || !files.isCurrent(document) || isLocked(path)) return undefined
    }
    const base_etag = document.conflict?.etag ?? document.etag!
    return { path, content: document.draft, base_etag, request_id: randomUuid() }
  }

  async function send(document: FileDocument, overwrite: boolean): Promise<boolean> {
    const { path } = document
    Object.assign(document, { saving: true, error: undefined })
    try {
      const request = await nextRequest(document, overwrite)
      if (!request) return !isEdited(document)
      document.request = request
      const saved = expectFileContent(await workspaceApi.saveFile(request))
      if (!files.isCurrent(document)) return false
      Object.assign(document, mergeFileDocument(document, saved))
      onSaved(path)
      return !document.conflict
    } catch (failure) {
      const { message, status } = normalizeWorkspaceError(failure)
      document.error = message
      if (status === 409 && files.isCurrent(document)) await readConflict(document)
      return false
    } finally {
      document.saving = false
    }
  }

  async function readConflict(document: FileDocument): Promise<void> {
    try {
      document.conflict = expectFileContent(await workspaceApi.file(document.path))
    } catch {
      // The error bar already says that the save failed, and a retry reads again.
    }
  }

  /**
   * True when the draft is on disk. `overwrite` settles a conflict in favour of the draft; with `chain`, text typed
   * during the save is saved at once instead of by the next autosave.
   */
  async function saveFileDocument(path: string, overwrite = false, chain = true): Promise<boolean> {
    const document = files.get(path)
    if (!document) return false
    const running = savesInFlight.get(document)
    if (running) {
      if (!(await running) || !files.isCurrent(document)) return false
      return !chain || saveFileDocument(path, overwrite)
    }
    if (!files.isCurrent(document) || isLocked(path) || composing.has(path)) return false
    if (!hasUnsavedText(document)) return true
    if (document.conflict && !overwrite) return false

    cancelAutosave(path)
    const save = send(document, overwrite).finally(() => savesInFlight.delete(document))
    savesInFlight.set(document, save)
    if (!(await save)) return false
    if (!hasUnsavedText(document)) return true
    if (chain) return saveFileDocument(path)
    scheduleAutosave(path)
    return true
  }

  return { isLocked, inFlight, editFileDraft, setComposing, scheduleAutosave, cancelAutosave, saveFileDocument }
}
