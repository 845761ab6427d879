import type { Locator, Page } from 'playwright-core'
import { demoAssetId } from '@/simulator/research/assets/ids'
import type { JourneyClient } from '../../client'
import { RESEARCH_ROUTES, TRADING_ROUTES } from '../../routes'
import { sendMessage } from '../../steps/controls'
import { AGENT_STRATEGY, askAgent, openStrategyPage, selectStrategy } from '../../steps/strategy-page'
import { openFile } from '../../steps/workspace-files'

export interface Stop {
  name: string
  route: string
  /** Brings the page into the state that is worth measuring, and waits for it. */
  arrive?(page: Page): Promise<unknown>
  /** What a user does there besides going through the tabs. It leaves the data as it was. */
  use?(page: Page): Promise<unknown>
}

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).first()
const chartDrawn = (page: Page) => page.locator('[data-pdf-chart-state="ready"]').first().waitFor()

async function openAndDismiss(opener: Locator, role: 'dialog' | 'listbox'): Promise<void> {
  const popup = opener.page().getByRole(role)
  await opener.click()
  await popup.waitFor()
  await opener.page().keyboard.press('Escape')
  await popup.waitFor({ state: 'detached' })
}

const tryDialog = (page: Page, name: string | RegExp) => openAndDismiss(button(page, name), 'dialog')
const trySelect = (page: Page, name: string) => openAndDismiss(page.getByRole('combobox', { name }), 'listbox')

/** Selects each visible tab, also those that another tab reveals, and returns to the first. */
export async function visitTabs(page: Page): Promise<void> {
  const tabs = page.getByRole('tab')
  for (let index = 0; index < (await tabs.count()); index++) await tabs.nth(index).click()
  if ((await tabs.count()) > 0) await tabs.first().click()
}

const DETAILS: Record<string, Pick<Stop, 'arrive' | 'use'>> = {
  '/account-overview': {
    arrive: (page) => button(page, '主力账户').waitFor(),
    async use(page) {
      for (const name of ['下一页', 'AI 交易账户', '上一页', '商品对冲账户', '主力账户'])
        await button(page, name).click()
    },
  },
  '/live-trading': {
    arrive: (page) => page.getByRole('region', { name: '选中的资金单元' }).getByText('占用保证金').first().waitFor(),
    async use(page) {
      await page.getByRole('group', { name: '资金单元权益说明' }).hover()
      await trySelect(page, '期货账户')
      await tryDialog(page, '＋ 新建资金单元')
    },
  },
  '/risk-alerts': { use: (page) => tryDialog(page, /^一键急停/) },
  '/signal-monitor': { use: (page) => trySelect(page, '资产单元') },
  '/future-account': { arrive: (page) => page.getByRole('row', { name: /主力账户/ }).waitFor() },
  '/firmoffer-list': {
    async arrive(page) {
      await selectStrategy(page, AGENT_STRATEGY)
      await page.getByText('分析结果').last().waitFor()
      await page.getByRole('img', { name: '收益图表' }).locator('canvas').waitFor()
    },
    // The reply never ends, so the page is left with an open stream. That of the last visit still runs.
    async use(page) {
      const pause = button(page, '暂停')
      if (await pause.isVisible()) await pause.click()
      await askAgent(page, '挂起')
    },
  },
  '/chat': {
    async arrive(page) {
      // The route alone would show the conversation that was open last.
      await button(page, '新增会话').click()
      await page.getByText('今天想一起完成什么？').waitFor()
      // The new conversation takes the focus when it is ready.
      await page.locator('.cm-editor.cm-focused').waitFor()
    },
    use: (page) => tryDialog(page, /^通知中心/),
  },
  '/factors': { use: (page) => tryDialog(page, '新建因子') },
  '/market': {
    arrive: (page) => page.locator('.market-chart-canvas').waitFor(),
    async use(page) {
      for (const index of [1, 0]) {
        await page.locator('.instrument').nth(index).click()
        await page.locator('.live-panel[data-state=live]').waitFor()
      }
    },
  },
  '/schedules': { use: (page) => tryDialog(page, '新建任务') },
  '/profile': { use: (page) => page.locator('[data-view="day"] button').nth(100).hover() },
}

const stopAt = (route: string): Stop => ({ name: route, route, ...DETAILS[route] })

/** Returns the route of a finished conversation with these questions. */
async function addConversation(client: JourneyClient, questions: string[]): Promise<string> {
  const { session_ids } = await client.control<{ session_ids: string[] }>('site', 'research/corvane/chat', {
    conversations: [{ title: questions[0], rounds: questions.map((text) => ({ text })) }],
  })
  return `/chat/${session_ids[0]}`
}

/** Sets the simulator up so that nothing interrupts, and lists every page of the main window. */
export async function prepareTour(client: JourneyClient): Promise<{ trading: Stop[]; research: Stop[] }> {
  await openStrategyPage(client)
  const conversation: Stop = {
    name: 'a conversation with its workbench',
    route: await addConversation(client, ['排版', '所有步骤']),
    async arrive(page) {
      await page.getByText('各类步骤都已执行').waitFor()
      if (await button(page, '展开工作台').isVisible()) await button(page, '展开工作台').click()
      await openFile(page, 'knowledge/outlook.pdf')
      await page.locator('.file-preview .textLayer span').first().waitFor()
    },
    async use(page) {
      await openFile(page, 'uploads/positions.xlsx')
      await page.locator('.file-preview [row-index="2"]').first().waitFor()
      await openFile(page, 'etf-trend/backtest.py')
      await page.locator('.tab-frame .cm-content').waitFor()
    },
  }
  const backtest: Stop = {
    name: 'a strategy with its backtest',
    route: `/strategies/${demoAssetId('strategy', 1)}`,
    arrive: chartDrawn,
    use: (page) => trySelect(page, '选择回测历史'),
  }
  const analysis: Stop = {
    name: 'a factor with its analysis',
    route: `/factors/${demoAssetId('factor', 1)}?factor_view=analyses`,
    arrive: chartDrawn,
  }
  return {
    trading: TRADING_ROUTES.map(stopAt),
    research: [conversation, backtest, analysis, ...RESEARCH_ROUTES.map(stopAt)],
  }
}

/** Starts an answer and a backtest that outlast the tour. Their pages hold a stream each when they are left. */
export async function startEndlessWork(client: JourneyClient): Promise<Stop[]> {
  const answer: Stop = {
    name: 'a streaming answer',
    route: await addConversation(client, ['你好']),
    arrive: (page) => page.locator('.conversation-timeline[data-status="running"]').waitFor(),
  }
  const backtest: Stop = {
    name: 'a running backtest',
    route: `/strategies/${demoAssetId('strategy', 2)}`,
    arrive: (page) => page.getByText('按交易日执行回测 ·').waitFor(),
  }
  await client.control('site', 'research/corvane/chat', { speed: 0.01 })
  await client.control('site', 'research/corvane/lab', { holdAt: 'simulation', stepMs: 20 })
  const page = await client.open(answer.route)
  await page.locator('.conversation-timeline[data-status="completed"]').waitFor()
  await sendMessage(page, '长回答 40000')
  await answer.arrive?.(page)
  await client.open(backtest.route)
  await button(page, '运行回测').click()
  await backtest.arrive?.(page)
  return [answer, backtest]
}

/** Opens a stop and waits until its first requests are over. */
export async function goTo(client: JourneyClient, { route, arrive }: Stop): Promise<Page> {
  const page = await client.mainWindow()
  let lastRequest = Date.now()
  const onRequest = () => (lastRequest = Date.now())
  page.on('request', onRequest)
  await client.open(route)
  await arrive?.(page)
  while (Date.now() - lastRequest < 400) await page.waitForTimeout(100)
  page.off('request', onRequest)
  return page
}
