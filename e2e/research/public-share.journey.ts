/*
 * Two journeys read shared results the way a visitor with only a link would. shareDemoRun supplies
 * the token that the share addresses are built from and, for the backtest, the function that
 * withdraws it later. The first test records the requests to the public interface from the start
 * and inspects their headers at the end, after paging, export and revocation have added theirs.
 * The second makes loading fail, clears the fault, retries, and then scrolls to a chart that is
 * drawn late.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { startJourney } from '../journey'
import { shareDemoRun } from '../steps/research'

test('a shared backtest is read without credentials: zoom, search, symbol, export, revocation', async () => {
  const { client, page } = await startJourney()
  const { token, revoke } = await shareDemoRun(client, 'strategy')
  const requests: Request[] = []
  // Has to be attached before the first page is opened, or early requests would be missing from
  // the check at the end.
  page.on('request', (request) => {
    if (request.url().includes('/yune/api/public/')) requests.push(request)
  })

  // Dropping the first character makes the token malformed. The page has to recognise this itself,
  // which the empty request list below confirms.
  await client.open(`/share/backtest/${token.slice(1)}`)
  await page.getByRole('heading', { name: '分享链接已失效' }).waitFor()
  expect(requests).toEqual([])
  await client.open(`/share/backtest/${token}`)
  await expect.poll(() => page.title()).toBe('宽基 ETF 趋势跟踪 · Yune')

  await page.locator('[data-pdf-chart-state="ready"]').waitFor()
  const start = page.getByRole('slider', { name: '净值曲线 可见范围起点' })
  // Each press moves the start by ten, so eight presses lead from 0 to 80.
  for (let step = 0; step < 8; step++) await start.press('PageUp')
  await expect.poll(() => start.getAttribute('aria-valuenow')).toBe('80')

  await page.getByRole('row', { name: '查看 510300.SH 的行情与成交' }).press('Enter')
  await page.getByRole('dialog').locator('canvas').first().waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '下一页' }).click()
  await page
    .getByRole('dialog')
    .getByText(/^2 \/ \d+$/)
    .waitFor()
  await page.keyboard.press('Escape')

  const trades = page.getByRole('region', { name: '交易时间线', exact: true })
  // Read before the search narrows the table, because the export is compared with the full number
  // of trades.
  const tradeCount = Number(await page.locator('[data-metric="trade_count"] dd').innerText())
  await trades.getByRole('searchbox').fill('510050')
  await expect.poll(() => trades.getByRole('cell', { name: '510050.SH' }).count()).toBe(5)
  await trades.getByRole('button', { name: '下载全部交易时间线' }).click()
  const downloads = join(client.home, 'Downloads')
  // Throws while the file does not exist yet, which expect.poll treats as a reason to try again.
  // trim removes the final line break, which would otherwise count as one more row.
  const exported = () =>
    readFileSync(join(downloads, '宽基 ETF 趋势跟踪-shared-backtest.csv'), 'utf8').trim().split('\r\n')
  // The export ignores the search: it holds all the trades plus one header line, so 40 trades
  // would give 41 lines.
  await expect.poll(exported).toHaveLength(tradeCount + 1)
  expect(readdirSync(downloads)).toHaveLength(1)

  await revoke()
  await trades.getByRole('button', { name: '下一页' }).click()
  await trades.getByText('分享链接已失效').waitFor()
  // Revocation stops further reading, but what the visitor has already loaded stays on the page.
  expect(await page.getByRole('row', { name: /^查看/ }).count()).toBeGreaterThan(0)

  for (const request of requests) {
    // allHeaders is needed here because headers() leaves out cookies. Absent headers are undefined
    // and get filtered out, so one that was sent shows up in the failure.
    const { authorization, cookie, referer } = await request.allHeaders()
    expect([authorization, cookie, referer].filter(Boolean)).toEqual([])
  }
  await client.open('/account-overview')
  // The robots tag belongs to the share page and must not linger on an ordinary one.
  await expect.poll(() => page.locator('meta[name="robots"]').count()).toBe(0)
})

test('a shared analysis loads after a retry, and draws its 3D chart under the content security policy', async () => {
  const { client, page } = await startJourney()
  const { token } = await shareDemoRun(client, 'factor')
  // The fault is set before the page opens and lasts until it is cleared, so an automatic second
  // attempt would not hide the error.
  await client.setFaults('site', [{ path: `/velkoApi/yune/api/public/factor-analyses/${token}`, status: 500 }])
  await client.open(`/share/factor/${token}`)
  await page.getByRole('heading', { name: '暂时无法加载因子分析结果' }).waitFor()
  await client.setFaults('site', [])
  await page.getByRole('button', { name: '重试' }).click()

  await page.locator('[data-pdf-chart-state="ready"]').first().waitFor()
  // The 3D chart is not created until the reader comes near it, so at the top of the page there is
  // none, even though another chart is ready.
  expect(await page.locator('[data-chart-3d]').count()).toBe(0)
  await page.getByText('以上为历史因子分析结果').scrollIntoViewIfNeeded()
  await page.locator('[data-pdf-chart-state="ready"] [data-chart-3d] canvas').first().waitFor({ timeout: 60_000 })
})
