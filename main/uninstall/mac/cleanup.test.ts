/*
 * Tests the ways in which the Mac client removes its data: the agent's script, the running
 * client's watch and the uninstall command, plus the command that lifts the quarantine. Scripts
 * run in real bash on a temporary installation, with risky tools replaced by stubs that record
 * their calls. What matters most is that data survives when the bundle was merely moved.
 */
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { fakeProcesses } from '../../backend/testing/fake-processes'
import { fakeHost, useFakeTime, writeFile } from '../../testing/fake-host'
import { runWithStubs } from '../../testing/stub-tools'
import { watchMacBundleRemoval } from './bundle-watch'
import { buildCleanupAgentScript, installMacCleanupAgent } from './cleanup-agent'
import { agentFile, residuePaths } from './residue'

// Must exceed the 30,000 ms of vi.waitFor below, or the test would time out before the failed
// expectation is reported.
vi.setConfig({ testTimeout: 60_000 })

function installation() {
  const processes = fakeProcesses()
  const { host, shell } = fakeHost({ platform: 'darwin', packaged: true }, { processes: processes.runner })
  const home = shell.app.path('home')
  const bundle = join(home, 'Applications/Corvane.app')
  const database = join(home, 'Library/Application Support/Corvane/backend/velko_trading.db')
  Object.assign(shell.app, { executablePath: join(bundle, 'Contents/MacOS/Corvane') })
  for (const file of [shell.app.executablePath, database]) writeFile(file)
  // A rename keeps the inode, which is how both cleanups recognise the bundle.
  const moveTo = (place: string) => {
    mkdirSync(dirname(join(home, place)), { recursive: true })
    renameSync(bundle, join(home, place))
  }
  return { host, shell, home, bundle, database, processes, moveTo }
}

describe.each([
  ['in the Trash', '.Trash/Corvane.app', true],
  ['in the Trash beside an older copy', '.Trash/Corvane 10.15.02.app', true],
  ['moved, with an older copy in the Trash', 'Desktop/Corvane.app', false],
])('an application that is %s', (_case, place, cleaned) => {
  const move = ({ home, moveTo }: ReturnType<typeof installation>) => {
    moveTo(place)
    // In the first case the folder is the moved bundle itself and mkdir changes nothing. In the
    // others it creates a second bundle with another inode, the older copy that must not count.
    mkdirSync(join(home, '.Trash/Corvane.app'), { recursive: true })
  }

  test(`is cleaned up by the agent: ${cleaned}`, async () => {
    const installed = installation()
    // Built before the move, because it reads the inode from the bundle's original place.
    const script = buildCleanupAgentScript(installed.host, installed.bundle)
    move(installed)
    // rm is not stubbed here, so the database really disappears; the empty sleep skips the five
    // seconds.
    const { calls } = await runWithStubs(installed.home, ['-c', script], { sleep: '', pkill: '', launchctl: '' })
    expect(existsSync(installed.database)).toBe(!cleaned)
    expect(calls.includes('pkill')).toBe(cleaned)
  })

  test(`is cleaned up by the running client: ${cleaned}`, async () => {
    const wait = useFakeTime()
    const installed = installation()
    const backend = { stopBackendService: vi.fn(async () => undefined) }
    watchMacBundleRemoval(installed.host, backend)
    // The check at 10,000 ms finds the bundle in place; the one at 20,000 ms notices the move.
    await wait(10_000)
    move(installed)
    await wait(10_000)
    expect(backend.stopBackendService).toHaveBeenCalledTimes(Number(cleaned))
    // The cleanup does real disk work that fake time does not cover, so its end is polled for.
    if (cleaned) await vi.waitFor(() => expect(installed.shell.app.exitCode).toBe(0), 30_000)
    expect(existsSync(installed.database)).toBe(!cleaned)
  })
})

test('a client outside /Applications installs no agent', async () => {
  // This bundle lies in Applications below the home folder, which is not INSTALLED_BUNDLE.
  const { host, processes } = installation()
  await installMacCleanupAgent(host)
  expect(existsSync(agentFile(host))).toBe(false)
  expect(processes.lines).toEqual([])
})

test.each([
  ['确定卸载', true],
  ['取消', false],
])('the uninstall command after "%s" deletes the residue: %s', async (choice, deleted) => {
  const { host, home } = installation()
  // The osascript stub answers the dialog with the given choice. With rm stubbed nothing is
  // deleted, and the recorded arguments show what would have been.
  const stubs = { osascript: `echo ${choice}`, rm: '', pkill: '', launchctl: '', sleep: '' }
  const { calls } = await runWithStubs(home, ['resources/mac/Uninstall Corvane.command'], stubs)
  const paths = [...residuePaths(host), agentFile(host)]
  // Ties the command's own list to residuePaths: a path added there but not in the command fails
  // the confirmed case, and a cancelled one must name none.
  expect(paths.filter((path) => calls.includes(` ${path}`))).toEqual(deleted ? paths : [])
})

test('the release command lifts the quarantine of the bundle beside it, and of nothing else', async () => {
  const { home, bundle } = installation()
  const command = join(dirname(bundle), '一键放行.command')
  writeFile(command, readFileSync('resources/mac/一键放行.command'))
  // The stub fails for -p and succeeds otherwise, as if the attribute were gone when the command
  // looks for it afterwards.
  const { code, calls } = await runWithStubs(home, [command], { xattr: '[ "$1" != -p ]' })
  // Comparing the whole record means that an additional call, or a path other than the bundle,
  // fails the test.
  expect({ code, calls }).toEqual({
    code: 0,
    calls: ['-drs', '-p'].map((flag) => `xattr ${flag} com.apple.quarantine ${bundle}\n`).join(''),
  })
})
