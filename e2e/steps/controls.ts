/*
 * Shares page steps that journeys repeat, finding controls by role and accessible name; the steps
 * that finish a dialog return only once it is gone.
 */
import type { Locator, Page } from 'playwright-core'

/**
 * Playwright applies `exact` to strings alone; a regular expression matches as it is written.
 */
export const button = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true })

export const region = (page: Page, name: string) => page.getByRole('region', { name, exact: true })

export async function confirmDialog(page: Page, name = '确认'): Promise<void> {
  await button(page.getByRole('dialog'), name).click()
  // Without this wait, the next step could still find the closing dialog.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

export async function closeDialog(page: Page): Promise<void> {
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

export async function chooseOption(page: Page, select: string, option: string | RegExp): Promise<void> {
  await page.getByRole('combobox', { name: select }).click()
  await page.getByRole('option', { name: option }).click()
}

export async function sendMessage(page: Page, text: string): Promise<void> {
  const composer = page.getByRole('textbox', { name: '消息内容' })
  await composer.fill(text)
  await composer.press('Enter')
}
