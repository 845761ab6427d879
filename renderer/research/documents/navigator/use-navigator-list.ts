import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { computed, proxyRefs, ref, watch } from 'vue'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { useLatest } from '@/renderer/utils/use-latest'
import { INVALIDATION_EVENTS, readAssetPages, uniqueAssets } from '../shared/asset-pages'
import { useAssetListState } from '../shared/use-asset-list-state'

const SEARCH_DELAY_MS = 250

export interface NavigatorSource {
  kind: ResearchAssetKind
  userId?: string
  sessionId?: string
  /** A change reloads the list in place. */
  refreshVersion?: unknown
}

/** The navigator's rows. Unlike the library it reads nothing while inactive, and reloads when it becomes active. */
export function useNavigatorList(source: NavigatorSource, isActive: () => boolean) {
  const latest = useLatest()
  const { markets, market, setMarket, searchText, appliedQuery, searchPending, items, nextCursor } = useAssetListState()
  const loading = ref(false)
  const error = ref('')
  let loadedPages = 0
  let countsScope: string | undefined

  const scope = computed(() =>
    JSON.stringify([source.userId, source.sessionId, source.kind, source.refreshVersion, appliedQuery.value]),
  )
  /** Rows are kept across every change but of these. */
  const identity = computed(() => JSON.stringify([source.userId, source.kind, market.value, appliedQuery.value]))

  async function loadNavigatorPages(more = false, keepCounts = false): Promise<void> {
    if (!source.userId || !isActive() || searchPending.value || (more && (loading.value || !nextCursor.value))) return
    const withCounts = !more && (!keepCounts || countsScope !== scope.value)
    if (withCounts) countsScope = undefined
    loading.value = true
    error.value = ''
    const range = more ? { cursor: nextCursor.value, pageCount: 1 } : { cursor: null, pageCount: loadedPages }
    const request = { kind: source.kind, market: market.value, query: appliedQuery.value, withCounts, ...range }
    try {
      const result = await latest((signal) => readAssetPages(request, signal))
      if (!result) return
      items.value = uniqueAssets([...(more ? items.value : []), ...result.items])
      nextCursor.value = result.cursor
      loadedPages = (more ? loadedPages : 0) + result.pagesRead
      if (result.counts) countsScope = scope.value
    } catch (failure) {
      error.value = resolveErrorMessage(failure, '资产加载失败')
    }
    loading.value = false
  }
  const refresh = () => loadNavigatorPages()

  function dropRead(): void {
    latest.abort()
    loading.value = false
  }

  const delayedSearch = useTimeoutFn(
    () => (searchPending.value ? (appliedQuery.value = searchText.value.trim()) : void refresh()),
    SEARCH_DELAY_MS,
    { immediate: false },
  )
  watch(
    () => searchText.value.trim(),
    () => {
      dropRead()
      nextCursor.value = null
      delayedSearch.start()
    },
    { flush: 'sync' },
  )

  watch(
    [identity, scope, isActive],
    (_, [previousIdentity, previousScope, wasActive]) => {
      dropRead()
      if (identity.value !== previousIdentity) {
        items.value = []
        nextCursor.value = null
        loadedPages = 0
      }
      if (!searchPending.value) delayedSearch.stop()
      void loadNavigatorPages(false, !!wasActive && scope.value === previousScope)
    },
    { immediate: true },
  )

  useEventListener(window, Object.values(INVALIDATION_EVENTS), () => void refresh())

  function clearFilters(): void {
    searchText.value = appliedQuery.value = ''
    market.value = 'all'
  }

  return proxyRefs({
    markets,
    market,
    searchText,
    searchPending,
    identity,
    items,
    rows: computed(() => (searchPending.value ? [] : items.value.filter((asset) => !asset.deleted_at))),
    nextCursor,
    loading,
    error,
    refresh,
    loadMore: () => loadNavigatorPages(true),
    setMarket,
    clearFilters,
  })
}

export type NavigatorList = ReturnType<typeof useNavigatorList>
