/*
 * Slows the services down and checks that a late response does not pull back a user who has
 * selected something else. One pass saves an account, the other creates a unit; in both the user
 * moves on before the responses are in. The test then waits until the slowest is over and checks
 * that the selection is unchanged.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { startJourney } from '../journey'
import { button, chooseOption, closeDialog } from '../steps/controls'
import { selectedUnit } from '../steps/trading'

/** The slowest response takes five seconds. */
const allResponses = () => sleep(5500)

test('what a press has started does not disturb a user who has moved on', async () => {
  const { client, page } = await startJourney()
  await client.control('backend', 'world', { autoSignals: false, marketOpen: false })
  const card = (name: string) => page.getByRole('article').filter({ hasText: name })
  const dialog = page.getByRole('dialog')
  await card('主力账户').waitFor()
  await button(card('商品对冲账户'), '编辑').click()
  // The dialog must have finished loading before the services slow down, or saving would wait for
  // that read.
  await expect.poll(() => button(dialog, '保存').isEnabled()).toBe(true)
  await client.setSlow()

  await button(dialog, '保存').click()
  await dialog.waitFor({ state: 'detached' })
  await card('股指账户').click()
  // The question is there before its read, and names its account.
  await button(card('策略验证'), '删除').click({ timeout: 2000 })
  expect(await dialog.innerText()).toContain('策略验证')
  // The question opens at once, but deleting stays disabled until its own read has arrived.
  expect(await button(dialog, '确认删除').isEnabled()).toBe(false)
  await expect.poll(() => button(dialog, '确认删除').isEnabled()).toBe(true)
  await closeDialog(page)
  await allResponses()
  // Saving the other account must not have taken the selection back to it.
  await page.getByRole('heading', { name: /^股指账户/ }).waitFor()

  await client.open('/live-trading')
  await card('黑色系套利').waitFor()
  await button(page, '＋ 新建资金单元').click()
  await chooseOption(page, '选择策略', '沪铜双均线趋势')
  await dialog.getByRole('spinbutton').fill('500000')
  await button(dialog, '创建').click()
  await dialog.waitFor({ state: 'detached' })
  await card('黑色系套利').click()
  // The new unit appears in the list while the user's choice stays selected, even after the last
  // response.
  await page.getByRole('article', { name: '沪铜双均线趋势' }).waitFor()
  await allResponses()
  await selectedUnit(page).getByRole('heading', { name: '黑色系套利' }).waitFor()
})
