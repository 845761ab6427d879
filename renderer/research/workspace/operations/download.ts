import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { saveDownload } from '@/renderer/research/foundation/save-download'
import { hasUnsavedText } from '../files/file-document'
import type { FileDocuments } from '../files/use-file-documents'
import type { FileSaves } from '../files/use-file-saves'
import { nameOf } from '../paths'
import { isSameOrInside } from '../tree/path-rules'

export interface DownloadOptions {
  files: FileDocuments
  saves: FileSaves
  isDirectory(path: string): boolean
  signal: AbortSignal
}

/** Saves unsaved drafts first, so that the download holds what the user sees. */
export async function downloadWorkspaceItems(
  paths: readonly string[],
  { files, saves, isDirectory, signal }: DownloadOptions,
): Promise<void> {
  if (paths.length === 0) return
  for (const [path, document] of [...files.documents]) {
    const needsSaving = hasUnsavedText(document) && paths.some((wanted) => isSameOrInside(path, wanted))
    if (needsSaving && !(await saves.saveFileDocument(path))) throw new Error('请先处理文件的保存状态。')
  }
  const isArchive = paths.length > 1 || isDirectory(paths[0])
  const blob = await workspaceApi.download(paths, signal)
  if (blob.type.split(';')[0].trim().toLowerCase() !== (isArchive ? 'application/zip' : 'application/octet-stream')) {
    throw new Error('下载失败：所选项类型已变化，请刷新后重试')
  }
  await saveDownload(blob, paths.length > 1 ? '工作区文件.zip' : nameOf(paths[0]) + (isArchive ? '.zip' : ''), {
    signal,
  })
}
