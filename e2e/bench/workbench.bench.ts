/*
 * Checks that closing file tabs in the workbench releases their nodes and listeners. The same 50
 * files are opened and closed twice, and the counts after both rounds are compared.
 */
import { liveObjects, report, withClient } from './toolkit'

const TABS = 50
/**
 * Every fifth file is Markdown: 10 of the 50, starting with file-0.md.
 */
const paths = Array.from({ length: TABS }, (_, at) => `bench/file-${at}.${at % 5 === 0 ? 'md' : 'py'}`)

await withClient({ loggedIn: true }, async (client) => {
  await client.control('site', 'research/corvane/workspace', {
    files: Object.fromEntries(paths.map((path) => [path, `text of ${path}\n`])),
  })
  const page = await client.open('/chat')
  await page.getByText('宽基 ETF 趋势跟踪').first().click()
  await page.getByRole('button', { name: '展开工作台' }).click()
  const panel = page.getByRole('complementary', { name: '工作台' })
  const tabs = panel.getByRole('tablist', { name: '工作台标签' }).getByRole('tab')

  async function closeAll(): Promise<void> {
    // Needs at least one open tab, since the menu is opened from the last one.
    await tabs.last().click({ button: 'right' })
    await page.getByRole('menuitem', { name: '关闭所有标签' }).click()
    await panel.getByText('选择文件进行查看').waitFor()
    await page.getByRole('menu').waitFor({ state: 'detached' })
  }

  async function openAndClose() {
    for (const path of paths) {
      await panel.locator(`.tree-row[title="${path}"]`).click()
      // Each file's text contains its own path, so this waits for the right file to show before
      // the next click.
      await panel.getByText(`text of ${path}`).waitFor()
    }
    await closeAll()
    // A scrollbar stays for a second after its box has scrolled.
    await page.waitForTimeout(1500)
    return liveObjects(page)
  }

  // Both rounds thus start without open tabs.
  await closeAll()
  await panel.locator('.tree-row[title="bench"]').click()
  // The first round loads the editor and fills its caches.
  const before = await openAndClose()
  const after = await openAndClose()
  report(`Nodes left by ${TABS} tabs opened and closed`, after.nodes - before.nodes, '', { atMost: 0 })
  report(`Listeners left by ${TABS} tabs opened and closed`, after.listeners - before.listeners, '', { atMost: 0 })
})
