/*
 * Turns assets, runs and versions into the plain records that describe them to a client. Nothing
 * is stored here: hashes, validation and the modified mark are worked out anew from the asset at
 * each call.
 */
import { createHash } from 'node:crypto'
import type { Run } from '../runs/run'
import { draftOf, type Asset, type Draft, type Version } from './asset'
import { parameterDiagnostics } from './parameters'
import { checkSource } from './source'

export const sha256 = (code: string): string => createHash('sha256').update(code).digest('hex')

export const ownerOf = ({ kind, id }: Asset) => ({ [`${kind}_id`]: id })

const LARGE_FIELDS = new Set(
  'factor_data group_return_summary last_date_top_factor return_chart ic_charts symbol_performance trades logs'.split(
    ' ',
  ),
)

/** A run as lists show it. */
export const runSummary = ({ value }: Run) =>
  Object.fromEntries(Object.entries(value).filter(([field]) => !LARGE_FIELDS.has(field)))

/**
 * The title is blanked so that renaming an asset doesn't mark it as modified. The comparison is of
 * text, so the order of keys inside `parameters` counts as well.
 */
const contentOf = (draft: Draft) => JSON.stringify({ ...draftOf(draft), title: '' })

export function assetRecord(asset: Asset) {
  const { id, kind, title, description, market, code, code_type, source_revision, config_revision, baseVersion } = asset
  // No timer ends the pending state; the first read after `checkedAt` finds it over. Until then
  // the source isn't checked, and the empty list of faults must not be read as valid.
  const isPending = Date.now() < asset.checkedAt
  const faults = isPending ? [] : checkSource(kind, code_type, code)
  const parameterFaults = parameterDiagnostics(kind, asset.parameters)
  const statusOf = (diagnostics: unknown[]) => (diagnostics.length > 0 ? 'invalid' : 'valid')
  const code_sha256 = sha256(code)
  // Runs are kept newest first, so this is the latest success. Runs of tuning candidates are not
  // in this list.
  const succeeded = asset.runs.find((run) => run.value.status === 'succeeded')
  return {
    id,
    ...ownerOf(asset),
    title,
    description,
    market,
    code_type,
    source_revision,
    config_revision,
    code_sha256,
    validation: { status: isPending ? 'pending' : statusOf(faults), source_revision, code_sha256, diagnostics: faults },
    parameter_validation: { status: statusOf(parameterFaults), config_revision, diagnostics: parameterFaults },
    parameters: asset.parameters,
    parameters_draft: null,
    ...(kind === 'factor'
      ? { factor_kind: 'code', analysis_count: asset.runs.length }
      : { factor_binding: asset.factor_binding, backtest_count: asset.runs.length }),
    current_version: baseVersion && {
      version: baseVersion.version,
      modified: contentOf(baseVersion.draft) !== contentOf(asset),
    },
    version_count: asset.versions.length,
    latest_run: asset.runs[0] ? runSummary(asset.runs[0]) : null,
    latest_successful_run: succeeded ? runSummary(succeeded) : null,
    created_at: asset.created_at,
    updated_at: asset.updated_at,
    deleted_at: asset.deleted_at,
  }
}

export const sourceRecord = (asset: Asset) => ({ ...assetRecord(asset), code: asset.code })

/** What a strategy's runs and versions remember of the factor version that it was bound to. */
export const bindingSnapshot = (bound: Version | undefined) =>
  bound
    ? {
        factor_id: bound.asset.id,
        factor_version_id: bound.id,
        version: bound.version,
        name: bound.name,
        factor_title: bound.draft.title,
        code_sha256: sha256(bound.draft.code),
      }
    : null

/**
 * Taking `asset` out is essential: it refers back to its versions, and such a circle can't be
 * written as JSON. The draft supplies `title` as it was when saved, while the field named after
 * the kind holds the present one.
 */
export function versionRecord({ asset, draft, ...version }: Version, bound?: Version) {
  return {
    ...version,
    ...ownerOf(asset),
    ...draft,
    [`${asset.kind}_title`]: asset.title,
    code_sha256: sha256(draft.code),
    ...(asset.kind === 'factor'
      ? { factor_version_id: version.id, factor_kind: 'code', params: draft.parameters }
      : { factor_version_snapshot: bindingSnapshot(bound) }),
  }
}
