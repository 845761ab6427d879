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
  display_pricing?: object | null
  /** Credits per unit of the display price. */
  display_price_to_compute?: string | null
}
