/*
 * Builds the AG Grid that shows one sheet: its look, its texts, its columns and its limits on
 * cached rows. The caller's headers become column definitions, and rows come only through the
 * caller's datasource, in blocks of ROWS_PER_PAGE. The infinite row model neither sorts nor
 * filters by itself, so each datasource request carries the sort and filter models for the caller
 * to answer. An earlier grid state can be passed in to restore a view.
 */
import {
  CellStyleModule,
  ColumnApiModule,
  createGrid,
  GridStateModule,
  InfiniteRowModelModule,
  LocaleModule,
  RowApiModule,
  TextFilterModule,
  themeQuartz,
  TooltipModule,
  type ColDef,
  type GridApi,
  type GridState,
  type IDatasource,
  type ITextFilterParams,
} from 'ag-grid-community'
import type { Translate } from '@/renderer/research/foundation/i18n'
import { ROWS_PER_PAGE } from '../preview-rules'
import { BLOCKS_KEPT, columnField, ROW_NUMBER, type SheetRow } from './sheet-query'

/**
 * Only listed modules are registered for this grid. Callers rely on them as well: getState needs
 * GridStateModule, and setRowCount and purgeInfiniteCache need InfiniteRowModelModule.
 */
const MODULES = [
  CellStyleModule,
  ColumnApiModule,
  GridStateModule,
  InfiniteRowModelModule,
  LocaleModule,
  RowApiModule,
  TextFilterModule,
  TooltipModule,
]

const THEME = themeQuartz.withParams({
  accentColor: 'var(--accent)',
  backgroundColor: 'var(--card)',
  borderColor: 'var(--border)',
  browserColorScheme: 'inherit',
  cellHorizontalPadding: 10,
  fontFamily: 'inherit',
  fontSize: 12,
  foregroundColor: 'var(--foreground)',
  headerBackgroundColor: 'var(--muted)',
  headerHeight: 34,
  iconSize: 14,
  oddRowBackgroundColor: 'color-mix(in srgb, var(--muted) 48%, var(--card))',
  rowBorder: { color: 'var(--line-1)' },
  rowHeight: 36,
  wrapperBorder: false,
  wrapperBorderRadius: 0,
})

/**
 * One condition per column keeps its filter model flat, as in { type, filter }, which is the shape
 * sheetFilters reads. A combined model has no type of its own and would be dropped there. The
 * options are the operators that sheetFilters accepts, so extend both together.
 */
const TEXT_FILTER: ITextFilterParams = {
  filterOptions: ['contains', 'equals', 'startsWith', 'blank', 'notBlank'],
  maxNumConditions: 1,
  buttons: ['clear', 'apply'],
  trimInput: true,
  caseSensitive: false,
}

/**
 * The keys are AG Grid's own locale keys. The texts are fixed when the grid is created, so another
 * language needs a new grid.
 */
const gridTexts = (t: Translate) => ({
  sortAscending: t('升序', '遞增排序', 'Sort ascending'),
  sortDescending: t('降序', '遞減排序', 'Sort descending'),
  sortUnSort: t('取消排序', '取消排序', 'Clear sort'),
  filterOoo: t('筛选…', '篩選…', 'Filter…'),
  equals: t('等于', '等於', 'Equals'),
  contains: t('包含', '包含', 'Contains'),
  startsWith: t('开头为', '開頭為', 'Starts with'),
  blank: t('为空', '為空', 'Blank'),
  notBlank: t('不为空', '不為空', 'Not blank'),
  applyFilter: t('应用', '套用', 'Apply'),
  clearFilter: t('清除', '清除', 'Clear'),
  noRowsToShow: t('没有数据', '沒有資料', 'No data'),
  noMatchingRows: t('没有数据', '沒有資料', 'No data'),
  loadingOoo: t('正在加载…', '正在載入…', 'Loading…'),
})

function columnsOf(headers: readonly string[], t: Translate): ColDef<SheetRow>[] {
  // Without a colId the column takes its field as its id, and copying recognises it by that. It
  // cannot be moved or unpinned, so it stays leftmost.
  const rowNumbers: ColDef<SheetRow> = {
    field: ROW_NUMBER,
    headerName: t('行', '列', 'Row'),
    cellClass: 'sheet-row-number',
    pinned: 'left',
    lockPinned: true,
    suppressMovable: true,
    width: 62,
    minWidth: 54,
    maxWidth: 76,
    sortable: false,
    resizable: false,
  }
  // The id comes from the position, not the header, so empty or repeated headers do no harm. Sort
  // and filter models return this id, from which the index is read back: the third header has
  // column_2.
  const cells = headers.map((headerName, index): ColDef<SheetRow> => ({
    colId: columnField(index),
    field: columnField(index),
    headerName,
    width: 150,
    minWidth: 100,
    resizable: true,
    sortable: true,
    unSortIcon: true,
    filter: 'agTextColumnFilter',
    floatingFilter: true,
    floatingFilterComponentParams: { filterPlaceholder: true },
    filterParams: TEXT_FILTER,
    // Null cells, and cells of rows still loading, show as empty text.
    valueFormatter: ({ value }) => String(value ?? ''),
    tooltipValueGetter: ({ value }) => String(value ?? ''),
  }))
  return [rowNumbers, ...cells]
}

/** A grid that never holds the whole sheet: four blocks of rows at most, requested one at a time. */
export const createSheetGrid = (
  host: HTMLElement,
  headers: readonly string[],
  datasource: IDatasource,
  t: Translate,
  initialState?: GridState,
): GridApi<SheetRow> =>
  createGrid<SheetRow>(
    host,
    {
      theme: THEME,
      localeText: gridTexts(t),
      columnDefs: columnsOf(headers, t),
      defaultColDef: { wrapHeaderText: true, autoHeaderHeight: true },
      rowModelType: 'infinite',
      datasource,
      initialState,
      cacheBlockSize: ROWS_PER_PAGE,
      maxBlocksInCache: BLOCKS_KEPT,
      maxConcurrentDatasourceRequests: 1,
      blockLoadDebounceMillis: 80,
      rowBuffer: 8,
      suppressMultiSort: true,
      // A column dragged out of the grid could not be brought back.
      suppressDragLeaveHidesColumns: true,
      animateRows: false,
      // Transformed rows are painted one by one, in two layers each.
      suppressRowTransform: true,
      enableCellTextSelection: true,
      ensureDomOrder: true,
      tooltipShowDelay: 350,
      tooltipShowMode: 'whenTruncated',
      // The id follows the row's number, not its place on the screen. Copying compares ids to
      // notice that a sort or filter has put another row there.
      getRowId: ({ data }) => String(data.rowNumber),
    },
    { modules: MODULES },
  )
