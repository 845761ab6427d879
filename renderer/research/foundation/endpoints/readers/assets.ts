/*
 * Defines the readers for factors, strategies, their versions and validation results. They are
 * built from one another when the module loads, so a reader must be declared above those that name
 * it.
 */
import type { AssetVersion, ResearchAsset, ServerDiagnostic, SourceValidation } from '../../records/assets'
import { anyRecord, listOfRecords, reader } from './reader'
import { readRun } from './runs'

export const readDiagnostic = reader<ServerDiagnostic>({ texts: 'message', scalars: 'line column' })

/**
 * When `diagnostics` is not a list, only that field is removed; the rest of the validation stays.
 */
const readValidation = reader<SourceValidation>({ inner: { diagnostics: listOfRecords(readDiagnostic) } })

/** Parameters and the factor binding are sent back, so they stay as they are. */
export const readAsset = reader<ResearchAsset>({
  texts: 'title description',
  sources: 'code',
  scalars: 'id factor_id strategy_id version_count analysis_count backtest_count updated_at deleted_at',
  inner: {
    validation: readValidation,
    parameter_validation: readValidation,
    current_version: reader({ scalars: 'version' }),
    latest_run: readRun,
    latest_successful_run: readRun,
  },
})

/**
 * The snapshot only has to be a record; its own fields are not checked here.
 */
export const readVersion = reader<AssetVersion>({
  texts: 'name description title factor_title strategy_title',
  sources: 'code',
  scalars: 'id factor_version_id factor_id strategy_id version created_at',
  inner: { factor_version_snapshot: anyRecord },
})

/**
 * Either key may be absent, so callers must check the one they need.
 */
export const readRestored = reader<{ factor?: ResearchAsset; strategy?: ResearchAsset }>({
  inner: { factor: readAsset, strategy: readAsset },
})
