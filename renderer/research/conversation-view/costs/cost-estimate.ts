/*
 * Estimates a run's cost from its token counts and the prices of its billing record, first in
 * money and then in compute. Amounts stay decimal strings throughout, which avoids the rounding of
 * floating-point numbers. If the prices, the ratio or a token count cannot be used, the result is
 * `undefined` and not a partial sum.
 */
import { isSet } from '@/renderer/research/conversation-engine/runs/values'
import type { ConversationRun } from '@/renderer/research/foundation/records/conversation-run'
import type { RunBillingRecord } from '@/renderer/research/foundation/records/costs'
import { isSafeCount } from '@/renderer/utils/values'
import { exceeds, multiplyDecimals, sumDecimals } from './decimals'

export interface CostEstimate {
  currency: 'CNY' | 'USD'
  money: string
  /** Credits. */
  compute: string
}

const PER_MILLION = '0.000001'

/** What the run's tokens cost at the record's display prices. A USD price list counts only when it was frozen. */
export function estimateRunCost({ usage }: ConversationRun, record: RunBillingRecord): CostEstimate | undefined {
  const { display_pricing: pricing, cny_to_compute, usd_to_compute, rule_source } = record
  const currency = pricing?.currency
  // Only one count of cache writes is read from the usage, so a record that sets `cache_write_1h`
  // gets no estimate.
  if (!pricing || (currency !== 'CNY' && currency !== 'USD') || isSet(pricing.cache_write_1h)) return undefined
  const frozenUsdRatio = rule_source === 'snapshot' ? usd_to_compute : undefined
  const ratio = currency === 'CNY' ? cny_to_compute : frozenUsdRatio
  if (!exceeds(ratio, '0')) return undefined

  const { uncached_input_tokens: uncached, cache_read_tokens: read, cache_write_tokens: written, output_tokens } = usage
  if (!isSafeCount(uncached) || !isSafeCount(read) || !isSafeCount(written) || !isSafeCount(output_tokens))
    return undefined
  // With 1000 uncached tokens of which 200 were written to the cache, 800 cost the input price and
  // 200 the write price. If writes are `included`, all 1000 cost the input price.
  const priced: [price: string | undefined, tokens: number][] = [
    // Uncached input includes the cache writes.
    [pricing.input, uncached - written],
    [pricing.cache_read, read],
    [pricing.cache_write_billing === 'included' ? pricing.input : pricing.cache_write, written],
    [pricing.output, output_tokens],
  ]
  const total = sumDecimals(priced.map(([price, tokens]) => multiplyDecimals(price, String(tokens))))
  // Prices are per million tokens: 500,000 tokens at a price of 2 add up to 1,000,000, which is 1
  // in money. A ratio of 10 makes that 10 in compute.
  const money = multiplyDecimals(total, PER_MILLION)
  const compute = multiplyDecimals(money, ratio)
  return money && compute ? { currency, money, compute } : undefined
}
