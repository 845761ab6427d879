/*
 * Shows a row for each chosen file, uploads the files a few at a time and opens the stored
 * results. uploadWorkspaceFiles checks the batch against the limits and hands its rows to
 * uploadInTurn, whose workers run transfer on one row after another; a finished transfer ends in
 * takeResult. The row list belongs to the started work, so a row that is no longer in it counts as
 * removed, and this is checked again after waits. File copies and abort controllers are kept
 * beside the rows, in weak maps.
 */
import { shallowReactive } from 'vue'
import { uploadFailureText } from '@/renderer/research/composer/uploads/upload-rules'
import {
  createUpload,
  DEFAULT_UPLOAD_LIMITS,
  deleteUpload,
  fetchUpload,
  fetchUploadLimits,
  ifForgotten,
  uploadFileContent,
  WorkspaceUploadError,
} from '@/renderer/research/foundation/endpoints/upload-client'
import { copyFiles, type FileCopy } from '@/renderer/research/foundation/file-copies'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { UploadLimits, WorkspaceUpload } from '@/renderer/research/foundation/records/uploads'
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

/**
 * An entry is dropped once its row is ready; until then a failed row can be sent again from the
 * same copy.
 */
const copies = new WeakMap<WorkspaceUploadRow, FileCopy>()
const transfers = new WeakMap<WorkspaceUploadRow, AbortController>()

export type Uploads = ReturnType<typeof useUploads>

/**
 * The request id is made once per row, so a repeated creation for that row carries the same id.
 */
const newRow = ({ name, size, type }: File) =>
  shallowReactive<WorkspaceUploadRow>({
    request_id: randomUuid(),
    name,
    size,
    media_type: type,
    status: 'preparing',
    progress: 0,
  })

const isWithin = (files: readonly File[], limits: UploadLimits): boolean =>
  files.length <= limits.max_batch_files &&
  files.reduce((total, { size }) => total + size, 0) <= limits.max_batch_bytes &&
  files.every(({ size }) => size <= limits.max_file_bytes)

export function useUploads({ work, status, onStart, openResult }: UploadOptions) {
  const { signal, uploads: rows } = work

  function takeResult(row: WorkspaceUploadRow, result: WorkspaceUpload | null): void {
    const isReady = result?.status === 'ready'
    row.status = isReady ? 'ready' : 'uncertain'
    row.error = isReady ? undefined : '保存结果待确认，请查询状态。'
    row.reference = result?.reference
    if (isReady) copies.delete(row)
    if (row.reference) work.panel.onStored(row.reference.path)
  }

  /** Goes on from what the service has of the file: it may have stored it already, or not know it yet. */
  async function transfer(row: WorkspaceUploadRow): Promise<void> {
    const { request_id, name, size, media_type, upload_id } = row
    Object.assign(row, { status: 'preparing', error: undefined })
    // This controller stops only reading and sending the content. Creating and fetching listen to
    // the work's signal instead, so removing a row does not lose the id that is needed to delete
    // its upload.
    const transfer = new AbortController()
    const stop = () => transfer.abort()
    transfers.set(row, transfer)
    signal.addEventListener('abort', stop)
    try {
      const create = () => createUpload({ request_id, name, size, media_type }, signal)
      const known = await (upload_id ? fetchUpload(upload_id, signal).catch(ifForgotten(create)) : create())
      if (!known?.id) throw new WorkspaceUploadError('UPLOAD_RESPONSE_UNCERTAIN', { uncertain: true })
      // The row was removed during the request, perhaps before it had an upload_id that
      // removeUploadRow could delete by.
      if (!rows.includes(row)) return void (await deleteUpload(known.id))
      row.upload_id = known.id
      if (known.status !== 'pending' && known.status !== 'failed') return takeResult(row, known)
      const file = await copies.get(row)!(transfer.signal)
      Object.assign(row, { status: 'uploading', progress: 0 })
      // 50 of 200 bytes gives 25; a total of 0 gives 0 instead of NaN.
      const onProgress = (sent: number, total: number) => (row.progress = total ? Math.round((sent / total) * 100) : 0)
      const onRequest = (request: XMLHttpRequest) => transfer.signal.addEventListener('abort', () => request.abort())
      takeResult(row, await uploadFileContent(known.id, file, onProgress, onRequest))
    } catch (error) {
      if (transfer.signal.aborted) return
      Object.assign(row, { status: 'uncertain', error: uploadFailureText(error, failureText(error)) })
    } finally {
      // The login and the row outlive the transfer, and would keep the file in memory.
      signal.removeEventListener('abort', stop)
      transfers.delete(row)
    }
  }

  async function uploadInTurn(waiting: WorkspaceUploadRow[], atOnce: number, hasActed: () => boolean): Promise<void> {
    const work = async () => {
      for (let row = waiting.shift(); row && !signal.aborted; row = waiting.shift()) {
        if (!rows.includes(row)) continue
        await transfer(row)
        if (row.status === 'ready' && row.reference && status.isShown()) openResult(row.reference.path, hasActed())
      }
    }
    // The slice only sets the number of workers: five rows with a limit of 2 start two, and each
    // shifts its next row from the shared array.
    await Promise.all(waiting.slice(0, atOnce).map(work))
  }

  async function uploadWorkspaceFiles(files: readonly File[]): Promise<void> {
    if (files.length === 0) return
    const hasActed = notePress()
    let begun: WorkspaceUploadRow[] = []
    const begin = () => {
      begun = files.map(newRow)
      copyFiles(files).forEach((copy, at) => copies.set(begun[at], copy))
      rows.push(...begun)
      onStart()
    }
    // A choice that will probably be refused, such as thousands of files, is neither listed nor read before.
    const isUsual = isWithin(files, DEFAULT_UPLOAD_LIMITS)
    if (isUsual) begin()
    try {
      const limits = await fetchUploadLimits(signal)
      if (!isWithin(files, limits)) throw new Error('所选文件超过服务端上传限制。')
      if (!isUsual) begin()
      // uploadInTurn empties the array it gets, while the catch below still needs the whole of
      // begun.
      await uploadInTurn([...begun], limits.max_parallel, hasActed)
    } catch (error) {
      rows.splice(0, rows.length, ...rows.filter((row) => !begun.includes(row)))
      status.failWork(files[0].name, error)
    }
  }

  async function removeUploadRow(row: WorkspaceUploadRow): Promise<void> {
    transfers.get(row)?.abort()
    try {
      if (row.upload_id && row.status !== 'ready') await deleteUpload(row.upload_id)
      // Looked up after the wait, as the list may have changed. Without the check, an index of -1
      // would remove the last row.
      if (rows.includes(row)) rows.splice(rows.indexOf(row), 1)
    } catch (error) {
      Object.assign(row, { status: 'uncertain', error: failureText(error) })
    }
  }

  return { rows, uploadWorkspaceFiles, transfer, removeUploadRow }
}
