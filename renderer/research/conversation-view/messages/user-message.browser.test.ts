/*
 * Renders a five-line and a six-line message in a browser and uses the height of the five-line one
 * as the collapsed height the other must return to.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { h } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import UserMessageBubble from './UserMessageBubble.vue'

test('a message over five lines expands and collapses by button and by click', async () => {
  const lines = (count: number) =>
    Array.from({ length: count }, (_, at) => h('p', { style: 'margin: 0' }, `行 ${at + 1}`))
  renderInResearch(
    () => () =>
      [5, 6].map((count) =>
        h('div', { class: `of-${count}` }, h(UserMessageBubble, null, { default: () => lines(count) })),
      ),
  )
  const height = () => document.querySelector('.of-6 .viewport')!.clientHeight
  const full = document.querySelector('.of-5 .viewport')!.clientHeight
  await page.getByRole('button', { name: '展开消息' }).click()
  await expect.poll(height).toBeGreaterThan(full)
  await page.getByRole('button', { name: '收起消息' }).click()
  await expect.poll(height).toBe(full)
  // Both bubbles contain this text, and the last match lies in the six-line one.
  await page.getByText('行 2').last().click()
  await expect.poll(height).toBeGreaterThan(full)
  // The five-line message needs no button, which also keeps the lookups by role unambiguous.
  expect(page.getByRole('button').elements()).toHaveLength(1)
})
