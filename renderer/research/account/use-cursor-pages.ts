import { computed, proxyRefs, ref, toRef } from 'vue'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { withDeadline } from '@/renderer/research/foundation/requests/deadline'
import { useResearchList } from '@/renderer/research/foundation/requests/research-list'
import { mergeById } from '@/renderer/utils/values'

const NEAR_END_PX = 96

type PageKind = 'first' | 'more'

interface CursorPagesOptions<Item, Page> {
  read(before: string | undefined, signal: AbortSignal): Promise<Page>
  itemsOf(page: Page): Item[]
  /** Shown for a timeout and for failures without a message of their own. */
  fallback(): string
  onPage?(page: Page, kind: PageKind): void
  isSilent?(error: unknown): boolean
}

/** A list that is read page by page, one request at a time. */
export function useCursorPages<Item extends { id: string }, Page extends { next_cursor?: string | null }>(
  options: CursorPagesOptions<Item, Page>,
) {
  const reads = useResearchList<Item[]>([], (error) =>
    isAbortError(error) || options.isSilent?.(error) ? '' : resolveErrorMessage(error, options.fallback()),
  )
  const kind = ref<PageKind>('first')
  const nextCursor = ref<string | null>(null)
  /** Ends the paging when the service hands back a cursor that was already read. */
  const loadedCursors = new Set<string>()

  const readPage = (before?: string) => (signal: AbortSignal) =>
    withDeadline(
      (child) => options.read(before, child),
      signal,
      () => new Error(options.fallback()),
    )

  async function load(before?: string): Promise<void> {
    kind.value = before === undefined ? 'first' : 'more'
    await reads.load(readPage(before), (page) => {
      if (before !== undefined) loadedCursors.add(before)
      nextCursor.value = page.next_cursor && !loadedCursors.has(page.next_cursor) ? page.next_cursor : null
      options.onPage?.(page, kind.value)
      return mergeById(reads.data, options.itemsOf(page))
    })
  }

  function reload(): void {
    reads.clear()
    loadedCursors.clear()
    nextCursor.value = null
    void load()
  }

  /** Reads the first page again while the list stays. New items come on top. */
  async function refresh(): Promise<void> {
    const outcome = await reads.refresh(readPage(), (page) => {
      const newest = options.itemsOf(page)
      options.onPage?.(page, 'first')
      const isJoined = newest.some(({ id }) => reads.data.some((item) => item.id === id))
      if (isJoined) return mergeById([...newest, ...reads.data], newest)
      // More have come than a page holds, so the cursor has to lead through them.
      loadedCursors.clear()
      nextCursor.value = page.next_cursor ?? null
      return newest
    })
    if (outcome === 'failed') kind.value = 'first'
  }

  function loadMore(): void {
    if (nextCursor.value && !reads.loading) void load(nextCursor.value)
  }

  /** After a failure only the retry button reads on. */
  function onScroll({ currentTarget }: Event): void {
    const { scrollHeight, scrollTop, clientHeight } = currentTarget as HTMLElement
    if (!reads.failure && scrollHeight - scrollTop - clientHeight < NEAR_END_PX) loadMore()
  }

  const state = proxyRefs({
    items: toRef(reads, 'data'),
    nextCursor,
    loading: computed(() => (reads.loading ? kind.value : null)),
    error: computed(() => (reads.failure ? { kind: kind.value, text: reads.failure } : null)),
  })
  return { state, reload, refresh, loadMore, retry: () => void reads.retry(), onScroll, abort: reads.abort }
}
