import type { FastifyInstance } from 'fastify'
import { conflict, missing } from '../refusal'
import { limitOf, matches, offsetOf, type Query } from '../market/routes'
import type { Value } from '../runs/live-run'
import { bodyOf, checkRevisions, invalid, paramsOf, type Access } from './access'
import { NAMES, type FactorBinding, type Version } from './asset'
import type { NewAsset } from './lab'
import { assetRecord, sourceRecord, versionRecord } from './records'
import { checkSource } from './source'

interface Configuration {
  base_config_revision: number
  title: string
  description: string
  parameters_draft: Value
  factor_binding: FactorBinding | null
}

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
    const inMarket = (market: string) => found.filter((asset) => market === 'all' || asset.market === market)
    const { page, next_cursor } = pageOf(inMarket(query.market ?? 'all'), query)
    const counts = ['all', 'stock', 'etf', 'future', 'hk', 'us'].map((market) => [market, inMarket(market).length])
    return {
      [assets]: page.map(assetRecord),
      next_cursor,
      ...(query.include_counts !== 'false' && { counts: Object.fromEntries(counts) as Value }),
    }
  })

  api.post(
    `/${assets}`,
    access.once((request) => {
      const { title, description, market, code = '', code_type } = bodyOf<NewAsset>(request)
      if (!title?.trim() || !lab.markets.some((own) => own === market)) throw invalid()
      const given = { title: title.trim(), description, market, code, code_type }
      return sourceRecord(lab.createAsset(access.userId(request), kind, given))
    }),
  )

  api.get(`/${assets}/:id`, async (request) => assetRecord(access.asset(request)))
  api.get(`/${assets}/:id/source`, async (request) => sourceRecord(access.asset(request)))

  api.delete(`/${assets}/:id`, async (request, reply) => {
    access.asset(request).deleted_at = new Date().toISOString()
    return reply.code(204).send()
  })

  api.put(
    `/${assets}/:id/source`,
    access.once((request) => {
      const asset = access.asset(request)
      const { code, base_source_revision } = bodyOf(request)
      if (typeof code !== 'string') throw invalid()
      if (base_source_revision !== asset.source_revision) throw conflict('version_conflict')
      lab.writeSource(asset, code)
      return sourceRecord(asset)
    }),
  )

  api.patch(`/${assets}/:id`, async (request) => {
    const asset = access.asset(request)
    const given = bodyOf<Configuration>(request)
    if (given.base_config_revision !== asset.config_revision) throw conflict('version_conflict')
    const { title = asset.title, description = asset.description, factor_binding = asset.factor_binding } = given
    if (!title.trim()) throw invalid()
    if (factor_binding) {
      const bound = lab.findVersion(asset.userId, factor_binding.factor_version_id)
      if (bound?.asset.kind !== 'factor' || bound.asset.market !== asset.market) throw invalid()
    }
    lab.configure(asset, { title, description, factor_binding, parameters: given.parameters_draft ?? asset.parameters })
    return assetRecord(asset)
  })

  api.post(`/${assets}/validate`, async (request) => {
    const body = bodyOf(request)
    const asset = access.asset(request, String(body[`${kind}_id`]))
    if (body.expected_source_revision !== asset.source_revision) throw conflict('version_conflict')
    asset.checkedAt = 0
    const diagnostics = checkSource(kind, asset.code_type, asset.code)
    return { valid: diagnostics.length === 0, diagnostics, source_revision: asset.source_revision }
  })
}

export function registerVersionRoutes(api: FastifyInstance, access: Access): void {
  const { lab, kind } = access
  const { assets } = NAMES[kind]
  const recordOf = (version: Version) => versionRecord(version, lab.boundVersion(version.asset, version.draft))

  api.get(`/${assets}/:id/versions`, async (request) => ({ versions: access.asset(request).versions.map(recordOf) }))

  api.post(
    `/${assets}/:id/versions`,
    access.once((request) => {
      const asset = access.asset(request)
      const { run_id = '', name = '', description = '' } = bodyOf<Version>(request)
      const run = access.run(request, run_id, asset)
      if (run.value.status !== 'succeeded') throw conflict('conflict')
      return recordOf(lab.saveVersion(asset, run.draft, { name, description, run_id }))
    }),
  )

  api.post(
    `/${assets}/:id/versions/:version/restore`,
    access.once((request) => {
      const asset = access.asset(request)
      const version = asset.versions.find(({ id }) => id === paramsOf(request).version)
      if (!version) throw missing('not_found')
      checkRevisions(asset, request)
      lab.restore(asset, version.draft)
      asset.baseVersion = version
      return { [kind]: sourceRecord(asset) }
    }),
  )

  api.get(`/${kind}-versions`, async (request) => {
    const query = request.query as Query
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
    if (version?.asset.kind !== kind) throw missing('not_found')
    return recordOf(version)
  })
}
