/*
 * Mounts the strip and a single card in a real browser, with just the fields these tests need, and
 * checks what a user can read, click and reach by keyboard.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { ref } from 'vue'
import UnitCard from './UnitCard.vue'
import UnitStrip from './UnitStrip.vue'
import type { CockpitUnit } from './unit-join'
import type { Units } from './use-units'

test('units that could not be read are not called missing, and can be read again', async () => {
  const read = { accounts: ref([]), isLoading: ref(false), isLoaded: ref(false), failure: ref('加载失败') }
  const units = { ...read, selectedAccountKey: ref(''), selectedUnitId: ref(null) } as unknown as Units
  const onRetry = vi.fn()
  render(UnitStrip, { props: { units, cards: [], warning: '', onRetry } })
  // A failed read leaves no accounts either, so the alert has to take the place of the text for an
  // empty list.
  await expect.element(page.getByRole('alert')).toHaveTextContent('加载失败')
  await expect.element(page.getByText('暂无期货账号')).not.toBeInTheDocument()
  await page.getByRole('button', { name: '重试' }).click()
  expect(onRetry).toHaveBeenCalledOnce()
})

test('a card can be chosen while its account number is selected', async () => {
  const onSelect = vi.fn()
  const unit = { assetUnitId: 1, assetUnitName: '甲', accountCode: '88120037' } as CockpitUnit
  const { container } = render(UnitCard, { props: { unit, outdated: false, selected: false, onSelect } })
  // Text can be selected in the account number alone, so the double click below selects exactly
  // that.
  container.style.userSelect = 'none'
  const card = container.querySelector('article')!
  card.style.height = '190px'
  const number = page.getByText('88120037')
  ;(number.element() as HTMLElement).style.userSelect = 'text'

  await userEvent.dblClick(number)
  // A double click sends two clicks, of which one may choose the card.
  expect({ text: String(getSelection()), calls: onSelect.mock.calls.length }).toEqual({ text: '88120037', calls: 1 })
  // The number is still selected here, and Enter must choose the card all the same.
  card.querySelector<HTMLElement>('.name')!.focus()
  await userEvent.keyboard('{Enter}')
  expect(onSelect).toHaveBeenCalledTimes(2)
  await page.getByText('权益').click()
  expect(onSelect).toHaveBeenCalledTimes(3)
})
