import {
  hasNoFetchCost,
  nonNegativeInteger,
  type BillingUsage,
  type ChargeRecord,
} from '@/renderer/research/foundation/amounts/billing'

/** What a billing entry and the notification of its charge have in common. Amounts are decimal texts in Credits. */
export interface ChargeUsage extends ChargeRecord {
  id: string
  category?: string
  amount?: string | null
  request_count?: number | null
  usage?: BillingUsage | null
  model_amount?: string | null
  minute_billing_policy?: string | null
  active_ms?: number | null
  online_ms?: number | null
  billed_minutes?: number | null
}

/** Older charges have no fetch fields at all; a field that is null still counts as carried. */
export const showsFetchLine = (charge: ChargeRecord): boolean =>
  (charge.fetch_count !== undefined || charge.fetch_amount !== undefined) && !hasNoFetchCost(charge)

export const countText = (count: unknown): string => String(nonNegativeInteger(count) ?? '—')

/** The entries of a list in which a condition may have left `false`. */
export const shown = <T>(lines: (T | false)[]): T[] => lines.filter((line): line is T => line !== false)
