import { onScopeDispose, shallowReactive } from 'vue'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { resolveErrorMessage } from '@/renderer/research/foundation/errors/resolve'
import { readToken } from '@/renderer/research/foundation/requests/core'
import { withDeadline } from '@/renderer/research/foundation/requests/deadline'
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
  const state = shallowReactive({
    items: [] as Item[],
    nextCursor: null as string | null,
    loading: null as PageKind | null,
    error: null as { kind: PageKind; text: string } | null,
  })
  /** Ends the paging when the service hands back a cursor that was already read. */
  const loadedCursors = new Set<string>()
  let request = new AbortController()

  async function load(before?: string): Promise<void> {
    const kind = before === undefined ? 'first' : 'more'
    const { signal } = (request = new AbortController())
    const token = readToken()
    const isStale = () => signal.aborted || readToken() !== token
    Object.assign(state, { loading: kind, error: null })
    try {
      const timeout = () => new Error(options.fallback())
      const page = await withDeadline((child) => options.read(before, child), signal, timeout)
      if (isStale()) return
      if (before !== undefined) loadedCursors.add(before)
      state.items = mergeById(state.items, options.itemsOf(page))
      state.nextCursor = page.next_cursor && !loadedCursors.has(page.next_cursor) ? page.next_cursor : null
      options.onPage?.(page, kind)
    } catch (error) {
      if (isStale() || isAbortError(error) || options.isSilent?.(error)) return
      state.error = { kind, text: resolveErrorMessage(error, options.fallback()) }
    } finally {
      if (!signal.aborted) state.loading = null
    }
  }

  const abort = () => request.abort()
  onScopeDispose(abort)

  function reload(): void {
    abort()
    loadedCursors.clear()
    Object.assign(state, { items: [], nextCursor: null })
    void load()
  }

  function loadMore(): void {
    if (state.nextCursor && !state.loading) void load(state.nextCursor)
  }

  /** After a failure only the retry button reads on. */
  function onScroll({ currentTarget }: Event): void {
    const { scrollHeight, scrollTop, clientHeight } = currentTarget as HTMLElement
    if (!state.error && scrollHeight - scrollTop - clientHeight < NEAR_END_PX) loadMore()
  }

  return { state, reload, loadMore, retry: () => (state.nextCursor ? loadMore() : reload()), onScroll, abort }
}
