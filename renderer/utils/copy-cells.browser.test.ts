import { expect, test } from 'vitest'
import { copyCells, putCells } from './copy-cells'

const ROWS = [
  ['IF2601', '3', '-7,200.00'],
  ['', 'two\nlines', '"quoted"'],
  ['IC2601', '1', 'a "b"'],
]

/** What a copy holds of the text from one character of a cell to another; undefined where the browser copies. */
function copied([fromRow, fromCell, from]: number[], [toRow, toCell, to]: number[]): string | undefined {
  const table = document.createElement('div')
  table.innerHTML = '<div role="row"><i role="cell"></i><i role="cell"></i><i role="cell"></i></div>'.repeat(
    ROWS.length,
  )
  const cells = [...table.children].map((row) => [...row.children])
  ROWS.forEach((texts, row) => texts.forEach((text, cell) => cells[row][cell].append(text)))
  table.addEventListener('copy', copyCells)
  document.body.replaceChildren(table)

  getSelection()!.setBaseAndExtent(cells[fromRow][fromCell].firstChild!, from, cells[toRow][toCell].firstChild!, to)
  const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer(), bubbles: true, cancelable: true })
  cells[fromRow][fromCell].dispatchEvent(event)
  return event.defaultPrevented ? event.clipboardData!.getData('text/plain') : undefined
}

test.each([
  ['whole rows', [0, 0, 0], [2, 2, 5], 'IF2601\t3\t-7,200.00\n\t"two\nlines"\t"""quoted"""\nIC2601\t1\ta "b"'],
  ['a part of the first and the last row', [0, 2, 0], [2, 0, 6], '\t\t-7,200.00\n\t"two\nlines"\t"""quoted"""\nIC2601'],
  ['a part of one row', [0, 1, 0], [0, 2, 3], '3\t-7,200.00'],
  ['an amount and the start of the next cell', [0, 1, 0], [0, 2, 0], undefined],
  ['a part of one cell', [0, 2, 1], [0, 2, 4], undefined],
])('copies %s', (_, from, to, text) => {
  expect(copied(from, to)).toBe(text)
})

test('a program for texts gets a table', () => {
  const event = new ClipboardEvent('copy', { clipboardData: new DataTransfer() })
  putCells(event, [['', '<b>'], ['-7,200.00']], 1, 0)
  expect(event.clipboardData!.getData('text/html')).toBe(
    '<table><tbody><tr><td></td><td>&lt;b&gt;</td></tr><tr><td>-7,200.00</td></tr></tbody></table>',
  )
})
