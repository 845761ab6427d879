/*
 * Lets a strategy pick a factor and then a version of it, with one paged list for each. factorId
 * holds the factor on display and can run ahead of the binding in the store, which changes through
 * `write`. When the binding changes to another factor, factorId follows it and the versions are
 * read again. The labels of the selected factor and version are found separately, as neither has
 * to be on a loaded page.
 */
import { computed, proxyRefs, ref, shallowRef, watch } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import type { AssetVersion } from '@/renderer/research/foundation/records/assets'
import type { FactorBinding } from '@/renderer/research/foundation/records/factor-binding'
import { isBindableFactor } from '@/renderer/research/results/parameters/market-tables'
import { assetIdOf } from '@/renderer/research/results/records/readers'
import { MISSING } from '@/renderer/research/results/records/text'
import type { DocumentContent } from '../document/use-document-content'
import { isMlFactor } from '../shared/asset-kinds'
import { usePagedOptions, type Option } from './use-paged-options'

const versionOption = (version: AssetVersion): Option => ({
  value: version.factor_version_id || version.id,
  label: `V${version.version ?? MISSING} · ${version.name ?? MISSING}`,
})

/** The option for a value that may lie beyond the loaded pages. Without a label that can be read, the raw value is shown. */
function useSelectedOption(
  value: () => string,
  options: () => Option[],
  read: (id: string) => Promise<Option | false>,
) {
  const selected = shallowRef<Option>()
  watch([value, options], async ([id, loaded], _, onCleanup) => {
    // The previous option is searched too, so a label that was found once survives a reload that
    // empties the list.
    selected.value = [...loaded, selected.value].find((option) => option?.value === id)
    const isNamed = selected.value && selected.value.label !== id
    if (isNamed || !id) return
    let isStale = false
    onCleanup(() => (isStale = true))
    // A missing label does not affect the binding.
    const option = await read(id).catch(() => false as const)
    // An option for another id is refused like a failed read, and the id is shown as its own
    // label.
    if (!isStale) selected.value = option && option.value === id ? option : { value: id, label: id }
  })
  return selected
}

export type FactorBindingEditor = ReturnType<typeof useFactorBinding>

/** A strategy's choice of a factor and then of one of its versions. Only the second choice changes the binding. */
export function useFactorBinding(
  content: Pick<DocumentContent, 'kind' | 'assetId' | 'market' | 'store'>,
  isActive: () => boolean,
  write: (binding: FactorBinding | null) => void,
) {
  const { store } = content
  const factorId = ref('')
  const error = ref('')
  const reportError = (text: string) => (error.value = text)

  const hasFactor = computed(() => !!store.baselineConfig?.binding || factorId.value !== '')
  /** The strategy whose factor has been shown: once unbound, another one can still be bound. */
  const shownFor = ref('')
  // Runs synchronously, so that the strategy is noted before its factor can be cleared.
  watch(
    hasFactor,
    (has) => {
      if (has) shownFor.value = content.assetId
    },
    { immediate: true, flush: 'sync' },
  )
  const isShown = computed(() => content.kind === 'strategy' && (hasFactor.value || shownFor.value === content.assetId))
  // Empty when the displayed factor is not the bound one. Choosing another factor therefore shows
  // no version, and isIncomplete is true until one is picked.
  const versionId = computed(
    () => (store.binding?.factor_id === factorId.value && store.binding.factor_version_id) || '',
  )
  const isBindable = (version: AssetVersion) =>
    version.factor_id === factorId.value && isBindableFactor(version, content.market)

  const factors = usePagedOptions(async (query, cursor) => {
    const { market } = content
    const page = await factorsApi.listPage({ market, query, cursor, bindableOnly: true })
    // The filter runs on a page that was already fetched, so fewer options, or none, may remain
    // while the cursor still leads on.
    const bindable = page.factors.filter((factor) => !isMlFactor(factor) && factor.market === market)
    return {
      options: bindable.map((factor) => ({ value: assetIdOf(factor), label: factor.title })),
      cursor: page.next_cursor,
    }
  }, reportError)

  const versions = usePagedOptions(async (query, cursor) => {
    // Without a factor there are no versions to ask for, so the list is empty without a request.
    if (!factorId.value) return { options: [] }
    const page = await strategiesApi.factorVersions({ market: content.market, factorId: factorId.value, query, cursor })
    return { options: page.versions.filter(isBindable).map(versionOption), cursor: page.next_cursor }
  }, reportError)

  const selectedFactor = useSelectedOption(
    () => factorId.value,
    () => factors.options,
    // A deleted factor stays bound, and keeps its name.
    (id) => factorsApi.get(id, true).then((factor) => ({ value: assetIdOf(factor), label: factor.title })),
  )
  const selectedVersion = useSelectedOption(
    () => versionId.value,
    () => versions.options,
    (id) => strategiesApi.factorVersion(id).then((version) => isBindable(version) && versionOption(version)),
  )

  function showFactor(id: string): void {
    factorId.value = id
    // Cleared before the new read, so that chooseVersion cannot accept a version of the factor
    // shown before.
    versions.clear()
    if (id) void versions.reload()
  }

  // Picking a factor leaves the stored binding alone until a version is chosen. Clearing the
  // factor removes the binding at once.
  function chooseFactor(id: string): void {
    showFactor(id)
    if (!id) write(null)
  }

  function chooseVersion(id: string): void {
    // Only a version in the loaded options is accepted, and those have passed isBindable for the
    // displayed factor.
    if (!factorId.value || !versions.options.some(({ value }) => value === id)) return
    write({ factor_id: factorId.value, factor_version_id: id })
  }

  const boundFactorId = () => store.binding?.factor_id ?? ''
  const reset = () => showFactor(boundFactorId())
  // Follows the working copy, not the polled record: that would undo an unbinding which is not saved yet.
  watch(
    boundFactorId,
    (id) => {
      // After chooseVersion the bound factor is already the one on display, and showing it again
      // would empty the list of versions.
      if (id !== factorId.value) showFactor(id)
    },
    { flush: 'sync' },
  )
  // Reads the factors again each time the editor becomes both shown and active.
  watch(
    () => isShown.value && isActive(),
    (isNeeded) => isNeeded && factors.reload(),
  )
  watch(
    () => store.asset,
    () => {
      // An empty list without a query and without a running read has not been filled yet, so a new
      // record in the store is a reason to try again. An empty search result is left as it is.
      const isUnread = factors.options.length === 0 && !factors.loading && !factors.query
      if (isShown.value && isUnread) void factors.reload()
    },
  )

  return proxyRefs({
    factorId,
    versionId,
    error,
    factors,
    versions,
    selectedFactor,
    selectedVersion,
    isShown,
    isIncomplete: computed(() => factorId.value !== '' && versionId.value === ''),
    chooseFactor,
    chooseVersion,
    reset,
  })
}
