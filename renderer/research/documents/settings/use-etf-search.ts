/*
 * Runs the catalog search from a single watcher. The query, the offset, the retry counter and the
 * open state are its inputs, so loadMore and retry change one of them and send nothing themselves.
 * Each run aborts the one before, waits for the delay and adds its page to the results.
 */
import { proxyRefs, ref, shallowRef, watch } from 'vue'
import { abortableDelay } from '@/renderer/research/foundation/requests/core'
import type { MarketInstrument } from '@/renderer/research/market/api/records'
import { searchEtfs } from './etf-catalog'

const SEARCH_DELAY_MS = 250

/** Searches the ETF catalog page by page while the picker is open. */
export function useEtfSearch(isOpen: () => boolean, onFound: (items: MarketInstrument[]) => void) {
  const query = ref('')
  const offset = ref(0)
  const retries = ref(0)
  const results = shallowRef<MarketInstrument[]>([])
  const nextOffset = ref<number | null>(null)
  const status = ref<'idle' | 'searching' | 'failed'>('idle')

  // Runs synchronously, so the search watcher already sees offset 0 and no old results when it
  // starts for the new text.
  function restart(): void {
    offset.value = 0
    results.value = []
  }
  // Reopening at a later offset would show that page alone.
  watch([query, isOpen], restart, { flush: 'sync' })

  watch([isOpen, query, offset, retries], async (_, __, onCleanup) => {
    const text = query.value.trim()
    nextOffset.value = null
    status.value = isOpen() && text ? 'searching' : 'idle'
    if (status.value === 'idle') return
    const request = new AbortController()
    onCleanup(() => request.abort())
    try {
      await abortableDelay(SEARCH_DELAY_MS, request.signal)
      const page = await searchEtfs(text, offset.value, request.signal)
      // An answer may still arrive after the abort, and its items would be mixed into the results
      // of the newer text.
      request.signal.throwIfAborted()
      // A symbol that comes again keeps its place and takes the newer item.
      results.value = [...new Map([...results.value, ...page.items].map((item) => [item.symbol, item])).values()]
      nextOffset.value = page.nextOffset
      status.value = 'idle'
      onFound(page.items)
    } catch {
      // The picker has one text for every failure.
      if (!request.signal.aborted) status.value = 'failed'
    }
  })

  return proxyRefs({
    query,
    results,
    nextOffset,
    status,
    loadMore(): void {
      // While no next page is known the offset stays the same, and no search starts.
      offset.value = nextOffset.value ?? offset.value
    },
    retry(): void {
      // The changed number alone makes the watcher run again for the same text and offset.
      retries.value += 1
    },
  })
}
