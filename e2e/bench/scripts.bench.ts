/*
 * Weighs the scripts that the login, account and chat pages load when each is the first page, and
 * holds each total to a budget. Every measurement reloads the page first, which empties its list
 * of resources. The chat part then sends a message and checks that highlighter code arrives only
 * with a code block.
 */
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
  // The side menu prefetches the cockpit once the window is idle. Hold that back to tell the two shares apart.
  await page.addInitScript(`if (location.href.includes('account-overview')) {
    const held = []
    const original = requestIdleCallback
    window.requestIdleCallback = (callback) => held.push(callback)
    window.becomeIdle = () => ((window.requestIdleCallback = original), held.forEach((callback) => original(callback)))
  }`)
  // The reload inside reportScripts is what puts the init script above into effect.
  await reportScripts('account page', page, page.getByText('主力账户'), 360)
  await page.evaluate('becomeIdle()')
  await page.waitForTimeout(SETTLE_MS)
  // The sum still includes the scripts of the first figure: 340 KiB and a prefetch of 80 KiB give
  // 420.
  report('The same after the idle prefetch of the cockpit', await scriptsLoadedKiB(page), 'KiB', {
    atMost: 450,
  })
  await client.open('/chat')
  await reportScripts('research chat', page, page.getByText('今天想一起完成什么？'), 1100)

  const highlighters = () =>
    page.evaluate<number>(`Promise.all(performance.getEntriesByType('resource')
      .filter(({ name }) => name.endsWith('.js')).map(async ({ name }) => (await fetch(name)).text()))
      .then((scripts) => scripts.filter((script) => script.includes('no-highlight')).length)`)
  report('Highlighter scripts among them', await highlighters(), '', { atMost: 0 })
  await page.getByRole('textbox', { name: '消息内容' }).fill('排版')
  await page.keyboard.press('Enter')
  await page.locator('.hljs').first().waitFor()
  report('Highlighter scripts after the first code block', await highlighters(), '', { atLeast: 1 })
})

/**
 * Waits for the content and then for late chunks, since the total covers only what has been
 * fetched by the time it is read.
 */
async function reportScripts(name: string, page: Page, content: Locator, atMost: number): Promise<void> {
  await page.reload()
  await content.first().waitFor()
  await page.waitForTimeout(SETTLE_MS)
  report(`Scripts loaded with ${name} as the first page`, await scriptsLoadedKiB(page), 'KiB', { atMost })
}
