/*
 * Mounts the table component in a browser, because the checks depend on layout, scrolling, focus
 * and text selection. The tests share one set of columns and 200 generated rows, sliced where one
 * or two rows are enough. Each test renders its own table and reads it back through roles. Indexes
 * therefore count the header: row 0 is the head, and the first data cell comes after the two
 * header cells.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h } from 'vue'
import DataTable from './DataTable.vue'
import type { TableColumn } from './table-columns'

const columns: TableColumn[] = [
  { key: 'name', head: '账号' },
  { key: 'profit', head: '盈亏', align: 'right', sortable: true },
]
const rows = Array.from({ length: 200 }, (_, id) => ({ id, name: `账号 ${id}`, profit: id }))
const AccountTable = DataTable<(typeof rows)[number]>
const cells = () =>
  page
    .getByRole('cell')
    .all()
    .map((cell) => cell.element().textContent)

test('rows stay through a refresh and its failure; without rows the failure offers a retry', async () => {
  const retry = vi.fn()
  const state = { loading: true, failure: '', retry }
  const table = render(AccountTable, { props: { columns, rows: [], rowKey: 'id', state } })
  // The option makes an element with CSS visibility hidden count as not visible, so the bars may
  // be in the DOM before they show.
  const areBarsVisible = () => table.container.querySelector('.bar')!.checkVisibility({ visibilityProperty: true })
  // A fast response shows none.
  expect(areBarsVisible()).toBe(false)
  await expect.poll(areBarsVisible).toBe(true)
  await table.rerender({ state: { ...state, loading: false, failure: '加载失败' } })
  await page.getByRole('button', { name: '重试' }).click()
  expect(retry).toHaveBeenCalledTimes(1)
  // Loading is the negation of the failure, so the empty string is a refresh under way. The row
  // must stay in both states.
  for (const failure of ['', '加载失败']) {
    await table.rerender({ rows: rows.slice(0, 1), state: { ...state, failure, loading: !failure } })
    expect(cells()).toEqual(['账号', '盈亏', '账号 0', '0'])
  }
  await page.getByRole('button', { name: '重试' }).click()
  // The mock is never reset, so this count includes the click made while there were no rows.
  expect(retry).toHaveBeenCalledTimes(2)
})

test('the header is sticky, sorts in three steps, and rows can be selected by keyboard', async () => {
  const onSelect = vi.fn()
  const onSort = vi.fn()
  const table = render(AccountTable, {
    props: { columns, rows, rowKey: 'id', selectable: true, onSelect, 'onUpdate:sort': onSort },
  })
  const box = table.container.firstElementChild as HTMLElement
  box.style.height = '300px'
  box.scrollTop = 3000
  const head = page.getByRole('button', { name: '盈亏' })
  for (let press = 0; press < 3; press++) await head.click()
  // The third press clears the sort, which has no order and so reads as undefined.
  expect(onSort.mock.calls.map(([sort]) => sort?.order)).toEqual(['ascending', 'descending', undefined])

  ;(page.getByRole('row').nth(1).element() as HTMLElement).focus()
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}')
  expect(onSelect).toHaveBeenCalledExactlyOnceWith(rows[2])

  const row = (index: number) => page.getByRole('row').nth(index).element() as HTMLElement
  const bottomOf = (element: Element) => element.getBoundingClientRect().bottom
  row(40).focus()
  // Puts the top of row 40 at the lower edge of the head button: with the row at 200 and the edge
  // at 40, it scrolls by 160. Row 39 then lies under the sticky head, and the arrow key has to
  // bring it out.
  box.scrollTop += row(40).getBoundingClientRect().top - bottomOf(head.element())
  await userEvent.keyboard('{ArrowUp}')
  expect(row(39)).toBe(document.activeElement)
  expect(row(39).getBoundingClientRect().top).toBeGreaterThanOrEqual(bottomOf(row(0).firstElementChild!))
})

test('a control is described by its row', async () => {
  const slots = { 'cell-profit': () => h('button', '平仓') }
  render(AccountTable, { props: { columns, rows: rows.slice(0, 2), rowKey: 'id' }, slots })
  // Ids start at 0, so the second button belongs to 账号 1.
  const close = page.getByRole('button', { name: '平仓' }).nth(1)
  ;(close.element() as HTMLElement).focus()
  await expect.element(close).toHaveAccessibleDescription('账号 1')
})

test('text in a row can be selected without choosing the row', async () => {
  const onSelect = vi.fn()
  render(AccountTable, { props: { columns, rows: rows.slice(0, 1), rowKey: 'id', selectable: true, onSelect } })
  const cell = page.getByRole('cell').nth(2).element() as HTMLElement
  expect(getComputedStyle(cell).userSelect).toBe('text')
  getSelection()!.selectAllChildren(cell)
  // A scripted click moves no selection, so the text is still selected when the row hears it. The
  // same click after clearing the selection shows that nothing else held it back.
  cell.click()
  expect(onSelect).not.toHaveBeenCalled()
  getSelection()!.removeAllRanges()
  cell.click()
  expect(onSelect).toHaveBeenCalledOnce()
})
