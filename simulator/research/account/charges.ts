/*
 * Prices chat and research runs and builds the charges that the ledger's type describes. Both
 * builders calculate in whole units and use credits for the decimal texts in the details. The
 * amount is the computed price and settled is what the user pays; they differ only for research
 * runs that fail.
 */
import { CREDITS_PER_CURRENCY_UNIT, MODELS, pricingOf } from '../models'
import { credits, FETCH_PRICE, RESEARCH_RATES, SEARCH_PRICE, sum, unitsOf } from './amounts'
import type { Charge } from './ledger'

interface Usage {
  input: number
  cacheRead: number
  cacheWrite: number
  output: number
}

/** One billed request of a chat run. A failed search or fetch is free. */
export type BilledRequest = { kind: 'model'; usage: Usage } | { kind: 'search' | 'fetch'; failed?: boolean }

export interface ChatUsage {
  id: string
  createdAt: number
  modelId: string
  thinking?: string | null
  currency: string
  requests: BilledRequest[]
}

function priceOf(request: BilledRequest, modelId: string): number {
  // Searches and fetches have a fixed price, whatever they return.
  if (request.kind !== 'model') return request.failed ? 0 : { search: SEARCH_PRICE, fetch: FETCH_PRICE }[request.kind]
  const { input, cacheRead, cacheWrite, output } = request.usage
  const prices = pricingOf(modelId)
  const perMillion =
    input * Number(prices.input) +
    cacheRead * Number(prices.cache_read) +
    cacheWrite * Number(prices.cache_write) +
    output * Number(prices.output)
  // Prices are per million tokens in currency, so the sum is scaled down and converted to Credits.
  // Rounding happens here, once per request, so that the listed requests add up exactly to the
  // total.
  return unitsOf((perMillion / 1_000_000) * CREDITS_PER_CURRENCY_UNIT)
}

export function conversationCharge({ id, createdAt, modelId, thinking, currency, requests }: ChatUsage): Charge {
  const ofKind = (kind: string) => requests.filter((request) => request.kind === kind)
  const amountOf = (billed: BilledRequest[]) => sum(billed.map((request) => priceOf(request, modelId)))
  // Searches and fetches carry no usage and count as 0 tokens.
  const tokens = (field: keyof Usage) => sum(requests.map((request) => ('usage' in request ? request.usage[field] : 0)))
  const usage = {
    input: tokens('input'),
    cacheRead: tokens('cacheRead'),
    cacheWrite: tokens('cacheWrite'),
    output: tokens('output'),
  }
  // Converts a price in units to currency for display; it plays no part in the amount.
  const unitPrice = (units: number) => credits(units / CREDITS_PER_CURRENCY_UNIT)
  // Adds the same rounded prices that request_items lists. It is 0, and the state "no_charge",
  // when no request cost anything.
  const amount = amountOf(requests)
  return {
    id,
    kind: 'conversation',
    createdAt,
    state: amount > 0 ? 'settled' : 'no_charge',
    amount,
    settled: amount,
    stats: { tokens: sum(Object.values(usage)), thinking },
    details: {
      model_id: modelId,
      model_name: MODELS.find((model) => model.id === modelId)?.name,
      request_count: ofKind('model').length,
      usage,
      model_amount: credits(amountOf(ofKind('model'))),
      search_count: ofKind('search').length,
      search_amount: credits(amountOf(ofKind('search'))),
      fetch_count: ofKind('fetch').length,
      fetch_amount: credits(amountOf(ofKind('fetch'))),
      display: { currency, web_search_unit_cny: unitPrice(SEARCH_PRICE), web_fetch_unit_cny: unitPrice(FETCH_PRICE) },
      request_items: requests.map((request, index) => ({
        kind: request.kind,
        seq: index + 1,
        compute: credits(priceOf(request, modelId)),
        ...(request.kind === 'model' ? { usage: request.usage } : { quantity: 1 }),
        ...('failed' in request && request.failed && { state: 'waived', reason: `${request.kind}_failed_waived` }),
      })),
    },
  }
}

export interface ResearchUsage {
  id: string
  createdAt: number
  asset: 'factor' | 'strategy'
  /** Of the run, or of each candidate of a tuning. */
  runtimeMs: number
  peakBytes: number
  totalReturn?: number
  /**
   * Any of these makes the run free, but only "platform" leads to the state "released" and a
   * refunded amount; the others give "no_charge".
   */
  failure?: 'platform' | 'user' | 'cancelled'
  /** Makes it a tuning. */
  candidates?: number
  /** The last candidate is the out-of-sample validation. */
  validates?: boolean
}

/** Billed by the started minute; a run that does not finish is free. */
export function researchCharge(usage: ResearchUsage): Charge {
  const { id, createdAt, asset, runtimeMs, peakBytes, totalReturn, failure, candidates, validates } = usage
  // 61,000 ms bills 2 minutes, and 0 ms still bills 1. A tuning rounds each candidate by itself,
  // so three of 61 seconds bill 6 minutes, not the 4 of their joint runtime.
  const minutes = Math.max(1, Math.ceil(runtimeMs / 60_000))
  const runs = candidates ?? 1
  const rate = RESEARCH_RATES[asset]
  // A strategy tuning with 3 candidates of 2 minutes costs 2 * 3 * 25,000 = 150,000 units, or 15
  // Credits. A failure does not lower this amount, only the settled one.
  const amount = minutes * runs * rate
  const isRefunded = failure === 'platform'
  const finalState = failure ? 'no_charge' : 'settled'
  // Built for a single run too, but added to the details only for a tuning. Each child settles its
  // own minutes, so together they match the settled total. With 3 candidates and validation,
  // indexes 0 and 1 are "search" and 2 is "validation".
  const children = Array.from({ length: runs }, (_, index) => ({
    id: `${id}-${index}`,
    run_id: `${id}-${index}`,
    tuning_phase: validates && index === runs - 1 ? 'validation' : 'search',
    candidate_index: index,
    state: 'settled',
    settled_amount: credits(failure ? 0 : minutes * rate),
    billed_minutes: minutes,
    transaction_count: 1,
    transactions_tail: [{ type: 'charge', minute: minutes, transaction_id: `T${createdAt + index}` }],
  }))
  // Tokens are left out of the stats, so research runs add nothing to the token counts of the
  // activity page.
  return {
    id,
    kind: candidates ? `${asset}_parameter_tuning` : `${asset}_backtest`,
    createdAt,
    state: isRefunded ? 'released' : finalState,
    amount,
    settled: failure ? 0 : amount,
    stats: { runs, totalReturn },
    details: {
      runtime_ms: Math.round(runtimeMs * runs),
      billed_minutes: minutes * runs,
      rate_per_minute: credits(rate),
      peak_rss_bytes: peakBytes,
      usage_complete: !isRefunded,
      failure_category: failure,
      ...(isRefunded && { refunded_amount: credits(amount) }),
      ...(candidates && { children, child_count: runs, completed_child_count: runs }),
    },
  }
}
