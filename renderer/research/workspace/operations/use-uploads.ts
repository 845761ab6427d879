import { shallowReactive } from 'vue'
import { uploadFailureText } from '@/renderer/research/composer/uploads/upload-rules'
import {
  createUpload,
  deleteUpload,
  fetchUpload,
  fetchUploadLimits,
  uploadFileContent,
  WorkspaceUploadError,
} from '@/renderer/research/foundation/endpoints/upload-client'
import { copyFiles } from '@/renderer/research/foundation/file-copies'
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

const files = new WeakMap<WorkspaceUploadRow, File>()
const transfers = new WeakMap<WorkspaceUploadRow, XMLHttpRequest>()

export type Uploads = ReturnType<typeof useUploads>

export function useUploads({ work, status, onStart, openResult }: UploadOptions) {
  const { signal, uploads: rows } = work

  function takeResult(row: WorkspaceUploadRow, result: WorkspaceUpload | null): void {
    const isReady = result?.status === 'ready'
    row.status = isReady ? 'ready' : 'uncertain'
    row.error = isReady ? undefined : '保存结果待确认，请查询状态。'
    row.reference = result?.reference
    if (isReady) files.delete(row)
    if (row.reference) work.panel.onStored(row.reference.path)
  }

  /** Goes on from what the service has of the file: it may have stored it already, or not know it yet. */
  async function transfer(row: WorkspaceUploadRow): Promise<void> {
    const { request_id, name, size, upload_id } = row
    const file = files.get(row)!
    Object.assign(row, { status: 'preparing', error: undefined })
    // The login outlives the transfer, and its listener would keep the file in memory.
    const ended = new AbortController()
    const keepTransfer = (transfer: XMLHttpRequest) => {
      transfers.set(row, transfer)
      signal.addEventListener('abort', () => transfer.abort(), { signal: ended.signal })
    }
    try {
      const known = await (upload_id
        ? fetchUpload(upload_id, signal)
        : createUpload({ request_id, name, size, media_type: file.type }, signal))
      if (!known?.id) throw new WorkspaceUploadError('UPLOAD_RESPONSE_UNCERTAIN', { uncertain: true })
      if (!rows.includes(row)) return void (await deleteUpload(known.id))
      row.upload_id = known.id
      if (known.status !== 'pending' && known.status !== 'failed') return takeResult(row, known)
      Object.assign(row, { status: 'uploading', progress: 0 })
      const onProgress = (sent: number, total: number) => (row.progress = total ? Math.round((sent / total) * 100) : 0)
      takeResult(row, await uploadFileContent(known.id, file, onProgress, keepTransfer))
    } catch (error) {
      Object.assign(row, { status: 'uncertain', error: uploadFailureText(error, failureText(error)) })
    } finally {
      ended.abort()
    }
  }

  async function upload(file: File, hasActed: () => boolean): Promise<void> {
    const { name, size } = file
    const row = shallowReactive<WorkspaceUploadRow>({
      request_id: randomUuid(),
      name,
      size,
      status: 'preparing',
      progress: 0,
    })
    files.set(row, file)
    rows.push(row)
    await transfer(row)
    if (row.status === 'ready' && row.reference && status.isShown()) openResult(row.reference.path, hasActed())
  }

  async function uploadWorkspaceFiles(files: readonly File[]): Promise<void> {
    if (files.length === 0) return
    const hasActed = notePress()
    const copies = copyFiles(files)
    try {
      const limits = await fetchUploadLimits(signal)
      const isTooMuch =
        files.length > limits.max_batch_files ||
        files.reduce((total, { size }) => total + size, 0) > limits.max_batch_bytes ||
        files.some(({ size }) => size > limits.max_file_bytes)
      if (isTooMuch) throw new Error('所选文件超过服务端上传限制。')
      onStart()
      const waiting = await copies
      const work = async () => {
        while (waiting.length > 0 && !signal.aborted) await upload(waiting.shift()!, hasActed)
      }
      await Promise.all(files.slice(0, limits.max_parallel).map(work))
    } catch (error) {
      status.failWork(files[0].name, error)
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

  return { rows, uploadWorkspaceFiles, transfer, removeUploadRow }
}
