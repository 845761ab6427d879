/*
 * Holds one page of a result table and keeps it current from two sources: reads from the service
 * and the rows that a running backtest's record carries. A read replaces the page, then merges
 * what arrived meanwhile; a record update merges directly when it can. lastWindow is the basis for
 * comparing live rows, and pageVersion tells the owner whether a read is still needed. Changing
 * the page or the search text aborts the read under way and empties the table first.
 */
import { useTimeoutFn } from '@vueuse/core'
import { shallowReactive } from 'vue'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import type { StrategyBacktest } from '@/renderer/research/foundation/records/runs'
import { errorText, isActiveRunStatus } from '@/renderer/research/results/records/readers'
import { pageRows, RESULT_PAGE_SIZES, type ResultField } from '@/renderer/research/results/records/rows'
import { useLatest } from '@/renderer/utils/use-latest'
import { liveWindowOf, mergeLiveResultWindow, sectionVersionOf, type LiveResultWindow } from './live-rows'

const SEARCH_DELAY_MS = 500

/** A component's props, or any other reactive object. */
export interface ShownBacktest {
  readonly runId: string
  readonly run: StrategyBacktest
  readonly active: boolean
}

export interface ResultSectionState {
  items: readonly unknown[]
  /** From 0. */
  page: number
  query: string
  loading: boolean
  error: string
  /** The rows belong to the current page, query and attempt. */
  ready: boolean
  total?: number
}

/** One paged, searchable result table of a backtest: read from the service, and kept current by the live rows. */
export function useResultSection(field: ResultField, shown: ShownBacktest) {
  const pageSize = RESULT_PAGE_SIZES[field]
  const state = shallowReactive<ResultSectionState>({
    items: [],
    page: 0,
    query: '',
    loading: false,
    error: '',
    ready: false,
  })
  const latest = useLatest()
  const search = useTimeoutFn(() => void loadSectionPage(), SEARCH_DELAY_MS, { immediate: false })

  let lastWindow: LiveResultWindow | undefined
  /** The section's version that the page was last read at or merged up to. */
  let pageVersion: string | undefined

  async function loadSectionPage(): Promise<void> {
    // While a search wait is running its timer will do the read, so a record update cannot send
    // half-typed text.
    if (!shown.active || search.isPending.value) return
    // A page that is already valid is re-read quietly, with its rows left on screen.
    if (!state.ready) Object.assign(state, { loading: true, error: '' })
    const { runId } = shown
    const offset = state.page * pageSize
    const windowAtStart = lastWindow
    // Taken before the request: if version 2 arrives while a read begun at version 1 is under way,
    // the section still counts as behind unless the live rows were merged.
    pageVersion = sectionVersionOf(shown.run, field)
    try {
      const page = await latest((signal) =>
        strategiesApi.runResult(runId, field, offset, pageSize, { q: state.query, signal }),
      )
      if (!page) return
      if (page.run_id !== runId || page.field !== field || page.offset !== offset)
        throw new Error('回测结果分页归属或位置不一致。')
      const total = Number.isFinite(page.total) ? page.total : undefined
      // ready has to be set before catching up, because the merge refuses a page that is not
      // ready.
      Object.assign(state, { items: pageRows(page) ?? [], total, ready: true, loading: false })
      catchUpAfterFetch(windowAtStart)
    } catch (error) {
      // No version string equals undefined, so a failed section counts as behind at the next
      // update.
      pageVersion = undefined
      Object.assign(state, { items: [], total: undefined, ready: false, loading: false, error: errorText(error) })
    }
  }

  const liveWindow = () =>
    shown.active && !state.query && isActiveRunStatus(shown.run.status)
      ? liveWindowOf(shown.runId, shown.run, field)
      : undefined

  function merge(previous: LiveResultWindow | undefined, next: LiveResultWindow, afterFetch: boolean): boolean {
    const page = { ...state, total: state.total ?? state.items.length }
    const merged = mergeLiveResultWindow(field, page, previous, next, pageSize, afterFetch)
    Object.assign(state, merged)
    return merged !== undefined
  }

  function applyLiveRows(): void {
    const next = liveWindow()
    if (!next) return
    // Only a merge that took place advances the version. The window is remembered either way, so
    // the next update is compared with the latest rows seen.
    if (merge(lastWindow, next, false)) pageVersion = next.version
    lastWindow = next
  }

  /** The response may be older than the live rows that arrived while it was under way. */
  function catchUpAfterFetch(windowAtStart: LiveResultWindow | undefined): void {
    const next = liveWindow()
    if (!next) return
    // Rows without a position are compared with the window from the start of the read, as
    // lastWindow may already be the newest one. If the read began with a and b, and c arrived
    // meanwhile, c is appended to a response of a and b; if the response already has c, its key
    // matches and the row is replaced, not doubled.
    const hasMoved = !next.hasWindow && windowAtStart !== undefined && windowAtStart.version !== next.version
    merge(hasMoved ? windowAtStart : lastWindow, next, !hasMoved)
    lastWindow ??= next
  }

  function stop(): void {
    latest.abort()
    search.stop()
    // A read that was aborted returns without touching the state, so loading is ended here.
    state.loading = false
  }

  function clearPage(changes: Partial<ResultSectionState>): void {
    stop()
    // This follows stop, which would otherwise switch loading off again.
    Object.assign(state, { items: [], error: '', ready: false, loading: true, ...changes })
  }

  return {
    field,
    pageSize,
    state,
    stop,
    applyLiveRows,
    load: loadSectionPage,
    isBehind: () => pageVersion !== sectionVersionOf(shown.run, field),
    /** Back to the first page, with nothing remembered but the given search text. */
    reset(query: string): void {
      lastWindow = undefined
      pageVersion = undefined
      clearPage({ page: 0, query, total: undefined })
    },
    changePage(wanted: number): void {
      // Rounds down and stops at 0, so 2.7 gives 2 and -1 gives 0. There is no upper bound.
      const page = Math.max(0, Math.floor(wanted))
      if (page === state.page) return
      clearPage({ page })
      void loadSectionPage()
    },
    changeQuery(query: string): void {
      if (query === state.query) return
      clearPage({ page: 0, query, total: undefined })
      // Loading already shows during the wait, and each further change restarts it.
      search.start()
    },
    retry(): void {
      // Without this a pending search would make the load return at once.
      search.stop()
      void loadSectionPage()
    },
  }
}

export type ResultSectionControl = ReturnType<typeof useResultSection>
