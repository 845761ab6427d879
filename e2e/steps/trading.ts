import type { Page } from 'playwright-core'

export const selectedUnit = (page: Page) => page.getByRole('region', { name: '选中的资金单元' })

export const unitMetric = (page: Page, label: string) =>
  page.getByRole('group', { name: `${label}说明` }).locator('.value')

/** The cells of a unit's row in the account page's table with that head, by column head. */
export async function cellsOf(page: Page, unitName: string, head: string): Promise<Record<string, string>> {
  const table = page.getByRole('table').filter({ hasText: head }).filter({ hasText: unitName })
  await table.waitFor()
  const heads = await table.getByRole('columnheader').allInnerTexts()
  const cells = await table.getByRole('row').filter({ hasText: unitName }).getByRole('cell').allInnerTexts()
  return Object.fromEntries(heads.map((name, index) => [name.trim(), cells[index].trim()]))
}

/** Types a limit into the open risk dialog and waits for the toast. */
export async function enterLimit(page: Page, name: string, text: string, toast: string): Promise<void> {
  await page.getByRole('dialog').getByRole('spinbutton', { name }).fill(text)
  await page.keyboard.press('Enter')
  await page.getByText(toast).waitFor()
}
