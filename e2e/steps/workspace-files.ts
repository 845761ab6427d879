import type { Page } from 'playwright-core'
import type { JourneyClient } from '../client'

/** Opens a new conversation with its workbench, in a workspace that also holds the awkward sample files. */
export async function openWorkspaceFiles(client: JourneyClient, edition = 'corvane'): Promise<Page> {
  await client.control('site', `research/${edition}/workspace`, { awkwardFiles: true })
  const { session_ids } = await client.control<{ session_ids: string[] }>('site', `research/${edition}/chat`, {
    conversations: [{ title: 'Files', rounds: [{ text: 'Hello' }] }],
  })
  const page = await client.open(`/chat/${session_ids[0]}`)
  await page.getByRole('button', { name: /^(展开工作台|Open workspace)$/ }).click()
  await treeRow(page, 'uploads').waitFor()
  return page
}

export const treeRow = (page: Page, path: string) => page.locator(`.tree-row[title="${path}"]`)

/** Opens a file of a top-level directory from the tree. */
export async function openFile(page: Page, path: string): Promise<void> {
  const directory = path.split('/')[0]
  const item = page.getByRole('treeitem', { name: directory, exact: true })
  if ((await item.getAttribute('aria-expanded')) === 'false') await treeRow(page, directory).click()
  await treeRow(page, path).click()
}
