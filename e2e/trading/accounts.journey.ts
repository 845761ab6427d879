/*
 * Follows futures accounts through connecting, CLI mode, the checking of an unknown order,
 * deletion and a backend that stops answering. `beforeEach` starts a new journey and puts its
 * client and page into the variables that the helpers read, so the helpers work only once it has
 * run.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Locator, Page } from 'playwright-core'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { setViewport, setWindowFocus } from '../page'

let client: JourneyClient
let page: Page
beforeEach(async () => {
  ;({ client, page } = await startJourney())
})

/**
 * The default `page` is read at each call, so it is the page of the running test.
 */
const press = (name: string, within: Page | Locator = page) => within.getByRole('button', { name, exact: true }).click()
const card = (name: string) => page.getByRole('article').filter({ hasText: name })
const dialog = () => page.getByRole('dialog')

test('a disconnected account is seen connecting, then connected', async () => {
  const account = card('策略验证')
  await account.getByText('已断开').waitFor()
  await press('连接', account)
  // The press on the dimmed page only brings the window back to the front.
  await setWindowFocus(page, false)
  await page.mouse.click(700, 800)
  // Finding the button here shows that the click left the dialog open.
  await press('确认', dialog())
  await account.getByText('正在连接').waitFor()
  // Checked while the connection is still being made, when the account may not be edited.
  expect(await account.getByRole('button', { name: '编辑' }).isEnabled()).toBe(false)
  await account.getByText('运行中').waitFor()
  await page.getByText('账号连接已恢复').waitFor()
  expect(await account.getByRole('button', { name: '断开' }).isEnabled()).toBe(true)
})

test('an account without running units switches to CLI mode and back; another one may not', async () => {
  await press('主力账户')
  expect(await page.getByRole('switch').isEnabled()).toBe(false)
  await press('策略验证')
  await page.getByRole('switch', { name: '切换为实盘客户端 CLI模式' }).press('Space')
  await dialog().waitFor()
  // This Space must neither confirm nor cancel, as the next line still needs the dialog's button.
  await page.keyboard.press('Space')
  await press('开启 CLI', dialog())
  await page.getByRole('region', { name: 'CLI 账号交易数据' }).getByText('218406').waitFor()
  await page.getByRole('switch', { name: '切换为资金单元模式' }).click()
  await press('切换模式', dialog())
  await page.getByRole('tab', { name: '账户详情' }).waitFor()
})

test('the outcome of an unknown order is recorded, after a first try without a response', async () => {
  await page.getByRole('button', { name: '下一页' }).first().click()
  await press('AI 交易账户')
  await page.getByRole('tab', { name: '订单' }).click()
  await press('查看未知订单与历史核验')
  // Starts at 5 and must end at 4: the try without a response and the second one together settle a
  // single record.
  await page.getByText('历史待核验 5 笔').waitFor()
  await page.getByRole('button', { name: '核验记录' }).first().click()

  const form = page.getByRole('form', { name: '确认历史订单结果' })
  await form.getByRole('combobox').click()
  await form.getByRole('option', { name: '明确拒单且未成交' }).click()
  await form.getByRole('spinbutton').fill('0')
  await form.getByRole('textbox', { name: '核验依据' }).fill('柜台委托记录 70410442：已拒单')
  // What was typed survives a look at the trades.
  await page.getByRole('tab', { name: '成交' }).click()
  await page.getByRole('tab', { name: '订单' }).click()
  await form.getByRole('checkbox').check()
  await client.setFaults('backend', [
    { path: '/api/v1/cli/accounts/5/reconciliations', method: 'POST', times: 1, hangUp: true },
  ])
  await press('保存核验结果', form)
  await form.getByText('核验服务响应未确认').waitFor()
  await press('保存核验结果', form)
  await page.getByText('历史待核验 4 笔').waitFor()
})

test('an account is deleted through its warnings', async () => {
  await setViewport(page, 'smallest')
  await card('主力账户').waitFor()
  const next = page.getByRole('button', { name: '下一页' }).first()
  // Measured before the click, so that the button's box can be compared after the list has moved
  // to the next page.
  const place = await next.boundingBox()
  await next.click()
  await card('AI 交易账户').waitFor()
  // The pager stays under the pointer.
  expect(await next.boundingBox()).toEqual(place)
  // Another program holds the dialog's file for a moment.
  await page.route('**/DeleteDialog-*.js', (route) => route.abort(), { times: 1 })
  // The load is aborted only once, and the dialog must still appear after this single press.
  await press('删除', card('AI 交易账户'))
  await dialog()
    .getByText(/^该账号仍有 \d+ 个合约持仓/)
    .waitFor()
  await dialog().getByText('删除账号不会平仓，确认继续？').waitFor()
  await press('确认删除', dialog())
  await page.getByText('期货账号已删除').waitFor()
  await page.getByText('4 个账号').waitFor()
  await press('删除', card('主力账户'))
  await dialog().getByText('该期货账号仍有 5 个资金单元，请先删除资金单元').waitFor()
  // Five units still belong to the account, so its dialog offers only a disabled button for
  // deleting.
  expect(await dialog().getByRole('button', { name: '无法删除' }).isEnabled()).toBe(false)
  await press('取消', dialog())
})

test('an unresponsive backend is reported, and its figures come back by themselves', async () => {
  await card('主力账户').waitFor()
  await client.setFaults('backend', [{ path: '/api/v1/accountHierarchy', hangUp: true }])
  await page.getByText('数据未能更新').waitFor()
  // Renamed while the backend does not answer: the new name can come only from a read made after
  // the fault is lifted.
  await client.control('backend', 'world', { accounts: [{ id: 1, name: '更名账户' }] })
  await client.setFaults('backend', [])
  await card('更名账户').waitFor()
  await expect.poll(() => page.getByText('数据未能更新').count()).toBe(0)
})
