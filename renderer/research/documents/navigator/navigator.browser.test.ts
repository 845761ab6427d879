/*
 * Mounts the navigator in a browser with a stubbed factor list and walks through one session:
 * expand, scroll, open, cite, move by keyboard, search. The steps build on each other, because
 * each starts from the focus and scroll position that the one before left behind.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, shallowReactive } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import { sampleFactors } from '../testing/sample-factors'
import AssetNavigator from './AssetNavigator.vue'

test('the navigator reads only while expanded, draws a window of its rows, and cites from the keyboard', async () => {
  // Without a query the stub returns 200 factors, above the 150 at which rowWindow starts to draw
  // only a part. With any query it returns one.
  const listPage = vi
    .spyOn(factorsApi, 'listPage')
    .mockImplementation(async (query) => ({ factors: sampleFactors(query?.query ? 1 : 200) }))
  // Reactive, so that setting `collapsed` later renders the navigator again.
  const props = shallowReactive({
    kind: 'factor' as const,
    userId: 'u1',
    collapsed: true,
    onReference: vi.fn(),
    onOpen: vi.fn(),
  })
  await renderInResearch(() => () => h(AssetNavigator, { ...props, style: 'width: 240px; height: 536px' }))
  const row = (index: number) => page.getByRole('button', { name: `打开因子库 样本 ${index}`, exact: true })
  const rowTitles = () => [...document.querySelectorAll('.navigator-row .title')].map((title) => title.textContent)
  expect(listPage).not.toHaveBeenCalled()

  props.collapsed = false
  await expect.element(row(0)).toHaveTextContent('3 次分析 · 2 个版本')
  // 1040 / 52 is row 20, and 6 rows of overscan make 14 the first. The 22 drawn rows are 10 for
  // the viewport plus twice 6.
  document.querySelector('.navigator-rows')!.scrollTop = 1040
  await expect
    .poll(() => ({ first: rowTitles()[0], count: rowTitles().length }))
    .toEqual({ first: '样本 14', count: 22 })

  await row(21).click()
  expect(props.onOpen).toHaveBeenCalledWith(expect.objectContaining({ kind: 'factor', factor_id: 'f21' }))
  await userEvent.keyboard('{Shift>}{F10}{/Shift}')
  await page.getByRole('menuitem', { name: '引用到消息' }).click()
  await expect.poll(() => props.onReference.mock.calls).toEqual([[{ kind: 'factor', id: 'f21' }]])

  // Row 199 is not drawn at this point, so the list has to scroll before it can move the focus
  // there.
  await userEvent.keyboard('{End}')
  await expect.element(row(199)).toHaveFocus()
  await userEvent.keyboard('{Home}')
  await expect.element(row(0)).toHaveFocus()
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(row(1)).toHaveFocus()

  await page.getByRole('button', { name: '搜索因子' }).click()
  await userEvent.keyboard('0')
  await expect.poll(rowTitles).toEqual(['样本 0'])
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => rowTitles().length).toBe(22)
  await expect.element(page.getByRole('button', { name: '搜索因子' })).toHaveFocus()
})
