import { mkdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { chromium } from 'playwright-core'
import { root } from './build-info.js'

const { values, positionals } = parseArgs({ allowPositionals: true, options: { theme: { type: 'string' } } })
const folder = resolve(positionals[0] ?? '.run/pictures')
const home = resolve(root, process.env.CORVANE_HOME || '.run/home')

const { debugAddress, windows } = openWindows()
const browser = await chromium.connectOverCDP(debugAddress)
const context = browser.contexts()[0]
mkdirSync(folder, { recursive: true })
for (const page of context.pages()) {
  const session = await context.newCDPSession(page)
  const { targetInfo } = await session.send('Target.getTargetInfo')
  const window = windows.find(({ targetId }) => targetId === targetInfo.targetId)
  if (window) await takePicture(page, window)
}
await browser.close()

function openWindows() {
  try {
    return JSON.parse(readFileSync(join(home, 'windows.json'), 'utf8'))
  } catch {
    console.error(
      `No client runs with its files in ${home}. Start one with "npm start", or name its folder in CORVANE_HOME.`,
    )
    process.exit(1)
  }
}

async function takePicture(page, { id, address }) {
  const route = address.startsWith('data:') ? 'splash' : (address.split('#/')[1] ?? '').replace(/\W+/g, '-')
  const file = join(folder, [route || `window-${id}`, values.theme].filter(Boolean).join('-') + '.png')
  const before = await page.evaluate(() => document.documentElement.dataset.theme)
  if (values.theme) await showTheme(page, values.theme)
  await page.screenshot({ path: file })
  if (values.theme) await showTheme(page, before)
  console.log(file)
}

/** The client's own pages carry their theme as an attribute; the splash follows the system's colours. */
async function showTheme(page, theme) {
  await page.emulateMedia({ colorScheme: theme ?? null })
  await page.evaluate((name) => {
    if (name) document.documentElement.dataset.theme = name
    else delete document.documentElement.dataset.theme
  }, theme)
}
