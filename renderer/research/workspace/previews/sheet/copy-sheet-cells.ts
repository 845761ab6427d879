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

const boxOf = (element: Element) => element.getBoundingClientRect()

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

  /** In the order of the screen, which the user may have changed. */
  function columnIds(): string[] {
    const shown = grid.getAllDisplayedColumns().map((column) => column.getColId())
    return shown.filter((id) => id !== ROW_NUMBER)
  }

  /** The cell under the pointer, or the nearest in view: a drag may leave the rows, which then scroll on. */
  function placeNear({ clientX, clientY }: MouseEvent): Place | undefined {
    const [header, view] = ['.ag-header', '.ag-grid-viewport'].map((part) => boxOf(gridElement.querySelector(part)!))
    const y = Math.max(header.bottom, Math.min(clientY, view.bottom - 1))
    const rows = [...gridElement.querySelectorAll('[row-index]')]
    const row = rows.find((element) => y < boxOf(element).bottom) ?? rows.at(-1)
    const cells = [...(row?.querySelectorAll('.ag-cell') ?? [])]
    const cell = cells.find((element) => clientX < boxOf(element).right) ?? cells.at(-1)
    if (!row || !cell) return undefined
    return {
      row: Number(row.getAttribute('row-index')),
      rowId: row.getAttribute('row-id'),
      column: cell.getAttribute('col-id')!,
    }
  }

  /**
   * The selected cells run from the first to the last as one reads them. Nothing while there is only one. The number of a
   * row stands for all of its cells.
   */
  function selectedEnds(): [first: Place, last: Place] | undefined {
    if (!from || !to) return undefined
    const columns = columnIds()
    const [start, end] = [from, to].map(({ row, column }) => row * (columns.length + 1) + columns.indexOf(column))
    if (start === end) return undefined
    const [first, last] = start < end ? [from, to] : [to, from]
    return [
      first.column === ROW_NUMBER ? { ...first, column: columns[0] } : first,
      last.column === ROW_NUMBER ? { ...last, column: columns.at(-1)! } : last,
    ]
  }

  function release(event: MouseEvent): void {
    if (grid.isDestroyed()) return
    to = placeNear(event)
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

  gridElement.addEventListener('mousedown', (event) => {
    const element = event.target as Element
    // The menu of a right click copies what is selected.
    if (event.button !== 0 && getSelection()?.containsNode(element, true)) return
    const isInRows = element.closest('.ag-grid-viewport') && !element.closest('.ag-header')
    const place = isInRows ? placeNear(event) : undefined
    if (!event.shiftKey || !place) {
      from = place
      to = place
      // Otherwise a drag that begins on selected cells would move their text instead of selecting others.
      getSelection()?.removeAllRanges()
    }
    if (place) document.addEventListener('mouseup', release, { once: true })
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
