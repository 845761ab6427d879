/*
 * Builds the set of figure formatters for the billing views, bound to one locale so that callers
 * need not pass it along. Several accept unknown values, because response fields can be missing or
 * malformed, and the larger formatters are put together from the smaller ones.
 */
import { nonNegativeInteger } from '@/renderer/research/foundation/amounts/billing'
import { formatLocaleCredits } from '@/renderer/research/foundation/amounts/credits'
import {
  formatDurationText,
  formatMemoryGiB,
  formatTokenCountShort,
  plural,
} from '@/renderer/research/foundation/formats'
import type { ResearchLocale } from '@/renderer/research/foundation/i18n'
import { translatorFor } from '@/renderer/research/foundation/messages/locale'
import type { BillingEntry } from './billing-api'

/**
 * Derived from the returned object, so a formatter added there appears in this type without a
 * second edit.
 */
export type BillingFormats = ReturnType<typeof billingFormats>

/** How the billing views write their figures in one locale. Each gives "—" for a missing value. */
export function billingFormats(locale: ResearchLocale) {
  const t = translatorFor(locale)
  const notRecorded = t('未记录', '未記錄', 'Not recorded')
  const minuteUnit = t('分钟', '分鐘', 'min')
  const credits = (amount: unknown) => formatLocaleCredits(amount, locale)
  const memory = (bytes: unknown) => formatMemoryGiB(bytes, notRecorded, locale)
  // The check is against undefined, not falsiness, so a count of 0 is still written as a figure.
  const calls = (count: unknown) =>
    nonNegativeInteger(count) === undefined ? '—' : `${count} ${t('次', '次', plural(count, 'call'))}`
  const inBrackets = (text: string) => t(`（${text}）`, `（${text}）`, ` (${text})`)

  return {
    t,
    inBrackets,
    notRecorded,
    minuteUnit,
    credits,
    memory,
    calls,
    tokens: (count: unknown) => formatTokenCountShort(nonNegativeInteger(count), locale),
    // A missing count keeps its unit, as in "— 分钟", and 0 stays 0.
    minutes: (count: number | null | undefined) => `${count ?? '—'} ${minuteUnit}`,
    // Joins the calls and their cost, such as "3 次 · 0.3 算力".
    toolCost: (count: unknown, amount: unknown) => `${calls(count)} · ${credits(amount)}`,
    duration: (milliseconds: number | null | undefined) => formatDurationText(milliseconds, locale),
    peakMemory: ({ peak_rss_bytes, usage_complete }: BillingEntry) =>
      memory(peak_rss_bytes) +
      (usage_complete === false ? inBrackets(t('观测不完整', '觀測不完整', 'incomplete metrics')) : ''),
  }
}
