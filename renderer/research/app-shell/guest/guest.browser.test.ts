/*
 * Runs the guest screen in a real browser and follows a guest through the sign-up dialog, the card
 * stacks and the links to registration. The screen tests mount the workspace and act through
 * accessible names, so they depend on the Chinese labels; the link test calls guestAuthLinks
 * directly.
 */
import '@/renderer/styles/index.css'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h } from 'vue'
import { guestAuthLinks } from './guest-links'
import GuestWorkspace from './GuestWorkspace.vue'

/**
 * A locator, looked up anew at each use, so it also serves for the dialog opened later.
 */
const dialog = page.getByRole('dialog')
/**
 * The ids in document order, which is what the order test compares.
 */
const topCards = () =>
  [...document.querySelectorAll<HTMLElement>('[data-prompt-id]')].map((card) => card.dataset.promptId)

/**
 * Adds the overlay root beside the workspace, as the guest sheet does.
 */
function mount(props: InstanceType<typeof GuestWorkspace>['$props']) {
  render(() =>
    h('div', { class: 'yune-next-root', style: 'height: 100vh' }, [
      h(GuestWorkspace, props),
      h('div', { id: 'yune-next-overlay-root' }),
    ]),
  )
}

beforeEach(() => page.viewport(1250, 800))
// The gift's day mark is kept in localStorage and would otherwise suppress the second gift in a
// later test on the same day.
afterEach(() => localStorage.clear())

test('the second gift is offered once a day; the prompt is dismissed with the last close', async () => {
  const promptLaunch = { onAuthNavigate: vi.fn(), onDismiss: vi.fn() }
  const onLogin = vi.fn()
  mount({ promptLaunch, onLogin })
  // The first close of the day leads to the second gift, so the prompt must not be dismissed yet.
  await dialog.getByRole('button', { name: '关闭' }).click()
  expect(promptLaunch.onDismiss).not.toHaveBeenCalled()
  await dialog.getByRole('button', { name: '暂时不要' }).click()
  await expect.element(dialog).not.toBeInTheDocument()
  expect(promptLaunch.onDismiss).toHaveBeenCalledOnce()

  await page.getByRole('button', { name: '消息内容' }).click()
  await dialog.getByRole('link', { name: /直接登录/ }).click()
  // No edition was passed, yet the handler receives corvane.
  expect(promptLaunch.onAuthNavigate.mock.calls).toEqual([['corvane']])
  // One call without arguments.
  expect(onLogin.mock.calls).toEqual([[]])
  // The day's gift is already claimed, so a single close is enough this time.
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
})

test('the overseas cards lie in a fixed order, and turning one opens no dialog', async () => {
  mount({ edition: 'zwk' })
  // One card per stack, nine in all. The order is not that of the card list, where the Tencent
  // card comes first.
  expect(topCards()).toEqual([
    ...['factor-hk-low-volatility-rank-20d', 'factor-us-volume-trend-ratio', 'strategy-hk-opening-gap-continuation'],
    ...['strategy-us-bollinger-reversion', 'market-tencent-20d', 'search-ai-news-week', 'fetch-sec-filings-search'],
    ...['schedule-hk-market-morning-recap', 'llmwiki-save-backtest-checklist'],
  ])
  // The stack holds the five Hong Kong factor cards. Its top card is the low-volatility one, and
  // the next is the opening gap, which is first among them in the list.
  const next = page.getByRole('button', { name: '切换到下一张港股因子卡片' })
  await next.click()
  await expect.element(next).toHaveTextContent('2/5')
  expect(topCards()[0]).toBe('factor-hk-opening-gap')
  expect(dialog.query()).toBeNull()
})

// The first page is on the site, so the guest returns to that exact address, query included. The
// second is a local file without a web origin, so the link stays a bare path and the return goes
// to /yune/.
test.each([
  [
    'https://site.test/yune/chat?a=1',
    'https://site.test/login/register?redirect=https%3A%2F%2Fsite.test%2Fyune%2Fchat%3Fa%3D1',
  ],
  ['file:///app/index.html', '/login/register?redirect=%2Fyune%2F'],
])('registration from %s leads back to the research app', (pageUrl, href) => {
  expect(guestAuthLinks('corvane', pageUrl).registerHref).toBe(href)
})
