/*
 * Turns one activity record into label and value rows for the selected metric. The exported
 * function picks a builder by the kind of activity and the metric; the builder formats its figures
 * for the locale, and a shared join puts them in label order. For usage, totals and peaks are
 * taken from the insights, while active days and the 7 and 30 day sums are calculated from the day
 * list. For runs, the figures come from the insights as they are.
 */
import { thinkingLevelLabel } from '@/renderer/research/foundation/thinking-levels'
import { formatCreditsAmount } from '@/renderer/research/foundation/amounts/credits'
import { addDecimalStrings, compareExactDecimals } from '@/renderer/research/foundation/amounts/exact-decimal'
import { formatGiB, plural } from '@/renderer/research/foundation/formats'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import { translatorFor } from '@/renderer/research/foundation/messages/locale'
import {
  isRunMetric,
  isUsage,
  type Activity,
  type ActivityMetric,
  type RunActivity,
  type RunMetric,
  type UsageActivity,
  type UsageDay,
} from './activity-records'
import { formatActivityDate, formatTokenAmount, isAboveZero } from './activity-texts'
import { activityWindow } from './calendar-days'
import { computeLabels, runLabels, tokenLabels } from './insight-labels'

export interface InsightRow {
  label: string
  value: string
}

/** The rows in the order of their labels; a label without a value is left out. */
function rows<Key extends string>(labels: Record<Key, string>, values: Record<Key, string | undefined>): InsightRow[] {
  // Object.keys keeps the order in which the label keys were written, which sets the row order.
  // Only undefined drops a row; a dash is an ordinary value and keeps it.
  return (Object.keys(labels) as Key[]).flatMap((key) => {
    const value = values[key]
    return value === undefined ? [] : [{ label: labels[key], value }]
  })
}

/**
 * The figure is rounded to two decimals, but the English plural is chosen from the unrounded
 * count: 1.333 is written as 1.33. Locales other than English share the Chinese unit.
 */
function counted(count: number, locale: ResearchLocale, chinese: string, one: string, many?: string): string {
  const figure = count.toLocaleString(locale, { maximumFractionDigits: 2 })
  return `${figure} ${locale === 'en' ? plural(count, one, many) : chinese}`
}

/**
 * When several days tie for the peak, the latest one is named. Sorting as text is enough because
 * year, month and day come in that order with fixed widths: 2025-03-02 sorts after 2025-01-09.
 */
function peakDate(peakDays: UsageDay[], locale: ResearchLocale): string {
  const latest = peakDays
    .map(({ date }) => date)
    .sort()
    .at(-1)
  if (latest) return formatActivityDate(latest, locale)
  return locale === 'en' ? 'N/A' : '暂无'
}

function buildComputeInsights({ days, end_date, insights }: UsageActivity, locale: ResearchLocale): InsightRow[] {
  // A missing amount stays undefined, so its row disappears; without a factor record, for
  // instance, the three factor rows are left out. The divisor serves the daily average.
  const credits = (amount?: string, divisor = 1) => amount && formatCreditsAmount(amount, divisor, locale)
  // The window includes end_date, so a count of 7 covers that day and the six before it.
  const sumOfLast = (count: number) =>
    activityWindow(days, end_date, count).reduce((sum, day) => addDecimalStrings(sum, day.compute), '0')
  const active = days.filter((day) => isAboveZero(day.compute))
  // Searching only the active days matters when the peak is 0: otherwise every idle day would
  // match it and a peak date would be shown for a year without use.
  const peakDays = active.filter((day) => compareExactDecimals(day.compute, insights.peak_daily_compute) === 0)
  const { factor, strategy } = insights.research_compute ?? {}
  return rows(computeLabels(translatorFor(locale), peakDate(peakDays, locale)), {
    total: credits(insights.total_compute),
    peak: credits(insights.peak_daily_compute),
    days: counted(active.length, locale, '天', 'day'),
    average: active.length > 0 ? credits(insights.total_compute, active.length) : credits('0'),
    week: credits(sumOfLast(7)),
    month: credits(sumOfLast(30)),
    factorLifetime: credits(factor?.compute_lifetime),
    factorYear: credits(factor?.compute_last_365_days),
    factorWeek: credits(factor?.compute_last_7_days),
    strategyLifetime: credits(strategy?.compute_lifetime),
    strategyYear: credits(strategy?.compute_last_365_days),
    strategyWeek: credits(strategy?.compute_last_7_days),
  })
}

function buildTokenInsights({ days, end_date, insights }: UsageActivity, locale: ResearchLocale): InsightRow[] {
  const t = translatorFor(locale)
  const tokens = (count: number) => formatTokenAmount(count, locale)
  const tasks = (count: number) => counted(count, locale, '次', 'task')
  const sumOfLast = (count: number) => activityWindow(days, end_date, count).reduce((sum, day) => sum + day.tokens, 0)
  // Also the divisor of the average, which is rounded to whole tokens: 1,000 tokens over 3 active
  // days give 333. With no active day the average is 0 instead of a division by zero.
  const active = days.filter((day) => day.tokens > 0)
  const peakDays = active.filter((day) => day.tokens === insights.peak_daily_tokens)
  const { most_used_model: model, most_used_thinking: thinking, web_search_count: searches } = insights
  return rows(tokenLabels(t, peakDate(peakDays, locale)), {
    total: tokens(insights.total_tokens),
    peak: tokens(insights.peak_daily_tokens),
    days: counted(active.length, locale, '天', 'day'),
    average: tokens(active.length > 0 ? Math.round(insights.total_tokens / active.length) : 0),
    week: tokens(sumOfLast(7)),
    month: tokens(sumOfLast(30)),
    model: model ? `${model.name} · ${tasks(model.count)}` : '—',
    thinking: thinking ? `${thinkingLevelLabel(thinking.id, t)} · ${tasks(thinking.count)}` : '—',
    searches: searches === undefined ? '—' : counted(searches, locale, '次', 'search', 'searches'),
  })
}

function buildRunInsights({ insights }: RunActivity, metric: RunMetric, locale: ResearchLocale): InsightRow[] {
  const t = translatorFor(locale)
  const runs = (count: number) => counted(count, locale, '次', 'run')
  // Null means no measurement and becomes a dash, while 0 bytes would still be formatted. An
  // average can be fractional, so it is rounded to whole bytes first.
  const memory = (bytes: number | null) => (bytes === null ? '—' : formatGiB(Math.round(bytes)))
  const { peak_daily_runs_date: date, max_total_return: bestReturn } = insights
  // Returns are ratios, so 0.1234 is written as 12.34%. This sign setting keeps the minus on
  // losses but drops it from a tiny loss that rounds to 0%.
  const percent = new Intl.NumberFormat(locale, { style: 'percent', maximumFractionDigits: 2, signDisplay: 'negative' })
  return rows(runLabels(t, date ? formatActivityDate(date, locale) : t('暂无', '暫無', 'N/A'), metric), {
    peak: runs(insights.peak_daily_runs),
    today: runs(insights.runs_today),
    week: runs(insights.runs_last_7_days),
    month: runs(insights.runs_last_30_days),
    total: runs(insights.total_runs),
    average: runs(insights.average_runs_on_active_days),
    days: counted(insights.active_days, locale, '天', 'day'),
    positive: runs(insights.positive_return_runs),
    versions: insights.versions_created.toLocaleString(locale),
    bestReturn: bestReturn === null ? '—' : percent.format(bestReturn),
    maxMemory: memory(insights.max_peak_rss_bytes),
    averageMemory: memory(insights.avg_peak_rss_bytes),
  })
}

/** No rows when the activity is of the other kind. */
export function buildInsights(activity: Activity, metric: ActivityMetric, locale: ResearchLocale): InsightRow[] {
  if (!isUsage(activity)) return isRunMetric(metric) ? buildRunInsights(activity, metric, locale) : []
  if (isRunMetric(metric)) return []
  // The checks above leave only usage activity with a usage metric, so anything but compute is
  // handled as tokens.
  return metric === 'compute' ? buildComputeInsights(activity, locale) : buildTokenInsights(activity, locale)
}
