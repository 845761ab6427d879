import { computed, reactive, shallowRef, watch } from 'vue'
import type { UploadDraft } from '@/renderer/research/conversation-engine/drafts/composer-draft'
import {
  DEFAULT_UPLOAD_LIMITS,
  deleteUpload,
  fetchUploadLimits,
} from '@/renderer/research/foundation/endpoints/upload-client'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { UploadLimits } from '@/renderer/research/foundation/records/uploads'
import { abortableDelay } from '@/renderer/research/foundation/requests/core'
import { useLatest } from '@/renderer/utils/use-latest'
import { attachmentsOf } from './attachments'
import { fitsLimits, isReferable, isUploadRefused, uploadFailureText } from './upload-rules'

export interface UploadDraftOptions {
  scopeKey(): string
  /** The drafts that are stored for the current scope. */
  stored(): readonly UploadDraft[] | undefined
  isBlocked(): boolean
  /** References in the message text. */
  referenceCount(): number
  /** In the message text. */
  caret(): number
  /** Stores a list with the message that is shown now, also when another one is shown by then. */
  reporter(): (drafts: readonly UploadDraft[], before: readonly UploadDraft[]) => void
  openPicker(): void
  notify(text: string): void
}

const SHORTEST_PAUSE_MS = 1000
const LONGEST_PAUSE_MS = 30_000

const isPending = ({ status }: UploadDraft) => status !== 'ready'

/** The files attached to a message, from their selection until the text refers to them. */
export function useUploadDrafts(options: UploadDraftOptions) {
  const { t } = useI18n()
  const latest = useLatest()
  const attachments = shallowRef(shown())
  const serviceLimits = shallowRef<UploadLimits>()
  let reselectTarget: UploadDraft | undefined

  const limits = computed(() => serviceLimits.value ?? DEFAULT_UPLOAD_LIMITS)
  const drafts = computed(() => attachments.value.drafts.value)
  const pending = computed(() => drafts.value.filter(isPending))
  /** In the workspace, but not in the text yet. */
  const saved = computed(() => drafts.value.filter((draft) => !isPending(draft)))
  const isReady = computed(() => serviceLimits.value !== undefined && !options.isBlocked())

  function shown() {
    const found = attachmentsOf(options.stored() ?? [])
    found.report = options.reporter()
    return found
  }

  function upload(chosen: readonly File[]): void {
    if (!isReady.value || chosen.length === 0) return
    if (!fitsLimits(chosen, options.referenceCount() + drafts.value.length, limits.value)) {
      return options.notify(
        t(
          '文件数量、大小或引用数量超出当前上传限制',
          '檔案數量、大小或引用數量超出目前的上傳限制',
          'The number or size of the files, or the number of references, exceeds the upload limits',
        ),
      )
    }
    const unnamable = chosen.find(({ name }) => !isReferable(name))
    if (unnamable) {
      return options.notify(
        t(
          `消息无法引用“${unnamable.name}”：文件名以“.”开头或含有特殊字符，请改名后再上传`,
          `訊息無法引用「${unnamable.name}」：檔名以「.」開頭或含有特殊字元，請改名後再上傳`,
          `A message cannot refer to “${unnamable.name}”: its name begins with a dot or holds special characters. Rename it first`,
        ),
      )
    }
    options.notify('')
    attachments.value.upload(chosen, options.caret(), limits.value.max_parallel)
  }

  /** File contents do not survive a reload, so only an upload that reached the service can go on by itself. */
  function restore(): void {
    const error = t(
      '请重新选择原文件以继续上传。',
      '請重新選擇原檔案以繼續上傳。',
      'Select the file again to continue.',
    )
    const { hasFile, run, change } = attachments.value
    for (const { request_id, upload_id } of pending.value) {
      if (hasFile(request_id)) continue
      if (upload_id) void run(request_id)
      else change(request_id, { status: 'reselect', error })
    }
  }

  async function start(): Promise<void> {
    restore()
    try {
      serviceLimits.value = await latest(readLimits)
    } catch (error) {
      options.notify(
        uploadFailureText(error, t('上传设置读取失败', '上傳設定讀取失敗', 'Could not read the upload settings')),
      )
    }
  }

  /** Without them nothing can be attached, so only a refusal ends the attempts. */
  async function readLimits(signal: AbortSignal): Promise<UploadLimits> {
    for (let pause = SHORTEST_PAUSE_MS; ; pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
      try {
        return await fetchUploadLimits(signal)
      } catch (error) {
        if (signal.aborted || isUploadRefused(error)) throw error
      }
      await abortableDelay(pause, signal)
    }
  }

  /** Opens the file picker, for new files or for the one that a draft has lost. */
  function choose(target?: UploadDraft): void {
    reselectTarget = target
    options.openPicker()
  }

  function onChosen(chosen: readonly File[]): void {
    const target = reselectTarget
    reselectTarget = undefined
    if (!target || chosen.length === 0) return upload(chosen)
    const [file] = chosen
    if (file.name !== target.name || file.size !== target.size) {
      return options.notify(
        t(
          '请选择与原文件名称和大小相同的文件。',
          '請選擇與原檔案名稱和大小相同的檔案。',
          'Select the file with the same name and size as the original.',
        ),
      )
    }
    attachments.value.keepFiles([target.request_id], [file])
    void attachments.value.run(target.request_id)
  }

  function retry(draft: UploadDraft): void {
    const { hasFile, run } = attachments.value
    if (hasFile(draft.request_id) || (draft.upload_id && draft.status !== 'reselect')) void run(draft.request_id)
    else choose(draft)
  }

  async function remove({ request_id: id, upload_id }: UploadDraft): Promise<void> {
    attachments.value.remove(id)
    try {
      if (upload_id) await deleteUpload(upload_id)
    } catch (error) {
      options.notify(uploadFailureText(error, t('取消失败', '取消失敗', 'Could not cancel the upload')))
    }
  }

  /** Files of a message that was left unsent earlier can join the one that is shown. */
  const haveJoined = (stored: readonly UploadDraft[] = []) =>
    stored.some(({ request_id: id }) => !drafts.value.some(({ request_id }) => request_id === id))

  watch([options.scopeKey, options.reporter, options.stored], ([key, report, stored], [keyBefore]) => {
    if (key === keyBefore && !haveJoined(stored)) {
      // The draft has become a conversation.
      attachments.value.report = report
      return
    }
    reselectTarget = undefined
    attachments.value = shown()
    restore()
  })

  /** The text has changed: the files keep their places in it. */
  function move(moved: (place: number) => number): void {
    const next = drafts.value.map((draft) => (draft.place ? { ...draft, place: moved(draft.place) } : draft))
    if (next.some(({ place }, at) => place !== drafts.value[at].place)) attachments.value.setDrafts(next)
  }

  /** The text refers to a saved file. Those that were chosen for the same place later come after its reference. */
  function forget(id: string, from: number, to: number): void {
    const at = drafts.value.findIndex(({ request_id }) => request_id === id)
    const later = drafts.value.slice(at + 1).map((draft) => (draft.place === from ? { ...draft, place: to } : draft))
    attachments.value.setDrafts([...drafts.value.slice(0, at), ...later])
  }

  return reactive({
    drafts,
    pending,
    saved,
    limits,
    isReady,
    start,
    upload,
    choose,
    onChosen,
    retry,
    remove,
    move,
    forget,
  })
}
