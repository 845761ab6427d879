/*
 * Pins the wording of rules, run results, channel targets and occurrences, and the condition for
 * retrying a delivery. Each row names just the fields that matter; the test body supplies defaults
 * and spreads the row last, so that its fields win.
 */
import { expect, test } from 'vitest'
import type { Translate } from '@/renderer/research/foundation/i18n'
import type {
  ChannelTarget,
  OccurrenceDelivery,
  Schedule,
  ScheduleOccurrence,
} from '@/renderer/research/foundation/records/schedules'
import { describeChannelTarget } from './channel-targets'
import { explainOccurrence, isDeliveryRetryable, occurrenceStatus, statusLabel } from './history/occurrence-texts'
import { describeScheduleRule, runResultNotice } from './list/schedule-texts'

/**
 * Returns the first of the three texts, so the expected strings are the Simplified Chinese ones.
 */
const t: Translate = (zhCN) => zhCN

// The cron rows count days from Monday as 0, which makes 0-4 the working week. A rule bound to a
// day of the month fits no preset and is shown as written. In the last row 15:00 UTC is already
// midnight of the next day in Tokyo, nine hours ahead.
test.each<[Partial<Schedule>, string]>([
  [{ cron: '30 9 * * 0-4' }, '工作日 09:30 · Asia/Tokyo'],
  [{ cron: '0 8 * * 2' }, '每周三 08:00 · Asia/Tokyo'],
  [{ cron: '0 8 * * 7' }, '每周 08:00 · Asia/Tokyo'],
  [{ cron: '0 8 1 * *' }, '自定义规则 · 0 8 1 * * · Asia/Tokyo'],
  [{ kind: 'interval', interval_seconds: 90 }, '按间隔重复 · 每 90 秒 · Asia/Tokyo'],
  [{ kind: 'interval', interval_seconds: 3660 }, '按间隔重复 · 每 61 分钟 · Asia/Tokyo'],
  [{ kind: 'interval', interval_seconds: 172_800 }, '按间隔重复 · 每 2 天 · Asia/Tokyo'],
  [{ kind: 'date', run_at: '2027-01-01T15:00:00Z' }, '单次执行 · 开始于 2027年1月2日 00:00 · Asia/Tokyo'],
])('the rule %j reads %s', (rule, text) => {
  expect(describeScheduleRule({ kind: 'cron', timezone: 'Asia/Tokyo', ...rule } as Schedule, 'zh-CN', t)).toBe(text)
})

// A raw "TypeError: x" must give way to the fallback sentence, while a readable reason is shown as
// it is.
test.each([
  [{ status: 'failed', error: 'TypeError: x' }, 'error', '立即运行失败，请检查任务状态后重试。'],
  [{ status: 'skipped', reason: '上一次执行尚未结束。' }, 'info', '上一次执行尚未结束。'],
  [{ status: 'queued' }, 'info', '立即运行请求已排队，等待处理。'],
  [{ status: 'submitted' }, 'success', '立即运行请求已受理。'],
])('the run result %j is a notice of tone %s', (result, tone, message) => {
  expect(runResultNotice(result, t)).toEqual({ tone, message })
})

// A missing binding outranks the push state, and needed pairing outranks the plain "not bound". A
// reason counts only when the channel is blocked, and one like "token=abc" is replaced by a
// general text.
test.each<[Partial<ChannelTarget>, string]>([
  [{ bound: false, requires_pairing: true }, '需要完成身份配对'],
  [{ bound: false, push_state: 'ready' }, '未绑定'],
  [{ push_state: 'can_attempt', reason: '旧的原因。' }, '可投递'],
  [{ push_state: 'blocked', reason: '机器人已被停用。' }, '机器人已被停用。'],
  [{ push_state: 'blocked', reason: 'token=abc' }, '暂不可投递'],
])('the channel %j reads %s', (target, text) => {
  expect(describeChannelTarget({ provider: 'feishu', bound: true, ...target }, t)).toBe(text)
})

// The first row has two contradicting run states, of which run_status wins. The third has two
// errors, of which the run's wins. The last makes sure that a status named like an inherited
// property is shown as plain text.
test.each<[Partial<ScheduleOccurrence>, label: string, explanation: string]>([
  [{ status: 'done', run_status: 'completed', run: { status: 'failed' } }, '已完成', ''],
  [{ status: 'done', run: { status: 'running' } }, '待确认', ''],
  [
    { status: 'done', run: { status: 'failed', error: '余额不足。' }, error: '其他' },
    '执行失败',
    '失败原因：余额不足。',
  ],
  [{ status: 'skipped' }, '已跳过', '跳过原因：本次执行未提交。'],
  [{ status: 'constructor' }, 'constructor', ''],
])('the occurrence %j reads %s', (fields, label, explanation) => {
  const occurrence = { id: 'o', schedule_id: 's', deliveries: [], ...fields }
  // explainOccurrence gets the raw occurrence because it works out the status itself; statusLabel
  // needs it worked out beforehand.
  expect({
    statusLabel: statusLabel(occurrenceStatus(occurrence), t),
    explainOccurrence: explainOccurrence(occurrence, t),
  }).toEqual({ statusLabel: label, explainOccurrence: explanation })
})

// The third and fourth rows fail on the execution alone: one run is unfinished, the other has no
// run id.
test.each<[Partial<OccurrenceDelivery>, boolean]>([
  [{ status: 'failed' }, true],
  [{ status: 'unknown', run_id: 'r', execution_status: 'completed' }, true],
  [{ status: 'failed', run_id: 'r', execution_status: 'running' }, false],
  [{ status: 'failed', execution_status: 'completed' }, false],
  [{ status: 'delivered' }, false],
])('the delivery %j can be retried: %s', (delivery, expected) => {
  expect(isDeliveryRetryable({ provider: 'feishu', ...delivery })).toBe(expected)
})
