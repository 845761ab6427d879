/*
 * Gives factors and strategies one common set of requests, so that callers choose the kind once,
 * in `assetApiFor`, and then need not tell them apart. The two adapter objects rename list fields,
 * identifiers and restored records to shared shapes. Reads and saves that return an asset pass
 * through `needing`, which rejects an answer without the revisions its caller depends on. The two
 * helpers at the end sort failures by HTTP status, where no status at all counts as uncertain.
 */
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi, type StrategyPageQuery } from '@/renderer/research/foundation/endpoints/strategies-api'
import type {
  ConfigChange,
  ExpectedRevisions,
  ResearchAsset,
  ResearchAssetKind,
} from '@/renderer/research/foundation/records/assets'
import type { FactorBinding } from '@/renderer/research/foundation/records/factor-binding'
import { invalidResponseError } from '@/renderer/research/foundation/requests/core'

// The requests whose names or shapes differ between the two kinds, under common names.

const factors = {
  async listAssets(query: StrategyPageQuery) {
    const { factors: items, ...page } = await factorsApi.listPage(query)
    return { ...page, items }
  },
  poll: (id: string) => factorsApi.get(id, true),
  saveConfig: (id: string, change: ConfigChange) => factorsApi.patch(id, change),
  validateSource: (id: string, revision: number) =>
    factorsApi.validate({ factor_id: id, expected_source_revision: revision }),
  // Unwraps the restored record from its envelope, so that `needing` can check its revisions
  // directly.
  restoreRun: async (id: string, runId: string, revisions: ExpectedRevisions) =>
    (await factorsApi.restoreAnalysis(id, runId, revisions)).factor,
}

const strategies = {
  async listAssets(query: StrategyPageQuery) {
    const { strategies: items, ...page } = await strategiesApi.listPage(query)
    return { ...page, items }
  },
  poll: (id: string) => strategiesApi.get(id),
  // The binding goes out with every configuration save, also when it is null; the factor version
  // takes no such argument.
  saveConfig: (id: string, change: ConfigChange, binding: FactorBinding | null) =>
    strategiesApi.patch(id, { ...change, factor_binding: binding }),
  validateSource: (id: string, revision: number) =>
    strategiesApi.validate({ strategy_id: id, expected_source_revision: revision }),
  restoreRun: async (id: string, runId: string, revisions: ExpectedRevisions) =>
    (await strategiesApi.restoreBacktest(id, runId, revisions)).strategy,
}

/** A record that lacks a revision would wipe the working copy, or pass for a save that never happened. */
const needing =
  <Args extends unknown[]>(
    revisions: ('source_revision' | 'config_revision')[],
    request: (...args: Args) => Promise<ResearchAsset | undefined>,
  ) =>
  async (...args: Args): Promise<ResearchAsset> => {
    const asset = await request(...args)
    // `Number.isInteger` is false for undefined, null and numeric strings, so a revision of "3" is
    // refused while 0 passes. A save checks only the revision it changes, a read or restore checks
    // both.
    if (!asset || !revisions.every((key) => Number.isInteger(asset[key]))) throw invalidResponseError()
    return asset
  }

export function assetApiFor(kind: ResearchAssetKind) {
  // The adapters are spread last, so their entries win over endpoint methods of the same name; the
  // checked versions below replace both in turn.
  const api = kind === 'factor' ? { ...factorsApi, ...factors } : { ...strategiesApi, ...strategies }
  return {
    ...api,
    getSource: needing(['source_revision', 'config_revision'], api.getSource),
    restoreRun: needing(['source_revision', 'config_revision'], api.restoreRun),
    poll: needing(['source_revision', 'config_revision'], api.poll),
    saveSource: needing(['source_revision'], api.saveSource),
    saveConfig: needing<Parameters<typeof strategies.saveConfig>>(['config_revision'], api.saveConfig),
  }
}

/** Undefined for failures that are not HTTP responses or network errors. */
export function httpStatusOf(error: unknown): number | undefined {
  // The optional chaining lets any thrown value through, also null or a plain string, which then
  // give undefined.
  const status = (error as { status?: unknown } | null)?.status
  return typeof status === 'number' ? status : undefined
}

/** A write that failed with this status may have been carried out all the same. */
export const isUncertainStatus = (status?: number): boolean =>
  !status || status === 408 || status === 429 || status >= 500
