import { until } from '@vueuse/core'
import { onScopeDispose, shallowReactive, shallowRef, watch } from 'vue'
import type { ComposerHandle } from '@/renderer/research/composer/contract'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import type { ConversationMessage, QueuedMessage } from '@/renderer/research/foundation/records/sessions'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import type { ConversationSession } from '@/renderer/research/conversation-engine/session/contract'
import { createConversationPlace, followEnd } from '@/renderer/research/conversation-view/scrolling/conversation-place'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { notePress } from '@/renderer/utils/note-press'
import { keepLostTexts, type MessageEdit } from './lost-texts'
import { createInputFailures } from './rows/input-failures'
import { useOutgoing } from './use-outgoing'
import { canEditMessage, editableText, findResendMessage, isAtRest, isEditableInContext, lastTurn } from './page-rules'

export interface ConversationPageOptions {
  conversation: ConversationSession
  userId(): string | number | undefined
}

const NO_EDIT: MessageEdit = { editing: null, editText: '' }

/** Edits that were left open, by user and conversation. */
const leftEdits = new Map<string, MessageEdit>()

export type ConversationPageState = ReturnType<typeof useConversationPage>

/**
 * UI state of the conversation page. It outlives the view, so that an edit survives a visit to another page.
 */
export function useConversationPage({ conversation, userId }: ConversationPageOptions) {
  const { t } = useI18n()
  const failures = createInputFailures(() => String(userId() ?? ''))
  const outgoing = useOutgoing(conversation)

  const page = shallowReactive({
    /** Set while the view is mounted. */
    viewport: null as HTMLElement | null,
    composer: null as ComposerHandle | null,
    place: createConversationPlace(),
    /** Incremented to remount the composer. */
    composerRemounts: 0,
    ...NO_EDIT,
    retryingRunId: '',
    /** Why something could not be read that the user did not ask for. */
    readFailure: '',
    get outgoing() {
      return outgoing.value
    },
    /** Identifies the user and the composer's conversation or draft. */
    get scopeKey(): string {
      return `${userId() ?? ''}:${conversation.composerSessionId ?? conversation.draftId}`
    },
  })

  const textOf = (error: unknown): string =>
    resolveErrorMessage(
      error,
      t('操作未完成，请重试。', '操作未完成，請重試。', 'The action was not completed. Please try again.'),
    )

  function report(error: unknown): void {
    conversation.error = textOf(error)
  }

  /** Runs an action and shows its failure in the notice line, if its conversation is still open. */
  async function attempt(action: () => Promise<unknown>): Promise<void> {
    const { composerId } = conversation
    try {
      await action()
    } catch (error) {
      if (conversation.composerId === composerId) report(error)
    }
  }

  /** For a read that the user did not ask for: one that fails by chance is not worth a word. */
  async function attemptRead(read: () => Promise<unknown>): Promise<void> {
    const { composerId } = conversation
    const isOver = () => conversation.composerId !== composerId
    try {
      await read().catch(() => read())
    } catch (error) {
      if (isOver()) return
      page.readFailure = textOf(error)
      void readOnceBack(read, isOver)
    }
  }

  /** The conversation's next refresh shows that the service responds again. */
  async function readOnceBack(read: () => Promise<unknown>, isOver: () => boolean): Promise<void> {
    for (let isRead = false; !isRead;) {
      await until(() => conversation.session).changed({ flush: 'pre' })
      if (isOver()) return
      isRead = await read().then(
        () => true,
        () => false,
      )
    }
    if (!isOver()) page.readFailure = ''
  }

  // The line shows one failure, which is the newest.
  watch(
    () => conversation.connectionError,
    (failure) => {
      if (failure) conversation.error = ''
    },
    { flush: 'sync' },
  )
  watch(
    () => conversation.error || conversation.connectionError || page.scopeKey,
    () => (page.readFailure = ''),
    { flush: 'sync' },
  )

  const sentEdit = shallowRef<ConversationMessage | null>(null)

  const endEdit = () => void Object.assign(page, NO_EDIT)
  keepLostTexts(conversation, () => (page.editing === sentEdit.value ? NO_EDIT : page), endEdit)

  /** An edit waits in its conversation. One that is being sent is kept with its request. */
  function leaveEdit(scopeKey: string): void {
    const { editing, editText } = page
    if (editing && editing !== sentEdit.value) leftEdits.set(scopeKey, { editing, editText })
  }
  watch(
    () => page.scopeKey,
    (scopeKey, scopeBefore) => {
      leaveEdit(scopeBefore)
      Object.assign(page, leftEdits.get(scopeKey) ?? NO_EDIT)
      leftEdits.delete(scopeKey)
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => leaveEdit(page.scopeKey))
  // Opening a conversation shows its end, even if it is the one already shown.
  watch([() => page.scopeKey, () => page.composerRemounts], () => (page.place = createConversationPlace()), {
    flush: 'sync',
  })

  /** Shows the end of the conversation and follows it. */
  async function jumpToLatest(isWanted?: () => boolean): Promise<void> {
    const { place } = page
    if (conversation.hasNewer && !(await conversation.jumpLatest(isWanted))) return
    followEnd(place)
    if (page.place === place) page.viewport?.scrollTo({ top: page.viewport.scrollHeight, behavior: 'smooth' })
  }

  /** The same for whoever has just sent something, unless they read on before the latest turns have come. */
  function showEnd(): void {
    const { anchor } = page.place
    void jumpToLatest(() => page.place.anchor === anchor)
  }

  async function startMessageEdit(message: ConversationMessage): Promise<void> {
    if (!conversation.session || !canEditMessage(conversation, message)) return
    if (message.edit_capability_state === 'unverified' && !(await isConfirmed(message))) return
    page.editing = message
    page.editText = conversation.unsentEdit(message) ?? editableText(message)
  }

  /** Checks with the session's context whether the message is still editable. */
  async function isConfirmed(message: ConversationMessage): Promise<boolean> {
    const { scopeKey } = page
    const context = await conversation.contextAction('ensure')
    if (!context || page.scopeKey !== scopeKey || !canEditMessage(conversation, message)) return false
    conversation.context = context
    const isEditable = isEditableInContext(message, context)
    if (!isEditable) {
      conversation.error = t(
        '当前消息暂不可编辑，请刷新会话后重试。',
        '目前無法編輯此訊息，請重新整理對話後重試。',
        'This message cannot be edited right now. Refresh the conversation and try again.',
      )
    }
    return isEditable
  }

  const changeEdit = (text: string) => (page.editText = text)

  async function submitMessageEdit(): Promise<void> {
    const { editing, editText } = page
    if (!editing || editing === sentEdit.value) return
    sentEdit.value = editing
    const isSent = await conversation.edit(editing, editText)
    if (sentEdit.value === editing) sentEdit.value = null
    if (isSent && page.editing === editing) endEdit()
  }

  const resendMessageOf = (run: ConversationRun): ConversationMessage | undefined =>
    isAtRest(conversation) ? findResendMessage(run, conversation.messages, lastTurn(conversation.entries)) : undefined

  async function retryRun(run: ConversationRun): Promise<void> {
    const message = resendMessageOf(run)
    if (!message) return
    page.retryingRunId = run.id
    await conversation.edit(message, message.content, run)
    if (page.retryingRunId === run.id) page.retryingRunId = ''
  }

  async function editQueuedMessage(message: QueuedMessage): Promise<void> {
    if (conversation.draft.trim() === '') {
      const hasActed = notePress()
      if ((await conversation.editQueued(message)) && !hasActed()) page.composer?.focus()
      return
    }
    conversation.error = t(
      '请先处理当前草稿，再编辑排队消息。',
      '請先處理目前的草稿，再編輯排隊訊息。',
      'Finish the current draft before editing a queued message.',
    )
  }

  function closeNotice(): void {
    conversation.error = ''
    conversation.dismissConnectionError()
    page.readFailure = ''
  }

  return Object.assign(page, {
    failures,
    report,
    attempt,
    attemptRead,
    jumpToLatest,
    showEnd,
    startMessageEdit,
    changeEdit,
    submitMessageEdit,
    endEdit,
    resendMessageOf,
    retryRun,
    editQueuedMessage,
    closeNotice,
  })
}
