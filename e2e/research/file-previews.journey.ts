/*
 * Drives the workspace's file previews with clicks, keys and wheel turns: documents in the first
 * test, spreadsheets and a CSV file in the second. Both share one setup, whose helpers look only
 * inside the preview, and they open one file after another in the same panel, so a step starts
 * from the state the last one left. The third test starts no journey. It launches its own browser
 * on a "file:" page made of links to the built files and checks what the PDF code loads there.
 */
import { mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { chromium } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { SETTINGS_SCRIPT } from '@/common/settings'
import { writePdf } from '@/simulator/research/workspace/formats/pdf'
import { dist } from '@/tools/build-info.js'
import { findChromium } from '@/tools/find-chromium.js'
import { startJourney } from '../journey'
import { collectProblems } from '../page'
import { openFile, openWorkspaceFiles, treeRow } from '../steps/workspace-files'

async function start() {
  const { client } = await startJourney()
  const page = await openWorkspaceFiles(client)
  const preview = page.locator('.file-preview')
  return {
    client,
    page,
    preview,
    press: (name: string) => preview.getByRole('button', { name, exact: true }).click(),
    see: (text: string | RegExp) => preview.getByText(text, { exact: true }).first().waitFor(),
  }
}

test('page, zoom and search a PDF; read a Word document, slides and a picture; be told what cannot be shown', async () => {
  const { page, preview, press, see } = await start()

  await openFile(page, 'knowledge/outlook.pdf')
  await see('/ 3')
  await press('查找文字')
  await page.keyboard.insertText('波动率')
  await page.keyboard.press('Enter')
  await see('1/3')
  // Stepping back from the first of three matches wraps round to the last, which lies on page 3.
  await page.keyboard.press('Shift+Enter')
  await see('3/3')
  await preview.locator('[data-page-number="3"] .highlight.selected').first().waitFor()
  await press('关闭查找')
  await expect.poll(() => preview.locator('.highlight').count()).toBe(0)
  const pageField = preview.getByLabel('页码')
  // Each string is taken apart into its two characters: "01" enters 0 and expects 1, "93" enters 9
  // and expects 3. A number outside the document becomes that of the nearest page.
  for (const [entered, shown] of ['01', '93']) {
    await pageField.fill(entered)
    await pageField.press('Enter')
    await expect.poll(() => pageField.inputValue()).toBe(shown)
  }
  for (let step = 0; step < 5; step++) await press('缩小')
  await see('20%')
  // Fitting to the width has to be chosen before the panel grows: at a fixed zoom the page would
  // stay as wide as it was.
  await press('适应宽度')
  const pageWidth = async () => (await preview.locator('.page').first().boundingBox())!.width
  const narrow = await pageWidth()
  await page.locator('.workspace-panel').getByRole('button', { name: '展开工作台' }).click()
  await expect.poll(pageWidth).toBeGreaterThan(narrow * 1.5)
  await page.getByRole('button', { name: '收起工作台' }).click()

  await openFile(page, 'awkward/hostile.docx')
  await see('<img src=x>')
  await see(/^图表、公式或图形等部分内容无法预览/)
  // A list with the single entry null: the document shows exactly one link, and that link carries
  // no href.
  expect(await preview.locator('a').evaluateAll((links) => links.map((link) => link.getAttribute('href')))).toEqual([
    null,
  ])
  expect(await preview.locator('section img').getAttribute('src')).toMatch(/^data:image\/png/)
  expect((await preview.locator('style').allTextContents()).join('')).toMatch(/"•.*"▪.*"➢.*"✓/s)
  // Two sections share the first page.
  const [upper, lower] = await Promise.all([0, 1].map((at) => preview.locator('article').nth(at).boundingBox()))
  expect(lower!.y - upper!.y - upper!.height).toBeLessThan(5)
  const overflow = () => preview.locator('.word-area').evaluate((area) => area.scrollWidth - area.clientWidth)
  await expect.poll(overflow).toBeLessThanOrEqual(1)
  await press('实际大小')
  await expect.poll(overflow).toBeGreaterThan(100)

  await openFile(page, 'knowledge/outlook.pptx')
  await see('第 1 / 3 页')
  await press('下一页')
  await see('第 2 / 3 页')
  await openFile(page, 'etf-trend/equity.png')
  await preview.getByRole('img', { name: 'etf-trend/equity.png' }).waitFor()

  for (const [name, message] of [
    ['locked.pdf', '此 PDF 已加密，暂不支持输入密码预览。'],
    ['broken.pdf', '无法显示此 PDF 文件，请重试预览。'],
    ['broken.docx', '无法显示此 Word 文件，请重试预览。'],
    ['broken.xlsx', '文件已损坏或格式不受支持'],
  ]) {
    await openFile(page, `awkward/${name}`)
    await see(message)
  }
})

test('find a workbook, scroll, sort and filter it; page a CSV file; set the sandbox’s idle delay', async () => {
  const { client, page, preview, press, see } = await start()

  await page.getByRole('button', { name: '搜索文件或文件夹' }).click()
  // No field is clicked here, so the button must have put the focus into the search box.
  await page.keyboard.type('no such file')
  await page.getByText('没有匹配的文件或文件夹').waitFor()
  await page.getByRole('textbox', { name: '搜索文件或文件夹' }).fill('trades')
  await treeRow(page, 'uploads/trades.xlsx').click()
  await see('共 100000 行')
  // Wheel events go to whatever lies under the pointer, so it must be over the grid first. The
  // distance is meant to overshoot: the grid stops at its last row.
  await preview.getByRole('gridcell').first().hover()
  await page.mouse.wheel(0, 10_000_000)
  await preview.locator('.sheet-row-number', { hasText: '100000' }).waitFor()
  await treeRow(page, 'uploads').click()

  await openFile(page, 'uploads/positions.xlsx')
  await see('共 6 行')
  await preview.getByLabel('工作表', { exact: true }).click()
  await page.getByRole('option', { name: '成交' }).click()
  await see('共 241 行')

  // The first of the selected cells scrolls away before the last one is reached.
  await page.evaluate(
    `addEventListener('copy', (event) => (window.copied = event.clipboardData.getData('text/plain')))`,
  )
  const cell = (row: number, column: number) => preview.locator(`[row-index="${row}"] [col-id="column_${column}"]`)
  await cell(0, 1).click()
  await page.mouse.wheel(0, 5000)
  await expect.poll(() => cell(140, 0).innerText()).toMatch(/\d/)
  await cell(140, 0).click({ modifiers: ['Shift'] })
  await page.keyboard.press('ControlOrMeta+c')
  const copiedCells = async () =>
    (await page.evaluate<string>('window.copied')).split('\n').map((line) => line.split('\t'))
  const copied = await copiedCells()
  // Rows 0 to 140 make 141 lines. The selection runs like text, in reading order: row 0 starts at
  // column 1, with an empty field in the place of column 0, and row 140 ends after its first cell.
  expect(copied).toHaveLength(141)
  expect(copied[0]).toEqual(['', '代码', '名称', '方向', '数量', '价格'])
  expect(copied[140]).toEqual([await cell(140, 0).innerText()])

  // From a row's number to below the grid, under which the rows scroll on.
  await preview.locator('[row-index="135"] .sheet-row-number').hover()
  await page.mouse.down()
  await page.mouse.wheel(0, 1000)
  await cell(160, 0).waitFor()
  const footer = (await preview.locator('footer').boundingBox())!
  await page.mouse.move(footer.x + 1, footer.y + 1)
  await page.mouse.up()
  await page.keyboard.press('ControlOrMeta+c')
  const scrolled = await copiedCells()
  expect(scrolled.length).toBeGreaterThan(15)
  // A drag that starts on a row number takes whole rows, so every line has all six cells.
  expect(new Set(scrolled.map((cells) => cells.length))).toEqual(new Set([6]))

  await preview.getByLabel('首行作表头').check()
  await see('共 240 行')
  const firstCell = () => preview.locator('[row-index="0"] [col-id="column_0"]').innerText()
  await expect.poll(firstCell).toMatch(/\d/)
  const earliest = await firstCell()
  const header = preview.locator('[col-id="column_0"] .ag-header-cell-label')
  // The first click sorts upwards and the second downwards, so a greater value has to come to the
  // top. The two are compared as text.
  await header.click()
  await header.click()
  await expect.poll(async () => (await firstCell()) > earliest).toBe(true)
  await preview.getByRole('textbox').first().fill('no such value')
  await page.keyboard.press('Enter')
  await see('没有数据')
  await openFile(page, 'awkward/empty.xlsx')
  await see('共 0 行')
  await see('没有数据')

  await openFile(page, 'uploads/daily-bars.csv')
  await see('250 行 · 6 列')
  await press('下一页')
  await see('2')
  // The file is replaced while its second page is shown. Once it is read again that page no longer
  // exists, and the preview has to show the one row that is left.
  await client.control('site', 'research/corvane/workspace', { files: { 'uploads/daily-bars.csv': 'a,b\n1,2\n' } })
  await page.getByRole('button', { name: '重新读取' }).click()
  await see('1 行 · 2 列')

  await page.getByRole('button', { name: '沙箱设置' }).click()
  await page.getByRole('button', { name: '5 分钟', pressed: true }).waitFor()
  for (const key of ['Tab', 'Tab', 'Tab', 'Enter']) await page.keyboard.press(key)
  await page.getByRole('button', { name: '10 分钟', pressed: true }).waitFor()
})

test('a PDF gets its worker, character maps and fonts on a "file:" page under the content security policy', async () => {
  // The built files beside an empty page: the client's own entry page needs the desktop bridge.
  const pages = join(dist, 'renderer')
  // The name contains a space, so the page's address has an escaped character in it, which the
  // paths to the worker, maps and fonts have to survive.
  const folder = mkdtempSync(join(tmpdir(), 'corvane pages '))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const name of readdirSync(pages)) symlinkSync(join(pages, name), join(folder, name))
  // Sorting by extension puts ".css" before ".js", and the order of the two names relies on that.
  const [styles, script] = readdirSync(join(pages, 'assets'))
    .filter((name) => name.startsWith('pdf-view-'))
    .sort((a, b) => extname(a).localeCompare(extname(b)))
  writeFileSync(
    join(folder, 'empty.html'),
    `<!doctype html><script src="${SETTINGS_SCRIPT}"></script><link rel="stylesheet" href="assets/${styles}">
    <div id="area" style="position: absolute; inset: 0; overflow: auto"></div>`,
  )

  // Electron grants this to "file:" pages by default.
  const browser = await chromium.launch({ executablePath: findChromium(), args: ['--allow-file-access-from-files'] })
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  const problems = new Set<string>()
  const loaded: string[] = []
  // The listeners are in place before the page opens, so that nothing from its loading is missed.
  await collectProblems(page, problems)
  page.on('console', (message) => message.text().startsWith('Warning:') && problems.add(message.text()))
  page.on('requestfinished', (request) => loaded.push(request.url()))
  await page.goto(pathToFileURL(join(folder, 'empty.html')).href)

  // Latin-1 gives each byte one character, so the bytes survive the trip through a string. The
  // replacement name is padded with three spaces to the ten characters of "/Helvetica": a PDF
  // finds its objects by byte offset, and a shorter name would shift them.
  const pdf = writePdf([{ title: '波动率', lines: ['Outlook'] }])
    .toString('latin1')
    // No system font stands in for this one, so the library's own must load.
    .replace('/Helvetica', '/Symbol   ')
  // Passed as text, so that the page itself resolves the import, against its own folder. "area" is
  // the element with that id, which browsers expose as a global.
  await page.evaluate(`import('./assets/${script}').then(async ({ createPdfView, loadPdfViewer }) => {
    const { buffer } = Uint8Array.from(${JSON.stringify(pdf)}, (character) => character.charCodeAt(0))
    await createPdfView(await loadPdfViewer(), area, buffer, { onScale() {}, onPage() {}, onMatches() {} }).open()
  })`)

  await expect.poll(() => page.locator('.textLayer').innerText()).toContain('波动率')
  // The library can fall back to parsing in the page itself; one worker shows that it did not.
  expect(page.workers()).toHaveLength(1)
  expect(loaded.join('\n')).toMatch(/^file:.*cmaps\/UniGB-UCS2-H\.bcmap$/m)
  expect(loaded.join('\n')).toMatch(/^file:.*standard_fonts\//m)
  // Problems that name STSong are let through; any other one fails the test.
  expect([...problems].filter((problem) => !problem.includes('STSong'))).toEqual([])
})
