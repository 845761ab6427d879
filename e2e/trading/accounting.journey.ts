/*
 * Checks the accounting side of the account pages: netting differences, the exported performance
 * report, and the handling of a reconciliation issue with a review of one unit. Each test starts a
 * journey of its own, then works through steps that build on the state the earlier ones left.
 * Faults set on the backend produce lost, refused or odd responses; one without `times` lasts
 * until another list is set.
 */
import { expect, test } from 'vitest'
import type { Page } from 'playwright-core'
import { startJourney } from '../journey'
import { button } from '../steps/controls'

const tab = (page: Page, name: string) => page.getByRole('tab', { name }).click()

test('one netting difference is repaired and another ignored; both move to the history', async () => {
  const { client, page } = await startJourney()
  await client.control('backend', 'world', { autoSignals: false })
  const dialog = page.getByRole('dialog')
  const batch = (symbol: string) => page.getByRole('row').filter({ hasText: symbol })
  await tab(page, '轧差汇总')

  await button(batch('CU2603'), '去处理').click()
  await tab(page, '计算过程')
  await dialog.getByText('买入 1 手').waitFor()
  // The repair is carried out but its response is lost: the batch itself tells.
  await client.setFaults('backend', [
    { path: '/api/v1/accountingViews', method: 'POST', hangUp: true, afterwards: true },
  ])
  await button(dialog, '补差').click()
  await page.getByText('补差结果未知，正在核对实际状态').waitFor()
  await page.getByText('补差请求已提交').waitFor()
  // Only a batch that is gone shows that the repair took effect, as its response never came.
  await batch('CU2603').waitFor({ state: 'detached' })
  await client.setFaults('backend', [])

  await button(batch('RB2605'), '去处理').click()
  await button(dialog, '忽略').click()
  await page.getByText('暂无轧差数据').waitFor()
  await button(page, '轧差历史').click()
  await dialog
    .getByRole('row')
    .filter({ hasText: /RB2605.*已忽略/ })
    .first()
    .waitFor()
  await page.keyboard.press('Escape')

  await client.control('backend', 'differences', { assetUnitId: 3001, symbol: 'ZN2603' })
  // The window event tells the page that the summary changed; the new difference must then appear
  // without a reload.
  await page.evaluate(
    "dispatchEvent(new CustomEvent('velko:netting-summary-changed', { detail: { realAccountId: 1 } }))",
  )
  await batch('ZN2603').waitFor()

  const coordination = page.getByRole('switch', { name: '关闭跨资金单元轧差' })
  await coordination.click()
  await dialog.getByText('不能重新开启').waitFor()
  await button(dialog, '取消').click()
  expect(await coordination.isChecked()).toBe(true)
  await coordination.click()
  await button(dialog, '确认关闭').click()
  // Once off, the switch bears another name, which the first locator would not find.
  const turnedOff = page.getByRole('switch', { name: '跨资金单元轧差已关闭，不能重新开启' })
  expect({ isChecked: await turnedOff.isChecked(), isEnabled: await turnedOff.isEnabled() }).toEqual({
    isChecked: false,
    isEnabled: false,
  })

  await tab(page, '防自成交')
  await button(page, '第 2 页').click()
  // At ten entries a page, page two of 14 entries begins with 11 and holds four.
  await page.getByText('共 14 条 · 当前 11-14').waitFor()

  await tab(page, '轧差汇总')
  await button(batch('ZN2603'), '去处理').click()
  await button(dialog, '定位').first().click()
  await expect.poll(() => page.url()).toMatch(/live-trading/)
})

/** The capital units in the exported report's last table. */
async function unitsTradedIn(report: Page): Promise<string[]> {
  // `allInnerTexts` does not wait, so a first cell must be there before the names are read. A unit
  // with several rows counts once.
  await report.getByRole('table').last().getByRole('cell').first().waitFor()
  const names = await report.locator('table:last-of-type td:first-child').allInnerTexts()
  await report.close()
  return [...new Set(names)]
}

test('the report opens in a window of its own, runs no script and prints; a refusal is a message', async () => {
  const { client, page } = await startJourney()
  const path = '/api/v1/performanceReview/realAccounts/1/report'
  async function exportReport() {
    // The wait for the popup begins before the click, or a window that opens quickly could be
    // missed.
    const [report] = await Promise.all([page.waitForEvent('popup'), button(page, '⇩ 导出报告').click()])
    return report
  }
  await tab(page, '账户绩效')
  await button(page, '1M').click()
  await page.getByText('动态权益曲线 · 1M 区间').waitFor()

  const report = await exportReport()
  await report.getByRole('cell', { name: '沪铜趋势一号' }).first().waitFor()
  expect(await report.title()).toBe('账户绩效报告_88120037')
  // `void` keeps the function from being the result: Playwright calls a function that a string
  // evaluates to, and the title would change before the button is pressed.
  await report.evaluate('void (window.print = () => (document.title = "printed"))')
  await button(report, '打印 / 另存为 PDF').click()
  expect(await report.title()).toBe('printed')
  await report.emulateMedia({ media: 'print' })
  expect(await report.getByRole('button').isVisible()).toBe(false)
  await report.close()

  // A search applies only to the report that is exported beside it.
  await button(page, '交易复盘').click()
  await page.getByPlaceholder('搜索资金单元/合约...').fill('黑色系')
  // The search finds one unit, so the review's report names 1 and the overview's names 5.
  for (const [view, unitCount] of [
    ['交易复盘', 1],
    ['概要', 5],
  ] as const) {
    await button(page, view).click()
    const { length } = await unitsTradedIn(await exportReport())
    expect({ view, length }).toEqual({ view, length: unitCount })
  }

  const body = `<head><style>td { color: red }</style><meta http-equiv="refresh" content="0;url=https://foreign.test"></head>
    <script>window.ran = true</script><table><td onclick="window.ran = true"><a href="/">单元格</a></table>
    <img src="data:image/gif;base64,R0lGODlhAQABAAAAACw=" onerror="window.ran = true">`
  await client.setFaults('backend', [{ path, body }])
  const hostile = await exportReport()
  await hostile.getByRole('cell').click()
  // The style and the image survive, hence one image and a red cell; the script, the handlers, the
  // link and the refresh are gone, `ran` was never set, and the window reaches neither
  // `desktopApi` nor an opener.
  expect(
    await hostile.evaluate(`[typeof ran, typeof desktopApi, opener, document.images.length,
      document.querySelectorAll('script, meta, a, [onclick], [onerror]').length, getComputedStyle(document.querySelector('td')).color]`),
  ).toEqual(['undefined', 'undefined', null, 1, 0, 'rgb(255, 0, 0)'])
  await hostile.close()
  // The browser logs each inline handler as a violation as soon as the sanitiser parses it.
  for (const problem of client.problems) if (problem.includes('inline event handler')) client.problems.delete(problem)

  // The first two refusals bring their own message; the response without content gets the page's
  // general text.
  for (const [fault, message] of [
    [{ body: { code: 1, message: '账号尚无成交' } }, '账号尚无成交'],
    [{ status: 500, body: { message: '报告服务繁忙' } }, '报告服务繁忙'],
    [{ body: '' }, '暂无可导出的账户绩效数据'],
  ] as const) {
    await client.setFaults('backend', [{ path, ...fault }])
    await button(page, '⇩ 导出报告').click()
    await page.getByText(message).waitFor()
    // A refused export must leave no blank window behind; polling allows for the time it takes to
    // close.
    await expect
      .poll(
        () =>
          page
            .context()
            .pages()
            .filter((other) => other.url() === 'about:blank').length,
      )
      .toBe(0)
  }
})

test('a reconciliation issue is verified and resolved; the review drills down to one unit', async () => {
  const { client, page } = await startJourney({ route: '/account-partition' })
  const dialog = page.getByRole('dialog')
  const issue = page.getByRole('article').filter({ hasText: '#71' })
  await tab(page, '柜台对账')
  await button(issue, '确认').click()
  await dialog.getByRole('textbox').fill('已联系期货公司')
  // One failure only: the dialog stays open with its text, and a second press of the same button
  // succeeds.
  await client.setFaults('backend', [{ path: '/api/v1/accountingViews', method: 'POST', body: { code: 1 }, times: 1 }])
  await button(dialog, '确定').click()
  await page.getByText('异常 #71：更新对账异常失败').waitFor()
  await button(dialog, '确定').click()
  await issue.getByText('已联系期货公司').waitFor()
  expect(await issue.getByRole('button').allInnerTexts()).toEqual(['关闭'])

  await button(issue, '关闭').click()
  await button(dialog, '确定').click()
  await page.getByText('对账一致').waitFor()
  // `count` does not wait, so the text above must have appeared first.
  expect(await issue.count()).toBe(0)

  await client.open('/performance-review')
  await page.getByRole('row').filter({ hasText: '黑色系套利' }).dblclick()
  await button(page, '按品种').waitFor()
  await tab(page, '交易复盘')
  // A unit's name may fill several rows; the set reduces them to the distinct names, and polling
  // waits for the view to settle.
  const unitNames = async () => new Set(await page.locator('tbody td:first-child').allInnerTexts())
  await expect.poll(unitNames).toEqual(new Set(['黑色系套利']))
})
