export interface ResearchUser {
  id: string | number
  username?: string
}

export interface CompactionSettings {
  threshold_percent: number
  uses_default: boolean
  default_threshold_percent: number
}

export interface UserConfig {
  model_id: string
  thinking_level?: string | null
  locale?: string | null
  compaction?: CompactionSettings
}

/** Decimal values per million tokens. */
export interface TokenPrices {
  input?: string | number
  output?: string | number
  cache_read?: string | number
}

export interface TimeOfUsePricing {
  timezone?: string
  /** For example "request_completed". */
  basis?: string
  /** 1 is Monday. */
  peak_weekdays?: readonly number[]
  peak_windows?: readonly { start: string; end: string }[]
  peak?: TokenPrices
  off_peak?: TokenPrices
}

export interface ModelPricing extends TokenPrices {
  cache_write?: string | number
  cache_write_1h?: string | number | null
  /** "included" when cache writes are not billed separately. */
  cache_write_billing?: string
  cache_write_ttl?: string
  time_of_use?: TimeOfUsePricing | null
  long_context?: {
    input_threshold?: number
    threshold_inclusive?: boolean | null
    input_multiplier?: string | number
    output_multiplier?: string | number
  } | null
}

export interface ModelInfo {
  id: string
  name: string
  context_window?: number
  max_output_tokens?: number
  /** For example "context_budget". */
  output_limit_kind?: string
  input_modalities?: readonly string[]
  /** Absent for models without thinking. */
  thinking?: { levels: readonly string[]; default: string } | null
  display_pricing?: ModelPricing | null
  /** Credits per unit of the display price. */
  display_price_to_compute?: string | null
}
