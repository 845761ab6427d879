/*
 * Turns the status fields of an occurrence and its deliveries into the words and tones that a
 * history shows. occurrenceStatus reduces an occurrence to one status; explainOccurrence starts
 * from that result, and the label and tone lookups accept it like any other status string. Error
 * texts go through resolveErrorMessage with a fallback sentence. Nothing here keeps state, and the
 * translator is passed in with each call.
 */
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type { OccurrenceDelivery, ScheduleOccurrence } from '@/renderer/research/foundation/records/schedules'
import { ownEntry } from '@/renderer/utils/values'
import { channelProviderLabel, conversationLabel } from '../channel-targets'

const scheduleStatusLabels = (t: Translate): Record<string, string> => ({
  done: t('待确认', '待確認', 'Awaiting confirmation'),
  completed: t('已完成', '已完成', 'Completed'),
  submitted: t('已提交', '已提交', 'Submitted'),
  pending: t('待处理', '待處理', 'Pending'),
  submitting: t('待处理', '待處理', 'Pending'),
  running: t('处理中', '處理中', 'In progress'),
  failed: t('执行失败', '執行失敗', 'Failed'),
  skipped: t('已跳过', '已略過', 'Skipped'),
  cancelled: t('已取消', '已取消', 'Cancelled'),
  delivered: t('已送达', '已送達', 'Delivered'),
  queued: t('已排队', '已排隊', 'Queued'),
  unavailable: t('不可用', '無法使用', 'Unavailable'),
  waiting_for_input: t('待处理', '待處理', 'Pending'),
  retry: t('等待重试', '等待重試', 'Waiting to retry'),
  retryable: t('可重试', '可重試', 'Retry available'),
  error: t('失败', '失敗', 'Error'),
  sent: t('平台已接受', '平台已接受', 'Accepted by platform'),
  unknown: t('待确认', '待確認', 'Unknown'),
  partial: t('部分完成', '部分完成', 'Partially complete'),
  none: t('未投递', '未投遞', 'Not delivered'),
})

const STATUS_TONES: Record<string, 'ok' | 'info' | 'warn' | 'danger'> = {
  completed: 'ok',
  delivered: 'ok',
  sent: 'ok',
  running: 'info',
  partial: 'warn',
  unknown: 'warn',
  unavailable: 'warn',
  failed: 'danger',
  error: 'danger',
}

type Status = string | null | undefined

/**
 * A status without a label is shown as it came; null, undefined and an empty string become a dash.
 * The lookup must see own keys only: the status "constructor" reads "constructor" and does not
 * pick up the inherited function.
 */
export const statusLabel = (status: Status, t: Translate): string =>
  ownEntry(scheduleStatusLabels(t), status) ?? (status || '—')

/**
 * Statuses missing from the table, such as pending, skipped or cancelled, are 'idle'.
 */
export const statusTone = (status: Status) => ownEntry(STATUS_TONES, status) ?? 'idle'

const isRunOutcome = (status: Status) => ['completed', 'failed', 'cancelled'].includes(status ?? '')

export function occurrenceStatus({ status, run_status, run }: ScheduleOccurrence): Status {
  if (status === 'waiting_for_input') return 'pending'
  // Only "done" is looked into further; other statuses, such as skipped or partial, pass through
  // unchanged.
  if (status !== 'done') return status
  // run_status wins over the status in run, and an empty run_status also falls through to it. A
  // done occurrence whose run still says "running" has no outcome yet and becomes 'unknown'.
  const outcome = run_status || run?.status
  return isRunOutcome(outcome) ? outcome : 'unknown'
}

const isRetryableDeliveryStatus = (status: Status) => ['failed', 'unknown', 'unavailable'].includes(status ?? '')

/**
 * A delivery with an execution status also needs a run id and a finished run: failed with
 * execution "running" cannot be retried, nor can failed with execution "completed" but no run id.
 */
export const isDeliveryRetryable = ({ status, execution_status, run_id }: OccurrenceDelivery): boolean =>
  isRetryableDeliveryStatus(status) && (!execution_status || (!!run_id && isRunOutcome(execution_status)))

export function describeExecutionLocation(deliveries: OccurrenceDelivery[], hasIm: boolean, t: Translate): string {
  if (deliveries.length === 0) return conversationLabel(t)
  // The set names a provider once, however many deliveries went through it.
  const labels = new Set(deliveries.map(({ provider }) => channelProviderLabel(provider, t) ?? ''))
  return `${hasIm ? 'IM' : t('历史 IM', '歷史 IM', 'Past IM')} · ${[...labels].join(', ')}`
}

/** Why the run was skipped, failed or is incomplete; empty for other states. */
export function explainOccurrence(occurrence: ScheduleOccurrence, t: Translate): string {
  const { skip_reason, reason, error, run } = occurrence
  const status = occurrenceStatus(occurrence)
  if (status === 'skipped') {
    const fallback = t('本次执行未提交。', '本次執行未提交。', 'This run was not submitted.')
    return (
      t('跳过原因：', '略過原因：', 'Skip reason: ') + resolveErrorMessage(skip_reason || reason || error, fallback)
    )
  }
  // The run's own error comes before the occurrence's reason and error. A failed occurrence with
  // none of the three gets no explanation.
  const failure = run?.error || reason || error
  if (status === 'failed' && failure) {
    const fallback = t(
      '执行失败，请查看执行记录详情。',
      '執行失敗，請查看執行記錄詳細資訊。',
      'Execution failed. See the run details.',
    )
    return t('失败原因：', '失敗原因：', 'Failure reason: ') + resolveErrorMessage(failure, fallback)
  }
  // Partial can only be the occurrence's own status here, because a done one yields completed,
  // failed, cancelled or unknown.
  if (status !== 'partial') return ''
  return t(
    '部分渠道已完成，具体执行与投递状态见下方。',
    '部分頻道已完成，詳細執行與投遞狀態如下。',
    'Some channels completed. See below for each run and delivery status.',
  )
}

export function deliveryFailure({ execution_error, error }: OccurrenceDelivery, t: Translate): string {
  // The execution error takes precedence. With neither error the result is empty, so the fallback
  // sentence never appears for a delivery without a failure.
  const failure = execution_error || error
  const fallback = t(
    '渠道执行失败，请查看关联会话。',
    '頻道執行失敗，請查看相關對話。',
    'Channel execution failed. Check the linked conversation.',
  )
  return failure ? resolveErrorMessage(failure, fallback) : ''
}
