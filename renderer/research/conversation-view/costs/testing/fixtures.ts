/*
 * Builds one finished run and one bill that belong together through the id 'r1', with round token
 * counts and prices so that expected costs can be worked out by hand. Overrides are spread last
 * and replace whole fields, so a changed `usage` must be given complete.
 */
import { normalizeRun } from '@/renderer/research/conversation-engine/runs/normalize-run'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import type { RunBillingRecord } from '@/renderer/research/foundation/records/costs'

/** At the prices of `bill`, its tokens cost 4.15 CNY or 41.5 Credits. */
export const runOf = (more: Partial<ConversationRun> = {}): ConversationRun => ({
  ...normalizeRun({ id: 'r1', status: 'completed', duration_ms: 12_340 }),
  usage: {
    input_tokens: 1_700_000,
    uncached_input_tokens: 1_500_000,
    cache_write_tokens: 500_000,
    cache_read_tokens: 200_000,
    output_tokens: 100_000,
    total_tokens: 1_800_000,
    request_count: 7,
  },
  ...more,
})

/**
 * Prices per million tokens: 1 × 2 + 0.2 × 0.5 + 0.5 × 2.5 + 0.1 × 8 = 4.15.
 */
export const PRICING = { currency: 'CNY', input: '2', cache_read: '0.5', cache_write: '2.5', output: '8' }

/**
 * Unchanged, it is billed and settled at 10.
 */
export const bill = (more: RunBillingRecord = {}): RunBillingRecord => ({
  run_id: 'r1',
  billing_mode: 'enforced',
  billing_state: 'processing',
  billing_complete: true,
  amount_compute: '10',
  settled_amount_compute: '10',
  rule_source: 'snapshot',
  display_pricing: PRICING,
  cny_to_compute: '10',
  usd_to_compute: '70',
  ...more,
})
