/*
 * Renames, deletes, pins and copies conversations through the callbacks in `props`. Renaming and
 * deleting first ask in a dialog; then each action goes through `run`, which marks its ids as
 * busy, clears older notices and turns a failure into a message. While `busyIds` has entries,
 * `run` refuses a further action. After unmounting, a running action goes on, but it no longer
 * touches the state or the notices.
 */
import { onUnmounted, reactive } from 'vue'
import type { ResearchSession } from '@/renderer/research/foundation/records/sessions'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { useDialogs, type FeedbackController } from '@/renderer/research/foundation/kit'
import { commandOn, tellUnseen } from '@/renderer/research/foundation/unseen-failure'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import type { SessionListProps } from '../contract'

/** Session actions, one at a time; errors are shown above the list. */
export function useSessionActions(
  props: Readonly<SessionListProps>,
  feedback: FeedbackController,
  onDialogOpenChange: (open: boolean) => void,
) {
  const { t } = useI18n()
  const dialogs = useDialogs()
  const state = reactive({
    /** The conversations that an action works on. */
    busyIds: [] as readonly string[],
    dialogOpen: false,
  })
  /** New titles that could not be saved, by session: the next prompt offers them again. */
  const unsavedTitles = new Map<string, string>()
  let isMounted = true

  onUnmounted(() => {
    isMounted = false
    // `withDialogOpen` reports nothing once the list is unmounted, so a dialog that is still open
    // has to be reported as closed here.
    if (state.dialogOpen) onDialogOpenChange(false)
  })

  /** Once the list has been left, only the failure of a named command is told. */
  async function run(ids: readonly string[], action: () => Promise<unknown>, command?: string): Promise<void> {
    if (state.busyIds.length > 0) return
    // Taken before the action starts, so that a login that ends meanwhile shows as aborted in the
    // catch block and the failure is not told.
    const login = loginSignal()
    state.busyIds = ids
    // The scope is fixed before the wait, so a failure is reported to the scope in which the
    // action began.
    const notices = feedback.forScope(feedback.scopeKey)
    notices.clear()
    try {
      await action()
    } catch (error) {
      const message = resolveErrorMessage(error)
      if (isMounted) notices.notify({ tone: 'error', message, eventKey: `session:${ids[0]}:${Date.now()}` })
      else if (command && !login.aborted) tellUnseen(command, error, message)
    }
    if (isMounted) state.busyIds = []
  }

  async function withDialogOpen<T>(ask: () => Promise<T>): Promise<T> {
    state.dialogOpen = true
    onDialogOpenChange(true)
    try {
      return await ask()
    } finally {
      state.dialogOpen = false
      if (isMounted) onDialogOpenChange(false)
    }
  }

  const titleOf = ({ title }: ResearchSession) => title || t('未命名会话', '未命名對話', 'Untitled conversation')

  async function rename({ id, title }: ResearchSession): Promise<void> {
    const entered = await withDialogOpen(() =>
      dialogs.prompt({
        title: t('重命名会话', '重新命名對話', 'Rename conversation'),
        defaultValue: unsavedTitles.get(id) ?? title,
        confirmLabel: t('保存', '儲存', 'Save'),
      }),
    )
    // Cancelling the prompt also forgets the unsaved title, so the prompt after that starts from
    // the saved one.
    unsavedTitles.delete(id)
    const next = entered?.trim()
    if (!next) return
    await run([id], async () => {
      // Set before the call and removed only after it succeeds. If saving “Notes” fails, the next
      // prompt starts with “Notes”.
      unsavedTitles.set(id, next)
      await props.onRename(id, next)
      unsavedTitles.delete(id)
    })
  }

  function deletion(sessions: readonly ResearchSession[], isBatch: boolean) {
    if (!isBatch) {
      const title = titleOf(sessions[0])
      return {
        title: t('删除会话', '刪除對話', 'Delete conversation'),
        description: t(
          `确定要删除“${title}”吗？此操作无法撤销。`,
          `確定要刪除「${title}」嗎？此操作無法復原。`,
          `Delete “${title}”? This cannot be undone.`,
        ),
      }
    }
    const count = sessions.length
    const noun = count === 1 ? 'conversation' : 'conversations'
    return {
      title: t('批量删除会话', '批次刪除對話', 'Delete selected conversations'),
      description: t(
        `确定删除选中的 ${count} 个会话吗？此操作无法撤销。`,
        `確定刪除選取的 ${count} 個對話嗎？此操作無法復原。`,
        `Delete ${count} selected ${noun}? This cannot be undone.`,
      ),
    }
  }

  /** True when all of them were deleted. */
  async function remove(sessions: readonly ResearchSession[], isBatch = false): Promise<boolean> {
    // An empty list has to stop here, because `deletion` reads the first session when it is not a
    // batch.
    if (sessions.length === 0 || state.busyIds.length > 0) return false
    const ids = sessions.map(({ id }) => id)
    const question = deletion(sessions, isBatch)
    const isConfirmed = await withDialogOpen(async () => {
      const isWanted = await dialogs.confirm({
        ...question,
        descriptionPlacement: 'body',
        className: 'session-delete-dialog',
        hideHeaderDivider: true,
        cancelVariant: 'secondary',
        danger: true,
        confirmLabel: t('删除', '刪除', 'Delete'),
      })
      // Asked only after the user has confirmed, since the answer may change while the dialog is
      // open. It still counts as part of the open dialog.
      return isWanted && props.mayDelete(ids)
    })
    if (!isConfirmed) return false
    // `run` swallows errors and returns nothing, so this count tells the outcome. Deletion goes
    // one by one and stops at the first failure: if the second of three fails, 2 are left, the
    // third is not tried and the result is false. The count also stays full when `run` refuses
    // because another action began during the dialog.
    let left = ids.length
    const deleteAll = async () => {
      for (const id of ids) {
        await props.onDelete(id)
        left--
      }
    }
    await run(ids, deleteAll, commandOn(question.title, isBatch ? '' : titleOf(sessions[0])))
    return left === 0
  }

  const pin = ({ id, pinned }: ResearchSession) => run([id], () => props.onPin(id, !pinned))
  const clone = ({ id }: ResearchSession) => run([id], () => props.onClone(id))

  return { state, titleOf, rename, remove, pin, clone }
}
