import type { MessageSnapshot } from '@/renderer/research/conversation-engine/session/contract'

export interface RecoverySituation {
  /** Restoring a message would overwrite the composer's content. */
  hasDraft: boolean
  sending: boolean
  /** It was the conversation's first message. */
  draftStart: boolean
  currentRunId?: string | null
}

/** What the user can do with a message that the service has not confirmed. */
export function recoveryOf(snapshot: MessageSnapshot, situation: RecoverySituation) {
  const { hasDraft, sending, draftStart, currentRunId } = situation
  const { delivery_mode, target_run_id } = snapshot
  const isTargetGone = delivery_mode === 'steer' && (!target_run_id || target_run_id !== currentRunId)
  return {
    heading: snapshot.status === 'uncertain' ? '发送状态待确认' : '消息发送失败',
    explanation: isTargetGone
      ? '原目标运行已结束或已切换，请核对会话后恢复原文另发。'
      : snapshot.error || '原消息仍保存在本会话中。',
    retry: isTargetGone ? '目标运行已结束' : '重试原发送',
    canRetry: !sending && !isTargetGone,
    restore: draftStart ? '首发待确认' : isTargetGone ? '恢复原文另发' : '恢复到输入框',
    canRestore: !hasDraft && !sending && !draftStart,
    restoreHint: draftStart
      ? '首发状态未确认，请重试原发送或新建会话另发'
      : hasDraft
        ? '输入框已有新内容，请先处理后再恢复'
        : undefined,
  }
}
