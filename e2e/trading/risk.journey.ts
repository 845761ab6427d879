/*
 * Covers the risk page and the signal monitor: typing limits and switching rules, unsaved input,
 * the emergency stop, and the confirmation of signals. Limits are checked in the field, in the
 * commands the client sent and in their effect on a later order. Injected faults refuse, delay or
 * fail single requests, to show what the page keeps and whether it stays usable. Later steps rely
 * on limits stored by earlier ones in the same test.
 */
import { expect, test } from 'vitest'
import type { Page } from 'playwright-core'
import { startJourney } from '../journey'
import { setWindowFocus } from '../page'
import { button, chooseOption, closeDialog } from '../steps/controls'
import { enterLimit } from '../steps/trading'

const refresh = (page: Page) => page.getByRole('button', { name: /刷新/ }).click()

test('a tightened rule intercepts an order; limits and thresholds are stored as typed', async () => {
  const { client, page } = await startJourney({ route: '/risk-alerts' })
  await client.control('backend', 'world', { autoSignals: false })
  const dialog = page.getByRole('dialog')

  await button(page, '全局规则').click()
  // An empty limit is refused, and the field goes back to the stored 300.
  await enterLimit(page, '单笔委托手数上限', '', '请输入有效数值')
  const quantity = dialog.getByRole('spinbutton', { name: '单笔委托手数上限' })
  expect(await quantity.inputValue()).toBe('300')
  // This limit of one lot is what the signal of two lots runs into further down.
  await enterLimit(page, '单笔委托手数上限', '1', '全局规则已保存')
  // Escape abandons a half-typed value.
  await quantity.fill('50')
  await page.keyboard.press('Escape')
  await button(page, '全局规则').click()
  // The field shows the stored 1 again, so the 50 was neither saved nor kept as a draft.
  expect(await quantity.inputValue()).toBe('1')

  await client.setFaults('backend', [
    { path: '/api/v1/riskAlerts', method: 'PUT', body: { code: 1, message: '规则已锁定' } },
  ])
  const toggle = dialog.getByRole('group', { name: '单笔委托手数上限' }).getByRole('switch')
  await toggle.click()
  await page.getByText('规则已锁定').waitFor()
  // The refused change must not stick: the switch goes back to on.
  expect(await toggle.isChecked()).toBe(true)
  // The message names both the refusal and the state that still holds. The rule stays marked as
  // unsaved until the same value is sent again.
  await enterLimit(page, '重复报单冷却间隔', '5', '重复报单冷却间隔未保存：规则已锁定，仍为关闭')
  await dialog.getByText('未保存', { exact: true }).waitFor()
  await client.setFaults('backend', [])
  // Enter sends it again.
  await page.keyboard.press('Enter')
  await page.getByText('全局规则已保存').waitFor()
  await dialog.getByText('未保存', { exact: true }).waitFor({ state: 'detached' })
  const cancels = dialog.getByRole('group', { name: '单合约日内撤单上限' })
  // A double click must leave the rule off and not flip it back on.
  await cancels.getByRole('switch').dblclick()
  expect(await cancels.getByRole('switch').isChecked()).toBe(false)
  await page.keyboard.press('Escape')

  // Two lots exceed the limit of one, so the order has to appear as rejected with that limit in
  // its reason.
  await client.control('backend', 'signals', { assetUnitId: 3001, quantity: 2 })
  await refresh(page)
  await page.getByRole('row').filter({ hasText: '超过单笔委托手数上限 1 手' }).getByText('拒单').first().waitFor()

  await button(page, '资金与持仓上限').click()
  await enterLimit(page, '单合约净持仓市值上限', '60', '单合约净持仓市值上限已保存')
  // The hint about the system default has to go once the unit has a value of its own.
  await dialog
    .getByRole('group', { name: '单合约净持仓市值上限' })
    .getByText('当前使用系统默认值')
    .waitFor({ state: 'detached' })
  expect(await dialog.getByRole('spinbutton', { name: '单合约净持仓市值上限' }).inputValue()).toBe('60')

  // While a limit is being typed, another one is saved and all are read again.
  await client.setFaults('backend', [{ path: '/api/v1/riskAlerts/assetUnits', method: 'PUT', delayMs: 500, times: 1 }])
  // Moving to the next field is what saves this one; no Enter is pressed. The delay keeps the save
  // pending while the next value is begun.
  await dialog.getByRole('spinbutton', { name: '资金单元单日止损线' }).fill('6')
  const largestLoss = dialog.getByRole('spinbutton', { name: '单资产单元日内最大亏损额' })
  await largestLoss.fill('3')
  await page.getByText('资金单元单日止损线已保存').waitFor()
  // Typed after the first save has come back. The keys go to whatever has the focus, so 3 becomes
  // 300000 only if the re-read has neither replaced the text nor moved the focus.
  await page.keyboard.type('00000')
  await page.keyboard.press('Enter')
  await page.getByText('单资产单元日内最大亏损额已保存').waitFor()
  // Scrolling over the field leaves the limit alone.
  await largestLoss.click()
  await page.mouse.wheel(0, 100)
  expect(await largestLoss.inputValue()).toBe('300000')
  // Exactly one command may match, with the full amount: a half-typed 3 must not have been sent.
  expect(await client.commands('/ACCOUNT_DAILY_LOSS_AMOUNT_LIMIT')).toMatchObject([{ ruleValue: 300_000 }])
  await page.keyboard.press('Escape')

  const account = page.getByRole('row').filter({ hasText: '88120037' })
  await button(account, '编辑').click()
  await enterLimit(page, '单日止损线', '4.35', '风控配置已保存')
  await account.getByText('4.35%').waitFor()
  // The second click must not enable the account's rule again.
  await account.getByRole('switch').dblclick()
  await account.getByText('已停用').waitFor()
  expect(await account.getByRole('switch').isChecked()).toBe(false)

  await button(page, '全局规则').click()
  await button(dialog, '去看看 →').click()
  await page.getByRole('columnheader', { name: '被拦的单' }).waitFor()
})

test('a half-typed limit waits for a user who is at another program, and is saved when the window closes', async () => {
  const { client, page } = await startJourney({ route: '/risk-alerts' })
  const rule = page.getByRole('dialog').getByRole('group', { name: '单笔委托手数上限' })
  // Lists the values sent for this rule in the order of sending, so a half-typed one would show
  // up.
  const sent = async () => (await client.commands('/MAX_ORDER_QUANTITY')).map(({ ruleValue }) => ruleValue)
  // Selects the old text and types over it. Later keys are sent to the page, not to the field, and
  // so also test that the focus has stayed.
  const replaceBy = async (text: string) => {
    await rule.getByRole('spinbutton').press('Control+A')
    await page.keyboard.type(text)
  }
  await button(page, '全局规则').click()
  await replaceBy('3')
  // Losing the window's focus must mark the 3 as unsaved but not send it. Back in the window, 000
  // is appended to it, and 3000 is the first value sent.
  await setWindowFocus(page, false)
  await rule.getByText('未保存').waitFor()
  await setWindowFocus(page, true)
  await page.keyboard.type('000')
  await page.keyboard.press('Enter')
  await page.getByText('全局规则已保存').waitFor()
  await rule.getByText('已启用').waitFor()
  expect(await sent()).toEqual([3000])

  await replaceBy('70')
  // No Enter is pressed after the 70, so the tray command is what gets it sent. The second one
  // comes before typing goes on.
  client.command('tray')
  await expect.poll(sent).toEqual([3000, 70])
  client.command('tray')
  await replaceBy('80')
  // The 80 is still unsent here, so the restart has to save it.
  await setWindowFocus(page, false)
  await client.restart()
  // The old page belongs to the client that was shut down; the restarted one has a new main
  // window.
  const next = await client.mainWindow()
  await client.open('/risk-alerts')
  await button(next, '全局规则').click()
  const quantity = next.getByRole('dialog').getByRole('spinbutton', { name: '单笔委托手数上限' })
  await expect.poll(() => quantity.inputValue()).toBe('80')
})

test('the emergency stop stops every strategy, even when the overview cannot be read', async () => {
  const { client, page } = await startJourney({ route: '/risk-alerts' })
  const stop = page.getByRole('button', { name: /一键急停/ })
  // Rules that cannot be read keep nobody from it.
  await client.setFaults('backend', [{ path: '/api/v1/riskAlerts/globalRules', delayMs: 60_000, times: 1 }])
  await button(page, '全局规则').click()
  await closeDialog(page)
  // The count on the button and the number in the question must agree.
  await button(page, '一键急停（6）').click()
  await page.getByText(/将立即急停 6 个运行中的策略（沪铜趋势一号、/).waitFor()
  await button(page, '取消').click()

  // Without an overview the number of running strategies is unknown and shown as a dash, yet the
  // button must still work. The fault strikes once, so a later read can bring the count down to
  // zero.
  await client.setFaults('backend', [{ path: '/api/v1/riskAlerts/overview', status: 500, times: 1 }])
  await refresh(page)
  await button(page, '一键急停（—）').click()
  await button(page.getByRole('dialog'), '确认').dblclick()
  await page.getByText('全部策略停止任务已提交').waitFor()
  await expect.poll(() => stop.innerText()).toContain('（0）')
})

test('signals are confirmed one by one and as a batch; a new monitor item adds one', async () => {
  const { client, page } = await startJourney({ route: '/signal-monitor' })
  await client.control('backend', 'world', { autoSignals: false })
  await chooseOption(page, '资产单元', '贵金属对冲')
  await button(page, '批量确认待执行（3）').waitFor()

  // The second click of a slow double click may land on a signal that a poll has moved up.
  await page
    .getByRole('button', { name: /确认下单/ })
    .first()
    .click()
  // A trial click waits until the button could be clicked but does not click it. Here it waits for
  // the count to drop to two.
  await button(page, '批量确认待执行（2）').click({ trial: true })
  await page
    .getByRole('button', { name: /确认下单/ })
    .first()
    .hover()
  // Mouse events with a click count of two imitate the second half of a double click on the signal
  // that is now first.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })

  // The count is still two, so that second click has confirmed nothing.
  await button(page, '批量确认待执行（2）').click()
  await page.getByText('当前没有待人工确认的信号').waitFor()
  await expect.poll(() => page.getByRole('group', { name: '已成交' }).innerText()).toContain('10')

  await button(page, '+ 新增监控').click()
  await page.getByRole('dialog').getByText('差值 1 手').waitFor()
  await button(page, '添加监控项').click()
  // The new item differs by one lot from its target, which yields one pending signal.
  await button(page, '批量确认待执行（1）').waitFor()
})
