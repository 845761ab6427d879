/*
 * Turns a queued message and its queue into what a row shows: translated labels, and flags for the
 * actions that its status permits. The result is derived from the two arguments alone and keeps no
 * link to later changes, so it has to be computed again when the status or the active run changes.
 */
import type { QueuedMessage, SessionQueue } from '@/renderer/research/foundation/records/sessions'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import { runErrorMessage } from '@/renderer/research/foundation/messages/lookups'

/**
 * 'pending' has no entry, since statusText returns before it looks here.
 */
const STATUS_TEXTS: Record<string, TextTriple> = {
  waiting: ['等待发送', '等待傳送', 'Waiting'],
  dispatching: ['发送中', '傳送中', 'Sending'],
  delivering: ['投递中', '投遞中', 'Delivering'],
  accepted: ['已接收', '已接收', 'Accepted'],
  uncertain: ['状态待确认', '狀態待確認', 'Unconfirmed'],
  rejected: ['已拒绝', '已拒絕', 'Rejected'],
  applied: ['已插入', '已插入', 'Inserted'],
  dispatched: ['已派发', '已派發', 'Dispatched'],
  cancelled: ['已取消', '已取消', 'Cancelled'],
}

export interface QueueItem {
  message: QueuedMessage
  /** Why the service rejected it. */
  refusal?: string
  status?: string
  statusHint?: string
  /** The user can still edit or cancel it. */
  isOpen: boolean
  /** The service does not have it yet, so that nothing else needs to end first. */
  isWaiting: boolean
  /**
   * True only for a 'pending' message in 'queue' mode that the schedule did not create, while a
   * run is active. A 'waiting' one is open but cannot steer yet.
   */
  canSteer: boolean
  isScheduled: boolean
  isSteering: boolean
}

function statusText(status: string): string | undefined {
  if (status === 'pending') return undefined
  // An unknown status is shown as it is. Object.hasOwn keeps inherited names such as 'toString'
  // from passing as entries.
  return Object.hasOwn(STATUS_TEXTS, status) ? useI18n().t(...STATUS_TEXTS[status]) : status
}

function statusHint({ status, error_code }: QueuedMessage): string | undefined {
  const { t } = useI18n()
  // Checked before the status, so that a rejected message with this code also gets a hint; a
  // rejection for another reason has only its refusal.
  if (error_code === 'session_path_changed') {
    return t(
      '会话路径已变化，请取消此条后重新发送',
      '對話路徑已變更，請取消此則後重新傳送',
      'The conversation has changed. Cancel this message and send it again',
    )
  }
  if (status === 'uncertain') {
    return t(
      '服务端状态尚未确认，请等待队列轮询结果',
      '伺服器狀態尚未確認，請等待佇列更新',
      'The server has not confirmed it yet. Wait for the queue to update',
    )
  }
}

/** Label and actions of one queued message. */
export function queueItem(message: QueuedMessage, { active_run_id }: SessionQueue): QueueItem {
  const { status, error_code, delivery_mode, source } = message
  const isScheduled = source === 'schedule'
  return {
    message,
    refusal: status === 'rejected' && error_code ? runErrorMessage(error_code) : undefined,
    status: statusText(status),
    statusHint: statusHint(message),
    isOpen: ['waiting', 'pending', 'rejected'].includes(status),
    isWaiting: status === 'waiting',
    canSteer: status === 'pending' && delivery_mode === 'queue' && !isScheduled && Boolean(active_run_id),
    isScheduled,
    isSteering: delivery_mode === 'steer',
  }
}
