/*
 * Works out what a run cost and how to show its bill. netCredits subtracts the refund from the
 * charge exactly, and billingDisplay combines the result with the billing mode and statuses into a
 * value and an optional note. The remaining helpers read token counts, search and fetch costs and
 * model names from usage records. Fields are typed unknown, so they are checked before use, and an
 * unclear value yields null, undefined or a dash, not zero.
 */
import { scalarText } from '@/renderer/utils/values'
import { formatLocaleCredits } from './credits'
import { alignDecimals, compareDecimalText, parseDecimalAmount, formatExactDecimal } from './exact-decimal'

/** Statuses of a bill, in lower case. */
const FREE_BILLING_STATUSES: ReadonlySet<string> = new Set(['free', 'not_charged', 'no_charge'])
/**
 * Includes the free statuses, so a free bill is shown without a note.
 */
const SETTLED_BILLING_STATUSES: ReadonlySet<string> = new Set(['settled', 'refunded', ...FREE_BILLING_STATUSES])
const PENDING_BILLING_STATUSES: ReadonlySet<string> = new Set([
  'pending',
  'active',
  'exhausting',
  'settling',
  'processing',
  'authorizing',
  'collecting',
])

/**
 * Amounts count as valid only as unsigned decimal text or as non-negative numbers.
 */
export interface BilledRun {
  status?: unknown
  billing_mode?: unknown
  billing_status?: unknown
  charged_credits?: unknown
  refunded_credits?: unknown
}

export interface BillingDisplay {
  value: string
  note?: string
}

/** A run's net cost, or null when its bill does not say. */
export function netCredits(run: BilledRun): string | null {
  const charged = parseDecimalAmount(run.charged_credits)
  const refunded = parseDecimalAmount(run.refunded_credits)
  if (!charged || !refunded) return null
  // Both amounts need a common scale before they can be subtracted: "1.25" and "0.5" become 125
  // and 50 at scale 2, which leaves "0.75".
  const [paid, returned, scale] = alignDecimals(charged, refunded)
  return paid < returned ? null : formatExactDecimal({ coefficient: paid - returned, scale })
}

/**
 * The order of the checks matters: a mode of "off" or "shadow" overrides whatever was charged,
 * then a free status sets the value to zero, and only after that do the statuses decide on the
 * note.
 */
export function billingDisplay(run: BilledRun, locale = 'zh-CN'): BillingDisplay {
  const status = String(run.billing_status ?? '').toLowerCase()
  const nothing = formatLocaleCredits('0', locale)
  if (run.billing_mode === 'off') return { value: nothing, note: '计费关闭' }
  if (run.billing_mode === 'shadow' || status === 'shadow') return { value: nothing, note: '影子计费，不扣费' }

  // When the net cost is null, the formatter returns a dash.
  const value = FREE_BILLING_STATUSES.has(status) ? nothing : formatLocaleCredits(netCredits(run), locale)
  if (status === 'needs_review') return { value, note: '未结算 · 待复核' }
  if (SETTLED_BILLING_STATUSES.has(status)) return { value }
  // A run that is still queued or running explains a missing final status, but only under enforced
  // billing. Otherwise an unrecognised status is reported as unknown.
  const isLive = run.billing_mode === 'enforced' && (run.status === 'queued' || run.status === 'running')
  return { value, note: PENDING_BILLING_STATUSES.has(status) || isLive ? '未结算' : '结算状态未知' }
}

/** Token counts of a charge or of one billed request. */
export interface BillingUsage {
  input?: unknown
  cacheRead?: unknown
  cacheWrite?: unknown
  output?: unknown
}

export interface ChargeRecord {
  search_count?: unknown
  search_amount?: unknown
  fetch_count?: unknown
  fetch_amount?: unknown
  model_name?: unknown
  model_id?: unknown
}

/**
 * Numeric text, fractions and integers too large to be exact all give undefined.
 */
export const nonNegativeInteger = (value: unknown): number | undefined =>
  Number.isSafeInteger(value) && (value as number) >= 0 ? (value as number) : undefined

export function inputTokensWithCache(usage: BillingUsage | null | undefined): number | undefined {
  // A missing count adds NaN, which no later addition clears. The final check turns that, or a sum
  // beyond the safe integers, into undefined.
  const counts = [usage?.input, usage?.cacheRead, usage?.cacheWrite].map(nonNegativeInteger)
  // The sum is unknown if any count is missing.
  return nonNegativeInteger(counts.reduce<number>((sum, count) => sum + (count ?? NaN), 0))
}

/**
 * Both must be zero. The amount has to be text in any spelling of zero, such as "0.0000"; a
 * missing one does not count.
 */
export const hasNoSearchCost = ({ search_count, search_amount }: ChargeRecord): boolean =>
  search_count === 0 && compareDecimalText(search_amount, '0') === 0

export const hasNoFetchCost = ({ fetch_count, fetch_amount }: ChargeRecord): boolean =>
  fetch_count === 0 && compareDecimalText(fetch_amount, '0') === 0

export const usageModelLabel = ({ model_name, model_id }: ChargeRecord): string =>
  scalarText(model_name) || scalarText(model_id) || '—'

/** These policies bill a sandbox's active time; all others bill its online time. */
export const isActiveMinutePolicy = (policy: unknown): boolean =>
  policy === 'active_minute_v1' || policy === 'active_aggregate_v2'
