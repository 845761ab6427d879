/*
 * Opens trading routes in both themes and audits each view at three window sizes, gathering
 * problems as strings so that one run reports them together. Each navigation or click goes through
 * andLoad, and the audit starts only once the resulting requests have ended. The audits share one
 * window, so each step must leave it at the smallest size for the next. The second test reads the
 * gain colour first, then empties the simulated data and walks the routes that have an empty
 * state.
 */
import type { Page, Request } from 'playwright-core'
import { expect, test } from 'vitest'
import type { JourneyClient } from '../client'
import { startJourney } from '../journey'
import { setTheme, setViewport } from '../page'
import { TRADING_ROUTES } from '../routes'
import { AGENT_STRATEGY, openStrategyPage } from '../steps/strategy-page'
import { auditView, settle } from './page-audit'

/**
 * Ten minutes for a test, since every view is loaded once per theme and audited three times in
 * each.
 */
const LIMIT = { timeout: 600_000 }
/** A collapsed notice shows its first three lines. */
const mayYield = ['article .clean-html']

type Click = [role: 'tab' | 'button', name: string]
const tabs = (...names: string[]) => names.map((name): Click => ['tab', name])

/** The clicks that lead through a route's further views. */
const FURTHER_VIEWS: Record<string, Click[]> = {
  '/account-overview': [
    ...tabs('轧差汇总', '防自成交', '账户绩效'),
    ['button', '下一页'],
    ['button', 'AI 交易账户'],
    ...tabs('订单'),
  ],
  '/live-trading': tabs('交易', '信号与柜台持仓对账', '委托明细', '日志'),
  '/signal-monitor': tabs('跨策略对冲', '防自成交'),
  '/account-partition': tabs('按产品', '柜台对账'),
  '/performance-review': tabs('图表分析', '阶段总结', '交易复盘'),
  '/firmoffer-list': [['button', AGENT_STRATEGY], ...tabs('下单记录', '日志')],
  '/personal-center': [['button', '设置']],
}

/**
 * The keys are also the list of routes for the empty audit; the values must match the page's text
 * exactly.
 */
const EMPTY_TEXTS = {
  '/account-overview': '暂无期货账号',
  '/live-trading': '暂无期货账号',
  '/risk-alerts': '暂无风控配置',
  '/signal-monitor': '暂无可监控的资产单元',
  '/account-partition': '暂无资产单元数据',
  '/performance-review': '暂无可复盘的期货账号',
  '/future-account': '暂无数据',
  '/firmoffer-list': '暂无数据',
  '/notice': '暂无数据',
}

/** Does something, then waits for the requests that it causes and for those that follow from them. */
async function andLoad(page: Page, act: () => Promise<unknown>): Promise<void> {
  const pending = new Set<Request>()
  const begin = (request: Request) => pending.add(request)
  const end = (request: Request) => pending.delete(request)
  // The listeners go on before the action, so its first request is counted. A failed request
  // leaves the set too, or the wait for zero would never end.
  page.on('request', begin).on('requestfinished', end).on('requestfailed', end)
  await act()
  // A click leaves the pointer on its target; at the window's left edge it no longer hovers there
  // during the audit.
  await page.mouse.move(0, 400)
  await settle(page)
  await expect.poll(() => pending.size).toBe(0)
  page.off('request', begin).off('requestfinished', end).off('requestfailed', end)
}

async function auditAllSizes(page: Page, view: string): Promise<string[]> {
  const problems = await auditView(page, `${view} smallest`, { mayYield })
  for (const size of ['enlarged', 'largest'] as const) {
    await setViewport(page, size)
    problems.push(...(await auditView(page, `${view} ${size}`, { mayYield, skipAccessibility: true })))
  }
  // The first audit above is labelled smallest without setting that size, so the next view depends
  // on this.
  await setViewport(page, 'smallest')
  return problems
}

async function auditRoutes(client: JourneyClient, label: string, routes: string[], further: typeof FURTHER_VIEWS = {}) {
  const page = await client.mainWindow()
  const problems: string[] = []
  // Contrast cannot be judged in the middle of a fade.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await setViewport(page, 'smallest')
  for (const theme of ['dark', 'light'] as const) {
    await setTheme(page, theme)
    for (const route of routes) {
      await andLoad(page, () => client.open(route))
      problems.push(...(await auditAllSizes(page, `${label} ${theme} ${route}`)))
      // The clicks build on each other without reopening the route: on the account overview, the
      // next page is turned before the AI account is opened. A route without an entry is audited
      // only as it opens.
      for (const [role, name] of further[route] ?? []) {
        await andLoad(page, () => page.getByRole(role, { name }).first().click())
        problems.push(...(await auditAllSizes(page, `${label} ${theme} ${route} ${name}`)))
      }
    }
  }
  return problems
}

/** Whether a gain on the account page is nearer to red or to green. */
async function gainColour(client: JourneyClient): Promise<string> {
  const page = await client.open('/account-overview')
  await page.locator('main .rise').first().waitFor()
  const colour = await page.evaluate<string>(`getComputedStyle(document.querySelector('main .rise')).color`)
  // The computed colour is a string such as "rgb(220, 40, 40)": the first two numbers are red and
  // green, and 220 > 40 gives 'red'.
  const [red, green] = colour.match(/\d+/g)!.map(Number)
  return red > green ? 'red' : 'green'
}

/** A client whose quotes stand still, with the risk disclosures accepted. */
async function startQuietClient(edition?: 'zwk'): Promise<JourneyClient> {
  const { client } = await startJourney({ edition })
  await openStrategyPage(client)
  await client.control('backend', 'world', { marketOpen: false })
  return client
}

test('every trading view is whole and accessible in both themes and at all sizes', LIMIT, async () => {
  const client = await startQuietClient()
  expect(await auditRoutes(client, 'demo', TRADING_ROUTES, FURTHER_VIEWS)).toEqual([])
})

test('the overseas edition trades in the same colours, and a new user gets empty states', LIMIT, async () => {
  const client = await startQuietClient('zwk')
  // Both editions trade domestic futures: only the research side swaps the colours.
  expect(await gainColour(client)).toBe('red')

  await client.control('backend', 'empty', {})
  await client.control('site', 'no-notices', {})
  expect(await auditRoutes(client, 'empty', Object.keys(EMPTY_TEXTS))).toEqual([])
  // The audit is not told these texts, so a second pass checks that each route really shows its
  // own.
  for (const [route, text] of Object.entries(EMPTY_TEXTS)) {
    const page = await client.mainWindow()
    await andLoad(page, () => client.open(route))
    await page.getByText(text, { exact: true }).first().waitFor()
  }
})
