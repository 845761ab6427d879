import type { UploadDraft } from '@/renderer/research/conversation-engine/drafts/composer-draft'
import { createUpload, fetchUpload, uploadFileContent } from '@/renderer/research/foundation/endpoints/upload-client'
import type { FileCopy } from '@/renderer/research/foundation/file-copies'
import type { Translate } from '@/renderer/research/foundation/i18n'
import { abortableDelay } from '@/renderer/research/foundation/requests/core'

const SAVING_READS = 60
const SAVING_READ_DELAY_MS = 500

export interface Transfer {
  draft: UploadDraft
  /** Absent after a reload; the transfer then only finds out how far the service got. */
  file?: FileCopy
  /** Aborted when the draft is removed or the login ends. */
  signal: AbortSignal
  update(patch: Partial<UploadDraft>): void
}

/** Takes one upload as far as it can go and resolves with the draft's final state. */
export async function transferUpload(transfer: Transfer, t: Translate): Promise<Partial<UploadDraft>> {
  const { draft, file, signal, update } = transfer
  const unconfirmed = () =>
    new Error(
      t(
        '上传结果尚待确认，请重试查询。',
        '上傳結果尚待確認，請重試查詢。',
        'The upload is not confirmed yet. Check its status again.',
      ),
    )

  const { upload_id, request_id, name, size, media_type = '' } = draft
  // Creating is not aborted: if the draft outlives this login, its request id finds the record again.
  let record = await (upload_id ? fetchUpload(upload_id, signal) : createUpload({ request_id, name, size, media_type }))
  signal.throwIfAborted()
  const id = record?.id
  if (!id) throw unconfirmed()
  update({ upload_id: id, status: 'uploading', error: undefined })

  if (record?.status === 'pending' || record?.status === 'failed') {
    if (!file) {
      const error = t(
        '请选择与原文件名称和大小相同的文件，继续上传。',
        '請選擇與原檔案名稱和大小相同的檔案，繼續上傳。',
        'Select the file with the same name and size to continue the upload.',
      )
      return { status: 'reselect', error }
    }
    record = await uploadFileContent(
      id,
      await file(signal),
      (sent, total) => update({ progress: Math.min(99, Math.round((sent / Math.max(total, 1)) * 100)) }),
      (request) => signal.addEventListener('abort', () => request.abort()),
    )
  }

  for (let reads = 0; record?.status === 'saving' && reads < SAVING_READS; reads++) {
    update({ status: 'saving' })
    await abortableDelay(SAVING_READ_DELAY_MS, signal)
    record = await fetchUpload(id, signal)
  }
  if (record?.status !== 'ready' || !record.reference?.path) throw unconfirmed()
  return { status: 'ready', progress: 100, reference: record.reference }
}
