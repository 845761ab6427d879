/*
 * Loads the navigator's rows and decides when to read them. Typed text waits for a delay and then
 * becomes the applied query, which changes `identity` and `scope`; the watcher on these starts the
 * read. Reads of pages go through loadNavigatorPages, which does nothing without a user, while
 * inactive or while a search is pending. The rows and the cursor live in the state of
 * useAssetListState, and the page count and the scope of the counts are kept beside them here.
 */
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { computed, proxyRefs, toRef, watch } from 'vue'
import type { ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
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
  const { reads, items, nextCursor, market, setMarket, ...filters } = useAssetListState()
  const { markets, searchText, appliedQuery, searchPending } = filters
  // How many pages a reload asks for, so that a list which was extended does not shrink. A new
  // identity sets it back to 0.
  let loadedPages = 0
  let countsScope: string | undefined

  // The market is left out, so switching it does not make the counts stale.
  const scope = computed(() =>
    JSON.stringify([source.userId, source.sessionId, source.kind, source.refreshVersion, appliedQuery.value]),
  )
  /** Rows are kept across every change but of these. */
  const identity = computed(() => JSON.stringify([source.userId, source.kind, market.value, appliedQuery.value]))

  async function loadNavigatorPages(more = false, keepCounts = false): Promise<void> {
    if (!source.userId || !isActive() || searchPending.value || (more && (reads.loading || !nextCursor.value))) return
    // Loading more never asks for counts. A market switch while active skips them if they were
    // already read for this scope, and a plain refresh asks for them again.
    const withCounts = !more && (!keepCounts || countsScope !== scope.value)
    // Forgotten before the read, so that counts stay due if it fails or is aborted.
    if (withCounts) countsScope = undefined
    const range = more ? { cursor: nextCursor.value, pageCount: 1 } : { cursor: null, pageCount: loadedPages }
    const request = { kind: source.kind, market: market.value, query: appliedQuery.value, withCounts, ...range }
    await reads.load(
      (signal) => readAssetPages(request, signal),
      (result) => {
        nextCursor.value = result.cursor
        // With 3 pages loaded, one more gives 4, while a reload starts again from the pages that
        // it read.
        loadedPages = (more ? loadedPages : 0) + result.pagesRead
        if (result.counts) countsScope = scope.value
        return uniqueAssets([...(more ? items.value : []), ...result.items])
      },
    )
  }
  const refresh = () => loadNavigatorPages()

  /** A new query loads the list by itself. */
  function applySearch(): void {
    // If the text was changed and then restored within the delay, the applied query stays the same
    // and no watcher runs. The read that was aborted meanwhile has to be repeated here.
    if (searchPending.value) appliedQuery.value = searchText.value.trim()
    else void refresh()
  }
  const delayedSearch = useTimeoutFn(applySearch, SEARCH_DELAY_MS, { immediate: false })
  watch(
    () => searchText.value.trim(),
    () => {
      // A running read belongs to the earlier text, and its cursor must not be used with the new
      // one.
      reads.abort()
      nextCursor.value = null
      delayedSearch.start()
    },
    { flush: 'sync' },
  )

  watch(
    [identity, scope, isActive],
    (_, [previousIdentity, previousScope, wasActive]) => {
      reads.abort()
      if (identity.value !== previousIdentity) {
        reads.clear()
        nextCursor.value = null
        loadedPages = 0
      }
      // The applied query has caught up by another way, such as clearFilters, and the timer would
      // only load the list a second time.
      if (!searchPending.value) delayedSearch.stop()
      // On the first run and after a time of inactivity wasActive is not true, so the counts are
      // read again.
      void loadNavigatorPages(false, !!wasActive && scope.value === previousScope)
    },
    { immediate: true },
  )

  useEventListener(window, Object.values(INVALIDATION_EVENTS), () => void refresh())

  function clearFilters(): void {
    searchText.value = ''
    appliedQuery.value = ''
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
    loading: toRef(reads, 'loading'),
    error: toRef(reads, 'failure'),
    retry: reads.retry,
    refresh,
    loadMore: () => loadNavigatorPages(true),
    setMarket,
    clearFilters,
  })
}

export type NavigatorList = ReturnType<typeof useNavigatorList>
