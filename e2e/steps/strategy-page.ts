/*
 * Prepares and operates the page of live strategies: the backend's world is set first, then the
 * page opens and its risk disclosures are accepted, after which strategies can be selected, the
 * agent asked and separators dragged.
 */
import type { Page } from 'playwright-core'
import type { JourneyClient } from '../client'

/** The demo strategy that has an agent. */
export const AGENT_STRATEGY = '贵金属对冲'

export async function acceptRiskDisclosures(page: Page): Promise<void> {
  for (const next of ['下一份', '同意并继续']) {
    // The wheel acts on what lies under the pointer, so the pointer must rest on the text before
    // it is scrolled down.
    await page.getByRole('dialog').locator('[tabindex="0"]').hover()
    await page.mouse.wheel(0, 10_000)
    await page.getByRole('checkbox', { name: /我已阅读并同意/ }).check()
    await page.getByRole('button', { name: next, exact: true }).click()
  }
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

/** Opens the live strategies in a world whose signals and trade groups do not interrupt. */
export async function openStrategyPage(client: JourneyClient): Promise<Page> {
  // The backend runs once the main window is there.
  await client.mainWindow()
  await client.control('backend', 'world', { autoSignals: false, units: [{ id: 3005, tradeMode: 'auto_approved' }] })
  const page = await client.open('/firmoffer-list')
  await acceptRiskDisclosures(page)
  return page
}

/**
 * `hasText` also matches part of an item's text, so the first of several hits is taken.
 */
export const selectStrategy = (page: Page, name: string) =>
  page.getByRole('listitem').filter({ hasText: name }).first().click()

export async function askAgent(page: Page, question: string): Promise<void> {
  await page.getByLabel('向助手提问').fill(question)
  await page.keyboard.press('Enter')
}

export async function dragHandle(page: Page, name: string, by: { x?: number; y?: number }, steps = 3): Promise<void> {
  const { x, y, width, height } = (await page.getByRole('separator', { name }).boundingBox())!
  const from = { x: x + width / 2, y: y + height / 2 }
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  // An axis left out of `by` does not move.
  await page.mouse.move(from.x + (by.x ?? 0), from.y + (by.y ?? 0), { steps })
  await page.mouse.up()
}
