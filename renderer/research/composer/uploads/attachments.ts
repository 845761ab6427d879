import { shallowRef } from 'vue'
import type { UploadDraft } from '@/renderer/research/conversation-engine/drafts/composer-draft'
import { copyFiles, type FileCopy } from '@/renderer/research/foundation/file-copies'
import { t } from '@/renderer/research/foundation/i18n'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { transferUpload } from './transfer-upload'
import { newUploadDraft, uploadFailureText } from './upload-rules'

export type Attachments = ReturnType<typeof createAttachments>

/** Those with files in memory or on their way. */
const underway = new Set<Attachments>()

/** The files attached to one message. They travel on while another message is shown, until the user signs out. */
function createAttachments(stored: readonly UploadDraft[]) {
  const drafts = shallowRef(stored)
  const files = new Map<string, FileCopy>()
  const transfers = new Map<string, AbortController>()
  const attachments = {
    drafts,
    /** Stores the list with its message. */
    report: (_: readonly UploadDraft[]): void => {},
    setDrafts,
    change,
    run,
    upload,
    remove,
    hasFile: (id: string) => files.has(id),
    keepFiles,
  }

  const login = loginSignal()

  /** Only now, as the login outlives every page and would keep each of them in memory. */
  function begin(): void {
    underway.add(attachments)
    login.addEventListener('abort', end)
  }

  function end(): void {
    for (const controller of transfers.values()) controller.abort()
    files.clear()
    endIfDone()
  }

  function endIfDone(): void {
    if (files.size > 0 || transfers.size > 0) return
    underway.delete(attachments)
    login.removeEventListener('abort', end)
  }

  function setDrafts(next: readonly UploadDraft[]): void {
    drafts.value = next
    attachments.report(next)
  }

  function change(id: string, patch: Partial<UploadDraft>): void {
    setDrafts(drafts.value.map((draft) => (draft.request_id === id ? { ...draft, ...patch } : draft)))
  }

  function keepFiles(ids: readonly string[], chosen: readonly File[]): void {
    copyFiles(chosen).forEach((copy, at) => files.set(ids[at], copy))
    begin()
  }

  function dropFile(id: string): void {
    files.delete(id)
    endIfDone()
  }

  async function run(id: string): Promise<void> {
    const draft = drafts.value.find(({ request_id }) => request_id === id)
    if (!draft || transfers.has(id) || login.aborted) return
    const controller = new AbortController()
    const { signal } = controller
    const update = (patch: Partial<UploadDraft>) => {
      if (!signal.aborted) change(id, patch)
    }
    transfers.set(id, controller)
    begin()
    try {
      const result = await transferUpload({ draft, file: files.get(id), signal, update }, t)
      update(result)
      if (result.reference) dropFile(id)
    } catch (error) {
      update({ status: 'uncertain', error: uploadFailureText(error, t('上传失败', '上傳失敗', 'Upload failed')) })
    } finally {
      if (transfers.get(id) === controller) transfers.delete(id)
      endIfDone()
    }
  }

  function upload(chosen: readonly File[], place: number, atOnce: number): void {
    const waiting = chosen.map((file) => newUploadDraft(file, place))
    keepFiles(
      waiting.map(({ request_id }) => request_id),
      chosen,
    )
    setDrafts([...drafts.value, ...waiting])
    const work = async () => {
      // A draft that has lost its file was removed.
      for (let next = waiting.shift(); next; next = waiting.shift()) {
        if (files.has(next.request_id)) await run(next.request_id)
      }
    }
    for (let workers = Math.min(atOnce, chosen.length); workers > 0; workers--) void work()
  }

  function remove(id: string): void {
    transfers.get(id)?.abort()
    dropFile(id)
    setDrafts(drafts.value.filter(({ request_id }) => request_id !== id))
  }

  return attachments
}

/** Of the message with these stored uploads, which may have moved to another conversation meanwhile. */
export function attachmentsOf(stored: readonly UploadDraft[]): Attachments {
  const ids = new Set(stored.map(({ request_id }) => request_id))
  const going = [...underway].find(({ drafts }) => drafts.value.some(({ request_id }) => ids.has(request_id)))
  return going ?? createAttachments(stored)
}
