/*
 * Drives one logged-in client through the strategy pages in a fixed sequence. It first checks
 * which heavy libraries have been fetched at each moment, with a list of needed ones that grows as
 * the backtest, its poster and its PDF export are opened. On the way it measures a zoom step, then
 * opens runs again and again and compares the live objects before and after. The last part holds a
 * new backtest at a late stage and counts canvas clears while the remaining updates arrive.
 */
import { readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { demoAssetId } from '@/simulator/research/assets/ids'
import { dist } from '@/tools/build-info.js'
import { liveObjects, mainThreadCost, median, report, withClient } from './toolkit'

/** Text that occurs in each library's code and in none of ours. */
const LIBRARIES = {
  ECharts: '_echarts_instance_',
  'the 3D extension': 'viewGL',
  'html-to-image': 'externalResourcesRequired',
  jsPDF: '%%EOF',
}
/**
 * Even, so that the loop ends on position 0, the run that was also open when the first figures
 * were taken.
 */
const OPENED_RUNS = 50

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const chartDrawn = (page: Page) => page.locator('[data-pdf-chart-state="ready"]').first().waitFor()

async function reportEarlyLibraries(page: Page, moment: string, needed: (keyof typeof LIBRARIES)[]): Promise<void> {
  // Leaves a second for requests that start after the page looks complete.
  await sleep(1000)
  const urls = await page.evaluate<string[]>(`performance.getEntriesByType('resource').map(({ name }) => name)`)
  // The files are read from the build folder, not fetched, so the check itself adds no resource
  // entries.
  const code = urls
    .filter((url) => /\/assets\/[^/]+\.js$/.test(url))
    .map((url) => readFileSync(join(dist, 'renderer/assets', basename(url)), 'utf8'))
    .join()
  // The test works both ways. With only ECharts needed, a loaded 3D extension gives true against
  // false and is listed, and so is an absent ECharts.
  const wrong = Object.entries(LIBRARIES).filter(
    ([name, mark]) => code.includes(mark) !== (needed as string[]).includes(name),
  )
  report(`Libraries loaded too early or missing: ${moment}`, wrong.length, wrong.map(([name]) => name).join(), {
    atMost: 0,
  })
}

/** Counts the repaints of every chart canvas during the action. */
async function chartRepaints(page: Page, action: () => Promise<unknown>): Promise<number> {
  // Patching the prototype also reaches contexts that already exist. The block keeps its constants
  // out of the global scope, and stopCounting restores the method before it gives the count.
  await page.evaluate(`{
    const prototype = CanvasRenderingContext2D.prototype
    const clearRect = prototype.clearRect
    let count = 0
    prototype.clearRect = function (...box) { count++; clearRect.apply(this, box) }
    window.stopCounting = () => ((prototype.clearRect = clearRect), count)
  }`)
  await action()
  return page.evaluate('stopCounting()')
}

async function pickRun(page: Page, position: number): Promise<void> {
  await page.getByRole('combobox', { name: '选择回测历史' }).click()
  // Waiting starts before the click, or a quick response could be missed. The chart alone proves
  // little, since the one already on the page may still be marked ready.
  const pageRead = page.waitForResponse(/\/chart\?/)
  await page.getByRole('option').nth(position).click()
  await pageRead
  await chartDrawn(page)
}

async function reportTuningZoom(page: Page): Promise<void> {
  await page.getByRole('tab', { name: '调优历史' }).click()
  const handle = page.getByRole('slider', { name: '选组累计收益对比 可见范围起点' })
  // A trial click waits until the slider can be used but does not move it.
  await handle.click({ trial: true })
  await handle.focus()
  const steps = []
  for (let step = 0; step < 15; step++) {
    steps.push((await mainThreadCost(page, () => page.keyboard.press('ArrowRight').then(() => sleep(200)))).totalMs)
  }
  // Converts milliseconds to frames of 16.7 ms: a median of 25 ms reads as 1.5, and the budget of
  // 2 allows 33.3 ms.
  report('A zoom step of six tuning curves', median(steps) / (1000 / 60), 'frames', { atMost: 2 })
  await page.getByRole('tab', { name: '策略回测' }).click()
}

await withClient({ loggedIn: true }, async (client) => {
  const setLab = (settings: object) => client.control('site', 'research/corvane/lab', settings)
  const page = await client.mainWindow()
  // On a busy machine the report takes longer than the default.
  page.setDefaultTimeout(180_000)
  await page.evaluate('performance.setResourceTimingBufferSize(5000)')
  await client.open(`/strategies/${demoAssetId('strategy', 9)}`)
  await page.getByText('还没有策略回测结果').waitFor()
  await reportEarlyLibraries(page, 'no run', [])

  await client.open(`/strategies/${demoAssetId('strategy', 1)}`)
  await chartDrawn(page)
  await reportEarlyLibraries(page, 'a backtest', ['ECharts'])
  await reportTuningZoom(page)
  await button(page, '分享回测结果').click()
  // Waits until the download is possible without starting it, so the next check sees the poster
  // before it is saved.
  await button(page, '下载图片').click({ trial: true })
  await reportEarlyLibraries(page, 'its poster', ['ECharts'])
  await button(page, '下载图片').click()
  await button(page, '已下载图片').waitFor()
  await reportEarlyLibraries(page, 'the saved poster', ['ECharts', 'html-to-image'])
  await page.keyboard.press('Escape')
  await button(page, '导出 PDF').click()
  await button(page, '导出 PDF').click({ trial: true })
  await reportEarlyLibraries(page, 'the report', ['ECharts', 'html-to-image', 'jsPDF'])

  // Opens both runs once before the first reading, so that what a first opening keeps is not taken
  // for growth.
  for (const position of [1, 0]) await pickRun(page, position)
  const before = await liveObjects(page)
  // Alternates positions 1, 0, 1 and so on, so each pick changes the run.
  for (let opened = 1; opened <= OPENED_RUNS; opened++) await pickRun(page, opened % 2)
  await sleep(1000)
  const after = await liveObjects(page)
  report(`Nodes after ${OPENED_RUNS} runs, against before`, after.nodes / before.nodes, '×', { atMost: 1.05 })
  report(`Listeners after ${OPENED_RUNS} runs, against before`, after.listeners / before.listeners, '×', {
    atMost: 1.05,
  })
  // A chart that was not disposed keeps its canvas, so the nodes would show it too.
  report('Chart instances', await page.locator('[_echarts_instance_]').count(), '', { atMost: 1 })
  report(`Heap growth per run`, (after.heapKiB - before.heapKiB) / OPENED_RUNS, 'KiB')

  // From the summary stage on, the curve is complete and only progress, versions and status change.
  await setLab({ holdAt: 'summary', stepMs: 50 })
  await button(page, '运行回测').click()
  await page.getByText('汇总指标与交易记录 ·').waitFor()
  // Moves the pointer to the corner, where it does not hover over a chart during the count.
  await page.mouse.move(0, 0)
  await sleep(3000)
  const repaints = await chartRepaints(page, async () => {
    // Released inside the counted action, so the first patch after the hold is counted too.
    await setLab({ holdAt: null })
    await page.getByText('8 个阶段全部完成').waitFor()
    await sleep(2000)
  })
  report('Chart repaints from live patches that leave the curve unchanged', repaints, '', { atMost: 0 })
})
