import type { GridApi } from 'ag-grid-community'
import type { Translate } from '@/renderer/research/foundation/i18n'
import { toast } from '@/renderer/ui/overlays/toast'
import { putCells } from '@/renderer/utils/copy-cells'
import { ROWS_PER_PAGE } from '../preview-rules'
import { BLOCKS_KEPT, ROW_NUMBER, type SheetRow } from './sheet-query'

interface Place {
  row: number
  /** Another row stands there after a sort or a filter. Unknown until the row is loaded. */
  rowId: string | null
  column: string
}

function placeOf(target: EventTarget | null): Place | undefined {
  const cell = (target as Element | null)?.closest('.ag-cell:not(.sheet-row-number)')
  const row = cell?.closest('[row-index]')
  if (!cell || !row) return undefined
  return {
    row: Number(row.getAttribute('row-index')),
    rowId: row.getAttribute('row-id'),
    column: cell.getAttribute('col-id')!,
  }
}

const canHold = (first: number, last: number) => last - first <= (BLOCKS_KEPT - 1) * ROWS_PER_PAGE

const stillLoading = (t: Translate) =>
  t(
    '所选的行还在加载，没有复制。请稍后再复制一次。',
    '所選的列仍在載入，沒有複製。請稍後再複製一次。',
    'The selected rows are still loading, so nothing was copied. Copy them again in a moment.',
  )
const tooMany = (t: Translate) =>
  t(
    '所选的行太多，没有复制。请分几次复制，或下载文件。',
    '所選的列太多，沒有複製。請分幾次複製，或下載檔案。',
    'Too many rows are selected, so nothing was copied. Copy them in parts, or download the file.',
  )

/**
 * Lets the user copy cells of the grid. The page holds only those in view, and the browser's own selection breaks as soon
 * as one end of it scrolls away. So the mouse tells what is selected, and the grid what that is.
 */
export function copySheetCells(gridElement: HTMLElement, grid: GridApi<SheetRow>, t: Translate): void {
  let from: Place | undefined
  let to: Place | undefined
  let isDragging = false

  /** In the order of the screen, which the user may have changed. */
  function columnIds(): string[] {
    const shown = grid.getAllDisplayedColumns().map((column) => column.getColId())
    return shown.filter((id) => id !== ROW_NUMBER)
  }

  /** The selected cells run from the first to the last as one reads them. Nothing while there is only one. */
  function selectedEnds(): [first: Place, last: Place] | undefined {
    if (!from || !to) return undefined
    const columns = columnIds()
    const [start, end] = [from, to].map(({ row, column }) => row * columns.length + columns.indexOf(column))
    if (start === end) return undefined
    return start < end ? [from, to] : [to, from]
  }

  function release(): void {
    isDragging = false
    const ends = selectedEnds()
    if (!ends) return
    // A press beside a cell's text selects the cell, too.
    const [first, last] = ends.map(({ row, column }) =>
      gridElement.querySelector(`[row-index="${row}"] [col-id="${column}"]`),
    )
    if (first && last) getSelection()?.setBaseAndExtent(first, 0, last, last.childNodes.length)
    loadRows(ends[0].row, ends[1].row)
  }

  /** The grid passes over rows that are scrolled by fast. */
  function loadRows(first: number, last: number): void {
    if (!canHold(first, last)) return
    for (let row = first; row < last; row += ROWS_PER_PAGE) grid.getDisplayedRowAtIndex(row)
  }

  function hasMoved({ row, rowId }: Place): boolean {
    const id = grid.getDisplayedRowAtIndex(row)?.id
    return !!id && !!rowId && id !== rowId
  }

  gridElement.addEventListener('mousedown', ({ target, button, shiftKey }) => {
    // The menu of a right click copies what is selected.
    if (button !== 0 && getSelection()?.containsNode(target as Element, true)) return
    to = placeOf(target)
    if (!shiftKey) {
      from = to
      // Otherwise a drag that begins on selected cells would move their text instead of selecting others.
      getSelection()?.removeAllRanges()
    }
    isDragging = true
    document.addEventListener('mouseup', release, { once: true })
  })
  gridElement.addEventListener('mouseover', ({ target, buttons }) => {
    if (isDragging && buttons === 1) to = placeOf(target) ?? to
  })

  gridElement.addEventListener('copy', (event) => {
    const ends = selectedEnds()
    if (!ends || event.target instanceof HTMLInputElement) return
    if (ends.some(hasMoved)) return
    const [first, last] = ends
    const columns = columnIds()
    const rows: string[][] = []
    grid.forEachNode(({ rowIndex, data }) => {
      if (!data || rowIndex === null || rowIndex < first.row || rowIndex > last.row) return
      rows[rowIndex - first.row] = columns.map((column) => String(data[column] ?? ''))
    })
    if (Object.keys(rows).length === last.row - first.row + 1) {
      putCells(event, rows, columns.indexOf(first.column), columns.indexOf(last.column))
      return
    }
    event.preventDefault()
    toast.warning(canHold(first.row, last.row) ? stillLoading(t) : tooMany(t))
  })
}
