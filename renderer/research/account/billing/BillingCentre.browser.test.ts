/*
 * Mounts the billing centre in a browser page with fetch stubbed, and checks its two ways in:
 * directly at one entry, or through the list. The stub records the requested paths, so a test can
 * also prove that a request was not made.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h } from 'vue'
import { renderInResearch } from '@/renderer/research/foundation/kit/testing/helpers'
import BillingCentre from './BillingCentre.vue'

/**
 * The slash in the id proves that it is encoded as one path segment: e/1 must be requested as
 * e%2F1.
 */
const entry = { id: 'e/1', category: 'factor_backtest', state: 'settled', amount: '5' }

function show(entryId?: string) {
  const paths: string[] = []
  vi.stubGlobal('fetch', async (url: string) => {
    paths.push(url.replace(/^.*\/billing/, ''))
    // Only the list request has a query string. The refund is added to the detail answer alone, so
    // its label shows that the details have loaded.
    return Response.json(url.includes('?') ? { entries: [entry] } : { ...entry, refunded_amount: '2' })
  })
  const callbacks = { onClose: vi.fn(), onHandled: vi.fn() }
  renderInResearch(() => () => h(BillingCentre, { userId: '7', entryId, ...callbacks }))
  return { paths, ...callbacks }
}

test('a single entry opens without the list and closes the centre with its drawer', async () => {
  const { paths, onClose, onHandled } = show('e/1')
  await expect.element(page.getByText('已退算力')).toBeInTheDocument()
  expect({ paths, callCount: onHandled.mock.calls.length }).toEqual({ paths: ['/entries/e%2F1'], callCount: 1 })
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
})

test('as a drawer, closing the details returns to the list', async () => {
  const { onClose } = show()
  const row = page.getByText('因子分析运行扣费')
  await expect.element(row).toBeInTheDocument()
  // A click can miss the row while the drawer slides in.
  for (const animation of page.getByRole('dialog').element().getAnimations()) animation.finish()
  await row.click()
  await expect.element(page.getByText('已退算力')).toBeInTheDocument()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByText('账单明细')).not.toBeInTheDocument()
  // The first Escape may close only the details; the centre itself closes on the second.
  expect(onClose).not.toHaveBeenCalled()
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => onClose.mock.calls.length).toBe(1)
})
