import type { MarketKind } from '../market/instruments'
import type { Value } from '../runs/live-run'
import type { Run } from '../runs/run'
import type { Tuning } from '../runs/tuning'

export type AssetKind = 'factor' | 'strategy'
export type CodeType = 'python' | 'formula'

export interface FactorBinding {
  factor_id: string
  factor_version_id: string
}

/** All that a run's result depends on. Runs and versions keep a copy of it. */
export interface Draft {
  title: string
  market: MarketKind
  code: string
  code_type: CodeType
  parameters: Value
  factor_binding: FactorBinding | null
}

export interface Version {
  id: string
  asset: Asset
  version: number
  name: string
  description: string
  created_at: string
  draft: Draft
  run_id?: string
}

export interface Asset extends Draft {
  id: string
  kind: AssetKind
  userId: number
  description: string
  source_revision: number
  config_revision: number
  /** Until this time the check of the saved source is pending. */
  checkedAt: number
  created_at: string
  updated_at: string
  deleted_at: string | null
  /** The conversation whose agent created it. */
  sessionId?: string
  /** The version that the working copy descends from. */
  baseVersion?: Version
  /** These three are kept newest first. */
  versions: Version[]
  runs: Run[]
  tunings: Tuning[]
}

export const draftOf = ({ title, market, code, code_type, parameters, factor_binding }: Draft): Draft =>
  structuredClone({ title, market, code, code_type, parameters, factor_binding })

/** How the service names each kind's things in its paths and error codes. */
export const NAMES = {
  factor: { assets: 'factors', runs: 'analyses', runCollection: 'factor-analyses', missingRun: 'ANALYSIS_NOT_FOUND' },
  strategy: {
    assets: 'strategies',
    runs: 'backtests',
    runCollection: 'strategy-backtests',
    missingRun: 'STRATEGY_BACKTEST_NOT_FOUND',
  },
} as const

export const ASSET_KINDS: AssetKind[] = ['factor', 'strategy']
