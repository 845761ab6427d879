/*
 * Drives the real router in a browser, with a mocked desktop bridge and a mocked research app, to
 * check how the trading and research areas share one window. Host messages and the theme go
 * through the real modules, so the tests act as the research app by posting messages and observe
 * the effects on the route, the document and the bridge. The router and the app counter live as
 * long as the module, so state carries over from test to test unless the hooks reset it.
 */
import { createPinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { RouterView } from 'vue-router'
import type { DesktopApi } from '@/common/bridge'
import { postHostMessage, subscribeHostMessages } from '@/renderer/research/foundation/embedding'
import { applyTheme } from '@/renderer/research/foundation/theme'
import { embedModeState } from '../embed-mode'
import { router } from '../router'
import { registerResearchRoutes } from '../routes/research-routes'
import { useTheme } from '../theme'

/**
 * Shown in the app's text, so a test can tell a kept app from a new one. The tests before the
 * first `showPages()` change routes without rendering them, which is why the first app shown is
 * number 1.
 */
let appsMade = 0
vi.mock('@/renderer/research/app-shell/NextApp.vue', () => ({
  default: { setup: () => () => `research app ${appsMade}`, created: () => void appsMade++ },
}))

const bridge = {
  platform: 'win32',
  setTitleBarTheme: vi.fn(),
  updateDialogState: vi.fn(),
  clearAuthToken: vi.fn(async () => {}),
  logout: vi.fn(async () => {}),
}
/**
 * Subscribed once for all tests, so it has to be emptied in place; a new array would no longer
 * receive the messages.
 */
const toApp: unknown[] = []
subscribeHostMessages((message) => toApp.push(message))
const showPages = () => render(RouterView, { global: { plugins: [createPinia(), router] } })
const at = () => router.currentRoute.value
const tab = (name: string) => page.getByRole('button', { name, exact: true })

beforeEach(async () => {
  globalThis.desktopApi = bridge as unknown as DesktopApi
  // Has to be stored before the push, or the guard would lead `/` to the login page.
  localStorage.setItem('token', 't')
  await router.push('/')
  toApp.length = 0
  // The first visit loads a whole page, unbundled.
}, 90_000)
afterEach(() => {
  localStorage.clear()
  vi.clearAllMocks()
})

// Each row gives a path, the route reached with a token and the route reached without one.
// `/settings` also passes a redirect to `/profile`, so its name is `research-profile`.
test.each([
  ['/', 'account-overview', 'login'],
  ['/settings', 'research-profile', 'login'],
  ['/skills', 'chat', 'login'],
  ['/chat/c1', 'chat-conversation', 'login'],
  ['/download', 'download', 'download'],
  [`/share/factor/${'a'.repeat(43)}`, 'public-factor-share', 'public-factor-share'],
])('%s leads to %s, without a login to %s', async (path, signedIn, signedOut) => {
  await router.push(path)
  expect(at().name).toBe(signedIn)
  localStorage.removeItem('token')
  // Pushing the current location again is a duplicate that runs no guard, so the test first goes
  // to a page that needs no login.
  await router.push('/uninstall-confirm')
  await router.push(path)
  expect(at().name).toBe(signedOut)
})

test('registering the research routes again adds nothing', () => {
  const routes = router.getRoutes().length
  // Importing the router has already registered them, so this call has to stop at the check for
  // the layout's name.
  registerResearchRoutes(router)
  expect(router.getRoutes()).toHaveLength(routes)
})

test('the research tab leads back to where research was left, and one app serves all its routes', async () => {
  showPages()
  await tab('投资研究').click()
  await expect.element(page.getByText('research app 1')).toBeVisible()
  expect(at().fullPath).toBe('/chat')
  await router.push('/factors/f1?run=2')
  postHostMessage({ type: 'corvane:route', path: '/factors/f1?run=2' })
  // An empty path must not replace the one reported just before: the tab has to lead back to
  // `/factors/f1?run=2` below.
  postHostMessage({ type: 'corvane:route', path: '' })
  // Still number 1: going from `/chat` to a factor has kept the app mounted.
  await expect.element(page.getByText('research app 1')).toBeVisible()

  await tab('实盘交易').click()
  await vi.waitFor(() => expect(at().name).toBe('account-overview'))
  await expect.element(tab('实盘交易')).toHaveFocus()
  // The layout has to take its handler back when it is left.
  expect(embedModeState.onHostEvent).toBeNull()
  await tab('投资研究').click()
  await vi.waitFor(() => expect(at().fullPath).toBe('/factors/f1?run=2'))
})

test('over research pages the whole window has their theme, and the trading side keeps its own', async () => {
  const shown = () => document.documentElement.dataset.theme
  showPages()
  useTheme().setTheme('light')
  localStorage.setItem('yune-next.theme', 'dark')
  await router.push('/market')
  await vi.waitFor(() => expect(shown()).toBe('dark'))
  applyTheme('light')
  await vi.waitFor(() => expect(shown()).toBe('light'))
  // Dark again before leaving, so the light theme expected below can only come from the trading
  // side's own setting.
  applyTheme('dark')
  await router.push('/account-overview')
  await vi.waitFor(() =>
    expect({ shown: shown(), theme: useTheme().theme.value }).toEqual({ shown: 'light', theme: 'light' }),
  )
})

test('the layout passes the theme to the app, dims the window for its dialogs and restarts it on refresh', async () => {
  showPages()
  // Without a saved research theme, the app is expected to start with the trading side's theme.
  localStorage.removeItem('yune-next.theme')
  useTheme().setTheme('light')
  await router.push('/market')
  await expect.element(page.getByText(/research app/)).toBeVisible()
  expect(localStorage.getItem('yune-next.theme')).toBe('light')
  useTheme().setTheme('dark')
  await vi.waitFor(() =>
    expect(toApp).toEqual([{ type: 'corvane:host-ready' }, { type: 'corvane:set-theme', theme: 'dark' }]),
  )

  const before = appsMade
  // The app that opened this dialog is about to be replaced and cannot report it closed, so the
  // refresh itself has to undim the window.
  postHostMessage({ type: 'corvane:modal', open: true })
  expect(bridge.updateDialogState).toHaveBeenLastCalledWith(true, 'yune-embed')
  await page.getByRole('button', { name: '刷新' }).click()
  expect(bridge.updateDialogState).toHaveBeenLastCalledWith(false, 'yune-embed')
  await expect.element(page.getByText(`research app ${before + 1}`)).toBeVisible()

  postHostMessage({ type: 'corvane:modal', open: true })
  await router.push('/account-overview')
  await vi.waitFor(() => expect(bridge.updateDialogState).toHaveBeenLastCalledWith(false, 'yune-embed'))

  // Signing out has to empty the storage, token included, except for `refused-login`.
  embedModeState.onUnauthorized?.()
  expect(Object.keys(localStorage)).toEqual(['refused-login'])
  expect(bridge.logout).toHaveBeenCalled()
})
