/*
 * Runs a real Chromium through launchBrowser, with a temporary profile per launch, and checks two
 * of its promises: closing the hidden first window doesn't stop new ones from opening, and a typed
 * password brings no offer from Chromium, judged by where Tab moves the focus.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { findChromium } from '@/tools/find-chromium.js'
import { launchBrowser } from './browser'

/**
 * Stores the preferences before the start, in the place where launchBrowser looks for those of an
 * earlier run and merges its own into them.
 */
async function launch(preferences: object) {
  const profileFolder = mkdtempSync(join(tmpdir(), 'corvane-browser-'))
  mkdirSync(join(profileFolder, 'Default'))
  writeFileSync(join(profileFolder, 'Default', 'Preferences'), JSON.stringify(preferences))
  const browser = await launchBrowser({
    executable: findChromium()!,
    headless: true,
    profileFolder,
    switches: new Map(),
  })
  onTestFinished(async () => {
    await browser.close()
    rmSync(profileFolder, { recursive: true, force: true, maxRetries: 5 })
  })
  return browser
}

test('windows still open after the user has closed the hidden one in the task bar', async () => {
  const browser = await launch({})
  const first = await browser.openPage({ width: 300, height: 200 })
  // The page that existed at the start comes first in the context, ahead of the window just
  // opened.
  const hidden = first.context().pages()[0]
  expect(hidden).not.toBe(first)
  await hidden.close()
  const second = await browser.openPage({ width: 400, height: 300 })
  expect(await second.evaluate('innerWidth')).toBe(400)
})

const LOGIN = `<button>first</button>
  <form><input /><input type="password" /><button>log in</button></form>
  <script>
    onsubmit = async (event) => {
      event.preventDefault()
      await fetch('/login', { method: 'POST' })
      document.forms[0].remove()
    }
  </script>`

test('Chromium does not offer to keep a password, also with the profile of an earlier start', async () => {
  const server = createServer((_, response) => void response.setHeader('Content-Type', 'text/html').end(LOGIN))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  // The stored credentials value is the opposite of what launchBrowser sets, so the test also
  // covers overwriting it.
  const browser = await launch({ credentials_enable_service: true, translate: { enabled: false } })
  const page = await browser.openPage({ width: 600, height: 400 })
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
  await page.fill('input', 'trader')
  await page.click('[type="password"]')
  await page.keyboard.type('broker-password')
  await page.keyboard.press('Enter')
  await page.waitForSelector('form', { state: 'detached' })
  // The offer appears a moment later.
  await page.waitForTimeout(1000)
  // The last control: the next Tab goes to Chromium's own ones, if there are any.
  await page.focus('button')
  // Submitting removed the form, so one button remains and Tab has to come back to it. Were the
  // focus on a control of Chromium, the condition would stay false and the wait would fail after
  // two seconds.
  await page.keyboard.press('Tab')
  await page.waitForFunction('document.hasFocus() && document.activeElement.localName === "button"', null, {
    timeout: 2000,
  })
})
