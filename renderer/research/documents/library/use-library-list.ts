/*
 * Keeps the state behind a library's cards and decides when they are read again. A change of user,
 * applied search or market starts afresh, while window events and deletions reload the pages
 * already held. All reads go through `loadLibraryPages`, which also tracks the cursor and the
 * market counts. Failed deletions are kept apart from failed reads, because they end under other
 * conditions.
 */
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, proxyRefs, ref, shallowRef, toRef, watch } from 'vue'
import { t } from '@/renderer/research/foundation/i18n'
import type { MarketCounts, ResearchAsset, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import { commandOn, tellUnseen } from '@/renderer/research/foundation/unseen-failure'
import { assetIdOf, errorText } from '@/renderer/research/results/records/readers'
import { loginSignal } from '@/renderer/shell/auth/login-signal'
import { assetApiFor } from '../shared/asset-api'
import { INVALIDATION_EVENTS, readAssetPages, uniqueAssets } from '../shared/asset-pages'
import { forgetText } from '../shared/text-writes'
import { useAssetListState } from '../shared/use-asset-list-state'
import { libraryTexts } from './library-texts'

const SEARCH_DELAY_MS = 300

export type LibraryList = ReturnType<typeof useLibraryList>

/** The library's cards: search, market filter, counts and cursor pages. */
export function useLibraryList(kind: ResearchAssetKind, userId: () => string, isCovered: () => boolean) {
  const { reads, items, nextCursor, market, setMarket, ...filters } = useAssetListState()
  const { markets, searchText, appliedQuery, searchPending } = filters
  const counts = shallowRef<MarketCounts | null>(null)
  const readKind = ref<'first' | 'more'>('first')
  const reading = computed(() => (reads.loading ? readKind.value : null))
  const deletingId = ref('')
  const failedDeletion = shallowRef<{ id: string; reason: string }>()
  /** It outlasts the reloads that come by themselves, unless one shows that the asset has gone after all. */
  const deletionFailure = computed(() => {
    // Without a failed deletion the id is undefined and matches no card. Once a reload drops the
    // asset, the message disappears by itself.
    const isListed = items.value.some((asset) => assetIdOf(asset) === failedDeletion.value?.id)
    return isListed ? failedDeletion.value?.reason : undefined
  })
  // The number of pages behind `items`, which a reload asks for again; 0 after a filter change.
  let loadedPages = 0
  let areCountsStale = false
  let invalidated = false
  let reloadScheduled = false
  let isAlive = true
  onScopeDispose(() => (isAlive = false))

  /** A reload reads as many pages as the list holds, so that the user keeps their place. */
  async function loadLibraryPages(more = false, keepCounts = false): Promise<void> {
    // A further page needs a cursor, an idle list and a settled search; otherwise it could be
    // appended to cards of another query.
    if (!isAlive || (more && (!nextCursor.value || reading.value || searchPending.value))) return
    const withCounts = !more && (!keepCounts || !counts.value || areCountsStale)
    // Set before the request and cleared only by its result, so if this load fails or is replaced,
    // the next first-page load asks for the counts again.
    areCountsStale ||= withCounts
    readKind.value = more ? 'more' : 'first'
    // After three loaded pages a reload starts without a cursor and asks for three, while "more"
    // continues from the cursor with one.
    const range = more ? { cursor: nextCursor.value, pageCount: 1 } : { cursor: null, pageCount: loadedPages }
    const request = { kind, market: market.value, query: appliedQuery.value, withCounts, ...range }
    await reads.load(
      (signal) => readAssetPages(request, signal),
      (result) => {
        nextCursor.value = result.cursor
        loadedPages = (more ? loadedPages : 0) + result.pagesRead
        if (withCounts) [counts.value, areCountsStale] = [result.counts, false]
        // Cleared only on success, so a failed reload is tried again when the list is next
        // uncovered.
        invalidated = false
        // Pages can overlap when assets change between reads, hence the removal of duplicates
        // across old and new cards.
        return uniqueAssets([...(more ? items.value : []), ...result.items.filter((asset) => !asset.deleted_at)])
      },
    )
  }

  watch(
    [userId, appliedQuery, market],
    ([user, query], [previousUser, previousQuery]) => {
      // The counts cover every market.
      const keepCounts = user === previousUser && query === previousQuery
      // Counts of another user or query would be wrong, so they vanish at once; a mere change of
      // market keeps them on display.
      if (!keepCounts) counts.value = null
      // The old cards and cursor belong to the previous filter and have to go before the new read
      // starts.
      reads.clear()
      nextCursor.value = null
      loadedPages = 0
      void loadLibraryPages(false, keepCounts)
    },
    { immediate: true },
  )
  // Only `appliedQuery` triggers a read, so typing restarts the timer, and a change of outer
  // blanks alone loads nothing.
  const delayedSearch = useTimeoutFn(() => (appliedQuery.value = searchText.value.trim()), SEARCH_DELAY_MS, {
    immediate: false,
  })
  watch(searchText, () => delayedSearch.start())

  /** Reloads once per turn, and only when the list can be seen. */
  function invalidate(): void {
    // Stays set when the list is covered or the page hidden, which lets a later uncovering catch
    // up.
    invalidated = true
    areCountsStale = true
    if (reloadScheduled) return
    reloadScheduled = true
    queueMicrotask(() => {
      reloadScheduled = false
      // Also reached when the page becomes hidden, since that fires `visibilitychange` too; then
      // only the flags remain.
      if (!isCovered() && !document.hidden) void loadLibraryPages()
    })
  }
  useEventListener(window, [INVALIDATION_EVENTS[kind], 'focus'], invalidate)
  useEventListener(document, 'visibilitychange', invalidate)
  watch(isCovered, (covered) => {
    if (!covered && invalidated) invalidate()
  })

  async function deleteAsset(asset: ResearchAsset): Promise<boolean> {
    const id = assetIdOf(asset)
    // Taken before the request, so that it belongs to the login under which the deletion began.
    const login = loginSignal()
    deletingId.value = id
    failedDeletion.value = undefined
    try {
      await assetApiFor(kind).delete(id)
      forgetText(`${kind}:${id}`)
      // The card goes at once, without waiting for the reload, which then refreshes pages and
      // counts in the background.
      items.value = items.value.filter((asset) => assetIdOf(asset) !== id)
      void loadLibraryPages()
      return true
    } catch (failure) {
      const reason = errorText(failure)
      // The list shows the reason only while it is alive and uncovered. Otherwise it is told
      // outside the list, unless the login has ended meanwhile, when nobody should hear of it.
      if (isAlive && !isCovered()) failedDeletion.value = { id, reason }
      else if (!login.aborted) tellUnseen(commandOn(libraryTexts(kind, t).deleteConfirm, asset.title), failure, reason)
      return false
    } finally {
      deletingId.value = ''
    }
  }

  async function retry(): Promise<void> {
    // With no failed deletion on show, this repeats the failed read. A deletion itself is never
    // repeated here: its message is cleared and the list is read again.
    if (!deletionFailure.value) return void (await reads.retry())
    // The list may be outdated.
    failedDeletion.value = undefined
    await loadLibraryPages()
  }

  function prepend(created: ResearchAsset): void {
    // A reload may already have brought the new asset, so its older entry is removed before it
    // goes to the top.
    items.value = [created, ...items.value.filter((asset) => assetIdOf(asset) !== assetIdOf(created))]
  }

  function merge(id: string, changed: ResearchAsset): void {
    // Changed fields overwrite the card's own and the others stay; an id that is not listed
    // changes nothing.
    items.value = items.value.map((asset) => (assetIdOf(asset) === id ? { ...asset, ...changed } : asset))
  }

  return proxyRefs({
    markets,
    market,
    searchText,
    appliedQuery,
    searchPending,
    items,
    nextCursor,
    counts,
    reading,
    error: computed(() => deletionFailure.value || reads.failure),
    /** Only this holds back further pages. */
    readFailure: toRef(reads, 'failure'),
    retry,
    deletingId,
    // The wrapper takes no arguments, so an event passed by a click handler cannot be mistaken for
    // `more`.
    reload: () => loadLibraryPages(),
    loadMore: () => loadLibraryPages(true),
    setMarket,
    // Stores the text alone; the watcher on it starts the delay before the search is applied.
    setSearchText(text: string): void {
      searchText.value = text
    },
    invalidate,
    deleteAsset,
    prepend,
    merge,
  })
}
