/*
 * Hovers over a figure of the account card in a real browser and checks the explanation that
 * appears, since a computed style is needed.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import type { RealAccount } from '@/renderer/trading/api/real-account'
import AccountCard from './AccountCard.vue'

test('the explanation of a figure covers what lies below it, also as the first of the page', async () => {
  const account = { realAccountId: 1, accountName: '主力账户', assetUnitCount: 0 } as RealAccount
  render(AccountCard, { props: { account, selected: false, connecting: false, busy: false } })
  await page.getByText('动态权益').hover()
  const hint = page.getByRole('tooltip')
  await expect.element(hint).toHaveTextContent(/^来自柜台 CTP 实时快照/)
  // A transparent background would read rgba(0, 0, 0, 0), so matching "rgb(" passes just for an
  // opaque one.
  expect(getComputedStyle(hint.element()).backgroundColor).toMatch(/^rgb\(/)
})
