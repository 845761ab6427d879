/*
 * Checks in a real browser that the run details can be closed by keyboard and hand the focus back
 * to their button.
 */
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import RunMetricsPopover from './RunMetricsPopover.vue'
import { runOf } from './testing/fixtures'

test('Escape closes the details also after a press on their text, when the focus returns to the button', async () => {
  renderInResearch(() => () => h(RunMetricsPopover, { run: runOf() }))
  const trigger = page.getByRole('button', { name: '查看运行详情' })
  await trigger.click()
  // This press must come before Escape: it moves the interaction from the button into the details.
  await page.getByRole('heading', { name: '运行详情' }).click()
  await userEvent.keyboard('{Escape}')
  await expect.element(trigger).toHaveFocus()
  await expect.element(trigger).toHaveAttribute('aria-expanded', 'false')
})
