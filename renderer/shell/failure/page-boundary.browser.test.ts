/*
 * Routes to pages that throw while rendering, in setup or while loading, and checks what the
 * boundary around the router view shows. The error's own text must stay off the page, yet be
 * reported once, and leaving the route must bring the content back.
 */
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { h } from 'vue'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import PageBoundary from './PageBoundary.vue'

const reportError = vi.fn()
vi.stubGlobal('reportError', reportError)

const fail = (): never => {
  throw new TypeError('rows.map is not a function')
}

test.each([
  ['render', { render: fail }],
  ['setup', { setup: fail, render: (): null => null }],
  ['load', async () => fail()],
])('a page that fails to %s offers a reload, and the next page shows again', async (_step, component) => {
  reportError.mockClear()
  const routes = [
    { path: '/', component: { render: () => h('p', '账户') } },
    { path: '/broken', component },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  render(() => h(PageBoundary, () => h(RouterView)), { global: { plugins: [router] } })
  // Only the page that fails to load makes the navigation itself reject; the other two fail once
  // they are drawn.
  await router.push('/broken').catch(() => undefined)
  await expect.element(page.getByRole('button', { name: '重新加载' })).toBeVisible()
  expect(document.body.textContent).not.toContain('rows.map')
  expect(reportError).toHaveBeenCalledTimes(1)
  await router.push('/')
  await expect.element(page.getByText('账户')).toBeVisible()
})
