/*
 * Works out what a chat run costs and in which billing state it is shown. The billed requests are
 * gathered from the run's events and priced by conversationCharge, then the rule of the run's
 * billing case adjusts the result. That rule acts twice: its mode, state and paid share shape the
 * charge, and its record fields are laid over the cost record built from that charge.
 */
import { credits } from '../account/amounts'
import { conversationCharge, type BilledRequest } from '../account/charges'
import type { Charge } from '../account/ledger'
import { CREDITS_PER_CURRENCY_UNIT, pricingOf } from '../models'
import type { Conversation } from './conversation'
import type { AgentRun } from './runs/agent-run'

/**
 * Without a mode, the cost record reports 'enforced'. An absent record changes nothing, unlike
 * null, which drops the run from the list.
 */
interface BillingRule {
  mode?: Charge['mode']
  state: string
  /** The share of the amount that has been taken. */
  paid: number
  /** Laid over the run's cost record; null leaves the record out. */
  record?: object | null
}

const INCOMPLETE = { billing_complete: false }

/** Every state that the bill of a chat run can be in. A run in progress is "estimated". */
export const BILLING_CASES = {
  settled: { state: 'settled', paid: 1 },
  inherited: { state: 'settled', paid: 1, record: { inherited_partial: true } },
  missing: { state: 'settled', paid: 1, record: null },
  shadow: { mode: 'shadow', state: 'settled', paid: 0 },
  off: { mode: 'off', state: 'settled', paid: 0 },
  review: { state: 'needs_review', paid: 0 },
  waived: { state: 'no_charge', paid: 0, record: { amount_compute: '0' } },
  partial: { state: 'settled', paid: 0.4 },
  pending: { state: 'pending', paid: 0 },
  'review-incomplete': { state: 'needs_review', paid: 0.4, record: INCOMPLETE },
  'partial-pending': { state: 'processing', paid: 0.4, record: INCOMPLETE },
  estimated: { state: 'collecting', paid: 0, record: INCOMPLETE },
  unpriced: { state: 'collecting', paid: 0, record: { ...INCOMPLETE, display_pricing: null, rule_source: 'none' } },
  'fetch-unknown': { state: 'settled', paid: 1, record: { fetch_count: 1, fetch_amount_compute: null } },
} satisfies Record<string, BillingRule>

export type BillingCase = keyof typeof BILLING_CASES

/**
 * Only these tools are billed per call; the end of any other tool adds no request to the charge.
 */
const WEB_TOOLS: Record<string, 'search' | 'fetch' | undefined> = { yune_web_search: 'search', yune_web_fetch: 'fetch' }

/**
 * The billing case planned for a run counts only once it is over; until then it is treated as
 * 'estimated'.
 */
const ruleOf = (run: AgentRun): BillingRule => BILLING_CASES[run.isOver ? run.billing : 'estimated']

/** The one source of a run's cost popover, its billing entry and its notification. */
export function chargeOf(run: AgentRun, currency: string): Charge {
  // Each usage event becomes one model request and each finished web tool one search or fetch,
  // failed calls included and marked as such. Two usage events, one search and one file tool
  // therefore give three requests.
  const requests = run.events.flatMap((event): BilledRequest[] => {
    if (event.type === 'usage') return [{ kind: 'model', usage: event.usage }]
    const kind = event.type === 'tool_end' && WEB_TOOLS[event.name]
    return kind ? [{ kind, failed: event.is_error }] : []
  })
  // A run without a finish time is charged as of its creation.
  const { id, model_id: modelId, thinking_level: thinking, created_at, finished_at = created_at } = run.record
  const charge = conversationCharge({ id, createdAt: Date.parse(finished_at), modelId, thinking, currency, requests })
  // A finished run that cost nothing keeps the charge as conversationCharge made it, so its
  // billing case sets neither mode nor state.
  if (run.isOver && charge.amount === 0) return charge
  const { mode, state, paid } = ruleOf(run)
  // Rounded to a whole number: with a paid share of 0.4, an amount of 7 gives 2.8 and settles 3.
  return { ...charge, mode, state, settled: Math.round(charge.amount * paid) }
}

export function costsOf({ id, pathId, turns }: Conversation, currency: string) {
  const runs = turns.flatMap((turn) => turn.runs).filter((run) => ruleOf(run).record !== null)
  return { session_id: id, current_path_id: pathId, runs: runs.map((run) => costRecord(run, currency)) }
}

/**
 * The rule's record is spread last so that it can replace the defaults, as when an estimated run
 * turns billing_complete to false.
 */
function costRecord(run: AgentRun, currency: string) {
  const { mode = 'enforced', state, amount, settled, details } = chargeOf(run, currency)
  const ratio = String(CREDITS_PER_CURRENCY_UNIT)
  return {
    run_id: run.id,
    root_turn_id: run.record.root_turn_id,
    inherited_partial: false,
    billing_mode: mode,
    billing_state: state,
    billing_complete: true,
    amount_compute: credits(amount),
    settled_amount_compute: credits(settled),
    model_amount_compute: details.model_amount,
    search_amount_compute: details.search_amount,
    fetch_amount_compute: details.fetch_amount,
    search_count: details.search_count,
    fetch_count: details.fetch_count,
    rule_source: 'snapshot',
    display_pricing: { currency, ...pricingOf(run.record.model_id) },
    cny_to_compute: currency === 'CNY' ? ratio : null,
    usd_to_compute: currency === 'USD' ? ratio : null,
    ...ruleOf(run).record,
  }
}
