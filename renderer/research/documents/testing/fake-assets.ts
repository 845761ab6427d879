/*
 * Puts spies with one shared in-memory record in place of a kind's API methods, whichever id they
 * are called with. A write must name the current revision of what it changes: source and
 * configuration count separately, and a mismatch rejects with 409.
 */
import { vi } from 'vitest'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { ApiError } from '@/renderer/research/foundation/errors/api-error'
import type { ResearchAsset, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'

export const failure = (status: number) => new ApiError(`HTTP ${status}`, status, undefined)

/** Stands in for the service with one asset, "a1", whose writes are checked against its revisions. */
export function fakeAssetService(kind: ResearchAssetKind, fields: Partial<ResearchAsset> = {}) {
  const api = (kind === 'factor' ? factorsApi : strategiesApi) as typeof strategiesApi
  const asset: ResearchAsset = {
    id: 'a1',
    title: '动量',
    market: 'stock',
    code: 'one',
    source_revision: 1,
    config_revision: 1,
    validation: { status: 'valid' },
    ...fields,
  }
  // A fresh clone each time, so a later write cannot alter a response already handed out.
  const read = async () => structuredClone(asset)

  function writeSource(code: string): void {
    // Called directly, this acts as a write made elsewhere: revision 1 becomes 2, and a save still
    // based on 1 is refused.
    Object.assign(asset, { code, source_revision: asset.source_revision + 1 })
  }

  return {
    asset,
    writeSource,
    get: vi.spyOn(api, 'get').mockImplementation(read),
    getSource: vi.spyOn(api, 'getSource').mockImplementation(read),
    versions: vi.spyOn(api, 'versions').mockResolvedValue({ versions: [] }),
    saveSource: vi.spyOn(api, 'saveSource').mockImplementation(async (_, { base_source_revision, code }) => {
      if (base_source_revision !== asset.source_revision) throw failure(409)
      writeSource(code)
      return read()
    }),
    patch: vi.spyOn(api, 'patch').mockImplementation(async (_, { base_config_revision, ...changes }) => {
      if (base_config_revision !== asset.config_revision) throw failure(409)
      // The base revision was split off above, so it never ends up in the record.
      Object.assign(asset, changes, { config_revision: asset.config_revision + 1 })
      return read()
    }),
  }
}
