/*
 * Registers the routes for assets and their versions, with paths and reply keys built from the
 * kind that access serves. A handler first resolves the asset or version for the caller, then
 * compares revisions where stored content would be overwritten, and only then lets the lab make
 * the change. Versions are saved from runs that succeeded and can be restored into the asset
 * later. Replies are built by the record functions, so stored objects are not sent as they are.
 */
import type { FastifyInstance } from 'fastify'
import { Breach, conflict, missing } from '../refusal'
import { limitOf, matches, offsetOf, type Query } from '../market/routes'
import type { Value } from '../runs/live-run'
import { bodyOf, checkRevisions, paramsOf, type Access } from './access'
import { NAMES, type FactorBinding, type Version } from './asset'
import type { NewAsset } from './lab'
import { assetRecord, sourceRecord, versionRecord } from './records'
import { checkSource } from './source'

interface Configuration {
  base_config_revision: number
  title: string
  description: string
  parameters_draft: Value
  factor_binding?: FactorBinding | null
}

/**
 * The cursor is the offset of the next page, written as text. Sixty items in pages of 24 give
 * "24", then "48", then null.
 */
function pageOf<Item>(items: Item[], query: Query) {
  const start = offsetOf(query.cursor)
  const end = start + limitOf(query.limit, 24)
  return { page: items.slice(start, end), next_cursor: end < items.length ? String(end) : null }
}

export function registerAssetRoutes(api: FastifyInstance, access: Access): void {
  const { lab, kind } = access
  const { assets } = NAMES[kind]

  api.get(`/${assets}`, async (request) => {
    const query = request.query as Query
    const found = lab
      .searchAssets(access.userId(request), { kind, q: query.q })
      .filter(({ versions }) => query.bindable_only !== 'true' || versions.length > 0)
    // The market is applied after the search, so the counts below cover each market for the same
    // search text, whichever one is being shown.
    const inMarket = (market: string) => found.filter((asset) => market === 'all' || asset.market === market)
    const { page, next_cursor } = pageOf(inMarket(query.market ?? 'all'), query)
    const counts = ['all', 'stock', 'etf', 'future', 'hk', 'us'].map((market) => [market, inMarket(market).length])
    return {
      [assets]: page.map(assetRecord),
      next_cursor,
      ...(query.include_counts !== 'false' && { counts: Object.fromEntries(counts) as Value }),
    }
  })

  api.post(`/${assets}`, async (request) => {
    return sourceRecord(lab.createAsset(access.userId(request), kind, request.body as NewAsset))
  })

  api.get(`/${assets}/:id`, async (request) => assetRecord(access.asset(request)))
  api.get(`/${assets}/:id/source`, async (request) => sourceRecord(access.asset(request)))

  api.delete(`/${assets}/:id`, async (request, reply) => {
    // Deleting only stamps the asset. It can still be reached with include_deleted=true.
    access.asset(request).deleted_at = new Date().toISOString()
    return reply.code(204).send()
  })

  api.put(`/${assets}/:id/source`, async (request) => {
    const asset = access.asset(request)
    const { code, base_source_revision } = request.body as { code: string; base_source_revision: number }
    // The client names the revision it started from. If the source has changed since, the write is
    // refused instead of replacing the newer text.
    if (base_source_revision !== asset.source_revision) throw conflict('version_conflict')
    lab.writeSource(asset, code)
    return sourceRecord(asset)
  })

  api.patch(`/${assets}/:id`, async (request) => {
    const asset = access.asset(request)
    // The base revision and the draft are taken out, so that changes holds just what is to be
    // configured; the draft is passed on under the name parameters.
    const { base_config_revision, parameters_draft, ...changes } = request.body as Configuration
    if (base_config_revision !== asset.config_revision) throw conflict('version_conflict')
    const { factor_binding } = changes
    // A binding that is null or absent needs no check.
    if (factor_binding) {
      const bound = lab.findVersion(asset.userId, factor_binding.factor_version_id)
      // The version must exist, belong to the factor named beside it and be for the same market as
      // this asset. An unknown version gives undefined, which equals no factor id.
      const fits = bound?.asset.id === factor_binding.factor_id && bound.asset.market === asset.market
      if (!fits) throw new Breach('unknown factor version for this market')
    }
    lab.configure(asset, { ...changes, parameters: parameters_draft })
    return assetRecord(asset)
  })

  api.post(`/${assets}/validate`, async (request) => {
    const body = bodyOf(request)
    // The id comes from the body here, under a key such as factor_id, because the path has none.
    const asset = access.asset(request, String(body[`${kind}_id`]))
    if (body.expected_source_revision !== asset.source_revision) throw conflict('version_conflict')
    asset.checkedAt = 0
    // Checks the stored source, not text from the request, which is why the revision has to match
    // first. Problems are returned as diagnostics with valid set to false.
    const diagnostics = checkSource(kind, asset.code_type, asset.code)
    return { valid: diagnostics.length === 0, diagnostics, source_revision: asset.source_revision }
  })
}

export function registerVersionRoutes(api: FastifyInstance, access: Access): void {
  const { lab, kind } = access
  const { assets } = NAMES[kind]
  const recordOf = (version: Version) => versionRecord(version, lab.boundVersion(version.asset, version.draft))

  api.get(`/${assets}/:id/versions`, async (request) => ({ versions: access.asset(request).versions.map(recordOf) }))

  api.post(`/${assets}/:id/versions`, async (request) => {
    const asset = access.asset(request)
    const { run_id, name, description } = request.body as Pick<Version, 'name' | 'description'> & { run_id: string }
    // Passing the asset as owner refuses a run that belongs to another asset of the same user.
    const run = access.run(request, run_id, asset)
    if (run.value.status !== 'succeeded') throw conflict('conflict')
    // The version is made from the draft that the run used, so edits made since then are not
    // included.
    return recordOf(lab.saveVersion(asset, run.draft, { name, description, run_id }))
  })

  api.post(`/${assets}/:id/versions/:version/restore`, async (request) => {
    const asset = access.asset(request)
    const version = asset.versions.find(({ id }) => id === paramsOf(request).version)
    if (!version) throw missing('not_found')
    // Restoring overwrites the current draft, so both the source and the configuration must be as
    // the client last saw them.
    checkRevisions(asset, request)
    lab.restore(asset, version.draft)
    asset.baseVersion = version
    return { [kind]: sourceRecord(asset) }
  })

  api.get(`/${kind}-versions`, async (request) => {
    const query = request.query as Query
    // Without an id in the query each asset is compared with its own id and passes. The text
    // search also covers the number in the form v3.
    const versions = lab
      .searchAssets(access.userId(request), { kind, market: query.market })
      .filter(({ id }) => id === (query[`${kind}_id`] ?? id))
      .flatMap((asset) => asset.versions)
      .filter(({ asset, name, version }) => matches(query.q, asset.title, name, `v${version}`))
    const { page, next_cursor } = pageOf(versions, query)
    return { versions: page.map(recordOf), next_cursor }
  })

  api.get(`/${kind}-versions/:id`, async (request) => {
    const version = lab.findVersion(access.userId(request), paramsOf(request).id)
    // A version of the other kind gets the same refusal as one that does not exist.
    if (version?.asset.kind !== kind) throw missing('not_found')
    return recordOf(version)
  })
}
