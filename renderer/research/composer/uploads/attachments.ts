import { shallowRef } from 'vue'
import type { UploadDraft } from '@/renderer/research/conversation-engine/drafts/composer-draft'
import { ifForgotten } from '@/renderer/research/foundation/endpoints/upload-client'
import { copyFiles, type FileCopy } from '@/renderer/research/foundation/file-copies'
import { t } from '@/renderer/research/foundation/i18n'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { transferUpload } from './transfer-upload'
import { newUploadDraft, uploadFailureText } from './upload-rules'

export type Attachments = ReturnType<typeof createAttachments>

/** Those with files in memory or on their way. */
const underway = new Set<Attachments>()
/** By the request ids of their drafts, which may join another message meanwhile. */
const files = new Map<string, FileCopy>()
const transfers = new Map<string, AbortController>()

const holderOf = (id: string): Attachments | undefined =>
  [...underway].find(({ drafts }) => drafts.value.some(({ request_id }) => request_id === id))

/** The files attached to one message. They travel on while another message is shown, until the user signs out. */
function createAttachments() {
  const drafts = shallowRef<readonly UploadDraft[]>([])
  const attachments = {
    drafts,
    /** Stores the list with its message. */
    report: (_: readonly UploadDraft[], _before: readonly UploadDraft[]): void => {},
    setDrafts,
    change,
    run,
    upload,
    remove,
    take,
    endIfDone,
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
    for (const { request_id } of drafts.value) {
      transfers.get(request_id)?.abort()
      files.delete(request_id)
    }
    endIfDone()
  }

  function endIfDone(): void {
    if (drafts.value.some(({ request_id }) => files.has(request_id) || transfers.has(request_id))) return
    underway.delete(attachments)
    login.removeEventListener('abort', end)
  }

  function setDrafts(next: readonly UploadDraft[]): void {
    const before = drafts.value
    drafts.value = next
    attachments.report(next, before)
  }

  function change(id: string, patch: Partial<UploadDraft>): void {
    setDrafts(drafts.value.map((draft) => (draft.request_id === id ? { ...draft, ...patch } : draft)))
  }

  function keepFiles(ids: readonly string[], chosen: readonly File[]): void {
    copyFiles(chosen).forEach((copy, at) => files.set(ids[at], copy))
    begin()
  }

  async function run(id: string): Promise<void> {
    const draft = drafts.value.find(({ request_id }) => request_id === id)
    if (!draft || transfers.has(id) || login.aborted) return
    const controller = new AbortController()
    const { signal } = controller
    const update = (patch: Partial<UploadDraft>) => {
      if (!signal.aborted) holderOf(id)?.change(id, patch)
    }
    transfers.set(id, controller)
    begin()
    try {
      const transfer = (from: UploadDraft) => transferUpload({ draft: from, file: files.get(id), signal, update }, t)
      const result = await transfer(draft).catch(ifForgotten(() => transfer({ ...draft, upload_id: undefined })))
      update(result)
      if (result.reference) files.delete(id)
    } catch (error) {
      update({ status: 'uncertain', error: uploadFailureText(error, t('上传失败', '上傳失敗', 'Upload failed')) })
    } finally {
      if (transfers.get(id) === controller) transfers.delete(id)
      holderOf(id)?.endIfDone()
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
        if (files.has(next.request_id)) await holderOf(next.request_id)?.run(next.request_id)
      }
    }
    for (let workers = Math.min(atOnce, chosen.length); workers > 0; workers--) void work()
  }

  function remove(id: string): void {
    transfers.get(id)?.abort()
    transfers.delete(id)
    files.delete(id)
    setDrafts(drafts.value.filter(({ request_id }) => request_id !== id))
    endIfDone()
  }

  /** These have joined the message, which is stored with them already. */
  function take(joined: readonly UploadDraft[]): void {
    const isNew = ({ request_id: id }: UploadDraft) => !drafts.value.some(({ request_id }) => request_id === id)
    drafts.value = [...drafts.value, ...joined.filter(isNew)]
  }

  return attachments
}

/** Of the message with these stored uploads, which may have come from several messages meanwhile. */
export function attachmentsOf(stored: readonly UploadDraft[]): Attachments {
  const holders = new Set(stored.flatMap(({ request_id }) => holderOf(request_id) ?? []))
  const [going = createAttachments(), ...others] = holders
  for (const other of others) {
    going.take(other.drafts.value)
    other.drafts.value = []
    other.endIfDone()
  }
  going.take(stored)
  return going
}
