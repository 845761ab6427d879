/*
 * Runs the indicator menu in a real browser, since its placement and keyboard focus depend on
 * actual layout. One menu goes through opening, choosing and closing in sequence, so each step
 * starts from the focus that the one before it left.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import MarketIndicatorMenu from './MarketIndicatorMenu.vue'

test('the menu opens upwards near the bottom and works by keyboard, skipping disabled items', async () => {
  const onToggle = vi.fn()
  const props = {
    label: '指标',
    options: ['MA', 'EMA', 'SAR'],
    selected: ['EMA'],
    optionDisabled: (name: string) => name === 'MA',
    onToggle,
  }
  await renderInResearch(() => () => h('div', { style: 'position: fixed; bottom: 0' }, h(MarketIndicatorMenu, props)))
  const trigger = page.getByRole('button', { name: '指标' })

  await trigger.click()
  // Focus starts on the checked item, EMA, rather than on the first one.
  await expect.element(page.getByRole('menuitemcheckbox', { checked: true })).toHaveFocus()
  expect(page.getByRole('menu').element().getBoundingClientRect().bottom).toBeLessThan(
    trigger.element().getBoundingClientRect().top,
  )
  // MA above EMA is disabled, so moving up wraps round to SAR.
  await userEvent.keyboard('{ArrowUp}{Enter}')
  expect(onToggle.mock.calls).toEqual([['SAR']])

  // Choosing an item must leave the menu open for further choices.
  await userEvent.keyboard('{ArrowDown}')
  await expect.element(page.getByRole('menu')).toBeVisible()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
  await expect.element(trigger).toHaveFocus()
})
