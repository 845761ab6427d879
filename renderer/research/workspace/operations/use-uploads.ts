import { shallowReactive } from 'vue'
import {
  createUpload,
  deleteUpload,
  fetchUpload,
  fetchUploadLimits,
  uploadFileContent,
} from '@/renderer/research/foundation/endpoints/upload-client'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { WorkspaceUpload } from '@/renderer/research/foundation/records/uploads'
import { notePress } from '@/renderer/utils/note-press'
import { failureText, type StatusLine } from '../status-line'
import type { StartedWork, WorkspaceUploadRow } from './started-work'

export interface UploadOptions {
  work: StartedWork
  status: StatusLine
  /** Rows are about to appear. */
  onStart(): void
  openResult(path: string, hasActed: boolean): unknown
}

const transfers = new WeakMap<WorkspaceUploadRow, XMLHttpRequest>()

export type Uploads = ReturnType<typeof useUploads>

export function useUploads({ work, status, onStart, openResult }: UploadOptions) {
  const { signal, uploads: rows } = work

  function takeResult(row: WorkspaceUploadRow, result: WorkspaceUpload | null): void {
    const isReady = result?.status === 'ready'
    row.status = isReady ? 'ready' : 'uncertain'
    row.error = isReady ? undefined : '保存结果待确认，请查询状态。'
    row.reference = result?.reference
    if (row.reference) work.panel.onStored(row.reference.path)
  }

  async function upload(file: File, hasActed: () => boolean): Promise<void> {
    const { name, size, type } = file
    const row = shallowReactive<WorkspaceUploadRow>({
      request_id: randomUuid(),
      name,
      size,
      status: 'preparing',
      progress: 0,
    })
    rows.push(row)
    const keepTransfer = (transfer: XMLHttpRequest) => {
      transfers.set(row, transfer)
      signal.addEventListener('abort', () => transfer.abort())
    }
    try {
      const created = await createUpload({ request_id: row.request_id, name, size, media_type: type }, signal)
      if (!created?.id) throw new Error('Upload without an id')
      if (!rows.includes(row)) return void (await deleteUpload(created.id))
      Object.assign(row, { upload_id: created.id, status: 'uploading' })
      const onProgress = (sent: number, total: number) => (row.progress = total ? Math.round((sent / total) * 100) : 0)
      takeResult(row, await uploadFileContent(created.id, file, onProgress, keepTransfer))
      if (row.status === 'ready' && row.reference && status.isShown()) openResult(row.reference.path, hasActed())
    } catch (error) {
      Object.assign(row, { status: 'uncertain', error: failureText(error) })
    }
  }

  async function uploadWorkspaceFiles(files: readonly File[]): Promise<void> {
    if (files.length === 0) return
    const hasActed = notePress()
    try {
      const limits = await fetchUploadLimits(signal)
      const isTooMuch =
        files.length > limits.max_batch_files ||
        files.reduce((total, { size }) => total + size, 0) > limits.max_batch_bytes ||
        files.some(({ size }) => size > limits.max_file_bytes)
      if (isTooMuch) throw new Error('所选文件超过服务端上传限制。')
      onStart()
      const waiting = [...files]
      const work = async () => {
        while (waiting.length > 0 && !signal.aborted) await upload(waiting.shift()!, hasActed)
      }
      await Promise.all(files.slice(0, limits.max_parallel).map(work))
    } catch (error) {
      status.failWork(files[0].name, error)
    }
  }

  async function checkUploadStatus(row: WorkspaceUploadRow): Promise<void> {
    try {
      if (row.upload_id) takeResult(row, await fetchUpload(row.upload_id, signal))
    } catch (error) {
      row.error = failureText(error)
    }
  }

  async function removeUploadRow(row: WorkspaceUploadRow): Promise<void> {
    transfers.get(row)?.abort()
    try {
      if (row.upload_id && row.status !== 'ready') await deleteUpload(row.upload_id)
      if (rows.includes(row)) rows.splice(rows.indexOf(row), 1)
    } catch (error) {
      row.error = failureText(error)
    }
  }

  return { rows, uploadWorkspaceFiles, checkUploadStatus, removeUploadRow }
}
