/*
 * Checks in a real browser that a list of 500 dividends renders only part of its rows on screen,
 * yet can be copied and printed whole. Each test mounts the component through show and waits for
 * the rows, since the mounting is not awaited.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { h } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import DividendDetails from './DividendDetails.vue'

const COUNT = 500

function show(exportMode: boolean) {
  // The quantity equals the row's number, so row 250 must show 250 wherever it is scrolled to.
  const cash_dividends = Array.from({ length: COUNT }, (_, at) => ({ symbol: '600000.SH', quantity: at + 1 }))
  const run = { id: 'r1', market: 'stock', status: 'succeeded', account_summary: { cash_dividends } } as const
  void renderInResearch(() => () => h(DividendDetails, { run, exportMode }))
  return page.getByRole('row', { name: /^分红记录/ })
}

test('a long list of dividends renders the rows in view, each under its own number', async () => {
  const rows = show(false)
  await expect.element(rows.first()).toBeVisible()
  expect(rows.elements().length).toBeLessThan(COUNT / 2)
  const list = document.querySelector('.dividends')!
  list.scrollTop = list.scrollHeight / 2
  await expect.element(page.getByRole('row', { name: `分红记录 ${COUNT / 2}`, exact: true })).toHaveTextContent('250')
})

test('dividends that are selected from the first to the last can all be copied', async () => {
  const rows = show(false)
  await expect.element(rows.first()).toBeVisible()
  // The last row here is the last one rendered at that moment, so reaching all 500 symbols depends
  // on the component extending what is selected.
  getSelection()!.setBaseAndExtent(rows.first().element(), 0, rows.last().element(), 2)
  await expect
    .poll(
      () =>
        getSelection()!
          .toString()
          .match(/600000/g)?.length,
    )
    .toBe(COUNT)
})

test('the printed report holds every dividend', async () => {
  const rows = show(true)
  await expect.poll(() => rows.elements().length).toBe(COUNT)
})
