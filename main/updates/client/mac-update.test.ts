import { existsSync, mkdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ProgressReport } from '@/common/bridge'
import type { VersionRecord } from '@/common/updates'
import { fakeProcesses, type ProcessResult } from '../../backend/testing/fake-processes'
import { systemClock } from '../../clock'
import { fakeHost, writeFile } from '../../testing/fake-host'
import type { BackendPause } from './backend-pause'
import { createClientUpdate } from './client-update'

const server = createServer(({ url }, response) => response.end(Buffer.alloc(Number(url?.slice(1)) * 1024 * 1024)))
const packageOf = (mebibytes: number) => `http://127.0.0.1:${(server.address() as AddressInfo).port}/${mebibytes}`
beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)))
afterAll(() => void server.close())

interface Scenario {
  announced?: () => string
  requested?: string
  /** Where the archive holds its bundle. */
  bundle?: string
  tools?: Record<string, ProcessResult>
}

async function update({ announced = () => packageOf(10), requested, bundle = 'a/b/Other.app', tools }: Scenario = {}) {
  const steps: string[] = []
  const { runner } = fakeProcesses((line) => {
    const [tool] = line.split(' ')
    steps.push(tool)
    if (line.startsWith('ditto -x')) {
      const contents = join(line.split(' ').at(-1)!, bundle, 'Contents')
      for (const file of ['Info.plist', 'MacOS/Corvane']) writeFile(join(contents, file))
    }
    return tools?.[tool] ?? { output: tool === 'plutil' ? 'Corvane\n' : '' }
  })
  const clock = { ...systemClock, after: (ms: number, action: () => void) => systemClock.after(ms / 1000, action) }
  const { host, shell } = fakeHost({ platform: 'darwin' }, { processes: runner, clock })
  const installed = join(shell.app.path('home'), 'Corvane.app')
  mkdirSync(installed, { recursive: true })
  Object.assign(shell.app, { executablePath: join(installed, 'Contents/MacOS/Corvane') })
  const window = shell.createWindow({ width: 1, height: 1, frame: 'frameless', bridge: true })
  host.state.loginWindow = window

  await createClientUpdate(host, {
    pause: { stopBackend: async () => void steps.push('stop backend') } as BackendPause,
    refusal: () => undefined,
    offeredRecord: () => ({ client_download_url: { darwin: announced() } }) as unknown as VersionRecord,
  }).download(requested ?? announced())
  return {
    shell,
    steps,
    phases: [...new Set(window.sent.map(({ payload }) => (payload as ProgressReport).phase))],
    leftovers: [`${installed}.new`, join(shell.app.path('temp'), 'corvane_downloads/Corvane_update.zip')].map(
      existsSync,
    ),
    log: () => readFileSync(join(shell.app.path('userData'), 'logs/startup-update.log'), 'utf8'),
  }
}

test('stages and verifies the bundle, stops the backend, starts the script and quits', async () => {
  const { shell, steps, phases, leftovers } = await update()
  expect(steps).toEqual(['df', 'ditto', 'plutil', 'xattr', 'codesign', 'stop backend', '/bin/bash'])
  expect(phases).toEqual(['downloading', 'extracting', 'verifying', 'preparing', 'ready', 'installing'])
  expect(leftovers).toEqual([true, false])
  await vi.waitFor(() => expect(shell.app.exitCode).toBe(0))
})

test.each<[string, Scenario]>([
  ['更新信息已发生变化', { requested: 'https://foreign.test/Corvane.zip' }],
  ['下载地址不安全', { announced: () => 'http://packages.example/Corvane.zip' }],
  ['下载文件过小（9437184 字节），疑似损坏', { announced: () => packageOf(9) }],
  ['磁盘空间不足（可用 20MB，需要 30MB）', { tools: { df: { output: 'head\n/dev/disk1 9 9 20480 1% /\n' } } }],
  ['解压失败：', { tools: { ditto: { code: 1 }, unzip: { code: 9 } } }],
  ['更新包中未找到 .app 文件', { bundle: 'a/b/c/d/Corvane.app' }],
  ['主可执行文件缺失', { tools: { plutil: { output: 'Missing' } } }],
  ['新版本签名校验未通过', { tools: { codesign: { code: 1 } } }],
])('%s: the backend keeps running and nothing stays staged', async (message, scenario) => {
  const { steps, phases, leftovers, log } = await update(scenario)
  expect(log()).toContain(message)
  expect([phases.at(-1), steps.includes('stop backend'), leftovers]).toEqual(['error', false, [false, false]])
})
