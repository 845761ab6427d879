import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { findChromium } from '@/tools/find-chromium.js'
import { launchBrowser } from './browser'

test('windows still open after the user has closed the hidden one in the task bar', async () => {
  const profileFolder = mkdtempSync(join(tmpdir(), 'corvane-browser-'))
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
  const first = await browser.openPage({ width: 300, height: 200 })
  const hidden = first.context().pages()[0]
  expect(hidden).not.toBe(first)
  await hidden.close()
  const second = await browser.openPage({ width: 400, height: 300 })
  expect(await second.evaluate('innerWidth')).toBe(400)
})
