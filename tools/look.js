import './check-node.js'
import './load-env.js'
import { mkdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { homeFolder } from './build-info.js'
import { runningClient } from './running-client.js'

/** @typedef {import('playwright-core').Page} Page */
/** @typedef {import('../main/desktop/chromium').OpenWindow} OpenWindow */

/** What a user presses, by role: the splash's buttons are links, and a choice may be a tab or an option. */
const PRESSED = /** @type {const} */ (['button', 'link', 'tab', 'option', 'radio', 'combobox', 'menuitem'])
const TYPED = /** @type {const} */ (['textbox', 'spinbutton'])

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    theme: { type: 'string' },
    press: { type: 'string' },
    type: { type: 'string' },
    login: { type: 'boolean' },
  },
})
const client =
  (await runningClient()) ??
  fail(
    `No client is running in ${homeFolder()}, it is still starting, or it runs in Electron, which this command can't operate. Start one with "npm start", or set CORVANE_HOME to its folder.`,
  )
// The packages may still be installing until a client runs.
const { chromium } = await import('playwright-core')
const browser = await chromium.connectOverCDP(client.debugUrl)
const windows = await openWindows()

if (values.press) await press(values.press)
else if (values.type) await type(values.type)
else if (values.login) await logIn()
else for (const window of windows) await takeScreenshot(window)
await browser.close()

async function openWindows() {
  const context = browser.contexts()[0]
  const found = []
  for (const page of context.pages()) {
    const session = await context.newCDPSession(page)
    const { targetInfo } = await session.send('Target.getTargetInfo')
    const window = client.windows.find(({ targetId }) => targetId === targetInfo.targetId)
    const route = page.url().startsWith('data:') ? 'splash' : page.url().split('#/')[1]
    if (window) found.push({ page, name: route?.replace(/\W+/g, '-') || `window-${window.id}` })
  }
  return found
}

/**
 * A control with this name, or else one whose name contains it; first in the dialog that covers a page.
 * @param {readonly (typeof PRESSED | typeof TYPED)[number][]} roles
 * @param {string} name
 */
async function find(roles, name) {
  for (const place of windows.flatMap(({ page }) => [page.getByRole('dialog').last(), page])) {
    for (const exact of [true, false]) {
      for (const role of roles) {
        const control = place.getByRole(role, { name, exact }).filter({ visible: true }).first()
        if (await control.isVisible()) return control
      }
    }
  }
  return fail(`No open window has a ${roles === TYPED ? 'field' : 'button'} "${name}".`)
}

/** @param {string} name */
async function press(name) {
  const control = await find(PRESSED, name)
  await control.click({ timeout: 5000 }).catch(() => fail(`"${name}" is disabled or covered by something else.`))
}

/** @param {string} entry the field's name, "=" and the text */
async function type(entry) {
  const [name, ...text] = entry.split('=')
  const field = await find(TYPED, name)
  await field.fill(text.join('='))
  await field.press('Enter')
}

async function logIn() {
  const { page } = windows.find(({ name }) => name === 'login') ?? fail('The login window is not open.')
  const { loadSimulator } = await import('./build.js')
  const { DEMO_LOGIN } = await loadSimulator()
  await page.getByRole('tab', { name: '密码' }).click()
  await page.getByPlaceholder('请输入手机号码').fill(DEMO_LOGIN.phone)
  await page.getByPlaceholder('请输入密码').fill(DEMO_LOGIN.password)
  await press('登录')
}

/** @param {{ page: Page, name: string }} window */
async function takeScreenshot({ page, name }) {
  const folder = resolve(positionals[0] ?? '.run/pictures')
  mkdirSync(folder, { recursive: true })
  const file = join(folder, [name, values.theme].filter(Boolean).join('-') + '.png')
  const before = await page.locator('html').getAttribute('data-theme')
  if (values.theme) await showTheme(page, values.theme)
  await page.screenshot({ path: file, animations: 'disabled' })
  if (values.theme) await showTheme(page, before)
  console.log(file)
}

/**
 * The client's pages carry their theme as an attribute; the splash follows the system's colour scheme.
 * @param {Page} page
 * @param {string | null} theme
 */
async function showTheme(page, theme) {
  await page.emulateMedia({ colorScheme: theme === 'light' || theme === 'dark' ? theme : null })
  await page
    .locator('html')
    .evaluate(
      (html, name) => (name ? html.setAttribute('data-theme', name) : html.removeAttribute('data-theme')),
      theme,
    )
}

/**
 * @param {string} message
 * @returns {never}
 */
function fail(message) {
  console.error(message)
  process.exit(1)
}
