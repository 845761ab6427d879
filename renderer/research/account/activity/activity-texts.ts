/*
 * Builds the texts around the activity data: metric labels, token amounts, dates, the caption on
 * what is counted and the notes on incomplete data. The functions keep no state; they turn a value
 * or an activity into a string or a flag, most of them for a given locale. `describeActivityScope`
 * claims that nothing was used only when its caller passes `noData`, and `showsNoUsageNote` works
 * out whether that claim can be made.
 */
import { compareExactDecimals } from '@/renderer/research/foundation/amounts/exact-decimal'
import { dateTimeStyle, formatTokenCountLocalized, plural } from '@/renderer/research/foundation/formats'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import type { TextTriple } from '@/renderer/research/foundation/messages/locale'
import { translatorFor } from '@/renderer/research/foundation/messages/locale'
import { isRunMetric, isUsage, type Activity, type ActivityMetric, type UsageActivity } from './activity-records'

export const METRIC_TEXTS: Record<ActivityMetric, { button: TextTriple; heading: TextTriple }> = {
  compute: { button: ['算力', '算力', 'Credits'], heading: ['算力活动', '算力活動', 'Credits activity'] },
  token: { button: ['Token', 'Token', 'Token'], heading: ['Token 活动', 'Token 活動', 'Token activity'] },
  factor: { button: ['因子', '因子', 'Factor'], heading: ['因子分析运行', '因子分析運行', 'Factor analysis runs'] },
  strategy: {
    button: ['策略', '策略', 'Strategy'],
    heading: ['策略回测运行', '策略回測運行', 'Strategy backtest runs'],
  },
}

export const PLACEHOLDER_DATE = '0000-00-00'

/**
 * Compares the decimal texts exactly, so '0.00' is not above zero and a very small amount is not
 * rounded away.
 */
export const isAboveZero = (credits: string): boolean => compareExactDecimals(credits, '0') === 1

/** Unlike for `formatTokenCountShort`, a count that would round to 1000 M moves up to B. */
function tokenUnit(count: number) {
  // The switch lies at 999,999,950: divided by 100 that is 9,999,999.5, which rounds to 1e7 and
  // gives B, while 999,999,949 stays in M.
  if (Math.round(count / 100) >= 1e7) return { name: 'B', size: 1e9 }
  return count >= 1e6 ? { name: 'M', size: 1e6 } : { name: 'K', size: 1000 }
}

export function formatTokenAmount(count: number, locale: ResearchLocale): string {
  if (locale !== 'en') return `${formatTokenCountLocalized(count, locale)} Token`
  // Reached for English only; the other locales have left through their own formatter above.
  if (!Number.isFinite(count) || count < 0) return '—'
  if (count < 1000) return `${Math.round(count)} Tokens`
  const { name, size } = tokenUnit(count)
  // Up to two decimals and no thousands separators: 1500 becomes '1.5 K Tokens'.
  return `${(count / size).toLocaleString('en', { maximumFractionDigits: 2, useGrouping: false })} ${name} Tokens`
}

/**
 * A date without a time is parsed as midnight UTC, so it is also printed in UTC; in a zone west of
 * it the text would show the day before.
 */
export const formatActivityDate = (date: string, locale: ResearchLocale): string =>
  locale === 'zh-CN' ? date : new Date(date).toLocaleDateString(locale, { dateStyle: 'medium', timeZone: 'UTC' })

/** The caption that says what a metric counts. */
export function describeActivityScope(
  metric: ActivityMetric,
  activity?: Activity | null,
  noData = false,
  locale: ResearchLocale = 'zh-CN',
): string {
  const t = translatorFor(locale)
  // The first part opens a bracket that the return statement closes. Parts added in between
  // therefore start with a semicolon and must not close it themselves.
  const parts: string[] = []
  if (isRunMetric(metric)) {
    parts.push(
      t(
        '按任务启动日期统计（包含成功、失败、取消和调优子任务',
        '按任務啟動日期統計（包含成功、失敗、取消和調優子任務',
        'By task start date (includes successful, failed, canceled and tuning subtask runs',
      ),
    )
  } else if (metric === 'token') {
    parts.push(
      t(
        '按任务创建日期统计（仅统计 Yune 平台的 Token 用量',
        '按任務建立日期統計（僅統計 Yune 平台的 Token 用量',
        'By task creation date (Yune platform Token usage',
      ),
    )
    // `noData` alone is not enough: without an activity, as before a response has arrived, nothing
    // is claimed.
    if (activity && noData) {
      parts.push(
        t('；最近一年还没有 Token 用量记录', '；最近一年還沒有 Token 用量記錄', '; no Token usage in the past year'),
      )
    }
  } else {
    parts.push(
      t(
        '按成功扣款日期统计（仅统计 Yune 平台的算力消耗',
        '按成功扣款日期統計（僅統計 Yune 平台的算力消耗',
        'By successful charge date (Yune platform Credits usage',
      ),
    )
    // `isUsage` is false for null and for run data, so the count is read only where it exists.
    if (isUsage(activity) && activity.pending_compute_runs > 0) {
      const { pending_compute_runs: count } = activity
      const n = count.toLocaleString(locale)
      const tasks = plural(count, 'task is', 'tasks are')
      parts.push(
        t(
          `；另有 ${n} 个任务待结算，仅计入已成功扣款部分`,
          `；另有 ${n} 個任務待結算，僅計入已成功扣款部分`,
          `; ${n} more ${tasks} pending settlement; only successful charges are included`,
        ),
      )
    }
    if (activity && noData) {
      parts.push(
        t('；最近一年还没有算力消耗记录', '；最近一年還沒有算力消耗記錄', '; no Credits used in the past year'),
      )
    }
  }
  return parts.join('') + t('）', '）', ')')
}

/** True only when it is certain that nothing was used: the summary is complete and no run is outstanding. */
export function showsNoUsageNote(activity: Activity | null | undefined, metric: ActivityMetric): boolean {
  // A summary in another state than 'ready' may still gain usage, so its zeros prove nothing.
  if (!isUsage(activity) || activity.summary_status !== 'ready' || isRunMetric(metric)) return false
  const { insights, days } = activity
  if (metric === 'token') {
    return activity.missing_usage_runs === 0 && insights.total_tokens === 0 && days.every((day) => day.tokens === 0)
  }
  // The total and the days must agree: a total of '0' beside a day of '0.1' counts as usage.
  const amounts = [insights.total_compute, ...days.map((day) => day.compute)]
  return activity.pending_compute_runs === 0 && !amounts.some(isAboveZero)
}

export function summaryStatusNote(activity: UsageActivity, locale: ResearchLocale): string | undefined {
  const t = translatorFor(locale)
  if (activity.summary_status === 'ready') return undefined
  if (activity.summary_status === 'backfilling') {
    return t(
      '历史活动统计正在整理中，当前结果可能不完整。',
      '歷史活動統計正在整理中，目前結果可能不完整。',
      'Historical activity data is being prepared, so results may be incomplete.',
    )
  }
  // Only 'catching_up' is left here. `updated_at` may be null, and then a placeholder text takes
  // the place of the time.
  const time = activity.updated_at ? timeIn(activity.timezone, activity.updated_at, locale) : t('暂无', '暫無', 'N/A')
  return t(
    `统计数据同步中，最近更新时间：${time}。`,
    `統計資料同步中，最近更新時間：${time}。`,
    `Activity data is syncing. Last updated: ${time}.`,
  )
}

function timeIn(timeZone: string, time: string, locale: ResearchLocale): string {
  // `timeStyle` comes after the spread so that it wins over one from the shared style.
  const style = { ...dateTimeStyle(locale), timeStyle: 'short' } as const
  try {
    return new Date(time).toLocaleString(locale, { ...style, timeZone })
  } catch {
    // An unknown zone name: this computer's zone still gives the right instant.
    return new Date(time).toLocaleString(locale, style)
  }
}
