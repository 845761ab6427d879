/*
 * Runs capital units through the live-trading page: the life of one unit from creation to
 * deletion, the figures, trades and log of another, the links from the account page, and responses
 * that cannot be read. Before each test a new journey starts with automatic signals off and the
 * market closed. The helpers look things up in that test's page, many of them within the selected
 * unit, and the recorded backend commands show how often a press was really sent.
 */
import { readFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import type { Locator, Page } from 'playwright-core'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { confirmDialog } from '../steps/controls'
import { cellsOf, selectedUnit, unitMetric } from '../steps/trading'

let client: JourneyClient
let page: Page
beforeEach(async () => {
  ;({ client, page } = await startJourney())
  await client.control('backend', 'world', { autoSignals: false, marketOpen: false })
})

const press = (name: string | RegExp, within: Page | Locator = page) =>
  within.getByRole('button', { name, exact: true }).click()
const tab = (name: string | RegExp) => page.getByRole('tab', { name }).click()
const see = (text: string | RegExp, within: Page | Locator = page) => within.getByText(text).first().waitFor()
const card = (name: string) => page.getByRole('article', { name })
const selected = () => selectedUnit(page)
const dialog = () => page.getByRole('dialog')
const row = (text: string) => selected().getByRole('row').filter({ hasText: text }).first()
/**
 * Turns '¥520,000.50' into 520000.5. A minus sign stays, and a dash for a missing figure gives
 * NaN, which is never greater than 0, so a poll for that goes on.
 */
const amountOf = (text: string) => Number(text.replace(/[¥,+%]/g, ''))

test('a unit is created, started, funded, made automatic, stopped, rebound and deleted', async () => {
  await press('策略运行')
  await card('沪铜趋势一号').waitFor()
  await press('＋ 新建资金单元')
  await page.getByRole('combobox', { name: '选择策略' }).click()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  expect(await page.getByRole('textbox', { name: '资金单元名称' }).inputValue()).toBe('沪铜双均线趋势')
  await page.getByRole('spinbutton').fill('99000000')
  await press('创建', dialog())
  await see('分配资金不能超过可填资金')
  await page.getByRole('spinbutton').fill('500000')
  await confirmDialog(page, '创建')
  await selected().getByRole('heading', { name: '沪铜双均线趋势' }).waitFor()

  // The second click of the pair must not start the unit again: one `/startTrade` is expected
  // below.
  await selected().getByRole('button', { name: '启动' }).dblclick()
  await see('策略已启动')
  await see('运行中', selected())

  await press('入金 / 出金')
  await page.keyboard.type('20,000.5')
  // Repeated `down` without `up` is a key held down. Its five Enters may book only one transfer:
  // 500,000 + 20,000.5 = 520,000.50.
  for (let repeat = 0; repeat < 5; repeat++) await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await see('¥520,000.50', card('沪铜双均线趋势'))
  expect(await client.commands('/startTrade')).toHaveLength(1)
  expect(await client.commands('/cashTransfer')).toHaveLength(1)

  // The browser engine would send the request again, and the backend would book it twice.
  await client.setFaults('backend', [{ path: '/api/v1/liveTrading/', method: 'POST', hangUp: true, afterwards: true }])
  await press('入金 / 出金')
  await page.keyboard.type('10000')
  await page.keyboard.press('Enter')
  await see('上一笔入金 10,000 元结果未知', dialog())
  await client.setFaults('backend', [])
  // The transfer was booked although its response was lost: 520,000.50 + 10,000.
  await see('¥530,000.50', card('沪铜双均线趋势'))
  await page.keyboard.press('Enter')
  await see('仍要再次入金？')
  // A second dialog lies over the first, and `last` takes the upper one. After both are cancelled,
  // no third transfer may have been sent.
  for (const _dialog of [2, 1]) await press('取消', dialog().last())
  expect(await client.commands('/cashTransfer')).toHaveLength(2)

  await press('全自动')
  await confirmDialog(page)
  await see('全自动', card('沪铜双均线趋势'))
  await press('切换策略')
  await see('运行中不能直接更换策略', dialog())
  await press('确认', dialog())
  await press('投研对话', dialog())
  await page.getByRole('combobox', { name: '选择策略' }).click()
  await page.getByRole('option', { name: /贵金属波动率择时 v2/ }).click()
  await see('已停止', selected())
  await confirmDialog(page, '确认切换')
  await see(/^贵金属波动率择时/, selected())

  await press('删除')
  await confirmDialog(page, '确认删除')
  await selected().getByRole('heading', { name: '沪铜趋势一号' }).waitFor()
  await press('停止', card('黑色系套利'))
  await confirmDialog(page)
  await see('已停止', card('黑色系套利'))
})

test('equity follows the quotes, a difference is supplemented, a contract closed and resumed, the log saved', async () => {
  await client.control('backend', 'world', { prices: { CU2603: 100_000 } })
  // Before the market opens, whenever the test runs: an earlier live point would hold back the next one for a minute.
  const nextMonday = new Date()
  // Counted from Wednesday (3) this adds five days, from Sunday (0, taken as 7) one and from
  // Monday seven, so the date is a Monday still to come.
  nextMonday.setUTCDate(nextMonday.getUTCDate() + 8 - (nextMonday.getUTCDay() || 7))
  // 00:00 UTC is 08:00 in Beijing. `setUTCHours` changes the date itself and returns its
  // milliseconds.
  await page.clock.setSystemTime(nextMonday.setUTCHours(0, 0))
  await press('策略运行')
  const equity = async () => amountOf(await unitMetric(page, '资金单元权益').innerText())
  await see('占用保证金')
  // Zero or NaN means the figure has not loaded, and must not become the value that later ones are
  // compared with.
  await expect.poll(equity, { timeout: 20_000 }).toBeGreaterThan(0)
  const before = await equity()
  // Six lots of five tonnes. The dashboard is held back, so only the quotes can move the figure.
  const heldBack = (read: string) => ({ path: `/api/v1/liveTrading/assetUnits/3001/${read}`, status: 500 })
  await client.setFaults('backend', [heldBack('dashboard'), heldBack('equityCurve')])
  await client.control('backend', 'world', { prices: { CU2603: 120_000 } })
  // 30 tonnes times a rise of 20,000 make 600,000.
  await expect.poll(equity, { timeout: 20_000 }).toBeCloseTo(before + 600_000)

  // In trading hours, as at 10:00 in Beijing, the curve gains a live point, which is now its highest.
  await page.clock.setSystemTime(nextMonday.setUTCHours(2, 0))
  const highest = async () => amountOf(await selected().locator('.axis.left span').first().innerText())
  // A precision of -1 accepts a difference below 5, which leaves room for a rounded axis label.
  await expect.poll(highest, { timeout: 20_000 }).toBeCloseTo(before + 600_000, -1)
  await client.control('backend', 'world', { prices: { CU2603: 100_000 } })

  const path = '/api/v1/liveTrading/assetUnits/3001/positionComparisons/supplement'
  await client.setFaults('backend', [{ path, hangUp: true, afterwards: true }])
  await tab('交易')
  await tab('信号与柜台持仓对账')
  await press('补差 · 开多 2 手', row('AL2603'))
  await press('确认', dialog())
  await see('补差提交结果未知，正在核对实际状态')
  await see('补差信号已提交')
  await dialog().waitFor({ state: 'detached' })
  // Finding out the unknown result must not send the order again.
  expect(await client.commands('/supplement')).toHaveLength(1)
  await press('忽略', row('需买入'))
  await confirmDialog(page)
  await see('已忽略这条历史信号的未完成差额')

  await tab('持仓明细')
  await see('5 手', row('AL2603'))
  await press('平仓', row('NI2603'))
  await see('NI2603 · 空仓', dialog())
  await page.getByRole('radio', { name: '平仓并暂停该合约自动执行' }).check()
  await dialog().getByRole('button', { name: '确认平仓并暂停' }).dblclick()
  await row('NI2603').waitFor({ state: 'detached' })
  // The array must match in length too, so the double click may send only one order, with the
  // pause chosen above.
  expect(await client.commands('/positions/close')).toMatchObject([
    { symbol: 'NI2603', positionSide: 'SHORT', quantity: 2, afterClose: 'PAUSE' },
  ])
  await tab('已暂停合约')
  await press('恢复执行', row('NI2603'))
  await see('已恢复', row('NI2603'))
  // The resumed row is still shown in the open tab; opening the tab anew must give an empty list.
  await tab('已暂停合约')
  await see('暂无已暂停合约')

  await tab('日志')
  await press('下单日志')
  const download = page.waitForEvent('download')
  await press('⇩ 下载日志')
  expect((await download).suggestedFilename()).toBe('live-trading-3001-logs.txt')
  expect(readFileSync(await (await download).path(), 'utf8')).toContain('ORDER')
  // An entry is copied as one line.
  await page.getByRole('log').selectText()
  // `.` stops at a line break, so an entry copied as two lines would not match.
  expect(await page.evaluate('String(getSelection())')).toMatch(/^(\[.+\]\tORDER\t.+(\n|$))+$/)
})

test("each of the account page's links opens its unit, and both pages show the same figures", async () => {
  const opens = (unitName: string) => selected().getByRole('heading', { name: unitName }).waitFor()
  await press('商品对冲账户')
  await press('查看运行中的资金单元')
  await opens('豆菜粕价差')
  await see('商品对冲账户', page.getByRole('combobox', { name: '期货账户' }))

  await press('账户管理')
  await press('主力账户')
  await tab('轧差汇总')
  await press('去处理', page.getByRole('row').filter({ hasText: 'RB2605' }))
  await press('定位', dialog().getByRole('row').filter({ hasText: '黑色系套利' }))
  await opens('黑色系套利')
  await see('已定位到轧差历史发生时的对账记录')
  await see('RB2605', selected().locator('tr[data-highlighted]'))
  await press('退出定位')
  // Leaving the located record keeps the unit and its tab in the address; the closing `$` allows
  // nothing more.
  await expect.poll(() => page.url()).toMatch(/\?assetUnitId=3002&activity=comparison$/)

  await press('账户管理')
  // Both tables are read before the row is clicked, which leaves the account page.
  const ledger = await cellsOf(page, '黑色系套利', '占用保证金')
  await tab('账户绩效')
  await press('资金单元绩效')
  const performance = await cellsOf(page, '黑色系套利', '历史胜率')
  await page.getByRole('row').filter({ hasText: '黑色系套利' }).click()
  await opens('黑色系套利')
  await see(`累计盈亏 ${ledger['累计盈亏']}`, selected())
  // The keys are the metric names of the unit's page, the values the account page's cells under
  // that page's own heads.
  const expected = {
    资金单元权益: ledger['权益'],
    占用保证金: ledger['占用保证金'],
    持仓盈亏: ledger['持仓盈亏'],
    当前净值: ledger['净值'],
    今日盈亏: performance['今日收益'],
    历史最大回撤: performance['历史最大回撤'],
    日夏普: performance['日夏普'],
    胜率: performance['历史胜率'],
  }
  for (const [label, text] of Object.entries(expected)) {
    // `soft` lets the loop go on after a mismatch, so one run names each figure that differs.
    // Numbers are compared, so a currency or percent sign on one side does not matter.
    expect.soft(amountOf(await unitMetric(page, label).innerText()), label).toBeCloseTo(amountOf(text), 4)
  }
})

test('malformed responses leave the page standing', async () => {
  await client.open('/live-trading?assetUnitId=3006')
  await selected().getByRole('heading', { name: '豆菜粕价差' }).waitFor()
  const data3007 = '/api/v1/liveTrading/assetUnits/3007/'
  // Figures that cannot be read are no empty unit.
  await client.setFaults('backend', [{ path: '/api/v1/liveTrading/assetUnits/3008/', status: 500 }])
  await press('查看', card('玉米淀粉套利'))
  await see(/— 个持仓品种$/, selected())
  // Read only after the dash has appeared, since `count` does not wait.
  expect(await selected().getByText(/^暂无/).count()).toBe(0)
  // The orders fail outright, hence the alert at the end; the unit's other reads succeed with a
  // null item, an object as symbol, no metrics and a number for the points.
  await client.setFaults('backend', [
    { path: `${data3007}orders`, status: 500 },
    { path: data3007, body: { code: 0, data: { items: [null, { symbol: {} }], accountMetrics: null, points: 3 } } },
  ])
  await press('油脂跨品种轮动')
  await see('暂无持仓分布数据')
  expect(await unitMetric(page, '资金单元权益').innerText()).toBe('—')
  await tab('交易')
  await tab('成交记录')
  await row('—').waitFor()
  await tab('委托明细')
  await selected().getByRole('alert').waitFor()
})
