/*
 * Runs the unit rules dialog in a real browser, because the tests depend on when a field reports
 * its change. The API calls are replaced by spies, and a small page opens the dialog and removes
 * it when it closes. Each test leaves a typed value in a field, takes the focus or the field away,
 * and checks which values reached the save.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import { defineComponent, h } from 'vue'
import { riskAlertsApi } from '@/renderer/trading/api/risk/risk-alerts-api'
import UnitRulesDialog from './UnitRulesDialog.vue'
import { useUnitRules } from './use-unit-rules'

// The browser reports a half-typed field as changed when it loses the focus or goes away.

const rule = (ruleKey: string) => ({ ruleKey, unit: 'CNY' as const, ruleValue: 900, enabled: true })
const read = vi.spyOn(riskAlertsApi, 'getAssetUnitRules')
const save = vi.spyOn(riskAlertsApi, 'updateAssetUnitRule').mockResolvedValue({ code: 0 })

const Page = defineComponent(() => {
  const dialog = useUnitRules()
  return () => [
    h('button', { onClick: dialog.open }, '资金与持仓上限'),
    dialog.isOpen.value && h(UnitRulesDialog, { dialog }),
  ]
})
async function openPage() {
  const opened = render(Page)
  await page.getByRole('button', { name: '资金与持仓上限' }).click()
  return opened
}
/**
 * A locator looks for its element on each use, so it can be set up before a page exists.
 */
const lossLimit = page.getByRole('spinbutton', { name: '单资产单元日内最大亏损额' })

beforeEach(() => {
  // Forgets the calls but keeps the successful answer set above.
  save.mockClear()
  read.mockClear()
  vi.spyOn(riskAlertsApi, 'listConfigurations').mockResolvedValue({
    code: 0,
    data: { rows: [{ assetUnitId: 1 }], total: 1, pageCount: 1 } as never,
  })
  read.mockResolvedValue({
    code: 0,
    data: [rule('SINGLE_SYMBOL_POSITION_MARKET_VALUE_LIMIT'), rule('ACCOUNT_DAILY_LOSS_AMOUNT_LIMIT')],
  })
})

test('a half-typed limit is not saved when the rules cannot be read again', async () => {
  await openPage()
  await page.getByRole('spinbutton', { name: '单合约净持仓市值上限' }).fill('6')
  let fail = () => {}
  // The second read is held open, so that it fails only after the next field has been half filled.
  read.mockReturnValue(new Promise((_resolve, reject) => (fail = () => reject(new Error()))))
  // Moving to this field takes the focus from the first, whose 6 is then saved, and that save
  // leads to the second read.
  await lossLimit.fill('3')
  await expect.poll(() => read.mock.calls.length).toBe(2)
  fail()
  // The failed read removes the fields while 3 is still unsaved; their removal must not count as
  // leaving the field.
  await expect.element(lossLimit).not.toBeInTheDocument()
  expect(save.mock.calls.map(([, ruleKey]) => ruleKey)).toEqual(['SINGLE_SYMBOL_POSITION_MARKET_VALUE_LIMIT'])
})

test('a half-typed limit is not saved when the page is left', async () => {
  const opened = await openPage()
  await lossLimit.fill('3')
  await opened.unmount()
  expect(save).not.toHaveBeenCalled()
})

test('a press on the switch beside a half-typed limit counts, and the focus stays in the dialog', async () => {
  // The first save takes 300 ms, so the press on the switch falls within it. Later saves answer at
  // once.
  save.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 300, { code: 0 })))
  await openPage()
  await lossLimit.fill('3')
  const toggle = page.getByRole('group', { name: '单资产单元日内最大亏损额' }).getByRole('switch')
  await toggle.click()
  await expect.element(toggle).toHaveFocus()
  // One click causes two changes: the field loses the focus and saves 3, then the switch turns the
  // rule off with the same 3.
  await expect
    .poll(() => save.mock.calls.map(([, , value, enabled]) => [value, enabled]))
    .toEqual([
      [3, true],
      [3, false],
    ])
})
