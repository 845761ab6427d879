const ROW = 'tr, [role="row"]'
const CELL = 'td, th, [role="cell"]'

/** As spreadsheets write and read a text that would otherwise become several cells. */
const quoted = (text: string) => (/[\t\r\n]|^"/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)

/**
 * Copies the cells from one of the first row to one of the last, as one reads them, so that a spreadsheet gets the same
 * rows and columns.
 */
export function putCells(event: ClipboardEvent, rows: readonly string[][], first: number, last: number): void {
  const lines = rows.map((cells, row) => {
    const shown = row === rows.length - 1 ? cells.slice(0, last + 1) : [...cells]
    if (rows.length === 1) return shown.slice(first)
    return row === 0 ? shown.fill('', 0, first) : shown
  })
  const table = document.createElement('table')
  for (const cells of lines) {
    const row = table.insertRow()
    for (const text of cells) row.insertCell().textContent = text
  }
  event.preventDefault()
  event.clipboardData?.setData('text/plain', lines.map((cells) => cells.map(quoted).join('\t')).join('\n'))
  // Text programs get a table, and a spreadsheet does not split "7,200" at its comma, as it may do with plain text.
  event.clipboardData?.setData('text/html', table.outerHTML)
}

function holdsSelectedText(cell: Element, range: Range): boolean {
  if (!range.intersectsNode(cell)) return false
  const part = document.createRange()
  part.selectNodeContents(cell)
  if (part.compareBoundaryPoints(Range.START_TO_START, range) < 0)
    part.setStart(range.startContainer, range.startOffset)
  if (part.compareBoundaryPoints(Range.END_TO_END, range) > 0) part.setEnd(range.endContainer, range.endOffset)
  return part.toString().trim() !== ''
}

/**
 * The `copy` listener of a table. Without it, cells that are no `td` arrive one below the other, and those of a first row
 * that is selected in part arrive under the wrong columns. Part of a single cell is copied as it is.
 */
export function copyCells(event: ClipboardEvent): void {
  const table = event.currentTarget as Element
  const selection = getSelection()
  if (!selection?.rangeCount || !table.contains(selection.getRangeAt(0).commonAncestorContainer)) return
  const rows = [...table.querySelectorAll(ROW)].map((row) => [...row.querySelectorAll(CELL)])
  const selected = rows.flat().filter((cell) => holdsSelectedText(cell, selection.getRangeAt(0)))
  if (selected.length < 2) return
  const [first, last] = [selected[0], selected[selected.length - 1]]
  const [firstRow, lastRow] = [first, last].map((cell) => rows.findIndex((cells) => cells.includes(cell)))
  const texts = rows.slice(firstRow, lastRow + 1).map((cells) => cells.map(({ textContent }) => textContent.trim()))
  putCells(event, texts, rows[firstRow].indexOf(first), rows[lastRow].indexOf(last))
}

/**
 * The `mouseup` listener of a table whose texts change by themselves. It extends a selection of several cells to the whole
 * of them: one that ended within a text would lose that cell with the next change.
 */
export function selectWholeCells({ detail }: MouseEvent): void {
  const selection = getSelection()
  // A triple click selects up to the start of the next cell.
  if (!selection?.rangeCount || detail > 1) return
  const range = selection.getRangeAt(0).cloneRange()
  const [first, last] = [range.startContainer, range.endContainer].map((node) =>
    (node instanceof Element ? node : node.parentElement)?.closest(CELL),
  )
  if (!first || !last || first === last) return
  range.setStartBefore(first)
  range.setEndAfter(last)
  selection.removeAllRanges()
  selection.addRange(range)
}
