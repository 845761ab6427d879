import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { t } from '@/renderer/research/foundation/i18n'
import { saveDownload } from '@/renderer/research/foundation/save-download'
import { hasUnsavedText } from '../files/file-document'
import type { FileDocuments } from '../files/use-file-documents'
import type { FileSaves } from '../files/use-file-saves'
import { nameOf } from '../paths'
import type { StatusLine } from '../status-line'
import { isSameOrInside } from '../tree/path-rules'
import type { StartedWork } from './started-work'

export interface DownloadOptions {
  work: StartedWork
  status: StatusLine
  files: FileDocuments
  saves: FileSaves
  isDirectory(path: string): boolean
}

/** The status line names a download while it runs. Another press for the same files starts no second one. */
export function createDownloads({ work, status, files, saves, isDirectory }: DownloadOptions) {
  /** Unsaved drafts go first, so that the download holds what the user sees. */
  async function saveDrafts(paths: readonly string[]): Promise<void> {
    for (const [path, document] of [...files.documents]) {
      const needsSaving = hasUnsavedText(document) && paths.some((wanted) => isSameOrInside(path, wanted))
      if (needsSaving && !(await saves.saveFileDocument(path))) throw new Error('请先处理文件的保存状态。')
    }
  }

  async function save(paths: readonly string[], fileName: string, isArchive: boolean): Promise<void> {
    const { signal } = work
    const blob = await workspaceApi.download(paths, signal)
    const type = blob.type.split(';')[0].trim().toLowerCase()
    if (type !== (isArchive ? 'application/zip' : 'application/octet-stream'))
      throw new Error('下载失败：所选项类型已变化，请刷新后重试')
    await saveDownload(blob, fileName, { signal })
  }

  return async function download(paths: readonly string[]): Promise<void> {
    if (paths.length === 0) return
    const isArchive = paths.length > 1 || isDirectory(paths[0])
    const fileName = paths.length > 1 ? '工作区文件.zip' : nameOf(paths[0]) + (isArchive ? '.zip' : '')
    const showProgress = () =>
      status.showProgress(t(`正在下载 ${fileName}…`, `正在下載 ${fileName}…`, `Downloading ${fileName}…`))

    /** False when it failed, which it then has told. */
    async function run(): Promise<boolean> {
      try {
        await saveDrafts(paths)
        // A save reports on the same line.
        showProgress()
        await save(paths, fileName, isArchive)
        return true
      } catch (error) {
        status.failWork(nameOf(paths[0]), error)
        return false
      }
    }

    const endProgress = showProgress()
    const key = [...paths].sort().join('\n')
    const running = work.downloads.get(key) ?? run().finally(() => work.downloads.delete(key))
    work.downloads.set(key, running)
    endProgress((await running) ? t(`已下载 ${fileName}`, `已下載 ${fileName}`, `Downloaded ${fileName}`) : '')
  }
}
