/*
 * Turns chosen workspace paths into one file saved on the user's machine. A press looks up or
 * begins the running download for the same paths, then hands its read function to that download's
 * request, which decides whether a new request is due. Reading first saves drafts and waits for
 * writes under way, and only then asks the service. The blob comes back through the shared promise
 * from awaitFile, which is checked for its type and saved once, however many presses are waiting
 * for it.
 */
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { t } from '@/renderer/research/foundation/i18n'
import { saveDownload } from '@/renderer/research/foundation/save-download'
import { hasUnsavedText } from '../files/file-document'
import { writesEndedInside } from '../files/kept-drafts'
import type { FileDocuments } from '../files/use-file-documents'
import type { FileSaves } from '../files/use-file-saves'
import { nameOf } from '../paths'
import type { StatusLine } from '../status-line'
import { isSameOrInside } from '../tree/path-rules'
import { awaitFile } from './awaited-file'
import type { Download, StartedWork } from './started-work'

export interface DownloadOptions {
  work: StartedWork
  status: StatusLine
  files: FileDocuments
  saves: FileSaves
  isDirectory(path: string): boolean
  /** The download fails because this file could not be saved. */
  onRefused(path: string): void
}

/**
 * The status line names a download while it runs. Another press for the same files starts no second one, unless the
 * service has been silent for a while.
 */
export function createDownloads({ work, status, files, saves, isDirectory, onRefused }: DownloadOptions) {
  /** Unsaved drafts go first, so that the download holds what the user sees. */
  async function saveDrafts(paths: readonly string[]): Promise<void> {
    // Text kept from documents that are not open has to be opened first, since the loop below
    // looks only at open documents.
    await Promise.all(paths.map(files.openKeptInside))
    for (const [path, document] of [...files.documents]) {
      const needsSaving = hasUnsavedText(document) && paths.some((wanted) => isSameOrInside(path, wanted))
      // Being inside a wanted directory is enough: for the path dir, an unsaved dir/a.py is saved
      // too. The first refusal ends the whole download.
      if (!needsSaving || (await saves.saveFileDocument(path))) continue
      onRefused(path)
      throw new Error('请先处理文件的保存状态。')
    }
  }

  return async function download(paths: readonly string[]): Promise<void> {
    if (paths.length === 0) return
    const isArchive = paths.length > 1 || isDirectory(paths[0])
    const fileName = paths.length > 1 ? '工作区文件.zip' : nameOf(paths[0]) + (isArchive ? '.zip' : '')
    const showProgress = () =>
      status.showProgress(t(`正在下载 ${fileName}…`, `正在下載 ${fileName}…`, `Downloading ${fileName}…`))

    async function read(signal: AbortSignal, onBytes: () => void): Promise<Blob> {
      await saveDrafts(paths)
      // A write may still be running for a file without an open document, so its outcome is
      // awaited here as well.
      const areWritten = await Promise.all(paths.map(writesEndedInside))
      if (areWritten.includes(false)) throw new Error('请先处理文件的保存状态。')
      // A save reports on the same line.
      showProgress()
      return workspaceApi.download(paths, signal, onBytes)
    }

    async function save(file: Promise<Blob>): Promise<boolean> {
      try {
        const blob = await file
        // Parameters after a semicolon are cut off, so "application/zip; x=1" still counts as a
        // zip.
        const type = blob.type.split(';')[0].trim().toLowerCase()
        if (type !== (isArchive ? 'application/zip' : 'application/octet-stream'))
          throw new Error('下载失败：所选项类型已变化，请刷新后重试')
        await saveDownload(blob, fileName, { signal: work.signal })
        return true
      } catch (error) {
        status.failWork(nameOf(paths[0]), error)
        return false
      }
    }

    // Sorted, so that the same files chosen in another order share one running download.
    const key = [...paths].sort().join('\n')
    function begin(): Download {
      const { file, request } = awaitFile(work.signal)
      // The entry goes on success and on failure alike, so a later press can begin anew.
      const isSaved = save(file).finally(() => work.downloads.delete(key))
      return { request, isSaved }
    }

    const endProgress = showProgress()
    const running = work.downloads.get(key) ?? begin()
    work.downloads.set(key, running)
    // Not awaited: an earlier request may deliver the file first, and isSaved settles with
    // whichever one does.
    void running.request(read)
    endProgress((await running.isSaved) ? t(`已下载 ${fileName}`, `已下載 ${fileName}`, `Downloaded ${fileName}`) : '')
  }
}
