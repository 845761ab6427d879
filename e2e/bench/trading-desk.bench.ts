/*
 * Measures how much the trading pages redraw when nothing new has arrived, along with the script
 * time of a pointer move over the equity curve. One client goes through the account performance
 * views, the signal monitor and the account partition in turn, so each step relies on the page
 * that the steps before it have opened. For most polls the current response is captured and
 * replayed first, so that any DOM change counted afterwards comes from the page and not from new
 * data.
 */
import type { Page } from 'playwright-core'
import { countMutations, mainThreadCost, report, withClient } from './toolkit'

const MOVES = 200
const REVIEW = '/api/v1/performanceReview/realAccounts/1'
const MONDAY_MORNING = new Date('2026-01-05T10:00+08:00')

/**
 * Counts GET responses one after another, then gives the page 200 ms to apply the last one before
 * the caller stops watching.
 */
async function responses(page: Page, path: string, count: number): Promise<void> {
  for (let seen = 0; seen < count; seen++) {
    await page.waitForResponse((response) => response.url().includes(path) && response.request().method() === 'GET')
  }
  await page.evaluate('new Promise((resolve) => setTimeout(resolve, 200))')
}

await withClient({ loggedIn: true }, async (client) => {
  const page = await client.mainWindow()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const chart = page.getByRole('img', { name: '动态权益曲线' })

  /** Replays the next response for good: the simulator's own carry the time of day. */
  async function freeze(path: string): Promise<void> {
    const response = await page.waitForResponse(
      (each) => each.url().includes(path) && each.request().method() === 'GET',
    )
    // The array keeps the entries of earlier calls because setFaults replaces the whole list of a
    // service.
    faults.push({ path, body: await response.json() })
    await client.setFaults('backend', faults)
  }
  const faults: { path: string; body: unknown }[] = []

  // One replayed response passes uncounted, since the change from live to frozen data may itself
  // alter the DOM. The first path alone sets the length of the count.
  async function reportPolls(label: string, selector: string, paths: string[], polls = 3): Promise<void> {
    await Promise.all(paths.map(freeze))
    await responses(page, paths[0]!, 1)
    const changes = await countMutations(page, selector, () => responses(page, paths[0]!, polls))
    report(`DOM changes of an unchanged poll: ${label}`, changes, '', { atMost: 0 })
  }

  async function sweep(): Promise<void> {
    await chart.scrollIntoViewIfNeeded()
    const { x, y, width, height } = (await chart.boundingBox())!
    // This first move enters one pixel inside the left edge; the next one is split into 200 steps
    // across the chart. The tooltip then shows that the chart did react.
    await page.mouse.move(x + 1, y + height / 2)
    await page.mouse.move(x + width - 1, y + height / 2, { steps: MOVES })
    await page.getByRole('tooltip').waitFor()
  }

  await client.control('backend', 'world', { autoSignals: false, marketOpen: false, curvePoints: 5000 })
  // The figures are polled only during trading hours.
  await page.clock.setFixedTime(MONDAY_MORNING)
  await page.getByRole('tab', { name: '账户绩效' }).click()
  // A path such as "M0,1L2,3L4,5" splits at "L" into three parts, one for each point. A missing
  // attribute gives one part and misses the limit of 5000.
  const line = (await chart.locator('path.main').getAttribute('d')) ?? ''
  report('Points of the equity curve', line.split('L').length, '', { atLeast: 5000 })
  report(
    `Changes of its paths during ${MOVES} pointer moves`,
    await countMutations(page, '.line-chart svg', sweep),
    '',
    {
      atMost: 0,
    },
  )
  report('Script time of one pointer move', (await mainThreadCost(page, sweep)).scriptMs / MOVES, 'ms')
  // Takes the pointer off the chart, so that its hover state does not carry over into the poll
  // counts.
  await page.mouse.move(0, 0)

  await reportPolls('performance summary', '.performance', [`${REVIEW}/realtimeMetrics`, `${REVIEW}/chartAnalysis`])
  await press('资金单元绩效')
  await reportPolls('capital units', '.performance', [`${REVIEW}/realtimeMetrics`])
  await press('图表分析')
  await reportPolls('charts', '.performance', [`${REVIEW}/stageSummary`])
  await press('交易复盘')
  await reportPolls('trades', '.performance', [`${REVIEW}/tradeReviews`])

  await client.open('/signal-monitor')
  await page.getByRole('combobox').click()
  await page.getByRole('option', { name: '贵金属对冲' }).click()
  await page
    .getByRole('button', { name: /确认下单/ })
    .first()
    .waitFor()
  const changes = await countMutations(page, 'main', () => responses(page, '/signalMonitor/pending', 1))
  report('DOM changes of an unchanged poll: pending signals', changes, '', { atMost: 0 })

  await client.open('/account-partition')
  await page.getByRole('cell', { name: '沪铜趋势一号' }).waitFor()
  await reportPolls('partition by account', 'main', ['/api/v1/accountingViews/realAccounts/1/partitionOverview'], 1)
  await page.getByRole('tab', { name: '按产品' }).click()
  await reportPolls('partition by product', 'main', ['/api/v1/accountingViews/realAccounts/1/productOverview'], 1)
})
