/*
 * Describes billing entries and fetches them, either as a page for one category and day or as a
 * single entry in full. Both requests go through one helper that sets the failure text, and both
 * responses pass through readers before a caller gets them. Most fields may be absent or null, so
 * callers have to cope with both.
 */
import type { BillingUsage } from '@/renderer/research/foundation/amounts/billing'
import { path, query } from '@/renderer/research/foundation/endpoints/endpoint-helpers'
import { anyRecord, reader } from '@/renderer/research/foundation/endpoints/readers/reader'
import { expectLists } from '@/renderer/research/foundation/endpoints/responses'
import { pickLocaleText, type TextTriple } from '@/renderer/research/foundation/messages/locale'
import { loginRequest } from '@/renderer/research/foundation/requests/request-variants'
import type { ChargeUsage } from '../charge-lines'

/**
 * Amounts are decimal texts, not numbers; compare or add them with the exact-decimal helpers to
 * avoid floating-point errors.
 */
export interface BillingEntry extends ChargeUsage {
  kind?: string
  purpose?: string | null
  billing_strategy?: string | null
  /** In "off" and "shadow" nothing is charged and `amount` is an estimate. */
  mode?: string
  state?: string
  /** Absent and null differ: see `describeCharge`. */
  settled_amount?: string | null
  refunded_amount?: string | null
  /**
   * Credits for each billed minute, so "2.5" is shown as 2.5 算力 / 分钟.
   */
  rate_per_minute?: string | null
  request_items?: BillingRequestItem[]
  children?: BillingEntryChild[]
  child_count?: number | null
  /**
   * Shown against child_count as settled out of total, such as 2 / 9.
   */
  completed_child_count?: number | null
  runtime_ms?: number | null
  peak_rss_bytes?: number | null
  /**
   * Only an explicit false marks the memory peak as incomplete; null or a missing value adds no
   * note.
   */
  usage_complete?: boolean | null
  failure_category?: string | null
  sandbox_configuration?: { cpu_cores?: number | null; memory_bytes?: number | null } | null
  /** Unit prices are in yuan. */
  display?: { currency?: string; web_search_unit_cny?: string | null; web_fetch_unit_cny?: string | null } | null
  created_at?: string | null
}

export interface BillingRequestItem {
  kind?: string
  seq?: number
  quantity?: number | null
  usage?: BillingUsage | null
  compute?: string | null
  reason?: string | null
  state?: string
}

/** One candidate task of a tuning. */
export interface BillingEntryChild {
  id?: string
  tuning_phase?: string
  /**
   * Counts from zero, while the details count from one: index 3 is shown as 候选 4.
   */
  candidate_index?: number | null
  state?: string
  settled_amount?: string | null
  billed_minutes?: number | null
  run_id?: string | null
  transaction_count?: number | null
  /**
   * May hold fewer items than transaction_count, which is why the details also state the total,
   * such as one refund listed out of 12.
   */
  transactions_tail?: { type?: string; minute?: number | null; transaction_id?: string | null }[] | null
}

export interface BillingEntryPage {
  entries: BillingEntry[]
  next_cursor?: string | null
}

const readEntry = reader<BillingEntry>({ scalars: 'id created_at' })
const readChild = reader<BillingEntryChild>({ scalars: 'id run_id candidate_index' })

export const BILLING_CATEGORIES: { value: string; label: TextTriple }[] = [
  { value: 'all', label: ['全部', '全部', 'All'] },
  { value: 'conversation', label: ['会话', '會話', 'Sessions'] },
  { value: 'factor_backtest', label: ['因子分析', '因子分析', 'Factor analysis'] },
  { value: 'strategy_backtest', label: ['策略回测', '策略回測', 'Strategy backtests'] },
  { value: 'sandbox', label: ['沙箱', '沙箱', 'Sandbox'] },
]

export const LIST_FAILED: TextTriple = [
  '无法读取算力账单，请重试。',
  '無法讀取算力帳單，請重試。',
  'Unable to load billing. Please retry.',
]
const DETAIL_FAILED: TextTriple = [
  '该条账单明细暂时无法读取。',
  '此帳單明細暫時無法讀取。',
  'This billing detail is temporarily unavailable.',
]

/**
 * The text is picked at each request, not when the module loads, so it can follow a change of
 * language.
 */
const billingRequest = (url: string, signal: AbortSignal, fallback: TextTriple) =>
  loginRequest(url, { signal }, { fallback: pickLocaleText(fallback), allowBusinessDetail: false })

export function fetchBillingEntries(filter: { category: string; date: string; before?: string }, signal: AbortSignal) {
  const { category, date, before } = filter
  // The same date fills both bounds, so a page covers a single day. It asks for 10 entries at a
  // time.
  const url = `/billing/entries${query({ category, limit: 10, date_from: date, date_to: date, before })}`
  return expectLists<BillingEntryPage>(billingRequest(url, signal, LIST_FAILED), { entries: readEntry })
}

/**
 * The path tag encodes the id, so an id such as e/1 stays one segment of the address. The list
 * reader and this one share readEntry, which keeps entries in the same form in both views.
 */
export const fetchBillingEntry = (id: string, signal: AbortSignal) =>
  expectLists<BillingEntry>(
    billingRequest(path`/billing/entries/${id}`, signal, DETAIL_FAILED),
    { request_items: anyRecord, children: readChild },
    readEntry,
  )
