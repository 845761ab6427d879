/*
 * Checks the two install steps against a fake host, in which a mock stands for the installer
 * process and the reports are gathered in a list. The cases cover the timed progress, refusals
 * before anything starts, the check for the client's program afterwards, and a backend failure.
 */
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { ProgressReport } from '@/common/bridge'
import { settingsFrom } from '@/common/settings'
import type { ProcessEnd } from '../host'
import { fakeHost, useFakeTime, writeFile } from '../testing/fake-host'
import { installBackend, installClient } from './install-sequence'

/**
 * By default the fake installer exits with 0 at once and leaves no files. The target folder has a
 * space in its name, which shows that "/D=" is passed on unquoted.
 */
function setUp(end: () => Promise<Partial<ProcessEnd>> = async () => ({ code: 0 })) {
  const start = vi.fn(() => ({ pid: 7, ended: end() as Promise<ProcessEnd> }))
  const { host, shell } = fakeHost({}, { processes: { start, isRunning: () => true } })
  const installer = join(shell.app.path('temp'), 'installer.exe')
  writeFile(installer)
  const reports: ProgressReport[] = []
  const programs = join(shell.app.path('temp'), 'a b')
  const run = (folder = programs, file = installer) =>
    installClient(host, file, folder, (report) => reports.push(report))
  return { start, installer, programs, reports, run }
}

test('the timed stages stop with the installer, whose exit code decides', async () => {
  const wait = useFakeTime()
  // The stages are due after 300, 1500, 3300 and 4500 ms. An end at 3400 ms lets three of them
  // through, 10, 25 and 45, before the error's 0.
  const takesLong = () => new Promise<{ code: number }>((end) => setTimeout(() => end({ code: 2 }), 3400))
  const { start, installer, programs, reports, run } = setUp(takesLong)
  void run()
  // The folder is tried with real file access first, so the clock may move only once the installer
  // has started.
  await vi.waitFor(() => expect(start).toHaveBeenCalled())
  // A minute is well past the last stage at 5900 ms, so one that was not cancelled would show up
  // in the reports.
  await wait(60_000)
  expect(start.mock.calls).toEqual([[installer, ['/S', `/D=${programs}`], { verbatimArguments: true }]])
  expect(reports.map(({ percent }) => percent)).toEqual([10, 25, 45, 0])
  expect(reports.at(-1)).toEqual({ phase: 'error', stage: 'frontend', percent: 0, message: '安装失败，退出码: 2' })
})

// The second folder holds a quote and the third is relative, so both fail the validity check;
// undefined selects the installer that exists.
test.each([
  ['/apps', '/missing.exe', '找不到安装包: /missing.exe'],
  ['/apps" /other', undefined, '安装失败: 安装位置无效'],
  ['apps', undefined, '安装失败: 安装位置无效'],
])('folder %s with installer %s starts nothing', async (folder, file, message) => {
  const { start, reports, run } = setUp()
  await run(folder, file)
  expect(start).not.toHaveBeenCalled()
  expect(reports.map((report) => report.message)).toEqual([message])
})

// The same exit code 0 gives false and then true: only the presence of the executable differs.
test('an installer that ends well must have left the client in the folder', async () => {
  const { programs, reports, run } = setUp()
  expect(await run()).toBe(false)
  expect(reports.at(-1)).toMatchObject({ phase: 'error', message: `安装失败: “${programs}”中没有客户端程序` })
  writeFile(join(programs, 'Corvane.exe'))
  expect(await run()).toBe(true)
})

test('a backend that cannot be installed says why', async () => {
  const { host } = fakeHost({}, { settings: { ...settingsFrom({}), objectStorageBaseUrl: 'http://storage.example' } })
  const reports: ProgressReport[] = []
  await installBackend(host, (report) => reports.push(report))
  const message = expect.stringMatching(/^下载地址不安全/)
  expect(reports.at(-1)).toEqual({ phase: 'error', stage: 'backend', percent: 0, message })
})
