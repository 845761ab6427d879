/*
 * Walks through futures accounts and the strategies bound to them: reading the risk disclosures,
 * adding and connecting an account, creating, starting and deleting a strategy, confirming its
 * trades, and losing the backend. Before each test a new journey fills the shared client and page,
 * which the helpers use. The helpers build on one another: disclosures come first, then a
 * connected account, then a strategy on it.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { acceptRiskDisclosures } from '../steps/strategy-page'

/**
 * Both are replaced before each test, so helpers read them when called and tests must not keep
 * them from one run to the next.
 */
let client: JourneyClient
let page: Page
beforeEach(async () => {
  ;({ client, page } = await startJourney())
  await page.getByRole('button', { name: '账户管理' }).waitFor()
  // Otherwise the agents' own trade groups would interrupt the test.
  await client.control('backend', 'world', { autoSignals: false, units: [{ id: 3005, tradeMode: 'auto_approved' }] })
})

/**
 * A string has to match the whole button name; without that, a short name such as '保存' would also
 * match longer names containing it.
 */
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
/**
 * The same text may appear in several places, and Playwright refuses to wait on a locator with
 * more than one match, hence the first.
 */
const shows = (text: string | RegExp) => page.getByText(text).first().waitFor()
/**
 * The name matches as part of the item's text. Commands need exactly one matching item, since
 * Playwright rejects a click on several.
 */
const listed = (name: string) => page.getByRole('listitem').filter({ hasText: name })

async function choose(label: string, option: string): Promise<void> {
  await page.getByRole('combobox', { name: label }).click()
  await page.getByRole('option', { name: option }).click()
}

async function command(name: string, entry: string): Promise<void> {
  // The commands are in the item's context menu, which exists only after the right click.
  await listed(name).click({ button: 'right' })
  await page.getByRole('menuitem', { name: entry, exact: true }).click()
}

async function openPage(route: string): Promise<void> {
  // The window found here is not kept: later steps go on with the shared page, and waiting for it
  // just makes sure that the route is open.
  await client.open(route)
  await client.window(route)
}

async function acceptDisclosures(): Promise<void> {
  await openPage('future-account')
  await acceptRiskDisclosures(page)
}

/**
 * Expects the account page with the disclosures accepted, and returns once the new account is
 * shown as connected, so a strategy can be bound to it.
 */
async function addConnectedAccount(): Promise<void> {
  await press('+ 新建账号')
  await page.getByLabel('账号', { exact: true }).fill('88120099')
  await page.getByLabel('密码', { exact: true }).fill('secret-7')
  await page.getByLabel('账号名称').fill('新账号')
  await choose('期货公司', '东港期货')
  await press('测试连接')
  await shows('连接成功')
  await press('保存')
  await command('新账号', '连接')
  await listed('新账号').getByText('已连接').waitFor()
}

/**
 * Leaves a strategy that is created but not started, on the page that lists it; callers start it
 * themselves.
 */
async function addStrategyOnNewAccount(): Promise<void> {
  await acceptDisclosures()
  await addConnectedAccount()
  await openPage('firmoffer-list')
  await press('+ 新建实盘')
  await choose('期货账号', '新账号')
  await choose('选择策略', '金银比智能对冲')
  await page.getByLabel('实盘名称').fill('对冲一号')
  await press('创建')
  await shows('新建实盘成功!')
}

test('the risk disclosures are read before anything else, once', async () => {
  await acceptDisclosures()
  await page.reload()
  // The reloaded list has to be there first, as an empty page would show no dialog either.
  await listed('主力账户').waitFor()
  // The page made the same call earlier, and would show the documents by now.
  await page.evaluate('desktopApi.getRiskDisclosure()')
  // Counting does not wait, so zero proves something only after the awaited call above.
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('an account is added once its connection works, and connected', async () => {
  await acceptDisclosures()
  await press('+ 新建账号')
  // This number is already taken, which the connection test does not report; the refusal comes on
  // saving, further down.
  await page.getByLabel('账号', { exact: true }).fill('88120037')
  await page.getByLabel('密码', { exact: true }).fill('123')
  await page.getByLabel('账号名称').fill('新账号')
  await choose('期货公司', '东港期货')
  await press('测试连接')
  await shows('不合法的登录')
  await press('中断')
  await page.getByLabel('密码', { exact: true }).fill('secret-7')
  await press('测试连接')
  await shows('连接成功')

  await press('保存')
  await shows('期货账号 88120037 已存在')
  // The form stays open after the refusal, so changing the number is enough and the connection is
  // not tested again.
  await page.getByLabel('账号', { exact: true }).fill('88120099')
  await press('保存')
  await shows('新建期货账号成功!')
  await command('新账号', '连接')
  await shows('连接期货账号成功!')
  await listed('新账号').getByText('已连接').waitFor()
})

test('a strategy starts after the question about its changed workflow; its trades wait for the user', async () => {
  await addStrategyOnNewAccount()

  // Raising the revision after the strategy was created makes the start ask a question. Declining
  // leaves the strategy stopped, and the next start asks again.
  await client.control('backend', 'world', { workflows: [{ id: 'wf-2105', revision: 2 }] })
  await command('对冲一号', '启动')
  await press('暂不启动')
  await listed('对冲一号').getByText('已停止').waitFor()
  await command('对冲一号', '启动')
  await press('立即启动')
  await shows('启动实盘成功!')
  await listed('对冲一号').getByText('运行中').waitFor()

  await client.control('backend', 'trade-groups', { productStrategyId: 511, confirmSeconds: 60 })
  await press('确认并继续')
  await page.getByText('交易确认').waitFor({ state: 'hidden' })
  // Nobody answers this second group. Its countdown is matched with a single digit, such as
  // '(5s)', and the dialog must then disappear without a press.
  await client.control('backend', 'trade-groups', { productStrategyId: 511, confirmSeconds: 6 })
  await page.getByRole('button', { name: /拒绝本组 \(\ds\)/ }).waitFor()
  await page.getByText('交易确认').waitFor({ state: 'hidden' })

  // The third group has expired on arrival but remains in the backend's list. Once closed by the
  // user, it must not come back when the list is read again.
  await client.control('backend', 'trade-groups', { productStrategyId: 511, confirmSeconds: 0, staysListed: true })
  await page.getByRole('button', { name: '已超时' }).waitFor()
  await press('关闭弹窗')
  await press('风控管理')
  await page.getByRole('button', { name: /一键急停/ }).waitFor()
  // The wait is set up before the page opens; started afterwards, it could miss the response.
  const nextRead = page.waitForResponse(/awaiting-confirmation/)
  await openPage('firmoffer-list')
  await nextRead
  await listed('对冲一号').waitFor()
  expect(await page.getByText('交易确认').count()).toBe(0)
})

test('a stopped strategy goes first, then its disconnected account', async () => {
  await addStrategyOnNewAccount()
  // The workflow is unchanged in this test, so the start goes through without a question.
  await command('对冲一号', '启动')
  await listed('对冲一号').getByText('运行中').waitFor()
  await command('对冲一号', '删除')
  await shows('请先停止实盘运行，再进行删除操作!')
  await command('对冲一号', '结束')
  await listed('对冲一号').getByText('已停止').waitFor()

  await openPage('future-account')
  await command('新账号', '断开')
  await shows('断开期货账号成功!')
  // Disconnecting is not enough: the account is still bound to the strategy, so its deletion is
  // refused until the strategy has been deleted below.
  await command('新账号', '删除')
  await press('确认删除')
  await shows('请先删除账号绑定的实盘')
  await press('取消')

  await openPage('firmoffer-list')
  await command('对冲一号', '删除')
  await press('确认删除')
  await listed('对冲一号').waitFor({ state: 'detached' })
  await openPage('future-account')
  await command('新账号', '删除')
  await press('确认删除')
  await listed('新账号').waitFor({ state: 'detached' })
})

test('without its backend the page says so, and fills again when it is back', async () => {
  await acceptDisclosures()
  await listed('主力账户').waitFor()
  await client.setFaults('backend', [{ path: '/', hangUp: true }])
  await press('刷新')
  await shows('获取期货账号数据异常：本地服务没有响应')
  // An empty list lifts the fault, so that the retry can get an answer.
  await client.setFaults('backend', [])
  await page.getByRole('button', { name: '重试' }).first().click()
  await page.getByRole('row', { name: /主力账户/ }).waitFor()
})
