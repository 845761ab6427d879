import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { libraryUrl, setOrDeleteQuery } from '@/renderer/research/foundation/urls/research-url'

/** The open document; an empty `id` means the list. */
export interface LibrarySelection {
  id: string
  runId: string
  tuningId: string
  factorVersionId: string
  viewTab: string
}

export const selectionOf = (id: string): LibrarySelection => ({
  id,
  runId: '',
  tuningId: '',
  factorVersionId: '',
  viewTab: 'code',
})

export function selectionUrl(href: string, kind: ResearchAssetKind, selection: LibrarySelection): URL {
  const { id, viewTab, runId, tuningId, factorVersionId } = selection
  const url = new URL(libraryUrl(href, kind === 'factor' ? 'factors' : 'strategies', id, '/'), href)
  // The strategy page falls back to `run` and `tuning_id`, so those left by the factor page must go too.
  const query =
    kind === 'factor'
      ? { factor_view: viewTab, run: runId, tuning_id: tuningId, factor_version: factorVersionId }
      : { strategy_view: viewTab, strategy_run: runId, strategy_tuning_id: tuningId, run: '', tuning_id: '' }
  for (const [key, value] of Object.entries(query)) setOrDeleteQuery(url, key, (id && value) || null)
  return url
}
