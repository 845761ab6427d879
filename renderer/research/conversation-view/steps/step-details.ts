/*
 * Turns the raw status, error code and detail of a timeline step into display text. Unknown codes
 * fall back to the raw status or a general message, so new values from the service still show
 * something. For a question step, each question is paired with its answer, looked up by question
 * id.
 */
import { textOf } from '@/renderer/research/conversation-engine/runs/values'
import { t } from '@/renderer/research/foundation/i18n'
import type { TimelineBlock, ToolDetail } from '@/renderer/research/foundation/records/conversation-run'
import type { PlainObject } from '@/renderer/research/foundation/records/plain-object'
import { listOf, isRecord } from '@/renderer/utils/values'

const STATUS_TEXTS = new Map([
  ['running', '进行中'],
  ['observed', '调用完成'],
  ['completed', '已完成'],
  ['failed', '失败'],
  ['cancelled', '已取消'],
  ['uncertain', '执行结果待确认'],
  ['waiting_user_input', '等待你的选择'],
  ['answered', '已确认意向'],
  ['suspended', '已挂起'],
])

const FETCH_ERRORS = new Map([
  ['fetch_failed', '网页读取失败，请检查网址后重试。'],
  ['empty_content', '网页未提取到可读取的正文。'],
  ['unavailable', '网页读取服务暂不可用，请稍后重试。'],
  ['invalid_input', '网页读取参数无效，请检查网址或字符数。'],
  ['invalid_context', '当前运行上下文不可用，请重新开始一轮。'],
  ['web_fetch_budget_exhausted', '本轮网页读取次数已达上限。'],
  ['web_fetch_budget_pending', '网页读取额度暂由已发出的请求占用，请等待这些结果后再继续。'],
])

export function stepStatusText({ status, duration_ms, detail }: TimelineBlock): string {
  // The loose null check also covers undefined but lets 0 through. 1234 ms gives "1.23 秒", and
  // exit code 0 is shown as well.
  const duration = duration_ms == null ? '' : ` · ${(duration_ms / 1000).toFixed(2)} 秒`
  const exit = detail?.exitCode == null ? '' : ` · 退出码 ${detail.exitCode}`
  return (STATUS_TEXTS.get(status) ?? status) + duration + exit
}

export const fetchErrorText = (code: string): string => FETCH_ERRORS.get(code) ?? '网页读取失败。'

/**
 * The character count is tested by type, so a page with 0 characters still lists it, while an
 * empty host or title is left out.
 */
export const fetchFacts = ({ host, title, content_chars }: ToolDetail): string[] => [
  ...(host ? [t('来源主机：', '來源主機：', 'Host: ') + host] : []),
  ...(title ? [t('标题：', '標題：', 'Title: ') + title] : []),
  ...(typeof content_chars === 'number' ? [t('正文字符数：', '正文字元數：', 'Characters: ') + content_chars] : []),
]

/** The questions that the agent asked in a step, with what the user chose. */
export function answeredQuestions({ kind, questions, answers, status }: ToolDetail) {
  // Details of other kinds give an empty list, so callers need no check of their own.
  if (kind !== 'user_input') return []
  return listOf(questions)
    .filter(isRecord)
    .map((question) => ({
      question: textOf(question.question) ?? '',
      answer: answerText(question, answers?.[String(question.id)]) || (status ?? ''),
    }))
}

/**
 * Gives an empty string when there is no usable answer; the caller then shows the status of the
 * step.
 */
function answerText(question: PlainObject, answer: unknown): string {
  if (!isRecord(answer)) return ''
  if (answer.skipped) return t('已跳过', '已略過', 'Skipped')
  const options = listOf(question.options).filter(isRecord)
  // An id without a matching option stands for itself. Ids "a" and "gone" with the custom text
  // "含今年" give "近一年、gone、含今年".
  const labels = listOf(answer.selected_option_ids).map((id) => options.find((option) => option.id === id)?.label ?? id)
  return [...labels, answer.custom_text]
    .map(textOf)
    .filter(Boolean)
    .join(t('、', '、', ', '))
}
