/*
 * Checks that text the server has not stored yet outlives a crash, a closed tab, a slow save, an
 * agent's run and an expired login. Each test starts its own journey, makes requests to the site
 * fail or lag through setFaults, types into the page and then looks for the text again. Faults
 * must be set before the typing they should affect, because the workbench saves by itself. After a
 * crash or a new login, a test goes on with the page that client.open returns.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { DEMO_LOGIN } from '@/simulator/users'
import { startJourney } from '../journey'
import { composerText } from '../page'
import { button, region, sendMessage } from '../steps/controls'
import { signOut } from '../steps/login'
import { openFile, openWorkspaceFiles, treeRow } from '../steps/workspace-files'

const API = '/velkoApi/yune/api'
const FILE = 'etf-trend/backtest.py'

const editor = (page: Page) => page.getByRole('textbox', { name: '代码编辑器' })
const openFactor = (page: Page) => region(page, '因子库').getByText('20 日动量', { exact: true }).click()
const composer = (page: Page) => page.getByRole('textbox', { name: '消息内容' })

/**
 * The click may put the cursor anywhere in the text, hence Control+Home. Callers end the text with
 * a line break, so it becomes a line of its own and the first line stays intact.
 */
async function typeAtStart(page: Page, text: string): Promise<void> {
  await editor(page).click()
  await page.keyboard.press('Control+Home')
  await page.keyboard.type(text)
}

test('what was being typed when the client died is there again, and saves itself', async () => {
  const { client, page } = await startJourney()
  await openWorkspaceFiles(client)
  await client.setFaults('site', [{ path: API, method: 'PUT', status: 503 }])
  await openFile(page, 'awkward/model.bin')
  await page.getByRole('alert').getByText(/文本/).waitFor()
  expect(await editor(page).count()).toBe(0)

  await openFile(page, FILE)
  await typeAtStart(page, '# kept in the file\n')
  await openFactor(page)
  // The factor's saved mark shows that its editor is on view; typing sooner could end up in the
  // file. The exact match rules out “已保存 backtest.py”.
  await page.getByText('已保存', { exact: true }).waitFor()
  await typeAtStart(page, '# kept in the factor\n')
  // Their tabs would close with the conversation.
  await button(page, '打开会话 Files').click({ button: 'right' })
  await page.getByRole('menuitem', { name: '删除' }).click()
  await button(page.getByRole('dialog'), '删除').click()
  await button(page.getByRole('dialog', { name: '保存对“backtest.py”的修改？' }), '取消').click()
  await composer(page).fill('还没发出的话')
  const conversation = page.url().split('#')[1]
  await page.waitForTimeout(2000)
  await client.crash()

  await client.restart()
  // Has to come before the conversation is opened, so that the restored drafts can save themselves
  // without another key press.
  await client.setFaults('site', [])
  const later = await client.open(conversation)
  await expect.poll(() => composerText(later)).toBe('还没发出的话')
  // Whether the workbench opens by itself depends on what else the dead client had stored.
  const workbench = button(later, '展开工作台')
  // isVisible answers at once without waiting, so one of the two states must have appeared first.
  // Playwright rejects two matches, hence first().
  await workbench.or(treeRow(later, 'uploads')).first().waitFor()
  if (await workbench.isVisible()) await workbench.click()
  await openFile(later, FILE)
  await expect.poll(() => editor(later).textContent()).toContain('# kept in the file')
  await later.getByText('已保存 backtest.py').waitFor()

  await openFactor(later)
  await expect.poll(() => editor(later).textContent()).toContain('# kept in the factor')
  await later.getByText('已保存', { exact: true }).waitFor()
})

test('whoever closes or leaves a text while it is being saved types on, and finds it saved later', async () => {
  const { client, page } = await startJourney()
  await openWorkspaceFiles(client)
  const conversation = page.url().split('#')[1]
  await client.setFaults('site', [{ path: API, method: 'PUT', delayMs: 3000 }])
  const closeTab = button(page, '关闭标签').last()
  const closeByKey = async () => {
    await closeTab.focus()
    await page.keyboard.press('Space')
  }
  const openFactorTab = () => openFactor(page)
  const openFileTab = () => openFile(page, FILE)

  // The index marks the text: the file gets # 0, # 1 and # 3, the factor # 2 and # 4. As each mark
  // is new, finding it later shows that this round's text was kept, not an earlier one's.
  for (const [at, [open, leave]] of [
    [openFileTab, () => closeTab.click()],
    [openFileTab, closeByKey],
    [openFactorTab, () => closeTab.click()],
    [openFileTab, () => button(page, '收起工作区').click()],
    [openFactorTab, () => button(page, '新增会话').click()],
  ].entries()) {
    await open()
    await typeAtStart(page, `# ${at}\n`)
    // Sees only requests that start after this call, so it relies on the autosave beginning a
    // moment after the last key. The answer is held for 3000 ms, so leaving and the 500 ms pause
    // fall within the save.
    await page.waitForRequest((request) => request.method() === 'PUT')
    await leave()
    await page.waitForTimeout(500)
    // A real press: it reaches whatever is there.
    const { x, y } = (await composer(page).boundingBox())!
    await page.mouse.click(x + 20, y + 10)
    await page.keyboard.type('types on', { delay: 30 })
    expect(await composerText(page)).toBe('types on')
    await composer(page).fill('')

    await client.open(conversation)
    // An open workbench has a button of that name, too.
    await button(page, '展开工作台').waitFor()
    if (!(await button(page, '收起工作区').isVisible())) await button(page, '展开工作台').click()
    await open()
    await expect.poll(() => editor(page).textContent()).toContain(`# ${at}`)
    await page.getByText('已保存', { exact: true }).waitFor()
    expect(await page.getByText('文件版本冲突').count()).toBe(0)
  }
})

test('the agent works with what was typed right before it was asked', async () => {
  const { client, page } = await startJourney()
  await openWorkspaceFiles(client)
  await client.control('site', 'research/corvane/lab', { stepMs: 0 })
  await client.setFaults('site', [{ path: API, method: 'PUT', delayMs: 3000 }])
  // Resolves at once when no run is on, so the stop button has to be seen before this is called.
  const runEnded = () => button(page, '停止运行').waitFor({ state: 'detached' })
  await openFile(page, FILE)
  await typeAtStart(page, '# typed in the file\n')
  await sendMessage(page, '把脚本修改一下')
  await page.getByText('等待发送').waitFor()
  await button(page, '停止运行').waitFor()
  await runEnded()
  const texts = page.locator('.cm-content').filter({ hasText: 'Yune:' })
  // A list of one: a single editor shows the agent's mark, and it still has the typed line, so the
  // agent worked on the new text rather than the old.
  await expect.poll(() => texts.allTextContents()).toEqual([expect.stringContaining('# typed in the file')])

  await region(page, '策略库').getByText('风险平价').click()
  await button(page, '引用到消息').click()
  await typeAtStart(page, '# typed in the strategy\n')
  await composer(page).press('Control+End')
  await page.keyboard.type('回测这个策略')
  // Listens before Enter is pressed, or the request could be gone before anyone waits for it.
  const run = page.waitForRequest(/strategy-backtests\/[^/]+$/)
  await page.keyboard.press('Enter')
  const read = `fetch('${(await run).url()}', { headers: { authorization: localStorage.token } }).then((run) => run.json())`
  expect(await page.evaluate(read)).toMatchObject({ code: expect.stringContaining('# typed in the strategy') })
})

test('an expired login stops nothing and keeps an unsent message for its user, and a sign-out drops it', async () => {
  const { client, page } = await startJourney({ route: '/chat' })
  await composer(page).fill('登录过期前写的')
  await page.waitForTimeout(500)
  // Fails a single request, so that those after the new login get through.
  await client.setFaults('site', [{ path: `${API}/sessions`, status: 401, times: 1 }])
  await composer(page).press('Enter')
  await page.getByText('登录已失效，请重新登录。', { exact: true }).waitFor()
  expect(client.routes()).toHaveLength(1)
  await button(page, '重新登录').click()
  await button(page.getByRole('dialog'), '重新登录').click()

  const signIn = async () => {
    const login = await client.window('login')
    await login.getByRole('tab', { name: '密码' }).click()
    await login.getByPlaceholder('请输入手机号码').fill(DEMO_LOGIN.phone)
    await login.getByPlaceholder('请输入密码').fill(DEMO_LOGIN.password)
    await login.getByPlaceholder('请输入密码').press('Enter')
    await client.mainWindow()
    return client.open('/chat')
  }
  const second = await signIn()
  await second.getByText('登录过期前写的').waitFor()
  await composer(second).fill('不再需要')
  await client.open('/account-overview')
  await button(second, '设置').click()
  await signOut(second)
  const third = await signIn()
  // count does not wait and would be 0 on a page still loading, so the composer must be there
  // first.
  await composer(third).waitFor()
  expect(await third.getByText(/登录过期前写的|不再需要/).count()).toBe(0)
})
