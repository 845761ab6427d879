/*
 * Exercises the strategy page with a running strategy and with the agent. The first test reads
 * figures, tables and the log, resizes panes, exports the log and edits the strategy once it is
 * stopped. The second chats with the agent through stopped, cut off and failed replies, and later
 * compares the history with what was asked. Both use the client and page set up before each test,
 * where the page is the strategy page and not the one the journey starts with.
 */
import { readFileSync } from 'node:fs'
import type { Locator, Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { setViewport } from '../page'
import { AGENT_STRATEGY, askAgent, dragHandle, openStrategyPage, selectStrategy } from '../steps/strategy-page'

let client: JourneyClient
let page: Page
beforeEach(async () => {
  ;({ client } = await startJourney())
  page = await openStrategyPage(client)
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const shows = (text: string | RegExp) => page.getByText(text).first().waitFor()
const region = (name: string) => page.getByRole('region', { name, exact: true })
/**
 * The box is null for an element that is not visible, so callers measure only what is on screen.
 */
const sizeOf = async (box: Locator) => (await box.boundingBox())!

test('a running strategy shows its figures and tables; its log is searched and exported; stopped, it is edited', async () => {
  // Enough trades and log lines to go beyond what the page loads at first.
  await client.control('backend', 'trades', { assetUnitId: 3001, count: 250 })
  await client.control('backend', 'logs', { assetUnitId: 3001, count: 1100, message: '心跳' })
  const table = '<table><tr><td>合约</td><td>手数</td></tr><tr><td>IF2506</td><td>2</td></tr></table>'
  await client.control('backend', 'logs', { assetUnitId: 3001, message: table, html: true })
  await selectStrategy(page, '沪铜趋势一号')
  await shows(/总权益\s*¥[\d,]+\.\d\d/)
  await page.getByRole('img', { name: '收益图表' }).locator('canvas').waitFor()
  await page.getByRole('cell', { name: 'CU2603' }).first().waitFor()

  await page.getByRole('tab', { name: '成交记录' }).click()
  await shows(/共 [3-9]\d\d 条/)
  await page.getByRole('combobox', { name: '订单来源' }).click()
  await page.getByRole('option', { name: '非平台订单' }).click()
  await region('实盘明细').getByText('暂无数据').waitFor()
  await dragHandle(page, '调整合约列宽', { x: -80 })
  const heads = page.getByRole('columnheader')
  // 130 less the 80 dragged is 50, a ratio of about 0.385. One digit of precision accepts a
  // deviation below 0.05.
  expect((await sizeOf(heads.nth(2))).width / (await sizeOf(heads.nth(0))).width).toBeCloseTo(50 / 130, 1)
  // Both drags go further than the layout allows: the table stops at a height of 120, the chart at
  // 80.
  await dragHandle(page, '调整图表高度', { y: 220 })
  expect((await sizeOf(region('实盘明细'))).height).toBe(120)
  await dragHandle(page, '调整图表高度', { y: -500 })
  expect((await sizeOf(page.getByRole('img', { name: '收益图表' }))).height).toBe(80)

  await page.getByRole('tab', { name: '日志' }).click()
  const lines = region('日志').locator('.log-line')
  // Wheel events go to what is under the pointer, so it has to be over the log first.
  await region('日志').hover()
  await page.mouse.wheel(0, 5000)
  await expect.poll(() => lines.count()).toBeGreaterThanOrEqual(40)
  // The blanks around the term must not keep it from matching the one line that contains it.
  await page.getByLabel('搜索日志内容').fill(' IF2506 ')
  await page.keyboard.press('Enter')
  await expect.poll(() => lines.count()).toBe(1)

  await button('下载日志').click()
  // The download is awaited from before the click, so the event cannot be missed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('menuitem', { name: '近三天' }).click(),
  ])
  // The export ignores the search: one line is shown, but over a thousand are written.
  await shows(/已导出 1\d{3} 条日志/)
  expect(download.suggestedFilename()).toMatch(/^沪铜双均线趋势_日志_近三天_\d{8}_\d{6}\.txt$/)
  // The HTML table becomes aligned text. A Chinese character counts as two columns: 合约 takes four
  // and IF2506 six, so four blanks follow the first and two the second.
  expect(readFileSync(await download.path(), 'utf8')).toContain('\r\n合约    手数\r\n------  ----\r\nIF2506  2')

  await button('编辑').click()
  await shows('请先停止实盘运行，再进行编辑操作!')
  // Start takes the place of stop, and the second click must not start the strategy again.
  await button('停止').dblclick()
  await button('启动').waitFor()
  await button('编辑').click()
  await page.getByRole('dialog').getByLabel('实盘名称').fill('沪铜趋势二号')
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /保存|确认|修改/ })
    .click()
  await page.getByTitle('实盘名称: 沪铜趋势二号').waitFor()

  expect(await button('回补数据').count()).toBe(0)
  await selectStrategy(page, '能化期限结构')
  // The delay keeps the command pending while the double click and Enter arrive, and just one
  // command may have been sent in the end.
  await client.setFaults('backend', [{ path: '/api/v1/factor/fill', delayMs: 1000 }])
  await button('回补数据').dblclick()
  await button('回补数据').press('Enter')
  await shows('因子数据回补任务已提交')
  expect(await client.commands('/factor/fill')).toHaveLength(1)
})

test('the agent replies in a linked flow, survives failures, and its history comes back', async () => {
  await selectStrategy(page, AGENT_STRATEGY)
  const chat = region('对话')
  const answers = chat.getByText('分析结果')
  // Five answers are stored at the start. The test sends five more messages, and the last check
  // expects ten.
  await expect.poll(() => answers.count()).toBe(5)
  // The poll would replace a streamed turn by its stored form in the middle of a step.
  await client.setFaults('backend', [{ path: '/api/v1/strategies/chats', status: 500 }])

  await askAgent(page, '挂起')
  const box = page.getByRole('complementary', { name: '执行详情' })
  await box.getByText('在途委托').waitFor()
  // The reply runs on while another strategy is shown.
  await selectStrategy(page, '沪铜趋势一号')
  // The details belong to the agent's strategy, so they go with it and have to return when it is
  // selected again.
  await box.waitFor({ state: 'detached' })
  await selectStrategy(page, AGENT_STRATEGY)
  await box.getByText('在途委托').waitFor()
  await button('暂停').click()
  await shows('已手动停止')
  await box.getByRole('button', { name: '收起执行流' }).click()
  await chat.getByText('行情研究').click()
  await box.locator('.selected .hljs').waitFor()
  // A click outside the flow has to clear the selected step.
  await page.getByText('内容由AI生成').click()
  expect(await page.locator('.flow-slice.selected').count()).toBe(0)

  await askAgent(page, '请调仓 /media/charts/spread.png')
  await chat.getByText('展开剩余 2 笔').click()
  await chat.locator('.analysis-decisions-table-hidden-row').last().waitFor()
  // A broken image has a natural width of zero, so this proves that the picture was really loaded.
  await expect
    .poll(() => chat.getByAltText('/media/charts/spread.png').evaluate((image) => Reflect.get(image, 'naturalWidth')))
    .toBeGreaterThan(0)

  await askAgent(page, '断线')
  await shows('消息可能已被执行')
  // The agent receives this message before the connection drops. The page cannot know that and
  // gives the same warning a second time.
  await client.setFaults('agent', [{ path: '/api/', method: 'POST', afterwards: true, hangUp: true, times: 1 }])
  await askAgent(page, '平掉白银空头')
  await expect.poll(() => chat.getByText('消息可能已被执行').count()).toBe(2)
  await askAgent(page, '报错')
  await shows('模型服务暂时不可用')

  const panel = region('助手')
  const panelWidth = async () => (await sizeOf(panel)).width
  // Expects the smallest viewport and returns to it. The enlarged one squeezes the panel, and a
  // click on the divider meanwhile must not replace the chosen width by the squeezed one.
  async function shrinkWindowForMoment() {
    const chosen = await panelWidth()
    await setViewport(page, 'enlarged')
    await expect.poll(panelWidth).toBeLessThan(chosen)
    // A click on the divider that slips along it.
    await dragHandle(page, '调整助手宽度', { y: 5 })
    await setViewport(page, 'smallest')
    await expect.poll(panelWidth).toBe(chosen)
  }
  await setViewport(page, 'smallest')
  const half = await panelWidth()
  // This drag would leave a width of 20, but the panel stops at 239. The next one pulls twice the
  // starting width the other way.
  await dragHandle(page, '调整助手宽度', { x: half - 20 })
  expect(await panelWidth()).toBe(239)
  await dragHandle(page, '调整助手宽度', { x: -2 * half })
  await shrinkWindowForMoment()
  await button('展开').click()
  // Expanding brings the panel back to the width it had before the drags.
  expect(await panelWidth()).toBe(half)
  await dragHandle(page, '调整助手宽度', { x: -200 })
  await shrinkWindowForMoment()

  await page.getByLabel('向助手提问').fill('未发送的问题')
  await selectStrategy(page, '沪铜趋势一号')
  await panel.waitFor({ state: 'detached' })
  for (const route of ['/risk-alerts', '/firmoffer-list']) await client.open(route)
  await selectStrategy(page, AGENT_STRATEGY)
  // The draft has outlived the removal of the panel and visits to two other pages.
  expect(await page.getByLabel('向助手提问').inputValue()).toBe('未发送的问题')

  // The chat poll has to work again before the reload, because the history is now read from the
  // backend.
  await client.setFaults('backend', [])
  await page.reload()
  await selectStrategy(page, AGENT_STRATEGY)
  await chat.getByText('请调仓').waitFor()
  await chat.hover()
  await page.mouse.wheel(0, -20_000)
  await chat.getByText('平掉白银空头').waitFor()
  // The stopped reply is stored, too, and the message whose reply was lost has been sent once.
  await expect.poll(() => answers.count()).toBe(10)
})
