import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { ProgressReport } from '@/common/bridge'
import type { ProcessEnd } from '../host'
import { fakeHost, useFakeTime, writeFile } from '../testing/fake-host'
import { installClient } from './install-sequence'

function setUp(ended: Promise<Partial<ProcessEnd>>) {
  const start = vi.fn(() => ({ pid: 7, ended: ended as Promise<ProcessEnd> }))
  const { host, shell } = fakeHost({}, { processes: { start } })
  const installer = join(shell.app.path('temp'), 'installer.exe')
  writeFile(installer)
  const reports: ProgressReport[] = []
  const run = (folder = '/a b/c', file = installer) =>
    installClient(host, file, folder, (report) => reports.push(report))
  return { start, installer, reports, run }
}

test('the timed stages stop with the installer, whose exit code decides', async () => {
  const wait = useFakeTime()
  const { start, installer, reports, run } = setUp(new Promise((end) => setTimeout(() => end({ code: 2 }), 3400)))
  void run()
  await wait(60_000)
  expect(start.mock.calls).toEqual([[installer, ['/S', '/D=/a b/c'], { verbatimArguments: true }]])
  expect(reports.map(({ percent }) => percent)).toEqual([10, 25, 45, 0])
  expect(reports.at(-1)).toEqual({ phase: 'error', stage: 'frontend', percent: 0, message: '安装失败，退出码: 2' })
})

test.each([
  ['/apps', '/missing.exe', '找不到安装包: /missing.exe'],
  ['/apps" /other', undefined, '安装失败: 安装位置无效'],
  ['apps', undefined, '安装失败: 安装位置无效'],
])('folder %s with installer %s starts nothing', async (folder, file, message) => {
  const { start, reports, run } = setUp(Promise.resolve({ code: 0 }))
  await run(folder, file)
  expect(start).not.toHaveBeenCalled()
  expect(reports.map((report) => report.message)).toEqual([message])
})
