/*
 * Holds up the stop of a single strategy and checks that the emergency stop for all strategies can
 * still be reached. One journey works on the strategy page by context menu and keyboard, the other
 * leaves a stop dialog on the live trading page. Both delay the same backend path before sending
 * the stop, and end with the notice that stopping all strategies was submitted.
 */
import { expect, test } from 'vitest'
import { startJourney } from '../journey'
import { button } from '../steps/controls'
import { selectedUnit } from '../steps/trading'
import { openStrategyPage } from '../steps/strategy-page'

/**
 * The delay has to outlast the steps after the stop, or they would run against a finished command.
 */
const HANG_MS = 60_000

test('while another command hangs, the emergency stop is a click or two keys away, and nothing else is', async () => {
  const { client } = await startJourney()
  const page = await openStrategyPage(client)
  await client.setFaults('backend', [{ path: '/api/v1/strategies/stopTrade', delayMs: HANG_MS }])
  const question = page.getByRole('dialog', { name: '急停全部实盘策略' })
  await page.getByRole('listitem').filter({ hasText: '运行中' }).first().click({ button: 'right' })
  await page.getByRole('menuitem', { name: '结束', exact: true }).click()
  await page.getByText('停止实盘中…').waitFor()

  // A single Tab must reach the emergency stop: the next locator matches the button only while it
  // has the focus. With Enter these are the two keys.
  await page.keyboard.press('Tab')
  await button(page, '一键急停').and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Enter')
  await question.waitFor()
  // Escape answers the question without confirming, so it can be raised again by mouse.
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  // The risk page stays covered, but for the same question.
  await button(page, '一键急停').click()
  await question.getByRole('button', { name: '确认' }).click()
  await page.getByText('全部策略停止任务已提交').waitFor()
  await question.waitFor({ state: 'detached' })
})

test('a dialog whose command hangs can be left for the emergency stop', async () => {
  const { client, page } = await startJourney({ route: '/live-trading' })
  await client.setFaults('backend', [{ path: '/api/v1/strategies/stopTrade', delayMs: HANG_MS }])
  await button(selectedUnit(page), '停止').click()
  const dialog = page.getByRole('dialog', { name: '停止策略' })
  await dialog.getByRole('button', { name: '确认' }).click()
  await dialog.getByRole('button', { name: '停止中…' }).waitFor()
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
  // The dialog is gone but its command is still pending, so the unit's own button must stay
  // disabled.
  expect(await button(selectedUnit(page), '停止中…').isDisabled()).toBe(true)
  await button(page, '风控管理').click()
  await page.getByRole('button', { name: /一键急停/ }).click()
  await button(page.getByRole('dialog'), '确认').click()
  await page.getByText('全部策略停止任务已提交').waitFor()
})
