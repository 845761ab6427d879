/*
 * Runs the generated updater script in real bash against small bundles in a temporary home, with
 * system tools replaced by stubs. `setUp` writes the script, an installed bundle marked `old` and
 * a staged one marked `new`; its `run` returns the exit code, the marker found afterwards and the
 * log joined with the recorded tool calls. A result of `[1, 'old']` therefore means that the
 * script failed but the installed version is still in place.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeHost, writeFile } from '../../testing/fake-host'
import { runWithStubs } from '../../testing/stub-tools'
import { buildMacUpdaterScript } from './mac-updater-script'

vi.setConfig({ testTimeout: 60_000 })

/** Moving the staged bundle needs administrator rights. */
const PROTECTED_MV = '[[ "$1" == *.new && -z "$ADMIN" ]] && exit 1; exec /bin/mv "$@"'
/**
 * Runs the last argument as a shell command with `ADMIN` set, which is what lets the `mv` stub
 * above move the staged bundle.
 */
const GRANTS_ADMIN = '[[ "$*" == *administrator* ]] && ADMIN=1 /bin/sh -c "${@: -1}"'

/**
 * With `'version'` the staged bundle exists but lacks `Contents`; with `null` there is no staged
 * bundle.
 */
function setUp(stagedFile: string | null = 'Contents/version') {
  const home = fakeHost().shell.app.path('home')
  // A name that breaks careless quoting and patterns.
  const app = join(home, `应用 (1) it's $(x) "q"`, 'Corvane.app')
  const [script, staging, logs] = ['updater.sh', 'staging', 'logs'].map((name) => join(home, name))
  writeFile(script, buildMacUpdaterScript(staging, logs))
  writeFile(join(app, 'Contents/version'), 'old')
  if (stagedFile) writeFile(join(`${app}.new`, stagedFile), 'new')

  async function run(stubs: Record<string, string> = {}) {
    // The defaults refuse administrator rights and make `sleep` return at once. A scenario's own
    // stubs come last and so replace them.
    const tools = { open: '', osascript: 'exit 1', caffeinate: '', xattr: '', chown: '', sleep: '', ...stubs }
    const { code, calls } = await runWithStubs(home, [script, app, `${app}.new`], tools)
    // Checked in each run, failed ones included: the user must get the client back whatever the
    // outcome.
    expect(calls).toContain(`open ${app}\n`)
    const log = readFileSync(join(logs, readdirSync(logs)[0]), 'utf8')
    return { outcome: [code, readFileSync(join(app, 'Contents/version'), 'utf8')], said: log + calls }
  }
  return { app, run }
}

test.each<[string, Record<string, string>, string | null, unknown[], string]>([
  ['swaps the bundles', {}, 'Contents/version', [0, 'new'], 'Fast path succeeded.'],
  [
    'asks for rights',
    { mv: PROTECTED_MV, osascript: GRANTS_ADMIN },
    'Contents/version',
    [0, 'new'],
    'Admin path succeeded.',
  ],
  [
    'rolls back when they are refused',
    { mv: PROTECTED_MV },
    'Contents/version',
    [1, 'old'],
    '更新失败，已保留原版本。',
  ],
  ['rolls back from an incomplete bundle', {}, 'version', [1, 'old'], '更新失败，已保留原版本。'],
  ['reports a missing bundle', {}, null, [1, 'old'], '更新失败：新版本文件丢失，请重新下载'],
])('the script %s', async (_case, stubs, stagedFile, expected, text) => {
  const { app, run } = setUp(stagedFile)
  const { outcome, said } = await run(stubs)
  expect(outcome).toEqual(expected)
  expect(said).toContain(text)
  // Polled because the old bundle may still be there for a moment after the script has exited.
  await expect.poll(() => existsSync(`${app}.old`), { timeout: 10_000 }).toBe(false)
})

test('the script kills a client that does not exit', async () => {
  const { app, run } = setUp()
  // `argv0` makes this process look like the installed client in the process list. The absolute
  // path bypasses the `sleep` stub, so it would outlive the script if it were not killed.
  const client = spawn('/bin/sleep', ['60'], { argv0: join(app, 'Contents/MacOS/Corvane') })
  onTestFinished(() => void client.kill())
  // The exit listener is attached before the script starts, so the kill cannot be missed.
  const [[, signal], { outcome }] = await Promise.all([once(client, 'exit'), run()])
  expect({ signal, outcome }).toEqual({ signal: 'SIGKILL', outcome: [0, 'new'] })
})

test('no unbraced variable is followed by a character that bash 3.2 would read into its name', () => {
  // Matches a name followed directly by a character outside printable ASCII: `$app，` would fail
  // the test, `${app}，` would not.
  expect(buildMacUpdaterScript('/s', '/l')).not.toMatch(/\$\w+[^\n -~]/)
})
