/*
 * Holds the state of a message while it is written and decides what may be inserted and what
 * sending does. The text lives outside: it is read from the editor, or from `props.value` while
 * there is none, and changes go back by the same two ways. Uploads run beside it in
 * `useUploadDrafts`; once saved, they wait until the text may change, become links in it and are
 * forgotten. `send` looks for a refusal or a command first and submits a message only when
 * `isComplete` holds.
 */
import { computed, nextTick, shallowRef, watch, type Ref } from 'vue'
import type { InlineReference } from '@/renderer/research/conversation-engine/references/inline-reference'
import type { UploadDraft } from '@/renderer/research/conversation-engine/drafts/composer-draft'
import {
  collectReferences,
  insertReferences,
  type ReferenceInsertion,
  type TextRange,
} from '@/renderer/research/conversation-engine/references/message-references'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { ComposerProps } from './contract'
import type { ReferenceEditor } from './editor/editor-snapshot'
import { NO_MODEL, referenceCount, referenceLimitNotice, referencesImage, sendIntent } from './send-rules'
import { isCommandAvailable, type SlashCommand } from './slash-commands'
import { useUploadDrafts } from './uploads/use-upload-drafts'

export type MessageDraft = ReturnType<typeof useMessageDraft>

/** Attachments keep it when their composer has gone. Made inside the composer, it would keep all of that in memory. */
const reporterTo =
  ({ uploadScope, onUploadsChange }: ComposerProps) =>
  (drafts: readonly UploadDraft[], before: readonly UploadDraft[]) =>
    uploadScope && onUploadsChange?.(uploadScope, drafts, before)

/** The message being written: its references and uploads, and whether and how it can be sent. */
export function useMessageDraft(
  props: ComposerProps,
  editor: Readonly<Ref<ReferenceEditor | null>>,
  openPicker: () => void,
) {
  const { t } = useI18n()
  const notice = shallowRef('')
  const isComposing = shallowRef(false)
  const isBlocked = computed(() => Boolean(props.disabled || props.messageBlocked))
  const isHeld = computed(() => isBlocked.value || Boolean(props.operationBusy))
  const model = computed(() => props.models.find(({ id }) => id === props.config.model_id))
  // Reads the editor at the moment of the call, while the computed flags below follow
  // `props.value`.
  const currentText = () => editor.value?.read().text ?? props.value
  const caret = () => editor.value?.read().caret ?? props.value.length

  const uploads = useUploadDrafts({
    scopeKey: () => props.scopeKey,
    stored: () => props.uploads,
    isBlocked: () => isBlocked.value,
    referenceCount: () => referenceCount(currentText()),
    caret,
    // The props are taken apart when this is called, so a reporter stays with the upload scope of
    // that moment.
    reporter: () => reporterTo(props),
    openPicker,
    notify: (text) => (notice.value = text),
  })

  // Uploads count as the references they will become. With a limit of 10, 8 links and 2 uploads
  // still pass; one more of either is refused.
  const exceedsLimit = (text: string) => referenceCount(text) + uploads.drafts.length > uploads.limits.max_references
  const isOverLimit = computed(() => exceedsLimit(props.value))
  // Also true when the chosen id matches no model, or the model lists no modalities.
  const needsImageModel = computed(
    () => referencesImage(props.value) && !model.value?.input_modalities?.includes('image'),
  )
  // An upload that stays in the drafts holds the message back, whatever its status.
  const isComplete = computed(
    () => uploads.drafts.length === 0 && !isOverLimit.value && !needsImageModel.value && props.value.trim() !== '',
  )

  const warning = computed(() => {
    if (needsImageModel.value) {
      return t(
        '当前模型仅支持文本，请切换到多模态模型后分析图片。',
        '目前模型僅支援文字，請切換至多模態模型後再分析圖片。',
        'This model reads text only. Switch to a multimodal model to analyze images.',
      )
    }
    return isOverLimit.value ? t(...referenceLimitNotice(uploads.limits.max_references)) + t('。', '。', '.') : ''
  })

  /** Undefined when the limit refuses it or there is nothing to insert. */
  function insert(references: readonly InlineReference[], range: TextRange): ReferenceInsertion | undefined {
    // The limit is tested on the text as it would be afterwards, so links inside the replaced
    // range no longer count.
    const insertion = insertReferences(currentText(), range, references)
    if (exceedsLimit(insertion.text)) {
      notice.value = t(...referenceLimitNotice(uploads.limits.max_references))
      return undefined
    }
    if (insertion.insert === '') return undefined
    if (editor.value) editor.value.replace(insertion.from, insertion.to, insertion.insert)
    else props.onChange(insertion.text)
    return insertion
  }

  function addReferences(references: readonly InlineReference[]): boolean {
    if (props.disabled || isComposing.value) return false
    // An empty range at the caret inserts without overwriting anything.
    const at = caret()
    if (!insert(references, { from: at, to: at })) return false
    void nextTick(() => editor.value?.focus())
    return true
  }

  // A composition left open in the previous scope would otherwise keep references and saved
  // uploads out of the new one.
  watch(
    () => props.scopeKey,
    () => (isComposing.value = false),
  )

  /** Saved uploads wait in the stored list while the text cannot be changed, so that no attachment goes missing. */
  function placeSavedUploads(): void {
    if (isBlocked.value || isComposing.value || !editor.value) return
    // The loop relies on `forget` taking the entry out of `uploads.saved`; an entry that stayed
    // would be placed again without end.
    while (uploads.saved.length > 0) placeUpload(uploads.saved[0], editor.value)
  }

  function placeUpload({ request_id, name, reference, place }: UploadDraft, { read, add }: ReferenceEditor): void {
    // Read anew for each upload, because the one before may have changed the text.
    const { text } = read()
    const isHeld = collectReferences(text).workspaceReferences.some(({ path }) => path === reference?.path)
    const at = place ?? text.length
    // A file that the text already links to gets no second link, but its upload is still
    // forgotten.
    const links = reference && !isHeld ? [{ ...reference, label: name }] : []
    const { from, insert } = insertReferences(text, { from: at, to: at }, links)
    if (insert !== '') add(from, insert)
    uploads.forget(request_id, from, from + insert.length)
  }
  // Any of these four can end the wait. The flush comes after rendering, when the editor ref is up
  // to date.
  watch([() => uploads.saved, editor, isBlocked, isComposing], placeSavedUploads, { flush: 'post' })

  const isAvailable = (command: SlashCommand) => isCommandAvailable(command, props, model.value !== undefined)

  function send(): void {
    if (isHeld.value) return
    notice.value = ''
    // In edit mode a text that looks like a command is treated as an ordinary message.
    const intent = props.editMode ? undefined : sendIntent(props.value)
    if (intent?.kind === 'refusal') {
      notice.value = t(...intent.notice)
    } else if (intent?.kind === 'command') {
      const { command } = intent
      // The text is left as it is, so the command can be sent again once the uploads are done.
      if (props.commandsDisabled || uploads.pending.length > 0) return
      if (command === '/clone' && !isAvailable(command)) return
      // The text stays for "/clone", whose references carry over.
      if (command !== '/clone') props.onChange('')
      props.onCommand?.(command)
    } else if (isComplete.value) {
      if (model.value) props.onSubmit()
      else notice.value = t(...NO_MODEL)
    }
  }

  return {
    notice,
    warning,
    model,
    uploads,
    isComposing,
    isBlocked,
    isHeld,
    isOverLimit,
    isComplete,
    insert,
    addReferences,
    isAvailable,
    send,
  }
}
