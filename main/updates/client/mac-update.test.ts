import { existsSync, mkdirSync, readdirSync, readFileSync, type RmOptions } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { ProgressReport } from '@/common/bridge'
import type { VersionRecord } from '@/common/updates'
import { fakeProcesses, type ProcessResult } from '../../backend/testing/fake-processes'
import { systemClock } from '../../clock'
import type { Clock } from '../../host'
import { fakeHost, writeFile } from '../../testing/fake-host'
import type { BackendPause } from './backend-pause'
import { createClientUpdate } from './client-update'

const ARCHIVE = 'Resources/app.asar'
const server = createServer(({ url }, response) => response.end(Buffer.alloc(Number(url?.slice(1)) * 1024 * 1024)))
const packageOf = (mebibytes: number) => `http://127.0.0.1:${(server.address() as AddressInfo).port}/${mebibytes}`
beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)))
afterAll(() => void server.close())

/** The first bytes of programs as their compilers wrote them. */
const HEADERS = {
  universal: 'cafebabe0000000201000007000000030000400000013cc00000000e0100000c00000000000180000000ff2a0000000e00000000',
  x64: 'cffaedfe0700000103000000020000000f0000008808000004002000',
  arm64: 'cffaedfe0c000001000000000200000010000000f807000004002000',
}

// As under Electron, which shows an archive as a folder: a folder around it can never be emptied.
vi.mock('node:fs/promises', async (load) => {
  const real = await load<typeof import('node:fs/promises')>()
  const holdsArchive = (path: string) =>
    existsSync(path) && readdirSync(path, { recursive: true }).some((name) => String(name).endsWith('.asar'))
  return {
    ...real,
    async rm(path: string, options: RmOptions) {
      if (options.recursive && holdsArchive(path)) throw new Error(`ENOTEMPTY: directory not empty, rmdir '${path}'`)
      return real.rm(path, options)
    },
  }
})

interface Scenario {
  announced?: () => string
  requested?: string
  /** Where the archive holds its bundle. */
  bundle?: string
  program?: keyof typeof HEADERS
  /** Whether an earlier update has failed and left its bundles behind. */
  afterFailure?: boolean
  tools?: Record<string, ProcessResult>
}

async function update({
  announced = () => packageOf(10),
  requested,
  bundle = 'a/b/Other.app',
  program = 'universal',
  afterFailure,
  tools,
}: Scenario = {}) {
  const steps: string[] = []
  const { runner } = fakeProcesses((line) => {
    const [tool] = line.split(' ')
    steps.push(tool)
    if (line.startsWith('ditto -x')) {
      const contents = join(line.split(' ').at(-1)!, bundle, 'Contents')
      for (const file of ['Info.plist', ARCHIVE]) writeFile(join(contents, file))
      writeFile(join(contents, 'MacOS/Corvane'), Buffer.from(HEADERS[program], 'hex'))
    }
    return tools?.[tool] ?? { output: tool === 'plutil' ? 'Corvane\n' : '' }
  })
  // Only the wait before the quit is cut short, not the limit of the download.
  const after: Clock['after'] = (ms, action) => systemClock.after(ms === 3000 ? 0 : ms, action)
  const clock = { ...systemClock, after }
  const { host, shell } = fakeHost({ platform: 'darwin' }, { processes: runner, clock })
  const installed = join(shell.app.path('home'), 'Corvane.app')
  mkdirSync(installed, { recursive: true })
  Object.assign(shell.app, { executablePath: join(installed, 'Contents/MacOS/Corvane') })
  const staging = join(shell.app.path('home'), 'Library/Caches/Corvane/update-staging/Corvane.app')
  if (afterFailure) for (const old of [staging, `${installed}.new`]) writeFile(join(old, 'Contents', ARCHIVE))
  const window = shell.createWindow({ width: 1, height: 1, frame: 'frameless', bridge: true })
  host.state.loginWindow = window

  await createClientUpdate(host, {
    pause: {
      stopBackend: async () => void steps.push('stop backend'),
      startBackendAgain: async () => undefined,
    } as BackendPause,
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

test.each<[string, Scenario]>([
  ['the first time', { program: 'universal' }],
  ['after an update that failed', { program: 'x64', afterFailure: true }],
])('%s stages and verifies the bundle, stops the backend, starts the script and quits', async (_case, scenario) => {
  const { shell, steps, phases, leftovers } = await update(scenario)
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
  ['新版本不支持此 Mac 的处理器（x64）', { program: 'arm64' }],
  ['新版本签名校验未通过', { tools: { codesign: { code: 1 } } }],
])('%s: the backend keeps running and nothing stays staged', async (message, scenario) => {
  const { steps, phases, leftovers, log } = await update(scenario)
  expect(log()).toContain(message)
  expect(phases.at(-1)).toBe('error')
  expect(steps).not.toContain('stop backend')
  expect(leftovers).toEqual([false, false])
})
