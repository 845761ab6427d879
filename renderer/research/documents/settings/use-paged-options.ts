/*
 * Keeps the options, cursor and query of a select in one reactive object that also carries the
 * methods acting on it. A new query is stored at once but read only after the delay, while
 * `reload` and `loadMore` read immediately; these paths meet in `read`, which passes its request
 * through `latest`. `search` and `clear` abort that request before they change the state it would
 * write to.
 */
import { useTimeoutFn } from '@vueuse/core'
import { shallowReactive } from 'vue'
import { errorText } from '@/renderer/research/results/records/readers'
import { useLatest } from '@/renderer/utils/use-latest'

const SEARCH_DELAY_MS = 250

export interface Option {
  value: string
  label: string
}

type ReadPage = (query: string, cursor: string | null) => Promise<{ options: Option[]; cursor?: string | null }>

/** The options of a select that is searched and paged by the service. */
export function usePagedOptions(readPage: ReadPage, reportError: (text: string) => void) {
  const latest = useLatest()
  const list = shallowReactive({
    options: [] as Option[],
    cursor: null as string | null,
    loading: false,
    query: '',
    reload: () => read(null),
    loadMore: async () => (list.loading || !list.cursor ? undefined : read(list.cursor)),
    search,
    clear,
  })
  const delayedSearch = useTimeoutFn(() => void list.reload(), SEARCH_DELAY_MS, { immediate: false })

  async function read(cursor: string | null): Promise<void> {
    delayedSearch.stop()
    list.loading = true
    reportError('')
    try {
      const page = await latest(() => readPage(list.query, cursor))
      // Leaves `loading` alone, so the true set by a newer `search` or the false set by `clear` is
      // not overwritten.
      if (!page) return
      const options = cursor ? [...list.options, ...page.options] : page.options
      // A Map keeps a value's first position but its last data: a, b followed by b, c gives a, b,
      // c with the newer b.
      list.options = [...new Map(options.map((option) => [option.value, option])).values()]
      // A page that returns the cursor it was read with would be loaded again and again, so that
      // ends the paging.
      list.cursor = page.cursor && page.cursor !== cursor ? page.cursor : null
    } catch (error) {
      reportError(errorText(error))
    }
    list.loading = false
  }

  function search(query: string): void {
    if (query === list.query) return
    // The page in flight and the cursor belong to the old query.
    latest.abort()
    // `loading` is true from the keystroke on, which keeps `loadMore` idle during the delay; the
    // old options stay until the new page replaces them.
    Object.assign(list, { query, cursor: null, loading: true })
    delayedSearch.start()
  }

  function clear(): void {
    latest.abort()
    delayedSearch.stop()
    Object.assign(list, { options: [], cursor: null, loading: false })
  }

  return list
}
