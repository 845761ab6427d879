/*
 * Three journeys follow research runs from calculation to result: a backtest, a shared factor
 * analysis and a parameter tuning. setLab holds a run at a stage or sets its pace, so that a test
 * can look at an unfinished state before letting it go on. Exported files are read back from disk
 * and compared with what the page shows, and expectReport does this for PDF reports in two of the
 * tests. Demo assets are addressed by kind and number through demoAssetId.
 */
import { readFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { demoAssetId } from '@/simulator/research/assets/ids'
import type { JourneyClient } from '../client'
import { canRenderPdf, downloadedFile, readCsv, readPoster, renderPdf } from '../exported-files'
import { startJourney } from '../journey'
import { button, region } from '../steps/controls'
import { applyCandidate, visit } from '../steps/research'

const setLab = (client: JourneyClient, settings: object) => client.control('site', 'research/corvane/lab', settings)
/**
 * Reads the total from the table's footer: '共 1,234 条' gives 1234. Without such a text the result
 * is NaN, which fails a greater-than check, so a poll goes on waiting.
 */
const rowCount = async (table: Locator) => Number(/共 ([\d,]+) 条/.exec(await table.innerText())?.[1].replace(',', ''))

async function expectReport(client: JourneyClient, page: Page, name: RegExp): Promise<void> {
  await button(page, '导出 PDF').click()
  const file = await downloadedFile(client, name)
  // The report is laid out in a temporary element, which has to be gone once the file is there.
  await page.locator('.research-pdf-export-host').waitFor({ state: 'detached' })
  // latin1 turns each byte into one character, so a binary file can be matched as text. Asking for
  // both the header and the end mark catches a file that was cut short.
  expect(readFileSync(file, 'latin1')).toMatch(/^%PDF-[^]+%%EOF\s*$/)
  // Not every machine can render a PDF; there, the check of its structure has to do.
  if (!canRenderPdf) return
  const { aspect, longestBlank } = renderPdf(file)
  expect(aspect).toBeGreaterThan(1.5)
  // A chart that was captured before it was drawn leaves a band of about half the page's width.
  expect(longestBlank).toBeLessThan(0.2)
}

test('a backtest is followed through a dropped connection, zoomed, inspected and exported', async () => {
  const { client, page } = await startJourney({ route: `/strategies/${demoAssetId('strategy', 1)}` })
  // Holding the run in its simulation stage leaves time to look at a result that is only partly
  // there.
  await setLab(client, { holdAt: 'simulation', stepMs: 50 })
  await button(page, '运行回测').click()
  await page.getByText('按交易日执行回测 ·').waitFor()
  const trades = region(page, '交易时间线')
  await expect.poll(() => rowCount(trades)).toBeGreaterThan(0)
  // Kept to show later that trades went on arriving after the connection was dropped.
  const tradesHalfway = await rowCount(trades)
  expect(await button(page, '下载全部交易时间线').isDisabled()).toBe(true)

  // The wait begins before the drop so that a quick reconnection is not missed. The cursor in the
  // address shows that the stream is continued from a position.
  const resumed = page.waitForRequest(/strategy-backtests\/\w+\/events\?.*cursor=/)
  await setLab(client, { dropStreams: true })
  // Slow enough for the connection to resume before the history tells that the run has ended.
  await setLab(client, { holdAt: null, stepMs: 1000 })
  await resumed
  await page.getByText('8 个阶段全部完成').waitFor()
  await expect.poll(() => rowCount(trades)).toBeGreaterThan(tradesHalfway)
  // A dropped connection that resumes is not an error to the user, so no alert may be left behind.
  expect(await region(page, '策略回测结果').getByRole('alert').count()).toBe(0)

  // Zooming has to read the chart again for the chosen range, which the from parameter shows. The
  // wait is set up before the key press that causes the request.
  const windowRead = page.waitForRequest(/\/chart\?.*from=/)
  await page.locator('[data-pdf-chart-state="ready"]').waitFor()
  await page.getByRole('slider', { name: '净值曲线 可见范围起点' }).press('PageUp')
  await windowRead

  await region(page, '持仓与标的收益').getByRole('row', { name: '查看 510300.SH 的行情与成交' }).click()
  const drawer = page.getByRole('dialog', { name: '510300.SH · 日线与交易' })
  await drawer.locator('canvas').first().waitFor()
  await page.keyboard.press('Escape')
  await drawer.waitFor({ state: 'detached' })

  await button(page, '下载全部交易时间线').click()
  const exported = readCsv(await downloadedFile(client, /^交易时间线.*\.csv$/))
  // The file covers the whole table, not just the page on screen, so its length is compared with
  // the total in the footer.
  expect(exported).toHaveLength(await rowCount(trades))
  const firstRow = await trades.locator('tbody tr').first().innerText()
  for (const column of ['标的', '方向', '备注']) expect(firstRow).toContain(exported[0][column])
  // Negating the whole condition also catches text that is no number, since NaN > 0 is false.
  // Comparing with an empty list prints the offending rows on failure.
  expect(exported.filter((trade) => !(Number(trade.价格) > 0 && Number(trade.数量) > 0))).toEqual([])

  await expectReport(client, page, /^宽基 ETF 趋势跟踪-\w{8}\.pdf$/)
})

/** Whoever scans the poster's code reads the result on a phone. */
async function expectSwipesToScroll(visitor: Page, link: string): Promise<void> {
  // A page made directly from the browser gets a context of its own, which is what allows touch
  // and the mobile layout here.
  const browser = visitor.context().browser()!
  const phone = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true })
  await phone.goto(link)
  const chart = phone.locator('[data-pdf-chart-state="ready"]').first()
  // Raw touch events go through the browser's own gesture handling, so an element that blocks
  // scrolling is noticed.
  const touch = await phone.context().newCDPSession(phone)
  // Both parts can receive the finger, so a swipe has to work from each. The position is measured
  // anew because the first swipe has already moved the page.
  for (const place of [chart.getByRole('img'), chart.getByRole('group')]) {
    const { x, y, width, height } = (await place.boundingBox())!
    const from = { x: x + width / 2, y: y + height / 2 }
    await touch.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [from] })
    for (let distance = 20; distance <= 100; distance += 20) {
      // The finger goes up 100 pixels in five moves and drifts 10 sideways, as a real thumb would;
      // the gesture still has to count as vertical.
      const touchPoints = [{ x: from.x + distance / 10, y: from.y - distance }]
      await touch.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints })
    }
    await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    // Half the distance is enough, because a browser uses up part of a swipe before it recognises
    // it as scrolling.
    await expect.poll(async () => (await place.boundingBox())!.y).toBeLessThan(y - 50)
  }
}

test('an analysis is printed and shared; its link opens without a login until it is revoked', async () => {
  const { client, page } = await startJourney({ route: `/factors/${demoAssetId('factor', 1)}?factor_view=analyses` })
  await page.getByText('9 个阶段全部完成').waitFor()
  // The visitor has to see this same figure behind the link.
  const factorReturn = await page.locator('[data-metric] dd').first().innerText()
  await expectReport(client, page, /^波动调整动量-\w{8}\.pdf$/)

  // The first attempt to share is refused with a conflict, which the dialog explains as a result
  // that is not ready. times: 1 lets the retry through.
  await client.setFaults('site', [
    { path: '/velkoApi/yune/api/factor-analyses/', method: 'POST', status: 409, times: 1 },
  ])
  await button(page, '分享因子分析').click()
  const dialog = page.getByRole('dialog', { name: '分享因子分析' })
  await dialog.getByText('分析结果尚未准备好，请稍后重试。').waitFor()
  await button(dialog, '重试').click()
  const link = await dialog.getByRole('textbox', { name: '分享链接' }).inputValue()
  await button(dialog, '下载图片').click()
  await button(dialog, '已下载图片').waitFor()
  // The code in the picture has to lead to the very link shown in the dialog.
  expect(readPoster(await downloadedFile(client, /^yune-factor\.png$/))).toEqual({ width: 1280, link })

  const visitor = await visit(link)
  expect(await visitor.locator('[data-metric] dd').first().innerText()).toBe(factorReturn)
  await expectSwipesToScroll(visitor, link)

  await button(dialog, '撤销链接').click()
  // The confirmation has a button with the same name as the one that opened it, so each is looked
  // up within its own dialog.
  await button(page.getByRole('dialog', { name: '撤销分享链接？' }), '撤销链接').click()
  await dialog.waitFor({ state: 'detached' })
  // The visitor's page was loaded while the link still worked, so it has to be read again to show
  // the revocation.
  await visitor.reload()
  await visitor.getByRole('heading', { name: '分享链接已失效' }).waitFor()
  // Without a graphics card, drawing the report's 3D chart takes most of this time.
}, 240_000)

test('tuning candidates are compared and one is applied; a failed backtest is handed to the agent', async () => {
  const { client, page } = await startJourney({
    route: `/strategies/${demoAssetId('strategy', 1)}?strategy_view=tuning`,
  })
  await setLab(client, { holdAt: 'simulation', stepMs: 20 })
  // A double click must start one batch and not two. The batch list further down confirms it with
  // two entries, the earlier one and this one.
  await button(page, '重新运行本次调优').dblclick()
  await page.getByText('组合正在并发计算').waitFor()
  // No candidate can be applied while the combinations are still being computed.
  expect(await page.locator('button:enabled', { hasText: '应用此参数' }).count()).toBe(0)
  await setLab(client, { holdAt: null })
  await page.getByText('6/6 组研究已结束').waitFor()
  await region(page, '参数调优').locator('[data-pdf-chart-state="ready"]').waitFor()
  await page.getByRole('combobox', { name: '选择调优批次' }).click()
  await expect.poll(() => page.getByRole('option').count()).toBe(2)
  await page.keyboard.press('Escape')

  const table = region(page, '参数组合')
  await button(table, '总收益').click()
  const returns = await table.locator('[data-state="succeeded"] [data-metric="totalReturn"]').allInnerTexts()
  // parseFloat ignores what follows the number, so '12.5%' compares as 12.5. toSorted returns a
  // copy, which leaves the order read from the page intact for the comparison.
  expect(returns).toEqual(returns.toSorted((a, b) => parseFloat(b) - parseFloat(a)))

  const leader = table.locator('tbody tr').first()
  await leader.press('Enter')
  const drawer = page.getByRole('dialog', { name: /组候选详情/ })
  // The drawer may format the figure differently from the table, so numbers are compared. The
  // first row holds returns[0] because the table is sorted by return.
  expect(parseFloat(await drawer.locator('[data-metric="total_return"] dd').innerText())).toBe(parseFloat(returns[0]))
  await page.keyboard.press('Escape')
  await drawer.waitFor({ state: 'detached' })

  const parameters = await applyCandidate(page, leader)
  await expect.poll(() => page.locator('.cm-content').innerText()).toMatch(parameters)
  // With the candidate applied, no apply button is left enabled.
  expect(await page.locator('button:enabled', { hasText: '应用此参数' }).count()).toBe(0)

  // This demo strategy already has a failed run, so none has to be started to reach the repair
  // button.
  await client.open(`/strategies/${demoAssetId('strategy', 8)}`)
  await region(page, '运行失败').getByText('ZeroDivisionError').first().waitFor()
  await button(page, 'AI 修复').click()
  await page.getByText('已修复。').waitFor()
})
