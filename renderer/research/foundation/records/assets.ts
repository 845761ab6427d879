import type { ResearchMarket } from '../markets'
import type { FactorBinding, FactorVersionSnapshot } from './factor-binding'
import type { PlainObject } from './plain-object'
import type { ResearchRun } from './runs'
import type { CodeType } from './values'

export type ResearchAssetKind = 'factor' | 'strategy'
export type ValidationStatus = 'valid' | 'invalid' | 'pending'

export interface ServerDiagnostic {
  /** In zh-CN or English, as the service wrote it. */
  message: string
  code?: string
  /** 1-based. */
  line?: number
  /** Null or absent marks the whole line. */
  column?: number | null
  /** The parameter that a parameter diagnostic belongs to. */
  field?: string
}

export interface SourceValidation {
  status: ValidationStatus
  diagnostics?: ServerDiagnostic[]
  /** The revision that was checked; the result says nothing about any other. */
  source_revision?: number
  code_sha256?: string
}

interface ParameterValidation {
  /** "valid", "invalid", or another value while the service has not confirmed the parameters. */
  status: string
  diagnostics?: ServerDiagnostic[]
  config_revision?: number
}

export interface ValidationResult {
  valid: boolean
  diagnostics: ServerDiagnostic[]
}

/** A factor or a strategy. */
export interface ResearchAsset {
  id: string
  factor_id?: string
  strategy_id?: string
  title: string
  description?: string | null
  market: ResearchMarket
  code_type?: CodeType
  /** Absent means "code". An "ml" factor is read-only. */
  factor_kind?: 'code' | 'ml'
  /** Only source and restore responses are sure to include it. */
  code?: string
  code_sha256?: string
  source_revision: number
  /** Covers title, description, parameter draft and binding. */
  config_revision: number
  validation?: SourceValidation | null
  parameter_validation?: ParameterValidation | null
  parameters?: PlainObject | null
  /** Laid over `parameters` for editing; the client never writes `parameters` itself. */
  parameters_draft?: PlainObject | null
  factor_binding?: FactorBinding | null
  /** The saved version that the working copy descends from. */
  current_version?: { version: number; modified: boolean } | null
  version_count?: number
  analysis_count?: number
  backtest_count?: number
  latest_run?: ResearchRun | null
  latest_successful_run?: ResearchRun | null
  updated_at?: string
  deleted_at?: string | null
}

export type MarketCounts = { all: number } & Partial<Record<ResearchMarket, number>>

export interface AssetListPage {
  next_cursor?: string | null
  counts?: MarketCounts | null
}

/** A saved, immutable version of a factor or a strategy. */
export interface AssetVersion {
  id: string
  /** Preferred to `id` where present. */
  factor_version_id?: string
  factor_id?: string
  strategy_id?: string
  version?: number
  name?: string
  description?: string | null
  created_at?: string
  title?: string
  factor_title?: string
  strategy_title?: string
  market?: ResearchMarket
  code_type?: CodeType
  /** Either key may carry the factor kind; absent means "code". */
  factor_kind?: string
  kind?: string
  code?: string
  parameters?: PlainObject | null
  /** A strategy's own parameters; stands in for a missing `parameters`. */
  params?: PlainObject | null
  factor_binding?: FactorBinding | null
  factor_version_snapshot?: FactorVersionSnapshot | null
}

/** The service treats a repeated `request_id` as the same write and rejects stale revisions with 409. */
export interface ExpectedRevisions {
  request_id: string
  expected_source_revision: number
  expected_config_revision: number
}

export interface NewAsset {
  title: string
  description: string
  market: string
  code: string
  request_id: string
}

export interface SourceChange {
  request_id: string
  base_source_revision: number
  code: string
}

export interface ConfigChange {
  base_config_revision: number
  title?: string
  description?: string
  parameters_draft?: PlainObject
}

export interface NewVersion {
  run_id: string
  name: string
  description: string
  request_id: string
}
