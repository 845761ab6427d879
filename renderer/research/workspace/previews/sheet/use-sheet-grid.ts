/*
 * Ties a sheet's preview to a grid and answers the grid's requests for blocks of rows. The watcher
 * builds the grid once its host exists, and its cleanup saves the view in the reading place before
 * destroying the grid, so that the next build can restore it. Sort, filters and header setting go
 * along with the block requests. Requests in flight are tracked together, so that a rebuild or a
 * retry can abort them all.
 */
import type { GridApi, IGetRowsParams } from 'ag-grid-community'
import { computed, ref, watch, type Ref } from 'vue'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { normalizeWorkspaceError } from '@/renderer/research/foundation/errors/workspace-errors'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { WorkspacePreview } from '@/renderer/research/foundation/records/workspace'
import { listOf } from '@/renderer/utils/values'
import { columnLabelsOf, spreadsheetColumnName } from '../preview-rules'
import type { ReadingPlace } from '../reading-place'
import { copySheetCells } from './copy-sheet-cells'
import { createSheetGrid } from './sheet-grid'
import { sheetFilters, sheetRows, sheetSort, type SheetRow } from './sheet-query'

/** The grid of one sheet and its block requests. It is rebuilt for another preview or header setting. */
export function useSheetGrid(
  props: { path: string; preview: WorkspacePreview; place: ReadingPlace },
  host: Readonly<Ref<HTMLElement | null>>,
) {
  const { t, locale } = useI18n()
  const hasHeaderRow = ref(props.place.sheetView?.hasHeaderRow ?? false)
  const loading = ref(false)
  const error = ref('')
  const totalRows = ref(0)
  const columnCount = computed(() => columnLabelsOf(props.preview).length)
  // Requests still awaited. Whether this is empty decides the loading flag.
  const requests = new Set<AbortController>()
  let grid: GridApi<SheetRow> | undefined

  // An absent or null cell in the header row falls back to its column letter, so a null second
  // cell is headed B. An empty string stays empty.
  function headers(): string[] {
    const firstRow = hasHeaderRow.value ? listOf(listOf(props.preview.rows)[0]) : []
    return Array.from({ length: columnCount.value }, (_, index) =>
      String(firstRow[index] ?? spreadsheetColumnName(index)),
    )
  }

  async function readBlock({ startRow, endRow, sortModel, filterModel }: IGetRowsParams, signal: AbortSignal) {
    const { path, preview } = props
    const query = { header_row: hasHeaderRow.value, sort: sheetSort(sortModel), filters: sheetFilters(filterModel) }
    const isPlainSheet = !query.header_row && !query.sort && query.filters.length === 0
    // The preview in hand already starts at the first row, so it serves as the first block without
    // a request. A header row, sort or filter changes the rows and needs the service.
    if (isPlainSheet && startRow === 0 && !preview.offset) return preview
    const block = { sheet: preview.sheet_index ?? 0, offset: startRow, limit: endRow - startRow }
    return workspaceApi.sheetPreview({ path, revision: preview.revision, ...block, ...query }, signal)
  }

  /** Every block gets exactly one outcome: the grid requests no other until it has heard of this one. */
  async function getRows(params: IGetRowsParams): Promise<void> {
    const request = new AbortController()
    requests.add(request)
    // An aborted block gets its outcome here, which is why the code after the await returns
    // without calling back.
    request.signal.addEventListener('abort', () => params.failCallback())
    loading.value = true
    error.value = ''
    let block: WorkspacePreview | undefined
    let failure: unknown
    try {
      block = await readBlock(params, request.signal)
    } catch (cause) {
      failure = cause
    }
    // abortRequests has already reset the shared flags, and newer requests may be using them by
    // now.
    if (request.signal.aborted) return
    requests.delete(request)
    loading.value = requests.size > 0

    if (block) {
      totalRows.value = block.total_rows ?? 0
      // The total tells the grid where the rows end, which a filter can change.
      params.successCallback(sheetRows(block, params.startRow), totalRows.value)
    } else {
      if (!isAbortError(failure)) error.value = normalizeWorkspaceError(failure).message
      params.failCallback()
    }
  }

  function abortRequests(): void {
    // Copied and cleared first, so that a request started in response to an abort is neither lost
    // from the set nor aborted by this loop.
    const inFlight = [...requests]
    requests.clear()
    loading.value = false
    error.value = ''
    for (const request of inFlight) request.abort()
  }

  watch(
    [host, () => props.path, () => props.preview, hasHeaderRow, locale],
    ([element], _, onCleanup) => {
      if (!element) return
      totalRows.value = props.preview.total_rows ?? 0
      // Kept for the cleanup, which runs after the props and the header setting may have changed.
      // It must save under the sheet and setting this grid was built with.
      const { place } = props
      const view = { sheet: props.preview.sheet_index ?? 0, hasHeaderRow: hasHeaderRow.value }
      const left = place.sheetView
      // The same sheet of a changed file keeps them, too.
      const isSame = left?.sheet === view.sheet && left.hasHeaderRow === view.hasHeaderRow
      const built = createSheetGrid(
        element,
        headers(),
        { getRows: (params) => void getRows(params) },
        t,
        isSame ? left.state : undefined,
      )
      // Until its first rows arrive the grid would have a single one, and lose the user's scrolling.
      built.setRowCount(totalRows.value, true)
      const viewport = element.querySelector('.ag-grid-viewport')!
      if (isSame) viewport.scrollTo(left.scroll)
      grid = built
      // The listeners sit on the grid's own root, not on the host, so they do not pile up there
      // with each rebuild.
      copySheetCells(element.firstElementChild as HTMLElement, built, t)
      onCleanup(() => {
        abortRequests()
        const scroll = { top: viewport.scrollTop, left: viewport.scrollLeft }
        // State and scroll position must be read before destroy, which takes the grid's elements
        // away.
        place.sheetView = { ...view, state: built.getState(), scroll }
        built.destroy()
      })
    },
    { flush: 'post' },
  )

  // Purging drops all cached blocks, so the grid requests those in view again, with its sort and
  // filters intact.
  function retry(): void {
    abortRequests()
    grid?.purgeInfiniteCache()
  }

  return { hasHeaderRow, loading, error, totalRows, columnCount, retry }
}
