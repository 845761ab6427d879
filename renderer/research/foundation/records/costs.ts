/** Prices per million tokens, as decimal texts. */
interface BilledPricing {
  currency?: string
  input?: string
  cache_read?: string
  cache_write?: string
  output?: string
  /** "included": cache writes cost the input price. */
  cache_write_billing?: string
  cache_write_1h?: string | null
}

/** The bill of one physical run. Amounts are decimal texts of Credits. */
export interface RunBillingRecord {
  run_id?: string
  root_turn_id?: string | null
  inherited_partial?: boolean
  /** "off", "shadow" or "enforced". */
  billing_mode?: string
  billing_state?: string | null
  billing_complete?: boolean
  amount_compute?: string | null
  settled_amount_compute?: string | null
  model_amount_compute?: string | null
  search_amount_compute?: string | null
  fetch_amount_compute?: string | null
  search_count?: number | null
  fetch_count?: number | null
  /** "snapshot": the prices frozen for the run; "current": today's. */
  rule_source?: string
  display_pricing?: BilledPricing | null
  cny_to_compute?: string | null
  usd_to_compute?: string | null
}

export interface SessionCosts {
  session_id?: string
  current_path_id?: string | null
  runs: RunBillingRecord[]
}
