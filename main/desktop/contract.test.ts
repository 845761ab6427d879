/*
 * Runs one set of checks against both implementations of the desktop, so that they keep the same
 * behaviour. Chromium is driven within the test process, with one test per check; Electron needs
 * its own runtime, so a bundled script runs the checks there and prints its results. Both use one
 * temporary folder, which is removed at the end.
 */
import { execFile } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { settingsFrom } from '@/common/settings'
import { bundleForElectron, bundlePageScripts } from '@/tools/bundle.js'
import { ELECTRON_SWITCHES, electronRuntime } from '@/tools/electron.js'
import { findChromium } from '@/tools/find-chromium.js'
import { createChromiumShell } from './chromium'
import { checks } from './testing/contract-checks'
import { TestDesktop } from './testing/test-desktop'

const folder = mkdtempSync(join(tmpdir(), 'corvane-desktop-'))
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))

describe('in Chromium', () => {
  let desktop: TestDesktop
  let ended: Promise<unknown>

  beforeAll(async () => {
    let end: (value: unknown) => void
    // Settled by the shell's `end` callback, which lets the last hook wait for the exit code.
    ended = new Promise((resolve) => (end = resolve))
    await bundlePageScripts(folder)
    // Reads what the bundling before it has written, so the two cannot change places.
    const script = (name: string) => readFileSync(join(folder, name), 'utf8')
    const shell = await createChromiumShell({
      executable: findChromium()!,
      headless: true,
      home: folder,
      pagesFolder: folder,
      resourcesPath: folder,
      version: '1.0.0',
      args: [],
      isDev: false,
      settings: settingsFrom({}),
      buildInfo: { buildId: '', updatesEnabled: true },
      scripts: { frame: script('page-frame.js'), bridge: script('page-bridge.js') },
      print: () => undefined,
      end: (code) => end(code),
    })
    desktop = new TestDesktop(shell)
    await desktop.start()
  })
  afterAll(async () => {
    desktop.stop()
    // Leaves by the shell's own exit; the hook passes only if code 0 arrives at `end`.
    desktop.shell.app.exit(0)
    expect(await ended).toBe(0)
  })

  // The tests share one desktop, so what a check leaves behind is there for the next.
  test.each(Object.entries(checks))('%s', (_, check) => desktop.run(check), 20_000)
})

describe('in Electron', () => {
  const runtime = electronRuntime()
  // Without the runtime a skipped test stands in, so the run shows the gap and does not fail.
  if (!runtime) return test.skip('its runtime is missing: "npm start -- --electron" fetches it')

  test('keeps the same contract', async () => {
    await bundleForElectron('main/desktop/testing/contract-in-electron.ts', folder)
    // Rejects if the process ends with a code other than 0, which fails the test before any output
    // is compared.
    const { stdout } = await promisify(execFile)(runtime, [join(folder, 'electron.cjs'), ...ELECTRON_SWITCHES])
    // Keeps the lines that look like JSON objects, as the runtime may print others.
    const results = stdout.split('\n').filter((line) => line.startsWith('{'))
    // Expects one bare name per check, in order: checks "a" and "b" need {"name":"a"} and then
    // {"name":"b"}. A missing line or a further field fails.
    expect(results.map((line) => JSON.parse(line))).toEqual(Object.keys(checks).map((name) => ({ name })))
  }, 120_000)
})
