/*
 * Renders FilePreview in a real browser over a spied workspaceApi and checks what a reader sees:
 * paging, failures, sorting, filters and resumed places. Each test mounts through show, then
 * changes what the spy answers and rerenders with another revision or path to cause a new load.
 * Mounting twice within a test stands for a reload or for a preview that is shown again.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { page, userEvent } from 'vitest/browser'
import { workspaceApi } from '@/renderer/research/foundation/endpoints/workspace-api'
import type { WorkspacePreview } from '@/renderer/research/foundation/records/workspace'
import FilePreview from './FilePreview.vue'
import type { ReadingPlace } from './reading-place'

afterEach(() => void vi.restoreAllMocks())

const button = (name: string) => page.getByRole('button', { name, exact: true })
/** The grid says some of them to screen readers first. */
const shows = (text: string) => expect.element(page.getByText(text, { exact: true }).last()).toBeVisible()
/**
 * The message is empty, so the text on screen has to be chosen by the code.
 */
const refusal = (code: string) => Object.assign(new Error(), { status: 422, code })
/**
 * Each cell names its own place, so r100c0 can only come from the page at offset 100.
 */
const rowsFrom = (offset: number, width: number) =>
  Array.from({ length: 100 }, (_, row) => Array.from({ length: width }, (_, cell) => `r${offset + row}c${cell}`))

async function show(path: string, previewAt: (offset: number) => WorkspacePreview, place?: ReadingPlace) {
  // previewAt runs anew for each request, so a test can change the data it closes over between
  // loads.
  const request = vi.spyOn(workspaceApi, 'preview').mockImplementation((_, at = 0) => Promise.resolve(previewAt(at)))
  const container = document.body.appendChild(document.createElement('div'))
  container.className = 'yune-next-root'
  container.style.cssText = 'width: 700px; height: 500px'
  const view = await render(FilePreview, { props: { path, revision: 0, place }, container })
  return { view, request }
}

test('a failed page keeps the old rows with their number, and a changed file its page while it has one', async () => {
  const { view, request } = await show('a.csv', (at) => ({ type: 'table', rows: rowsFrom(at, 28), total_rows: 250 }))
  await shows('250 行 · 28 列')
  // Columns are lettered as in a spreadsheet: the 26th is Z, so the 28th is AB.
  await shows('AB')
  await button('下一页').click()
  await shows('r100c0')
  // Only the next request fails; the retry below gets the usual answer again.
  request.mockRejectedValueOnce(refusal('PREVIEW_TIMEOUT'))
  await button('下一页').click()
  await shows('文件解析超时，请尝试较小的文件')
  // The third page was asked for, but the number stays with the rows still on show. The retry then
  // goes on to offset 200.
  await shows('2')
  await button('重试').click()
  await shows('r200c0')
  await expect.element(button('下一页')).toBeDisabled()
  // With 201 rows, offset 200 still holds one row, so the page is kept. With 200 rows, as below,
  // it lies past the end and the preview returns to offset 0.
  request.mockImplementation(async (_, at = 0) => ({ type: 'table', rows: [[`new ${at}`]], total_rows: 201 }))
  await view.rerender({ revision: 1 })
  await shows('new 200')
  request.mockImplementation(async (_, at = 0) => ({ type: 'table', rows: [[`short ${at}`]], total_rows: 200 }))
  await view.rerender({ revision: 2 })
  await shows('short 0')
  request.mockResolvedValueOnce({})
  await view.rerender({ revision: 3 })
  await shows('当前文件格式无法预览，可从文件的右键菜单下载。')
})

test('a file that was shown when the page crashed waits for a press, and no other does', async () => {
  const preview = (): WorkspacePreview => ({ type: 'table', rows: [['drawn']] })
  const { view } = await show('a.csv', preview)
  // Copied while the view is mounted, because unmounting clears the storage. Putting the copy back
  // leaves what a crash would leave.
  const stored = { ...localStorage }
  await view.unmount()
  expect(localStorage).toHaveLength(0)
  // A crash unmounts nothing.
  Object.assign(localStorage, stored)

  const { view: next, request } = await show('a.csv', preview)
  await next.rerender({ path: 'b.csv' })
  await shows('drawn')
  await next.rerender({ path: 'a.csv' })
  await button('仍要预览').click()
  await shows('drawn')
  // The spy also holds the call of the first view, which is the first a.csv. The second view asked
  // for a.csv only after the press, or there would be a fourth call.
  expect(request.mock.calls.map(([path]) => path)).toEqual(['a.csv', 'b.csv', 'a.csv'])
  // An ordinary reload, or the end of the client.
  window.dispatchEvent(new Event('pagehide'))
  expect(localStorage).toHaveLength(0)
})

test('a table that begins with a title line shows every column, and a dash where a cell is missing', async () => {
  // The single column title is narrower than the rows, so the width has to come from the widest
  // row, which has three cells.
  const rows = [['日期', '品种', '手数'], ['2026-01-05', null, 3], ['合计']]
  const { view } = await show('a.csv', () => ({ type: 'table', columns: ['资金账户：8801'], rows, total_rows: 3 }))
  await shows('3 行 · 3 列')
  const cells = [...view.container.querySelectorAll('td')]
  // The dash is drawn by a ::before style and is not in the cell's text, so both are joined here.
  // A filled cell ends in "none"; the null cell and the two that the last row lacks give only the
  // dash.
  expect(cells.map((cell) => cell.textContent + getComputedStyle(cell, '::before').content)).toEqual([
    '日期none',
    '品种none',
    '手数none',
    '2026-01-05none',
    '"—"',
    '3none',
    '合计none',
    '"—"',
    '"—"',
  ])
})

test('a document draws any block it is sent, and requests no picture from outside', async () => {
  // Level 9 is beyond the deepest HTML heading and becomes h6, an unknown type falls back to a
  // plain paragraph, and the outside picture leaves an empty figure. The null row is cast past the
  // types to show that it does not break the drawing.
  const blocks = [
    { type: 'paragraph', level: 9, text: 'deep' },
    { type: 'paragraph', list: true, text: 'item' },
    { type: 'chart', level: 1, text: 'other' },
    { type: 'image', data_url: 'https://example.com/a.png' },
    { type: 'table', rows: [null] as never },
  ]
  const { view } = await show('a.pptx', () => ({ type: 'document', blocks, truncated: true }))
  await shows('0–0 块 · 共 0 块')
  expect([...view.container.querySelectorAll('article > *')].map((node) => node.localName + node.textContent)).toEqual([
    'h6deep',
    'p• item',
    'pother',
    'figure',
    'div',
    'p部分内容超出预览上限，已省略。',
  ])
  expect(view.container.innerHTML).not.toContain('example.com')
})

test('a sheet sends its sort, filters and header setting, and recovers from a failed block', async () => {
  // The answer is spread from this object at each request, so setting its revision further down
  // reaches the next load.
  const sheet: WorkspacePreview = { type: 'table', sheets: [], sheet_index: 2, revision: 'r7', total_rows: 900 }
  const blocks = vi.spyOn(workspaceApi, 'sheetPreview').mockResolvedValue({ rows: [['served']], total_rows: 1 })
  const lastRequest = () => expect.poll(() => blocks.mock.lastCall?.[0])
  const { view } = await show('a.xlsx', () => ({ ...sheet, rows: rowsFrom(0, 3) }))
  await expect.element(page.getByText('r0c0'), { timeout: 20_000 }).toBeVisible()
  // The first rows come with the preview itself; blocks are requested only once the sheet is
  // sorted or filtered.
  expect(blocks).not.toHaveBeenCalled()

  const header = page.getByText('B', { exact: true })
  await header.click()
  await shows('served')
  blocks.mockRejectedValueOnce(refusal('INVALID_SHEET_QUERY'))
  await header.click()
  await shows('工作表列或筛选条件无效，请重新选择。')
  await button('重试').click()
  await shows('served')
  // The index counts from zero, so this is the third filter box, for column 2. The spaces typed
  // around the value are gone from the request.
  await page.getByRole('textbox').nth(2).click()
  await userEvent.keyboard(' 沪深 {Enter}')
  const block = { path: 'a.xlsx', sheet: 2, offset: 0, limit: 100, revision: 'r7' }
  await lastRequest().toEqual({
    ...block,
    header_row: false,
    sort: { column: 1, direction: 'desc' },
    filters: [{ column: 2, operator: 'contains', value: '沪深' }],
  })

  sheet.revision = 'r8'
  await view.rerender({ revision: 1 })
  await lastRequest().toMatchObject({ revision: 'r8', sort: { column: 1 }, filters: [{ value: '沪深' }] })
  await shows('served')
  block.revision = 'r8'

  blocks.mockResolvedValue({ rows: [], total_rows: 0 })
  // Changing the header setting drops the sort and the filters, so the expected request has no
  // sort.
  await page.getByRole('checkbox', { name: '首行作表头' }).click()
  await lastRequest().toEqual({ ...block, header_row: true, filters: [] })
  await shows('共 0 行')
  await shows('没有数据')
  // The title comes from the first row of the preview, even though the last query returned no
  // rows.
  expect(view.container.querySelector('[col-id=column_1] .ag-header-cell-text')?.textContent).toBe('r0c1')
})

test('a preview that is shown again goes on at its page or sheet, and where that was scrolled to', async () => {
  const table = (at: number): WorkspacePreview => ({ type: 'table', rows: rowsFrom(at, 3), total_rows: 250 })
  const slide = (at: number): WorkspacePreview => ({
    type: 'document',
    unit: 'slide',
    total_units: 9,
    blocks: [{ type: 'paragraph', text: `slide ${at}` }],
  })
  // The test owns these objects and they outlive the views. The preview writes its place into
  // them, and a second view given the same object goes on from there.
  const [ofTable, ofSlides, ofSheet]: ReadingPlace[] = [{}, {}, {}]
  const { view } = await show('a.csv', table, ofTable)
  await button('下一页').click()
  await shows('r100c0')
  view.container.querySelector('.scroller')!.scrollTop = 700
  await view.unmount()
  const { view: again } = await show('a.csv', table, ofTable)
  await shows('r100c0')
  expect(again.container.querySelector('.scroller')!.scrollTop).toBe(700)
  await button('下一页').click()
  await shows('r200c0')
  expect(again.container.querySelector('.scroller')!.scrollTop).toBe(0)
  await again.unmount()

  const { view: slides } = await show('a.pptx', slide, ofSlides)
  await button('下一页').click()
  await shows('slide 1')
  await slides.unmount()
  const { view: slidesAgain, request } = await show('a.pptx', slide, ofSlides)
  await shows('slide 1')
  // Slides advance by one where table rows advance by 100, so one press leads to offset 1.
  expect(request.mock.lastCall?.slice(0, 3)).toEqual(['a.pptx', 1, 1])
  await slidesAgain.unmount()

  const sheet = (): WorkspacePreview => ({ type: 'table', sheets: [], rows: rowsFrom(0, 3), total_rows: 100 })
  const { view: grid } = await show('a.xlsx', sheet, ofSheet)
  await expect.element(page.getByText('r0c0'), { timeout: 20_000 }).toBeVisible()
  // 2880 pixels down, r85c0 is in view. The second grid has to show it without being scrolled.
  grid.container.querySelector('.ag-grid-viewport')!.scrollTop = 36 * 80
  await shows('r85c0')
  await grid.unmount()
  await show('a.xlsx', sheet, ofSheet)
  await shows('r85c0')
})
