import type { Locator, Page } from 'playwright-core'
import { report, scriptsLoadedKiB, withClient } from './toolkit'

/** Long enough for the chunks that a page requests right after it has rendered. */
const SETTLE_MS = 1500

await withClient({ installed: true }, async (client) => {
  const page = await client.window('login')
  await reportScripts('login', page, page.getByPlaceholder('请输入手机号码'), 280)
})

await withClient({ loggedIn: true }, async (client) => {
  const page = await client.mainWindow()
  await reportScripts('account page', page, page.getByText('主力账户'), 360)
  await client.open('/chat')
  await reportScripts('research chat', page, page.getByText('今天想一起完成什么？'), 1100)
})

async function reportScripts(name: string, page: Page, content: Locator, atMost: number): Promise<void> {
  await page.reload()
  await content.first().waitFor()
  await page.waitForTimeout(SETTLE_MS)
  report(`Scripts loaded with ${name} as the first page`, await scriptsLoadedKiB(page), 'KiB', { atMost })
}
