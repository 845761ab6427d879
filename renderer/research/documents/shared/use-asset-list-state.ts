/*
 * Holds the state that a library list shares between its filters and its loading code, but starts
 * no read itself. Callers fill `reads`, `appliedQuery` and `nextCursor`; `items` is a live view of
 * the data in `reads`.
 */
import { computed, ref, toRef, watch } from 'vue'
import { useCapabilities } from '@/renderer/research/foundation/capabilities'
import { libraryMarkets, orderedMarkets } from '@/renderer/research/foundation/markets'
import type { ResearchAsset } from '@/renderer/research/foundation/records/assets'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import { errorText } from '@/renderer/research/results/records/readers'

/** The filters and loaded pages of a list of factors or strategies. */
export function useAssetListState() {
  const capabilities = useCapabilities()
  const markets = computed((): readonly string[] => libraryMarkets(orderedMarkets(capabilities)))
  const market = ref('all')
  const searchText = ref('')
  const appliedQuery = ref('')
  // Compares the trimmed text, so a trailing blank is no new search; `appliedQuery` must be stored
  // trimmed, or this stays true.
  const searchPending = computed(() => searchText.value.trim() !== appliedQuery.value)
  const reads = useResearchList<ResearchAsset[]>([], errorText)
  const nextCursor = ref<string | null>(null)

  function setMarket(value: string): void {
    market.value = markets.value.includes(value) ? value : 'all'
  }
  // When the available markets change, a chosen market that is gone falls back to 'all'.
  watch(markets, () => setMarket(market.value))

  return {
    markets,
    market,
    setMarket,
    searchText,
    appliedQuery,
    searchPending,
    reads,
    items: toRef(reads, 'data'),
    nextCursor,
  }
}
