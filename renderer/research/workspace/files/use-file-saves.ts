import { onScopeDispose, shallowReactive, watch } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { t } from '@/renderer/research/foundation/i18n'
import { isAgentAsked, saveForAgent } from '@/renderer/research/foundation/open-texts'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { FileSaveRequest } from '@/renderer/research/foundation/records/workspace'
import type { HeldText } from '@/renderer/research/documents/document/document-resource'
import { isUncertainStatus } from '@/renderer/research/documents/shared/asset-api'
import { retryDelay } from '@/renderer/research/documents/shared/retry-delay'
import { followSave, takeBack } from '@/renderer/research/documents/shared/text-writes'
import { nameOf } from '../paths'
import { expectFileContent, hasUnsavedText, isUnread, mergeFileDocument, type FileDocument } from './file-document'
import { draftOf, placeOf } from './kept-drafts'
import type { FileDocuments } from './use-file-documents'

const AUTOSAVE_DELAY_MS = 1500

export interface FileSavesOptions {
  files: FileDocuments
  /** The agent is working in the workspace, so nothing may be edited or saved. */
  isExecuting(): boolean
  /** In a tab. */
  isShown(path: string): boolean
  onEdit(path: string): void
  onSaved(path: string): void
}

export type FileSaves = ReturnType<typeof useFileSaves>

/** Editing, autosave and saving: one save per document at a time. */
export function useFileSaves({ files, isExecuting, isShown, onEdit, onSaved }: FileSavesOptions) {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  /** Nothing is saved during a composition, */
  const paused = shallowReactive(new Set<string>())
  /** or while the user is asked whether to save. */
  const held = new Set<string>()
  const failures = new WeakMap<FileDocument, number>()
  const savesInFlight = new WeakMap<FileDocument, Promise<boolean>>()
  /** The user has left them during their save, and is told once if it fails. */
  const left = new WeakSet<FileDocument>()
  onScopeDispose(() => timers.forEach(clearTimeout))

  /**
   * The agent may yet write what it had read before a save got there. So neither a response that comes later nor the
   * answer to a repeated request says that the text is saved: the disk decides after the run.
   */
  function doubtSaves(): void {
    for (const document of files.documents.values())
      if (document.request) document.request = { ...document.request, request_id: randomUuid() }
  }
  watch(isExecuting, doubtSaves, { flush: 'sync' })

  function isLocked(path: string): boolean {
    const document = files.get(path)
    // A composition that a run cut off would leave its raw letters in the text.
    const isRunning = isExecuting() && !paused.has(path)
    return isRunning || files.isReadOnly(path) || !document || !!document.unconfirmed || isUnread(document)
  }

  /** Says that a run keeps every file from being edited. */
  const runLock = () =>
    isExecuting() ? t('本轮执行期间不能编辑', '本輪執行期間無法編輯', 'Locked during the run') : undefined

  const isPaused = (path: string) => paused.has(path) || held.has(path)

  function cancelAutosave(path: string): void {
    clearTimeout(timers.get(path))
    timers.delete(path)
  }

  function scheduleAutosave(path: string, delay = AUTOSAVE_DELAY_MS): void {
    cancelAutosave(path)
    if (isPaused(path)) return
    const save = () => (isAgentAsked() ? scheduleAutosave(path) : void saveFileDocument(path, false, false))
    timers.set(path, setTimeout(save, delay))
  }

  /** A failed save repeats itself, unless only the user can settle it. */
  function retryLater(document: FileDocument): void {
    if (!files.isCurrent(document) || document.conflict) return
    const count = (failures.get(document) ?? 0) + 1
    failures.set(document, count)
    scheduleAutosave(document.path, retryDelay(count))
  }

  function editFileDraft(path: string, text: string): void {
    const document = files.get(path)
    if (!document || isLocked(path)) return
    document.draft = text
    onEdit(path)
    scheduleAutosave(path)
  }

  function setPaused(path: string, pauses: boolean): void {
    if (pauses) paused.add(path)
    else if (paused.delete(path)) scheduleAutosave(path)
  }

  function setFocused(path: string, isFocused: boolean): void {
    const document = files.get(path)
    if (document) document.isFocused = isFocused
  }

  function nextRequest({ path, draft, etag, conflict, request }: FileDocument, overwrite: boolean): FileSaveRequest {
    if (request && !overwrite) return request
    return { path, content: draft, base_etag: conflict?.etag ?? etag!, request_id: randomUuid() }
  }

  async function send(document: FileDocument, overwrite: boolean): Promise<boolean> {
    const { path } = document
    left.delete(document)
    const request = nextRequest(document, overwrite)
    Object.assign(document, { saving: true, request })
    try {
      const saved = expectFileContent(await workspaceApi.saveFile(request))
      if (files.get(path) !== document || document.request !== request) return false
      Object.assign(document, mergeFileDocument(document, saved))
      failures.delete(document)
      onSaved(path)
      return !document.conflict
    } catch (failure) {
      if (document.request !== request) return false
      const { message, status } = normalizeWorkspaceError(failure)
      document.error = message
      if (status !== 409) {
        // Repeating a refused text would keep out the one that mends it.
        if (!isUncertainStatus(status)) document.request = undefined
      } else if (files.get(path) === document) await readConflict(document)
      return false
    } finally {
      document.saving = false
    }
  }

  /** What is on disk may also be an earlier save of ours, whose response was late or lost. */
  async function readConflict(document: FileDocument): Promise<void> {
    try {
      const fresh = expectFileContent(await workspaceApi.file(document.path))
      const merged = mergeFileDocument({ ...document, conflict: undefined }, fresh)
      // The refused one would be refused again.
      Object.assign(document, merged, { request: undefined })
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
    if (!files.isCurrent(document) || isLocked(path) || isPaused(path)) return false
    if (!hasUnsavedText(document) && !(overwrite && document.conflict)) return true
    if (document.conflict && !overwrite) return false

    cancelAutosave(path)
    const save = send(document, overwrite).finally(() => savesInFlight.delete(document))
    savesInFlight.set(document, save)
    followSave(
      placeOf(path),
      nameOf(path),
      save.then(() => !hasUnsavedText(document)),
      { isLeft: () => !isShown(path) && left.delete(document) },
    )
    if (!(await save)) {
      retryLater(document)
      return false
    }
    if (!hasUnsavedText(document)) return true
    if (chain) return saveFileDocument(path)
    scheduleAutosave(path)
    return true
  }

  /** The file's tab closes, or the panel. Text that is not saved stays kept, and the user is told once. */
  function leave(path: string | undefined): void {
    const document = files.get(path)
    if (!document || !hasUnsavedText(document)) return
    if (document.saving) left.add(document)
    else followSave(placeOf(document.path), nameOf(document.path), Promise.resolve(false))
  }

  /** What is typed meanwhile is left to the autosave. */
  async function saveSoFar({ path, request, draft }: FileDocument): Promise<void> {
    // A request that is under way, or has failed and is repeated, may hold an earlier text.
    const isBehind = request && request.content !== draft
    if (isBehind && !(await saveFileDocument(path, false, false))) return
    await saveFileDocument(path, false, false)
  }
  saveForAgent(() => {
    const isWanted = (document: FileDocument) =>
      hasUnsavedText(document) && !document.conflict && !isLocked(document.path) && !isPaused(document.path)
    const wanted = [...files.documents.values()].filter(isWanted)
    return wanted.length > 0 ? Promise.all(wanted.map(saveSoFar)) : undefined
  })

  /** Undefined when the save under way has all that was typed. */
  function hold(path: string): HeldText | undefined {
    const document = files.get(path)!
    if (document.saving && document.request?.content === document.draft) {
      left.add(document)
      return undefined
    }
    const { content: before } = document.conflict ?? document
    const sentBefore = document.request?.content
    /** The tab was closed with this text during its save, so it counts as saved. */
    const closedWith = document.saving && left.has(document) ? sentBefore : undefined
    const release = () => {
      if (held.delete(path)) scheduleAutosave(path)
    }
    held.add(path)
    return {
      save() {
        release()
        return saveFileDocument(path)
      },
      discard: () => (closedWith === undefined ? discardSince(path, before, sentBefore) : returnTo(path, closedWith)),
      release,
    }
  }

  /** Discards what was typed since a save began. That save goes on without the tab, and its failure is told. */
  function returnTo(path: string, sent: string): void {
    const document = files.get(path)
    if (!document || document.content === sent) return files.discardFileDraft(path)
    document.draft = sent
  }

  /** Discards all changes since this was on disk, also those that have got there or still may. */
  function discardSince(path: string, before: string, sentBefore?: string): void {
    const document = files.get(path)
    if (!document) return
    const { content, request, conflict } = document
    if (!request && (conflict || content === before)) return files.discardFileDraft(path)
    // Anything else on disk is somebody else's.
    const sent = [sentBefore, request?.content]
    const ended = savesInFlight.get(document)
    files.documents.delete(path)
    takeBack(placeOf(path), { ...draftOf(document), draft: before }, async (signal) => {
      await ended
      const onDisk = expectFileContent(await workspaceApi.file(path, signal))
      if (onDisk.content === before || !sent.includes(onDisk.content)) return
      await workspaceApi.saveFile({ path, content: before, base_etag: onDisk.etag, request_id: randomUuid() })
    })
    // Shows what is on disk then.
    files.open(path)
  }

  return {
    isLocked,
    runLock,
    doubtSaves,
    editFileDraft,
    setPaused,
    hold,
    leave,
    setFocused,
    scheduleAutosave,
    saveFileDocument,
  }
}
