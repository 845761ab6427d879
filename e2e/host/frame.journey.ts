/*
 * Drives the client's main window through its navigation, the ways a login ends, the mouse's back
 * button and the close dialog. Tests start their own client through `launchClient` and put it into
 * the shared `client`, which the hook quits afterwards. They check two sides of it: the pages
 * through Playwright locators, and the program through its open routes, its output and its exit
 * code. Steps build on the state that earlier ones left, so their order within a test matters.
 */
import type { Locator } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { launchClient } from '../harness'
import { signOut } from '../steps/login'

let client: JourneyClient
// Also runs after the last test, whose client has already ended by itself.
afterEach(async () => void (await client.quit()))

/**
 * Counts starts since launch, not running processes: a logged-in launch gives 1, and a sign-out
 * that restarts the backend makes it 2.
 */
const backendStarts = () => client.output.filter((line) => line.includes('后端已拉起')).length

test('the frame leads through every entry, and signing out brings the login back', async () => {
  client = await launchClient({ loggedIn: true })
  const main = await client.window('account-overview')
  const press = (name: string) => main.getByRole('button', { name, exact: true }).click()
  for (const [entry, route] of [
    ['策略运行', 'live-trading'],
    ['风控管理', 'risk-alerts'],
    ['账户管理', 'account-overview'],
    ['个人中心', 'personal-center'],
    ['投资研究', 'chat'],
    ['实盘交易', 'account-overview'],
  ]) {
    await press(entry)
    // Waiting for the route here keeps the next press from overtaking this navigation.
    await client.window(route)
  }

  // The button's name carries a count, as in `通知 11` below, so a prefix is matched.
  await main.getByRole('button', { name: /^通知/ }).click()
  await client.window('notice')
  await press('刷新')
  await main.getByText('刷新数据成功!').waitFor()
  await main.getByRole('button', { name: '展开详情' }).first().click()
  await main.getByText('标记已读成功!').waitFor()
  await main.getByRole('button', { name: '通知 11' }).waitFor()

  await press('设置')
  await main.getByRole('button', { name: /外观主题/ }).click()
  await signOut(main)
  const login = await client.window('login')
  // Polled because the main window may outlive the opening of the login window for a moment.
  await expect.poll(() => client.routes()).toEqual(['login'])
  expect(await login.evaluate('({ ...localStorage })')).toMatchObject({ 'app-theme': 'light' })
  // A sign-out that the user asked for must not be reported as an expired login.
  expect(await login.getByText('登录已失效').count()).toBe(0)
  expect(backendStarts()).toBe(2)

  await client.restart()
  await client.window('login')
})

test('an invalid login signs out once when the backend finds it, and not at all when another service does', async () => {
  client = await launchClient({ loggedIn: true })
  const main = await client.mainWindow()
  await main.getByRole('button', { name: '通知' }).click()
  await client.setFaults('site', [{ path: '/velkoApi', status: 401 }])
  await main.getByRole('button', { name: '展开详情' }).first().click()
  await main.getByRole('alert').getByText('登录已失效，请重新登录后查看通知').first().waitFor()
  await main.getByRole('tab', { name: '移仓' }).click()
  await main.getByRole('main').getByText('登录已失效，请重新登录后查看通知').waitFor()
  await client.setFaults('account', [{ path: '/user/info', status: 401 }])
  await client.open('/future-account')
  await main.getByText('登录已失效，请重新登录', { exact: true }).waitFor()
  // Two services have answered 401 by now, and the backend has still been started just once.
  expect(backendStarts()).toBe(1)

  // The delay lets several requests overlap and fail together, yet the count below may rise from 1
  // to 2 and no further.
  await client.setFaults('backend', [{ path: '/api', status: 401, delayMs: 300 }])
  const login = await client.window('login')
  await expect.poll(() => client.routes()).toEqual(['login'])
  expect(await login.evaluate('localStorage.token')).toBeUndefined()
  expect(backendStarts()).toBe(2)
  await login.getByRole('alert').getByText('登录已失效，交易服务已重启').waitFor()
})

test("the mouse's back button steps back, but takes no dialog away", async () => {
  client = await launchClient({ loggedIn: true })
  const main = await client.open('/live-trading')
  // Playwright's own mouse knows left, right and middle, so the back button goes through the
  // DevTools protocol.
  const session = await main.context().newCDPSession(main)
  async function pressBack(target: Locator): Promise<void> {
    const { x, y } = (await target.boundingBox())!
    for (const type of ['mousePressed', 'mouseReleased'] as const) {
      await session.send('Input.dispatchMouseEvent', { type, button: 'back', x: x + 5, y: y + 5, clickCount: 1 })
    }
  }
  const dialog = main.getByRole('dialog')
  for (const [route, opener] of [
    ['/live-trading', '新建资金单元'],
    ['/schedules', '新建任务'],
  ]) {
    await client.open(route)
    await main.getByRole('button', { name: opener }).first().click()
    const field = dialog.getByRole('textbox').first()
    // Browsers treat mouse events on disabled controls differently, so both states are tried. The
    // enabled one comes last because Escape below needs a field that can take the focus.
    for (const isDisabled of [true, false]) {
      await field.evaluate(`(field) => (field.disabled = ${isDisabled})`)
      await pressBack(field)
    }
    // A navigation that must not happen cannot be awaited, so it gets a moment to show itself.
    await main.waitForTimeout(300)
    expect(main.url()).toContain(route)
    await field.press('Escape')
    await dialog.waitFor({ state: 'detached' })
  }
  // With the dialog gone the same press does navigate, from `/schedules` back to `/live-trading`,
  // which proves that the presses above were real.
  await pressBack(main.getByRole('main'))
  await client.window('live-trading')
})

test('closing the main window asks, remembers, hides to the tray and quits', async () => {
  client = await launchClient({ loggedIn: true })
  const main = await client.window('account-overview')
  const press = (name: string) => main.getByRole('button', { name }).click()
  const shown = () => expect.poll(() => client.routes())

  await client.pressWindowButton(main, 'close')
  await press('取消')
  await client.pressWindowButton(main, 'close')
  await main.getByRole('checkbox', { name: '记住我的选择，不再询问' }).check()
  await press('确定')
  // No route is shown, yet the client still runs: the tray command brings the window back.
  await shown().toEqual([])

  client.command('tray')
  await shown().toEqual(['account-overview'])
  // The remembered choice hides the window without asking again.
  await client.pressWindowButton(main, 'close')
  await shown().toEqual([])

  client.command('tray')
  await shown().toEqual(['account-overview'])
  await press('设置')
  await press('重置关闭偏好')
  await press('关闭弹窗')
  await client.pressWindowButton(main, 'close')
  await main.getByRole('radio', { name: '退出程序' }).check()
  await press('确定')
  expect(await client.ended()).toBe(0)
})
