/*
 * Exercises the result table and the log list in a real browser, where focus, text selection and
 * input method events behave as they do for users. Each test mounts a component with only the
 * props it needs and acts through roles and labels. The checks cover both what is shown and how
 * often the callbacks fire, since repeated requests are the main thing ruled out here.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import ResultTable from './ResultTable.vue'
import StrategyLogList from './StrategyLogList.vue'
import { directionCellTone, resultTableRows } from './table-rows'

const cellTexts = (selector: string) => [...document.querySelectorAll(selector)].map((cell) => cell.textContent.trim())

test('pages and searches its own rows, but not while an input method is composing', async () => {
  // With ten rows a page, 83 rows make nine pages, the last holding S80 to S82. The only note sits
  // in row 70, away from both the first and the last page.
  const trades = Array.from({ length: 83 }, (_, index) => ({
    ts: '2024-01-02',
    symbol: `S${index}`,
    side: 'sell',
    price: 1.5,
    qty: 200,
    fee: 3,
    note: index === 70 ? '止损' : '',
  }))
  const onQueryChange = vi.fn()
  renderInResearch(
    () => () =>
      h(ResultTable, {
        title: '交易',
        rows: resultTableRows('trades', trades),
        cellTone: directionCellTone,
        onQueryChange,
      }),
  )
  expect(cellTexts('th')).toEqual(['时间', '标的', '方向', '价格', '数量', '手续费', '备注'])
  await page.getByRole('button', { name: '第 9 页' }).click()
  // On the last page just its neighbor and the first page are listed, with the gap between them
  // shortened.
  expect(cellTexts('nav > *')).toEqual(['‹', '1', '…', '8', '9', '›'])
  expect(cellTexts('tbody tr:first-child td')).toEqual(['2024/01/02', 'S80', '卖出', '¥1.50', '200', '¥3.00', '—'])
  // One for each of the three rows on this page: only the direction cell takes the tone.
  expect(cellTexts('[data-tone="negative"]')).toEqual(['卖出', '卖出', '卖出'])

  const box = page.getByRole('searchbox').element() as HTMLInputElement
  // Input events between start and end carry unfinished text. `zhi` must not be searched for, so
  // the callback sees the final text alone.
  box.dispatchEvent(new CompositionEvent('compositionstart'))
  for (const text of ['zhi', '止损']) {
    box.value = text
    box.dispatchEvent(new InputEvent('input'))
  }
  box.dispatchEvent(new CompositionEvent('compositionend'))
  await expect.element(page.getByRole('cell', { name: 'S70' })).toBeVisible()
  expect(onQueryChange.mock.calls).toEqual([['止损']])
})

test('a double click downloads once, and each outcome is shown', async () => {
  // The first download resolves to false, which stands for nothing to download; the second fails
  // with a message to show.
  const onDownload = vi.fn().mockResolvedValueOnce(false).mockRejectedValueOnce(new Error('磁盘已满'))
  renderInResearch(() => () => h(ResultTable, { title: '交易', onDownload }))
  const button = page.getByRole('button', { name: '下载结果' })
  await button.dblClick()
  await expect.element(page.getByText('本次回测没有可下载的记录。')).toBeVisible()
  // The second click of the double click must not start another download.
  expect(onDownload).toHaveBeenCalledOnce()
  await button.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('磁盘已满')
  await expect.element(page.getByText('暂无数据')).toBeVisible()
})

test('the page strip keeps the keyboard focus while a page loads, and asks for no other page meanwhile', async () => {
  const state = reactive({ page: 0, loading: false })
  // Sets `loading` within the callback, as a parent does that starts reading at once.
  const onPageChange = vi.fn((page: number) => Object.assign(state, { page, loading: true }))
  renderInResearch(() => () => h(ResultTable, { remote: true, total: 50, ...state, onPageChange }))
  const next = page.getByRole('button', { name: '下一页' })
  await next.click()
  // Marked as disabled through ARIA only, since a button with the real attribute could not keep
  // the focus.
  await expect.element(next).toHaveAttribute('aria-disabled', 'true')
  // Pressed while loading, so it must have no effect. The same key after loading asks for page 2,
  // which also shows that the button is still focused.
  await userEvent.keyboard('{Enter}')
  state.loading = false
  await userEvent.keyboard('{Enter}')
  expect(onPageChange.mock.calls).toEqual([[1], [2]])
})

test('a click opens the row, but selecting its text does not', async () => {
  const onRowClick = vi.fn()
  renderInResearch(() => () => h(ResultTable, { rows: [{ symbol: '600142.SH' }], onRowClick }))
  const cell = page.getByRole('cell', { name: '600142.SH' })
  await cell.click()
  // Leaves a selection in the cell before the scripted click, as dragging across the text would;
  // that click must not count as opening the row.
  getSelection()!.selectAllChildren(cell.element())
  ;(cell.element() as HTMLElement).click()
  expect(onRowClick).toHaveBeenCalledOnce()
})

test('log entries are copied as one line each', async () => {
  const rows = [
    { 时间: '2024/01/02 09:30:00', 级别: 'INFO', 内容: '买入 200 股' },
    { 时间: '—', 级别: 'ERROR', 内容: '资金不足' },
  ]
  renderInResearch(() => () => h(StrategyLogList, { rows }))
  await expect.element(page.getByText('资金不足')).toBeVisible()
  getSelection()!.selectAllChildren(document.querySelector('ol')!)
  // Fields are separated by tabs and entries by line breaks. The dash of a missing time is left
  // out of the copy, along with its tab.
  expect(String(getSelection())).toBe('2024/01/02 09:30:00\tINFO\t买入 200 股\nERROR\t资金不足')
})
