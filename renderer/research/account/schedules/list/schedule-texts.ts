/*
 * Puts a schedule's rule and the result of an immediate run into words. The rule text depends on
 * the schedule's kind, a start time, an interval or a cron rule, and ends with the time zone. The
 * result becomes a notice with a tone and a message. The functions keep no state and get locale
 * and translator from the caller.
 */
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { plural } from '@/renderer/research/foundation/formats'
import type { ResearchLocale, Translate } from '@/renderer/research/foundation/i18n'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import type { Schedule, ScheduleRunResult } from '@/renderer/research/foundation/records/schedules'
import { parseCronPreset, SCHEDULE_WEEKDAYS } from '../cron-presets'
import { DEFAULT_SCHEDULE_TIMEZONE, formatScheduleTime } from '../time/zoned-time'
import type { Notice } from '../use-page-actions'

/**
 * The largest unit must come first, because the first one that divides the interval is taken. With
 * minutes first, 172,800 seconds would read 2880 minutes and not 2 days.
 */
const INTERVAL_UNITS: [seconds: number, unit: TextTriple][] = [
  [86_400, ['天', '天', 'day']],
  [3600, ['小时', '小時', 'hour']],
  [60, ['分钟', '分鐘', 'minute']],
]

/**
 * Only null counts as ended; a next_run_at that is undefined does not.
 */
export const hasEnded = ({ kind, next_run_at }: Schedule): boolean => kind === 'date' && next_run_at === null

function formatIntervalSeconds(seconds: number | null | undefined, locale: ResearchLocale, t: Translate): string {
  if (!seconds || !Number.isFinite(Number(seconds))) return '—'
  // One unit has to fit without a remainder: 3660 seconds are 61 minutes, and 90 seconds stay 90
  // seconds.
  const [size, [zhCN, zhTW, en]] = INTERVAL_UNITS.find(([size]) => seconds % size === 0) ?? [1, ['秒', '秒', 'second']]
  const count = seconds / size
  return `${count.toLocaleString(locale)} ${t(zhCN, zhTW, plural(count, en))}`
}

function describeCron(cron: string, t: Translate): string {
  const { cronPreset, dailyTime, weekDay } = parseCronPreset(cron)
  if (cronPreset === 'advanced') return t('自定义规则 · ', '自訂規則 · ', 'Custom rule · ') + (cron.trim() || '—')
  if (cronPreset === 'daily') return t('每天 ', '每天 ', 'Daily at ') + dailyTime
  if (cronPreset === 'weekdays') return t('工作日 ', '平日 ', 'Weekdays at ') + dailyTime
  // Days count from Monday as 0, so "0 8 * * 2" is a Wednesday. Day 7 is past the end of the list
  // and falls back to the bare word, "Every week at 08:00".
  const day = t(...(SCHEDULE_WEEKDAYS.at(Number(weekDay)) ?? ['周', '週', 'week']))
  return t(`每${day} `, `每${day} `, `Every ${day} at `) + dailyTime
}

export function describeScheduleRule(schedule: Schedule, locale: ResearchLocale, t: Translate): string {
  const zone = schedule.timezone || DEFAULT_SCHEDULE_TIMEZONE
  if (schedule.kind === 'date') {
    const start = formatScheduleTime(schedule.run_at, zone, locale, t)
    return t('单次执行 · 开始于 ', '單次執行 · 開始於 ', 'One-time · Starts ') + `${start} · ${zone}`
  }
  if (schedule.kind === 'interval') {
    const interval = formatIntervalSeconds(schedule.interval_seconds, locale, t)
    return `${t('按间隔重复 · 每 ', '按間隔重複 · 每 ', 'Repeats every ')}${interval} · ${zone}`
  }
  // Any kind other than date and interval is read as a cron rule.
  return `${describeCron(schedule.cron ?? '', t)} · ${zone}`
}

export function runResultNotice({ status, error, reason }: ScheduleRunResult, t: Translate): Notice {
  if (status === 'failed') {
    const fallback = t(
      '立即运行失败，请检查任务状态后重试。',
      '立即執行失敗，請檢查任務狀態後重試。',
      'Run now failed. Check the task status and try again.',
    )
    return { tone: 'error', message: resolveErrorMessage(error || reason, fallback) }
  }
  if (status === 'skipped') {
    const fallback = t(
      '本次运行已跳过，任务可能仍在处理中。',
      '本次執行已略過，任務可能仍在處理中。',
      'This run was skipped; the task may still be processing.',
    )
    return { tone: 'info', message: resolveErrorMessage(reason, fallback) }
  }
  if (status === 'pending' || status === 'queued') {
    const message = t(
      '立即运行请求已排队，等待处理。',
      '立即執行要求已排入佇列，等待處理。',
      'Run now was queued for processing.',
    )
    return { tone: 'info', message }
  }
  // Every other status, also a missing one, counts as accepted.
  return { tone: 'success', message: t('立即运行请求已受理。', '立即執行要求已受理。', 'Run now request accepted.') }
}
