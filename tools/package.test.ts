/*
 * Runs tools/package.js in a process of its own and expects it to stop at its check of
 * CORVANE_DIST, before it installs or builds anything.
 */
import { spawnSync } from 'node:child_process'
import { expect, test } from 'vitest'

test('no package is made from an older build while the new one goes elsewhere', () => {
  const urls = ['SITE_ORIGIN', 'ACCOUNT_SERVICE_ORIGIN', 'OBJECT_STORAGE_BASE_URL', 'DOMESTIC_QUOTE_FEED_URL']
  // Without these URLs the script would exit earlier, with a different message.
  const settings = Object.fromEntries(urls.map((name) => [name, 'https://127.0.0.1']))
  const env = { ...process.env, ...settings, CORVANE_DIST: '/tmp/elsewhere' }
  const { status, stderr } = spawnSync(process.execPath, ['tools/package.js'], { env, encoding: 'utf8' })
  expect({ status, stderr }).toEqual({ status: 1, stderr: expect.stringContaining('CORVANE_DIST') })
})
