/*
 * Walks through the factor and strategy libraries against a simulated site whose pace, data and
 * faults the tests set themselves. One factor goes from its first formula to a backtest; another
 * is edited while saves collide, fail or stay unconfirmed; then come paging, deleting and ETF
 * codes, and last a repair in the chat. Within a test the steps build on each other: versions,
 * drafts and faults from earlier steps are still there later. Requests are recorded beside the
 * visible page, to show that a double click or a retry sends nothing extra or different.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { button, sendMessage } from '../steps/controls'
import { saveVersion } from '../steps/research'

const API = '/velkoApi/yune/api'
const MOMENTUM = 'fa0000000000000000000001'
const ETF_FACTOR = 'fa0000000000000000000004'
const FAILED_FACTOR = 'fa0000000000000000000006'
const BOUND_STRATEGY = '5a0000000000000000000003'
const WAIT = { timeout: 15_000 }

const controlLab = (client: JourneyClient, body: object) => client.control('site', 'research/corvane/lab', body)
/**
 * A conflict puts two editors on the page, with the other side's text first. The last one holds
 * the user's draft.
 */
const editor = (page: Page) => page.getByRole('textbox', { name: '代码编辑器' }).last()
const waitUntilSaved = (page: Page) => page.getByText('已保存', { exact: true }).waitFor()

async function typeAtStart(page: Page, text: string): Promise<void> {
  await editor(page).click()
  await page.keyboard.press('Control+Home')
  await page.keyboard.type(text)
}

/** The bodies of the requests with this method whose path ends like this. */
function recordRequests(page: Page, method: string, pathEnd: string): Record<string, unknown>[] {
  // Returned while still empty and filled by the listener. Recording has to begin before the
  // action it watches, since earlier requests are not seen.
  const bodies: Record<string, unknown>[] = []
  page.on('request', (request) => {
    // The query is left out of the comparison, and with "/factors" a longer path such as
    // "/factors/1/source" does not count.
    if (request.method() === method && new URL(request.url()).pathname.endsWith(pathEnd))
      bodies.push(request.postDataJSON())
  })
  return bodies
}

test('a new factor is mended, run, saved as a version, bound, backtested and restored', async () => {
  const { client, page } = await startJourney({ route: '/factors' })
  await controlLab(client, { stepMs: 30, validationMs: 0 })
  const creations = recordRequests(page, 'POST', '/factors')
  await button(page, '新建因子').click()
  await page.getByRole('radio', { name: '公式' }).check()
  await page.getByLabel('因子名称', { exact: true }).fill('收盘排名')
  await button(page, '确认创建').dblclick()
  await page.getByRole('heading', { name: '收盘排名' }).waitFor()
  expect(creations).toHaveLength(1)
  await expect.poll(() => page.url()).toMatch(/#\/factors\/[0-9a-f]{24}\?/)

  await typeAtStart(page, 'RANK(CLOSED)')
  const mark = page.locator('.cm-lintRange-error')
  expect(await mark.textContent()).toBe('CLOSED')
  const run = button(page, '运行分析').first()
  expect(await run.isDisabled()).toBe(true)
  // Pressing the problem selects the word it is about: "CLOSE" then replaces "CLOSED", and the
  // line becomes "RANK(CLOSE)".
  await button(page, /^第 1 行：/).click()
  await page.keyboard.type('CLOSE')
  expect(await mark.count()).toBe(0)
  await page.getByText('验证通过').waitFor()

  const analyses = recordRequests(page, 'POST', '/analyses')
  await run.dblclick()
  await page.getByText('核心指标').first().waitFor()
  await saveVersion(page, '首版')
  await page.getByText('V1版本', { exact: true }).waitFor()
  expect(analyses).toHaveLength(1)

  await typeAtStart(page, '-')
  await page.getByText('V1版本 · 已修改').waitFor()
  await page.getByRole('tab', { name: '版本历史' }).click()
  await button(page, '回退至 V1：首版').click()
  await button(page, '替换').click()
  await expect.poll(() => editor(page).textContent(), WAIT).toBe('RANK(CLOSE)')

  await client.open(`/strategies/${BOUND_STRATEGY}`)
  const changes = recordRequests(page, 'PATCH', BOUND_STRATEGY)
  await page.getByRole('combobox', { name: '因子', exact: true }).click()
  await page.keyboard.type('收盘排名')
  await expect.poll(() => page.getByRole('option').allTextContents(), WAIT).toEqual(['收盘排名'])
  await page.keyboard.press('Enter')
  await page.getByText('请选择已保存的命名因子版本后再运行。').waitFor()
  expect(await button(page, '运行回测').first().isDisabled()).toBe(true)
  await page.getByRole('combobox', { name: '因子版本', exact: true }).click()
  await page.getByRole('option', { name: 'V1 · 首版' }).click()
  await page.getByLabel('滑点').clear()
  // Typed key by key, the field passes through unfinished values such as "0." and "0.000". The
  // last change sent has to carry the finished number 0.0005.
  await page.getByLabel('滑点').pressSequentially('0.0005')
  await button(page, '运行回测').first().click()
  await expect.poll(() => page.url(), WAIT).toContain('strategy_view=analyses')
  await page.getByText('核心指标').first().waitFor()
  expect(changes.at(-1)).toMatchObject({ parameters_draft: { backtest: { slippage: 0.0005 } } })
  await button(page, '查看版本').click()
  await page.getByRole('dialog', { name: '收盘排名 · V1 · 首版' }).getByText('RANK(CLOSE)').waitFor()
})

test('edits survive a conflict, an outage and an uncertain restore', async () => {
  const { client, page } = await startJourney({ route: `/factors/${MOMENTUM}` })
  const source = `${API}/factors/${MOMENTUM}/source`
  await waitUntilSaved(page)
  await controlLab(client, { edit: { id: MOMENTUM, code: '# agent 1\n' } })
  await expect.poll(() => editor(page).textContent(), WAIT).toBe('# agent 1')

  // Only the first save is held back, for 1.5 seconds. That gives the second outside edit time to
  // arrive while the save is under way, which makes the conflict.
  await client.setFaults('site', [{ path: source, method: 'PUT', delayMs: 1500, times: 1 }])
  await typeAtStart(page, '# mine')
  await controlLab(client, { edit: { id: MOMENTUM, code: '# agent 2\n' } })
  await page.getByText('源码或配置已在其他位置更新').waitFor()
  await page.keyboard.type(' too\n')
  // The editor's lines are joined without a break here, so "# mine too" and "# agent 1" run
  // together. What was typed after the conflict appeared belongs to the draft.
  expect(await page.locator('.cm-content').allTextContents()).toEqual(['# agent 2', '# mine too# agent 1'])
  expect(await page.getByRole('alert').count()).toBe(1)
  await button(page, '用草稿覆盖').click()
  await waitUntilSaved(page)

  // With no method and no count, this fault goes on failing reads and saves below the path until
  // the next call replaces the list.
  await client.setFaults('site', [{ path: `${API}/factors`, status: 503 }])
  const writes = recordRequests(page, 'PUT', '/source')
  await typeAtStart(page, '# offline\n')
  await page.getByText(/未保存/).waitFor()
  for (const leave of [button(page, '返回因子库'), page.getByText('策略库', { exact: true }), button(page, '刷新')]) {
    await leave.click()
    await page.getByRole('dialog', { name: '保存修改？' }).waitFor()
    await button(page, '保存并离开').click()
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    await page.getByText('未保存', { exact: true }).waitFor()
    expect(page.url()).toContain(`/factors/${MOMENTUM}`)
  }
  // However often the save was tried, it has to be the same request, and at least one must have
  // been sent.
  expect(new Set(writes.map((write) => JSON.stringify(write))).size).toBe(1)
  // Trading waits for no save.
  await page.getByText('实盘交易').click()
  await button(page, '保存并离开').click()
  await page.getByText('保存未确认，草稿已保留').waitFor()
  // From here only the analyses fail, so the kept draft can be saved while the runs stay
  // unreadable.
  await client.setFaults('site', [{ path: `${API}/factors/${MOMENTUM}/analyses`, status: 503 }])
  await client.open(`/factors/${MOMENTUM}`)
  await button(page, '返回因子库').click()
  // A retry that is under way needs no question.
  const [save, card] = [button(page, '保存并离开'), button(page, '打开因子 波动调整动量')]
  await save.or(card).first().waitFor()
  if (await save.isVisible()) await save.click()
  await card.click()
  await expect.poll(() => editor(page).textContent(), WAIT).toBe('# offline# mine too# agent 1')

  // The runs could not be read: nothing says that there are none, or that a save has failed.
  const failure = page.getByRole('alert').filter({ hasNotText: '草稿已保留' })
  await failure.getByText('因子请求失败').waitFor()
  expect(await failure.count()).toBe(1)
  expect(await page.getByText('还没有因子分析结果').count()).toBe(0)
  // The retry below is clicked through evaluateAll, which accepts an empty match, where a plain
  // click would wait for a button that may be gone.
  await client.setFaults('site', [])
  // The document may have read them again by itself before this.
  await button(failure, '重试').evaluateAll((buttons) => buttons.forEach((retry) => retry.click()))
  await page.getByText('核心指标').first().waitFor()
  await waitUntilSaved(page)

  // A save that takes long is left to itself. Its failure shows on the document, which repeats it.
  const versions = `${API}/factors/${MOMENTUM}/versions`
  await client.setFaults('site', [{ path: versions, method: 'POST', delayMs: 1000, status: 503, times: 1 }])
  await button(page, '保存为版本').click()
  await page.getByLabel('版本名称').fill('第二次才存上')
  await button(page, '保存版本').click()
  // Escape is pressed within the one-second delay. The failure that follows uses up the fault, so
  // the retry gets through.
  await page.keyboard.press('Escape')
  await page.getByRole('tab', { name: '版本历史' }).click()
  await button(failure, '重试').click()
  await page.getByText('第二次才存上').waitFor()

  const restores = recordRequests(page, 'POST', '/restore')
  // The closing slash limits the fault to paths below the version list, such as a restore; the
  // list itself does not match.
  await client.setFaults('site', [{ path: `${versions}/`, status: 503, times: 1 }])
  await button(page, /^回退至 V1/).click()
  await button(page, '替换').click()
  await page.getByText(/上次恢复结果尚未确认/).waitFor()
  expect(await button(page, /^回退至 V2/).isDisabled()).toBe(true)
  await button(page, '重试同一快照').click()
  await expect.poll(() => editor(page).textContent(), WAIT).toContain('class ')
  // Exactly two requests with equal bodies: the retry repeats the first one.
  expect(restores).toEqual([restores[0], restores[0]])

  await button(page, '引用到消息').first().click()
  await expect.poll(() => page.url(), WAIT).toContain('#/chat')
  await button(page, '打开引用 因子代码 · 波动调整动量').waitFor()
})

test('the library pages, searches and deletes, and an ETF universe takes pasted codes', async () => {
  const { client, page } = await startJourney()
  await controlLab(client, { crowd: { kind: 'factor', count: 50 } })
  await client.open('/factors')
  const cards = page.getByRole('article')
  await expect.poll(() => cards.count(), WAIT).toBe(24)
  // Each poll scrolls again and so asks for further cards, until all 57 are there: the 50 added
  // ones and seven others.
  const scrollToEnd = async () => {
    await cards.last().scrollIntoViewIfNeeded()
    return cards.count()
  }
  await expect.poll(scrollToEnd, WAIT).toBe(57)
  await page.getByText('已显示全部因子').waitFor()

  // Both clicks happen in one script run, before the page can draw a dialog between them. They
  // must open one dialog and delete one factor, from 57 to 56.
  await button(page, '删除波动调整动量').evaluate((element: { click(): void }) => {
    element.click()
    element.click()
  })
  await button(page, '删除因子').click()
  await button(page, '全部 56').waitFor()
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  expect(await cards.count()).toBe(56)

  await page.getByPlaceholder('搜索名称、代码／公式或描述').fill('没有这样的因子')
  await page.getByText('没有匹配的因子').waitFor()

  await client.open(`/factors/${ETF_FACTOR}`)
  const picker = button(page, 'ETF 标的池')
  await picker.click()
  await button(page, '清空').click()
  // One code is known and one is not. Nothing is added then, not even the known one, as the
  // picker's text shows.
  await page.getByLabel('批量粘贴 ETF 代码').fill('510300, 599999')
  await button(page, '校验并添加').click()
  await page.getByText('ETF 名录中未找到，请核对: 599999.SH').waitFor()
  expect(await picker.textContent()).toBe('请选择 ETF')
  // A full-width semicolon and a lower-case suffix are accepted, and the suffix may be missing.
  await page.getByLabel('批量粘贴 ETF 代码').fill('510300；159915.sz')
  await button(page, '校验并添加').click()
  await expect.poll(() => picker.textContent(), WAIT).toBe('已选 2 只')
  await waitUntilSaved(page)
})

test('a failed run is repaired in the chat, and what the agent creates appears in the navigator and the library', async () => {
  const { client, page } = await startJourney({ route: `/factors/${FAILED_FACTOR}` })
  await controlLab(client, { stepMs: 0 })
  await client.control('site', 'research/corvane/chat', { speed: 20 })
  await button(page, 'AI 修复').dblclick()
  await page.getByText('已修复。').waitFor()
  // The button was pressed twice, but only one message may be sent.
  expect(await page.locator('.message-row.user', { hasText: '帮我修复这个执行报错' }).count()).toBe(1)
  await button(page, '打开策略库 宽基 ETF 趋势跟踪').waitFor()

  await sendMessage(page, '用双均线做一个 ETF 策略并回测')
  // No page is opened or reloaded in between, so the entry for the new strategy has to appear by
  // itself.
  await button(page, '打开策略库 ETF 双均线择时').waitFor()
  await client.open('/strategies')
  await button(page, '打开策略 ETF 双均线择时').waitFor()
})
