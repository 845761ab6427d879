/*
 * Takes a trader from login to the emergency stop by keyboard alone: starting and stopping a unit,
 * closing a position, confirming a signal and editing a limit. After a command, a helper checks
 * where the focus has landed and presses Enter once more, comparing the commands sent before and
 * after. The client is launched directly and not through the journey helper, so the login is part
 * of the test.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { DEMO_LOGIN } from '@/simulator/users'
import { launchClient } from '../harness'
import { button } from '../steps/controls'
import { chooseByKey, focusOf, pressByKey, typeInto, walkTo } from '../steps/keyboard'
import { selectedUnit } from '../steps/trading'

/** Time for a command that one more Enter would send. */
const COMMAND_MS = 500

test("a trader's morning needs no mouse, and one more Enter never undoes or repeats a command", async () => {
  const client = await launchClient({ installed: true })
  // Registered right after the launch, so the client quits even when a later step fails.
  onTestFinished(async () => void (await client.quit()))
  const login = await client.window('login')
  await walkTo(login, login.getByRole('tab', { name: '密码' }))
  await typeInto(login, login.getByPlaceholder('请输入手机号码'), DEMO_LOGIN.phone)
  await typeInto(login, login.getByPlaceholder('请输入密码'), DEMO_LOGIN.password)
  await login.keyboard.press('Enter')

  const page: Page = await client.mainWindow()
  const dialog = page.getByRole('dialog')
  const press = (target: Locator) => pressByKey(page, target)
  // The first command is a start, which needs a stopped unit.
  await client.control('backend', 'world', { autoSignals: false, units: [{ id: 3002, run: 'STOPPED' }] })

  /** Waits until the command has the given effect, and checks where it leaves the focus. */
  async function leavesFocusOn(place: RegExp, effect: Locator): Promise<void> {
    await effect.waitFor()
    // The focus may settle a little after the effect is visible, so it is polled.
    await expect.poll(() => focusOf(page)).toMatch(place)
    // Read before the extra Enter. An equal list after the pause shows that the key sent nothing.
    const sent = await client.commands('')
    await page.keyboard.press('Enter')
    await page.waitForTimeout(COMMAND_MS)
    expect(await client.commands('')).toEqual(sent)
    // Enter on a focused button, such as the one for editing, may open a dialog. It has to go
    // before the next step works on the page.
    if (await dialog.count()) await page.keyboard.press('Escape')
  }

  await press(button(page, '策略运行'))
  const card = page.getByRole('article', { name: '黑色系套利' })
  await press(button(card, '启动'))
  // Start and stop take each other's place. With the focus on the card and not on the new button,
  // Enter cannot undo the start.
  await leavesFocusOn(/^article: 黑色系套利/, button(card, '停止'))
  await press(button(card, '停止'))
  await press(button(dialog, '确认'))
  await leavesFocusOn(/^article: 黑色系套利/, button(card, '启动'))

  await press(button(page.getByRole('article', { name: '沪铜趋势一号' }), '查看'))
  await walkTo(page, page.getByRole('tab', { name: '交易', exact: true }))
  const position = selectedUnit(page).getByRole('row').filter({ hasText: 'CU2603' })
  await press(button(position, '平仓'))
  // It waits for the fresh position.
  await press(button(dialog, /^确认平仓/).and(page.locator(':enabled')))
  // The focus moves to another position's row, not to a button that would close one more.
  await leavesFocusOn(/^tr: AL2603/, page.getByText('平仓任务已受理'))

  // Links lead to this page, but no menu.
  await client.open('/signal-monitor')
  await chooseByKey(page, page.getByRole('combobox', { name: '资产单元' }), '贵金属对冲')
  await press(page.getByRole('button', { name: /^确认下单/ }).first())
  // The count of two is the effect awaited: one signal fewer is pending, and the focus rests on a
  // table row.
  await leavesFocusOn(/^tr: /, button(page, '批量确认待执行（2）'))

  await press(button(page, '风控管理'))
  const account = page.getByRole('row').filter({ hasText: '88120037' })
  await press(button(account, '编辑'))
  await typeInto(page, dialog.getByRole('spinbutton', { name: '单日止损线' }), '4')
  await page.keyboard.press('Enter')
  await leavesFocusOn(/^button: 编辑/, account.getByText('4%'))

  await press(page.getByRole('button', { name: /^一键急停/ }))
  await press(button(dialog, '确认'))
  // A count of zero means that no strategy is left running.
  await leavesFocusOn(/^button: 一键急停/, button(page, '一键急停（0）'))
})
