/*
 * Starts the client twice, one edition after the other, and writes four WebP pictures into the
 * docs folder: trading, research and tuning from the first, market from the second. camera
 * prepares the window and returns save, which captures whatever is on view, so the script first
 * opens a page and waits for a sign that its content is there. Theme and language are changed just
 * before the pictures that need them.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { demoAssetId } from '@/simulator/research/assets/ids'
import { root } from '@/tools/build-info.js'
import { withClient } from './bench/toolkit'
import type { JourneyClient } from './client'
import { setLanguage, setTheme } from './page'
import { button, sendMessage } from './steps/controls'
import { selectedUnit } from './steps/trading'

// The README's pictures, from the production client against the simulator.

const FOLDER = join(root, 'docs')
/**
 * In pixels the pictures measure 1800 × 1125, which is 1440 × 900 times 1.25.
 */
const SCREEN = { width: 1440, height: 900, deviceScaleFactor: 1.25, mobile: false }
const CHART_ANIMATION_MS = 2500

/** The main window on a sharp screen, with a function that saves its picture. */
async function camera(client: JourneyClient) {
  const page = await client.mainWindow()
  // Playwright itself neither writes WebP nor changes the pixel ratio of an open page.
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setDeviceMetricsOverride', SCREEN)
  await client.control('backend', 'world', { autoSignals: false })

  async function save(name: string): Promise<void> {
    // Parks the pointer at 480, 20, near the top edge, so that what was clicked last is not shown
    // as hovered. The pause then lets charts finish moving.
    await page.mouse.move(SCREEN.width / 3, 20)
    await page.waitForTimeout(CHART_ANIMATION_MS)
    const { data } = await session.send('Page.captureScreenshot', { format: 'webp', quality: 78 })
    const picture = Buffer.from(data, 'base64')
    writeFileSync(join(FOLDER, `${name}.webp`), picture)
    console.log(`docs/${name}.webp: ${Math.round(picture.length / 1024)} KiB`)
  }
  return { page, save }
}

const chartDrawn = (page: Page) => page.locator('[data-pdf-chart-state="ready"]').first().waitFor()

mkdirSync(FOLDER, { recursive: true })

await withClient({ loggedIn: true }, async (client) => {
  const { page, save } = await camera(client)
  await client.open('/live-trading')
  await selectedUnit(page).getByText('总持仓').waitFor()
  await save('trading')

  await client.open('/chat')
  await sendMessage(page, '写一个期货双均线策略并回测')
  // The backtest tab is opened after the run has completed, which may take longer than the default
  // timeout allows.
  await page.locator('.conversation-timeline[data-status="completed"]').waitFor({ timeout: 90_000 })
  await button(page, '回测-期货双均线择时').click()
  await button(page, '收起导航栏').click()
  await button(page, /展开详情$/).click()
  await chartDrawn(page)
  await save('research')

  await setTheme(page, 'light')
  await client.open(`/strategies/${demoAssetId('strategy', 1)}?strategy_view=tuning`)
  await chartDrawn(page)
  await save('tuning')
})

await withClient({ loggedIn: true, edition: 'zwk' }, async (client) => {
  const { page, save } = await camera(client)
  await client.open('/market')
  await setLanguage(page, 'en')
  await page.getByText('U.S. stocks').click()
  await page.getByText('1d', { exact: true }).click()
  await page.locator('canvas').first().waitFor()
  await save('market')
})
