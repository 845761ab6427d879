/*
 * Plays one long user story through the real windows of the client: install, log in, research a
 * strategy, trade it, read the results and quit. The steps share one client and one main page, and
 * each starts from the state that the step before it left, so they cannot be reordered or run
 * alone. Figures read in one step are handed on and expected again in later ones, which checks
 * that the parts of the client agree. Simulated services are steered along the way through
 * `client.control`.
 */
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import type { JourneyClient } from '../client'
import { launchClient } from '../harness'
import { button, chooseOption, closeDialog, confirmDialog, region, sendMessage } from '../steps/controls'
import { enterSmsCode, signOut } from '../steps/login'
import { applyCandidate, chargeIn, saveVersion, visit } from '../steps/research'
import { cellsOf, enterLimit, selectedUnit, unitMetric } from '../steps/trading'

/**
 * Used as the label of the workbench tab, as the heading of the shared page and within the option
 * chosen for the new unit, so it has to equal the name that the research answer gives its
 * strategy.
 */
const STRATEGY = '期货双均线择时'
const UNIT = '双均线一号'
/** The first contract in the strategy's code, ten tonnes a lot. */
const CONTRACT = 'RB2605'

/** A folder: with it, the story leaves a picture of each step there. */
const PICTURES = process.env.CORVANE_STORY_PICTURES
/**
 * Counts across all steps, so the files sort in the order of the story: `01-installed.png`,
 * `02-login.png` and so on.
 */
let pictureCount = 0

/**
 * Returns at once when no folder is set. A step must therefore never rely on the pause in here to
 * let the page settle.
 */
async function picture(page: Page, name: string): Promise<void> {
  if (!PICTURES) return
  // Charts animate on a canvas, where Playwright cannot see it.
  await page.waitForTimeout(1000)
  await page.screenshot({ path: join(PICTURES, `${String(++pictureCount).padStart(2, '0')}-${name}.png`) })
}

const tab = (page: Page, name: string) => page.getByRole('tab', { name }).click()
const totalReturn = (page: Page) => page.locator('[data-metric="total_return"] dd')

test('from the first install to the quit, one strategy goes from a question to a trade', async () => {
  const client = await launchClient()
  // Also quits the client when a step fails midway.
  onTestFinished(async () => void (await client.quit()))

  const page = await installAndLogIn(client)
  await askForStrategy(page)
  const tunedReturn = await tuneAndSave(client, page)
  await share(page, tunedReturn)
  await createAndStartUnit(client, page)
  await confirmSignal(client, page)
  const price = await hitRiskRule(client, page)
  await stopAll(page)
  // One lot of ten tonnes was bought at `price`, so a rise of 50 makes 50 × 10 × 1 = 500, the
  // profit expected next. The order for four lots was refused and adds nothing.
  await client.control('backend', 'world', { prices: { [CONTRACT]: price + 50 } })
  await readPerformance(page, '+500.00')
  await findCharges(page)
  await signOutAndQuit(client, page)

  // Checked last, so that a problem from any step, stopping the client included, fails the story.
  expect([...client.problems]).toEqual([])
}, 360_000)

async function installAndLogIn(client: JourneyClient): Promise<Page> {
  const download = await client.window('download')
  await button(download, '立即使用').waitFor()
  await picture(download, 'installed')
  await button(download, '立即使用').click()

  const login = await client.window('login')
  // The rest of the world keeps still, and the services hurry.
  await client.control('backend', 'world', { autoSignals: false, marketOpen: false })
  await client.control('site', 'research/corvane/chat', { speed: 20 })
  await client.control('site', 'research/corvane/lab', { stepMs: 30 })
  await enterSmsCode(login)
  await picture(login, 'login')
  await button(login, '登录').click()

  const page = await client.mainWindow()
  await button(page, '主力账户').waitFor()
  await picture(page, 'accounts')
  return page
}

async function askForStrategy(page: Page): Promise<void> {
  await button(page, '投资研究').click()
  await sendMessage(page, '写一个期货双均线策略并回测')
  const answer = page.locator('.conversation-timeline[data-status="completed"]')
  // Takes the percentage between 累计收益 and the comma. The locator waits for the completed answer,
  // and an answer without the figure throws here. The backtest tab then has to show the very same
  // string.
  const [, reported] = /累计收益 (\S+%)，/.exec(await answer.getByText('回测已完成。').innerText())!
  await button(page, '收起导航栏').click()
  await tab(page, STRATEGY)
  await tab(page, '策略回测')
  await expect.poll(() => totalReturn(page).innerText()).toBe(reported)
  await picture(page, 'backtest')
}

async function tuneAndSave(client: JourneyClient, page: Page): Promise<string> {
  await tab(page, '调优历史')
  // The page polls for the agent's jobs, so the tuning has to last until the next poll.
  await client.control('site', 'research/corvane/lab', { holdAt: 'simulation' })
  await button(page, '运行参数调优').click()
  await page.getByText('组合正在并发计算').waitFor()
  // Released only once the running state has been seen; otherwise the tuning could end before the
  // page shows it.
  await client.control('site', 'research/corvane/lab', { holdAt: null })
  await page.locator('.conversation-timeline[data-status="completed"]', { hasText: '调优已完成' }).waitFor()
  await page.getByText('6/6 组研究已结束').waitFor()
  await picture(page, 'tuning')

  const best = region(page, '参数组合').getByRole('row').filter({ hasText: '最佳' })
  const tunedReturn = await best.locator('[data-metric="totalReturn"]').innerText()
  const parameters = await applyCandidate(page, best)
  await tab(page, '参数设置')
  // The editor has to hold the candidate's parameters before the backtest starts, or the run would
  // test the old code.
  await expect.poll(() => page.getByRole('textbox', { name: '代码编辑器' }).innerText()).toMatch(parameters)
  await picture(page, 'tuned-code')

  await button(page, '运行回测').click()
  await page.getByText('8 个阶段全部完成').waitFor()
  // A backtest of the tuned code has to reproduce the return that the tuning listed for this
  // candidate.
  await expect.poll(() => totalReturn(page).innerText()).toBe(tunedReturn)
  await button(page, '展开导航栏').click()
  const listed = button(page, '打开策略库 期货双均线择时')
  // Seeing 0 versions first proves that the 1 below comes from this save.
  await listed.getByText('0 个版本').waitFor()
  await saveVersion(page, '调优后')
  await listed.getByText('1 个版本').waitFor()
  await button(page, '收起导航栏').click()
  await tab(page, '版本历史')
  await button(page, '回退至 V1：调优后').waitFor()
  await picture(page, 'version')
  return tunedReturn
}

async function share(page: Page, tunedReturn: string): Promise<void> {
  await tab(page, '策略回测')
  await button(page, '分享回测结果').click()
  // The link is read from its field, so the clipboard plays no part.
  const link = await page.getByRole('textbox', { name: '分享链接' }).inputValue()
  await picture(page, 'share')
  await closeDialog(page)

  const visitor = await visit(link)
  await visitor.getByRole('heading', { name: STRATEGY }).waitFor()
  // The visitor's page has to show the return of the tuned backtest, not that of the first one.
  expect(await totalReturn(visitor).innerText()).toBe(tunedReturn)
  await picture(visitor, 'shared-page')
  await visitor.close()
}

async function createAndStartUnit(client: JourneyClient, page: Page): Promise<void> {
  await button(page, '实盘交易').click()
  await button(page, '策略运行').click()
  // Waits for a unit that exists already, as a sign that the list has loaded.
  await page.getByRole('article', { name: '沪铜趋势一号' }).waitFor()
  await button(page, '＋ 新建资金单元').click()
  await button(page.getByRole('dialog'), '投研对话').click()
  // Names the version that `tuneAndSave` saved; a different version name there has to be changed
  // here too.
  await chooseOption(page, '选择策略', `${STRATEGY} v1 调优后`)
  await page.getByRole('textbox', { name: '资金单元名称' }).fill(UNIT)
  await page.getByRole('spinbutton').fill('500000')
  await picture(page, 'new-unit')
  await confirmDialog(page, '创建')
  const unit = selectedUnit(page)
  await unit.getByRole('heading', { name: UNIT }).waitFor()
  await unit.getByText(STRATEGY).waitFor()

  // No page of the client puts a research strategy under manual confirmation: that is set in the backend.
  const response = await fetch(`${client.services.backend}/api/v1/liveTrading/assetUnits`)
  const { items } = ((await response.json()) as { data: { items: Record<string, unknown>[] } }).data
  // The backend assigns the id, so the unit is looked up by its name. If it is not listed, the
  // destructuring throws.
  const { assetUnitId } = items.find(({ assetUnitName }) => assetUnitName === UNIT)!
  // Has to precede the start, so that the unit's first signal already waits for the confirmation
  // that `confirmSignal` gives.
  await client.control('backend', 'world', { units: [{ id: assetUnitId, tradeMode: 'confirm_required' }] })
  await button(unit, '启动').click()
  await unit.getByText('运行中').first().waitFor()
  await picture(page, 'started')
}

/** No menu entry leads there. */
async function openSignals(client: JourneyClient, page: Page): Promise<void> {
  await client.open('/signal-monitor')
  await chooseOption(page, '资产单元', UNIT)
  await page.getByText(`当前「${UNIT}」`).waitFor()
}

async function confirmSignal(client: JourneyClient, page: Page): Promise<void> {
  await openSignals(client, page)
  const confirm = button(page.getByRole('row').filter({ hasText: CONTRACT }), '确认下单 1 手')
  await confirm.waitFor()
  await picture(page, 'signal')
  await confirm.click()
  await page.getByText('信号已确认').waitFor()
  // The space before the 1 and the end after it rule out figures such as 11 or 10.
  await expect.poll(() => page.getByRole('group', { name: '已成交' }).innerText()).toMatch(/已成交\s+1$/)
}

/** Returns the contract's price, at which the first lot was bought. */
async function hitRiskRule(client: JourneyClient, page: Page): Promise<number> {
  await button(page, '风控管理').click()
  await button(page, '全局规则').click()
  await enterLimit(page, '单笔委托手数上限', '2', '全局规则已保存')
  await picture(page, 'rule')
  await closeDialog(page)

  await openSignals(client, page)
  await button(page, '+ 新增监控').click()
  // Reads the price while the position is exactly one lot, which also proves that the confirmed
  // order arrived.
  const [, price] = /当前价 ([\d,]+)/.exec(await page.getByText('当前多头持仓 1 手').innerText())!
  // With 5 lots entered and 1 held, the page offers an order for 5 − 1 = 4, which exceeds the
  // limit of 2 set above.
  await page.getByRole('spinbutton').fill('5')
  await confirmDialog(page, '添加监控项')
  await button(page, '确认下单 4 手').click()
  await page.getByText('未能报单：超过单笔委托手数上限 2 手').waitFor()
  await picture(page, 'intercepted')

  await button(page, '风控管理').click()
  const event = page.getByRole('row').filter({ hasText: UNIT })
  await event.getByText(`${CONTRACT} 买入开仓 4 手，超过单笔委托手数上限 2 手`).waitFor()
  // Turns a text such as "3,150" into 3150, so that the caller can calculate with it.
  return Number(price.replace(',', ''))
}

async function stopAll(page: Page): Promise<void> {
  // The 7 covers the story's own unit and those that the simulated world runs already, so a change
  // to that world changes this number and the one in the dialog.
  await button(page, '一键急停（7）').click()
  await page.getByRole('dialog').getByText('将立即急停 7 个运行中的策略').waitFor()
  await picture(page, 'stop-all')
  await confirmDialog(page)
  await button(page, '一键急停（0）').waitFor()
  await picture(page, 'stopped')
}

async function readPerformance(page: Page, profit: string): Promise<void> {
  await button(page, '账户管理').click()
  await tab(page, '账户绩效')
  await button(page, '资金单元绩效').click()
  // Compares only the named columns. The unit has to count as stopped and yet keep its profit,
  // because the emergency stop leaves the position open.
  expect(await cellsOf(page, UNIT, '历史胜率')).toMatchObject({ 工作流: STRATEGY, 今日收益: profit, 状态: '已停止' })
  await picture(page, 'performance')

  await page.getByRole('row').filter({ hasText: UNIT }).click()
  await selectedUnit(page).getByRole('heading', { name: UNIT }).waitFor()
  await expect.poll(() => unitMetric(page, '持仓盈亏').innerText()).toBe(profit)
  await picture(page, 'unit')
}

async function findCharges(page: Page): Promise<void> {
  await button(page, '投资研究').click()
  // The conversation comes back as it was left.
  await page.getByText('8 个阶段全部完成').waitFor()
  const tabs = page.getByRole('tablist', { name: '工作台标签' }).getByRole('tab')
  await expect.poll(() => tabs.count()).toBe(2)
  const cost = region(page, '本轮费用')
  // While the page settles, the button may move from under the pointer.
  const showCost = async () => {
    await button(page, '查看运行详情').last().hover()
    return cost.getByLabel('费用合计').isVisible()
  }
  await page.getByText('最佳候选是').waitFor()
  await expect.poll(showCost).toBe(true)
  const tuningTurn = await cost.getByLabel('费用合计').locator('dd').innerText()
  await picture(page, 'cost')
  expect(await tabs.first().getAttribute('aria-selected')).toBe('true')

  await button(page, '打开个人中心').click()
  const bills = region(page, '算力消耗记录').getByRole('button')
  // Relies on the list showing the newest bill first: the last turn of the conversation was the
  // tuning, whose cost was read above.
  const newestConversation = bills.filter({ hasText: '会话运行扣费' }).first()
  expect(chargeIn(await newestConversation.innerText())).toBe(tuningTurn)
  // The same six combinations that `tuneAndSave` saw finish have to be settled.
  await bills.filter({ hasText: '策略参数调优' }).first().getByText('6 / 6 组已结算').waitFor()
  await newestConversation.click()
  await page.getByRole('dialog', { name: '账单明细' }).getByText('第 2 轮模型调用').waitFor()
  await picture(page, 'bill')
  await closeDialog(page)
}

async function signOutAndQuit(client: JourneyClient, page: Page): Promise<void> {
  await button(page, '实盘交易').click()
  await button(page, '设置').click()
  await signOut(page)
  const login = await client.window('login')
  // Polled, because the other windows may take a moment to close after the login window appears.
  await expect.poll(() => client.routes()).toEqual(['login'])
  expect(await login.evaluate('localStorage.token')).toBeUndefined()
  await picture(login, 'signed-out')

  // The properties are evaluated in order: the client stops first, and only then is the backend
  // asked whether it still responds.
  expect({ stop: await client.stop(), backendResponds: await client.backendResponds() }).toEqual({
    stop: 0,
    backendResponds: false,
  })
}
