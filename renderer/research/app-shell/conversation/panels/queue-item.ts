import type { QueuedMessage, SessionQueue } from '@/renderer/research/foundation/records/sessions'
import { runErrorMessage } from '@/renderer/research/foundation/messages/lookups'

const STATUS_TEXTS: Record<string, string> = {
  dispatching: '发送中',
  delivering: '投递中',
  accepted: '已接收',
  uncertain: '状态待确认',
  rejected: '已拒绝',
  applied: '已插入',
  dispatched: '已派发',
  cancelled: '已取消',
}

export interface QueueItem {
  message: QueuedMessage
  /** Why the service rejected it. */
  refusal?: string
  status?: string
  statusHint?: string
  /** The user can still edit or cancel it. */
  isOpen: boolean
  canSteer: boolean
  isScheduled: boolean
  isSteering: boolean
}

/** Label and actions of one queued message. */
export function queueItem(message: QueuedMessage, { active_run_id }: SessionQueue): QueueItem {
  const { status, error_code, delivery_mode, source } = message
  const isScheduled = source === 'schedule'
  return {
    message,
    refusal: status === 'rejected' && error_code ? runErrorMessage(error_code) : undefined,
    status: status === 'pending' ? undefined : Object.hasOwn(STATUS_TEXTS, status) ? STATUS_TEXTS[status] : status,
    statusHint:
      error_code === 'session_path_changed'
        ? '会话路径已变化，请取消此条后重新发送'
        : status === 'uncertain'
          ? '服务端状态尚未确认，请等待队列轮询结果'
          : undefined,
    isOpen: status === 'pending' || status === 'rejected',
    canSteer: status === 'pending' && delivery_mode === 'queue' && !isScheduled && Boolean(active_run_id),
    isScheduled,
    isSteering: delivery_mode === 'steer',
  }
}
