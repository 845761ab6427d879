/*
 * Checks how the menu loads a lazy route ahead of a visit. The first load, at mounting, fails;
 * hovering over the entry loads it a second time, which succeeds, so the second hover adds no
 * call.
 */
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import CommonAside from './CommonAside.vue'

test('the cockpit is prefetched once, and again only after a failure', async () => {
  const cockpit = vi.fn().mockRejectedValueOnce(new Error('chunk missing')).mockResolvedValue({ default: {} })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/', component: {} },
      { path: '/live-trading', name: 'live-trading', component: cockpit },
    ],
  })
  render(CommonAside, { global: { plugins: [createPinia(), router] } })
  await vi.waitFor(() => expect(cockpit).toHaveBeenCalledTimes(1))

  const entry = page.getByRole('button', { name: '策略运行' })
  for (let visit = 0; visit < 2; visit++) {
    await userEvent.hover(entry)
    // Takes the pointer off the entry, so that the next round enters it anew.
    await userEvent.hover(page.getByRole('button', { name: '设置' }))
  }
  expect(cockpit).toHaveBeenCalledTimes(2)
})
