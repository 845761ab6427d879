/*
 * Works out from one unsent message and its surroundings which buttons it gets, whether they are
 * enabled and which words explain that. The status, delivery mode and queue origin are first
 * reduced to a few flags, which the inner functions and the returned object share. Several flags
 * can hold at once, so the order of the checks in those functions decides which text wins. Nothing
 * is sent or changed here.
 */
import { waitsForFirst } from '@/renderer/research/conversation-engine/session/messages/message-rules'
import type { MessageSnapshot } from '@/renderer/research/conversation-engine/session/contract'
import { useI18n } from '@/renderer/research/foundation/i18n'

export interface RecoverySituation {
  /** All unsent messages of the conversation. */
  snapshots: readonly MessageSnapshot[]
  /** Restoring a message would overwrite the composer's content. */
  hasDraft: boolean
  /**
   * Disables both retrying and restoring while it is true.
   */
  sending: boolean
  /** The conversation has not begun. */
  draftStart: boolean
  currentRunId?: string | null
}

/** What the user can do with a message that the service has not confirmed. */
export function recoveryOf(snapshot: MessageSnapshot, situation: RecoverySituation) {
  const { t } = useI18n()
  const { snapshots, hasDraft, sending, draftStart, currentRunId } = situation
  const { delivery_mode, target_run_id, status, displaced } = snapshot
  const isTakenBack = snapshot.queue_id !== undefined
  /** The agent may have begun with it. */
  const isTakingBack = isTakenBack && status === 'uncertain'
  // A message taken back from the queue no longer depends on a run, even if it was meant to steer
  // one.
  const isForRun = delivery_mode === 'steer' && !isTakenBack
  // A missing target counts as gone too. With target 'r1' and current run 'r2' or null, retrying
  // is disabled, while restoring stays possible.
  const isTargetGone = isForRun && (!target_run_id || target_run_id !== currentRunId)
  /** The service may have started the conversation with it. One that was refused can be corrected. */
  const isStartUnconfirmed = draftStart && status !== 'failed'
  // Applies only before the conversation has begun: of two unsent messages, the second must wait,
  // or it would open the conversation in place of the first.
  const isHeldBack = draftStart && waitsForFirst(snapshot, snapshots)

  function heading(): string {
    // Comes first, because a message that is being taken back may turn out to be still in the
    // queue or already in use.
    if (status === 'uncertain') return t('发送状态待确认', '傳送狀態待確認', 'Sending not confirmed')
    if (isTakenBack) return t('已从队列取回', '已從佇列取回', 'Taken back from the queue')
    if (displaced) return t('尚未发送', '尚未傳送', 'Not sent yet')
    return t('消息发送失败', '訊息傳送失敗', 'Message not sent')
  }

  function explanation(): string {
    if (isTakingBack) {
      return t(
        '正在确认这条消息是否已开始处理。',
        '正在確認這則訊息是否已開始處理。',
        'Checking whether the agent has begun with this message.',
      )
    }
    if (isTargetGone) {
      return t(
        '原目标运行已结束或已切换，请核对会话后恢复原文另发。',
        '原目標執行已結束或已切換，請核對對話後恢復原文另行傳送。',
        'The run it was meant for has ended. Check the conversation, then restore the text and send it again.',
      )
    }
    return (
      snapshot.error ||
      t('原消息仍保存在本会话中。', '原訊息仍保存在此對話中。', 'The message is still kept in this conversation.')
    )
  }

  function retryLabel(): string | undefined {
    // canRetry can still be true for these; the missing label is what removes the button.
    if (isTakenBack || displaced) return undefined
    return isTargetGone
      ? t('目标运行已结束', '目標執行已結束', 'Its run has ended')
      : t('重试原发送', '重試原傳送', 'Retry sending')
  }

  function restoreLabel(): string | undefined {
    if (isTakingBack) return undefined
    // Precedes the ended target, because an unconfirmed start disables restoring and an ended
    // target does not.
    if (isStartUnconfirmed) return t('首发待确认', '首則訊息待確認', 'First message unconfirmed')
    if (isTargetGone) return t('恢复原文另发', '恢復原文另行傳送', 'Restore to send again')
    return t('恢复到输入框', '恢復至輸入框', 'Restore to composer')
  }

  function restoreHint(): string | undefined {
    // Precedes the draft, since emptying the composer would not enable restoring in this case.
    if (isStartUnconfirmed) {
      return t(
        '首发状态未确认，请重试原发送或新建会话另发',
        '首則訊息狀態未確認，請重試原傳送或新增對話另行傳送',
        'The first message is unconfirmed. Retry it, or send it in a new conversation',
      )
    }
    if (hasDraft) {
      return t(
        '输入框已有新内容，请先处理后再恢复',
        '輸入框已有新內容，請先處理後再恢復',
        'The composer is not empty. Send or clear it first',
      )
    }
  }

  return {
    heading: heading(),
    hasFailed: status === 'failed' && !isTakenBack && !displaced,
    explanation: explanation(),
    /** Without a label there is no such button. */
    retry: retryLabel(),
    canRetry: !sending && !isTargetGone && !isHeldBack,
    retryHint: isHeldBack
      ? t('请先重试首条消息', '請先重試首則訊息', 'Retry the first message before this one')
      : undefined,
    restore: restoreLabel(),
    canRestore: !hasDraft && !sending && !isStartUnconfirmed,
    restoreHint: restoreHint(),
  }
}
