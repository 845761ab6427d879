/*
 * Checks what a copied table selection puts on the clipboard. Most cases build a new table, select
 * from one character to another, dispatch a copy event and read back its plain text. The last test
 * hands rows to the writing function directly and reads the HTML instead.
 */
import { expect, test } from 'vitest'
import { copyCells, putCells, selectWholeCells } from './copy-cells'

/**
 * An empty cell, a line break and a leading quote are the awkward cases; a quote further inside
 * needs no quoting.
 */
const ROWS = [
  ['IF2601', '3', '-7,200.00'],
  ['', 'two\nlines', '"quoted"'],
  ['IC2601', '1', 'a "b"'],
]

/** Selects the text from one character of a cell to another in a new table, and returns its cells. */
function select([fromRow, fromCell, from]: number[], [toRow, toCell, to]: number[]): Element[][] {
  const table = document.createElement('div')
  table.innerHTML = '<div role="row"><i role="cell"></i><i role="cell"></i><i role="cell"></i></div>'.repeat(
    ROWS.length,
  )
  const cells = [...table.children].map((row) => [...row.children])
  // Appending even an empty string creates a text node, which the selection needs as its boundary.
  ROWS.forEach((texts, row) => texts.forEach((text, cell) => cells[row][cell].append(text)))
  table.addEventListener('copy', copyCells)
  document.body.replaceChildren(table)

  getSelection()!.setBaseAndExtent(cells[fromRow][fromCell].firstChild!, from, cells[toRow][toCell].firstChild!, to)
  return cells
}

/** What a copy holds; undefined where the browser copies. */
function copyFrom(cell: Element): string | undefined {
  const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer(), bubbles: true, cancelable: true })
  cell.dispatchEvent(event)
  return event.defaultPrevented ? event.clipboardData!.getData('text/plain') : undefined
}

// Each position is row, cell and character. An end at character 0 covers no text of that cell,
// which leaves one selected cell and the copy to the browser.
test.each([
  ['whole rows', [0, 0, 0], [2, 2, 5], 'IF2601\t3\t-7,200.00\n\t"two\nlines"\t"""quoted"""\nIC2601\t1\ta "b"'],
  ['a part of the first and the last row', [0, 2, 0], [2, 0, 6], '\t\t-7,200.00\n\t"two\nlines"\t"""quoted"""\nIC2601'],
  ['a part of one row', [0, 1, 0], [0, 2, 3], '3\t-7,200.00'],
  ['an amount and the start of the next cell', [0, 1, 0], [0, 2, 0], undefined],
  ['a part of one cell', [0, 2, 1], [0, 2, 4], undefined],
])('copies %s', (_, from, to, text) => {
  expect(copyFrom(select(from, to)[from[0]][from[1]])).toBe(text)
})

test('keeps an amount selected that changes before it is copied', () => {
  const cells = select([0, 1, 0], [0, 2, 4])
  selectWholeCells(new MouseEvent('mouseup'))
  // This replaces the text node in which the selection ended. It survives because its ends were
  // moved outside the cells before.
  cells[0][2].textContent = '-7,100.00'
  expect(copyFrom(cells[0][1])).toBe('3\t-7,100.00')
})

test('a program for texts gets a table', () => {
  const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer() })
  putCells(event, [['', '<b>'], ['-7,200.00']], 1, 0)
  expect(event.clipboardData!.getData('text/html')).toBe(
    '<table><tbody><tr><td></td><td>&lt;b&gt;</td></tr><tr><td>-7,200.00</td></tr></tbody></table>',
  )
})
