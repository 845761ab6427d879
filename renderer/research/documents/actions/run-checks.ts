/*
 * Checks whether a run's code and parameters fit the asset they would be written to. Strategies
 * and factors share the tests on owner, status, code and market, then part ways for their
 * parameters.
 */
import type { ResearchAsset, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import type { ResearchRun } from '@/renderer/research/foundation/records/runs'
import {
  validateBacktestParameters,
  validateFactorAnalysisParameters,
} from '@/renderer/research/results/parameters/validation'
import { assetIdOf, isActiveRunStatus } from '@/renderer/research/results/records/readers'
import { isTuningRun } from '@/renderer/research/runs/run/run-facts'
import { hasText, isMlFactor, ownerIdOf } from '../shared/asset-kinds'

/**
 * Parameters must exist for every market, but their contents are validated for etf alone.
 */
export const hasUsableFactorParameters = ({ params }: ResearchRun, market: string): boolean =>
  !!params && (market !== 'etf' || validateFactorAnalysisParameters(params, 'etf').length === 0)

/** True when the run's frozen source and parameters can replace those of the asset. */
export function isRestorableRun(kind: ResearchAssetKind, run: ResearchRun | undefined, asset: ResearchAsset): boolean {
  if (!run || ownerIdOf(run, kind) !== assetIdOf(asset) || isActiveRunStatus(run.status) || !hasText(run.code))
    return false
  // A run that names no market passes, as does one without a code type further down.
  if (run.market && run.market !== asset.market) return false
  if (kind === 'strategy') {
    return (
      !!run.parameters && !isTuningRun(run) && validateBacktestParameters(run.parameters, asset.market).length === 0
    )
  }
  const isSameCodeType = !run.code_type || run.code_type === asset.code_type
  return hasUsableFactorParameters(run, asset.market) && isSameCodeType && !isMlFactor(run)
}
