/*
 * Drives the Windows client update through createUpdates, with a fake feed, fake processes, fake
 * time and a window that records what it is sent. A test starts the download, emits the feed's
 * events by hand and moves the time forward. It then reads the started command lines, the last
 * report, the calls to the backend and the exit code. The failures matter as much as the success:
 * after them the client must stay open, with its backend running again.
 */
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import type { OfferedVersion } from '@/common/updates'
import type { BackendPackage, BackendSupervisor } from '../../backend/contract'
import { fakeProcesses, type ProcessResult } from '../../backend/testing/fake-processes'
import { EventSource } from '../../desktop/events'
import type { DownloadedInstaller, FeedEvents, FeedRelease, InstallerFeed } from '../../desktop/installer-feed'
import { fakeHost, useFakeTime, writeFile } from '../../testing/fake-host'
import type { VersionOffer } from '../contract'
import { createUpdates } from '../updates'

const BACKEND_URL = 'https://packages.example/backend.zip'
const INSTALLER = String.raw`C:\cache dir\setup.exe`
/**
 * Each failed attempt reports this same text to the window, whatever the cause. The specific
 * message is found only in the rejection of downloadClientUpdate.
 */
const FAILED = { phase: 'error', percent: 0, message: '客户端更新未完成，请稍后重试。详细原因已记录到日志。' }

interface Scenario {
  record?: Partial<OfferedVersion>
  release?: FeedRelease
  feed?: Partial<InstallerFeed>
  installer?: Partial<DownloadedInstaller>
  /**
   * Decides how a started command line ends. Undefined leaves the process to succeed, which the
   * elevated starts below rely on.
   */
  run?: (line: string) => ProcessResult | undefined
}

/**
 * Each scenario overrides only what its test is about; without overrides the check passes and the
 * installer succeeds.
 */
function setUp({ record, release, feed: feedOverrides, installer, run }: Scenario = {}) {
  const wait = useFakeTime()
  const processes = fakeProcesses(run)
  const { host, shell } = fakeHost({ platform: 'win32', packaged: true }, { processes: processes.runner })
  // The update refuses to run without this file in the resources. Only its existence is checked.
  writeFile(join(shell.app.resourcesPath, 'app-update.yml'))
  const events = new EventSource<FeedEvents>()
  const downloads: { cancellation: AbortSignal; reject(error: Error): void }[] = []
  const feed: InstallerFeed = {
    on: (event, listener) => events.on(event, listener),
    isActive: () => true,
    // This is the same moment as 08:00 at UTC+8, the hour in the pending record below. The two
    // dates are never compared with each other; each must be later than the build.
    readRelease: async () => ({ version: '1.0.0', releaseDate: '2026-02-01T00:00:00.000Z', ...release }),
    supportsSystem: async () => true,
    // A passed check leads straight to feed.download, because the listener for this event starts
    // it.
    acceptRelease: () => events.emit('update-available', undefined),
    // Never resolves, because the update moves on by the "update-downloaded" event and not by this
    // promise. The kept reject lets a test fail a download long after its attempt has ended.
    download: (cancellation) => new Promise((_resolve, reject) => downloads.push({ cancellation, reject })),
    downloadedInstaller: () => ({ path: INSTALLER, needsAdminRights: false, ...installer }),
    markHandedOver: () => undefined,
    ...feedOverrides,
  }
  host.shell.openInstallerFeed = async () => feed

  const window = shell.createWindow({ width: 1, height: 1, frame: 'frameless', bridge: true })
  host.state.updateWindow = window
  // The release date that the check compares with the build comes from this record, so a scenario
  // changes it here.
  host.state.pendingUpdate = {
    release_date: '2026-02-01 08:00:00',
    latest_server_version: '1.1.0',
    server_download_url: { win: BACKEND_URL },
    ...record,
  } as OfferedVersion
  const backend = {
    startBackendService: vi.fn(),
    stopBackendService: vi.fn(async () => undefined),
    waitForBackendReady: vi.fn(async () => true),
  }
  // A backend update that has begun never ends, which keeps it running for the test of mutual
  // exclusion.
  const backendPackage = { updateBackendPackage: () => new Promise(() => undefined) } as unknown as BackendPackage
  const startup = () => ({ phase: 'ready', offer: undefined })
  const updates = createUpdates(host, backendPackage, backend as unknown as BackendSupervisor, startup)

  // The three seconds are the pause between the stop of the backend and the start of the
  // installer. A process that ends at once has its whole outcome handled by then; one that hangs
  // needs three seconds more.
  async function downloadAndInstall() {
    await updates.downloadClientUpdate()
    events.emit('update-downloaded', undefined)
    await wait(3000)
  }
  const lastReport = () => window.sent.at(-1)?.payload
  return {
    shell,
    state: host.state,
    window,
    updates,
    backend,
    events,
    downloads,
    processes,
    wait,
    downloadAndInstall,
    lastReport,
  }
}

/**
 * Has the shape of Node's own spawn errors. The updater chooses by the code: EACCES leads to an
 * elevated start, ENOENT is a plain failure.
 */
const spawnError = (code: string) => Object.assign(new Error(code), { code })

test('downloads once, stops the backend, starts the installer after three seconds and quits', async () => {
  const installer = { installFolder: String.raw`C:\a b\c`, packageFile: String.raw`C:\p.7z` }
  const { shell, state, updates, backend, events, downloads, processes, wait, lastReport } = setUp({
    installer,
    // An installer that does not end counts as working, but only after the three seconds in which
    // it could still refuse.
    run: () => 'hangs',
  })
  // Both calls resolve when the check is done, not the download, and they must share one attempt.
  await Promise.all([updates.downloadClientUpdate(), updates.downloadClientUpdate()])
  expect(downloads).toHaveLength(1)
  // The percentage is cut off, not rounded, so 41.9 shows as 41 and 100 cannot appear early.
  events.emit('download-progress', { percent: 41.9, bytesPerSecond: 7 })
  expect(lastReport()).toEqual({ phase: 'downloading', percent: 41, speed: 7, message: '正在下载客户端更新...' })

  events.emit('update-downloaded', undefined)
  // One millisecond before the limit the backend has been stopped, but no process has started yet.
  await wait(2999)
  expect({ callCount: backend.stopBackendService.mock.calls.length, lines: processes.lines }).toEqual({
    callCount: 1,
    lines: [],
  })
  await wait(1)
  // "/D=" stays unquoted despite the blank in the folder, whereas the package option is quoted as
  // a whole, name included.
  expect(processes.lines).toEqual([
    String.raw`${INSTALLER} --updated /S --force-run /D=C:\a b\c "--package-file=C:\p.7z"`,
  ])
  expect(processes.options).toEqual([{ detached: true, verbatimArguments: true }])
  // A user who quits now and starts the client again must not get the old one while the installer replaces it.
  expect({ exitCode: shell.app.exitCode, isBeingReplaced: state.isBeingReplaced }).toEqual({
    exitCode: undefined,
    isBeingReplaced: true,
  })
  // With the three seconds before the start, the client quits six seconds after the download.
  await wait(3000)
  expect(shell.app.exitCode).toBe(0)
})

// The cases follow the order of the checks, and each breaks just one of them. A staging percentage
// of 100 is refused too, because its mere presence counts. In the test names "%j" drops functions,
// so both feed cases print alike and the message tells them apart.
test.each<[Scenario, string]>([
  [{ record: { release_date: null } }, '更新信息已失效'],
  [{ feed: { isActive: () => false } }, '当前运行环境不支持自动更新'],
  [{ record: { release_date: '2026-01-01 00:00:00' } }, '暂未确认有可安装的新构建'],
  [{ release: { version: 'v2' } }, '更新包信息不完整'],
  [{ release: { stagingPercentage: 100 } }, '尚未开放给此更新方式'],
  [{ feed: { supportsSystem: async () => false } }, '当前系统版本暂不支持此更新'],
  [{ release: { releaseDate: '2025-12-31T16:00:00Z' } }, '更新包尚未同步到最新构建'],
])('%j downloads nothing: %s', async (scenario, message) => {
  const { updates, downloads, lastReport } = setUp(scenario)
  await expect(updates.downloadClientUpdate()).rejects.toThrow(message)
  expect({ downloads, lastReport: lastReport(), isUpdating: updates.isUpdating() }).toEqual({
    downloads: [],
    lastReport: FAILED,
    isUpdating: false,
  })
})

// The number counts the started processes: one when the need is known beforehand, two when a plain
// start is denied first. Only the plain start begins with the installer's path, so the elevated
// one succeeds.
test.each<[string, Scenario, number]>([
  ['is known to need administrator rights', { installer: { needsAdminRights: true } }, 1],
  ['is denied access', { run: (line) => (line.startsWith(INSTALLER) ? spawnError('EACCES') : undefined) }, 2],
])('an installer that %s starts elevated', async (_case, scenario, starts) => {
  const { shell, processes, downloadAndInstall } = setUp(scenario)
  await downloadAndInstall()
  expect(processes.lines).toHaveLength(starts)
  expect(processes.lines.at(-1)).toContain(`elevate.exe "${INSTALLER}" --updated /S --force-run`)
  expect(shell.app.exitCode).toBe(0)
})

// The first case fails inside elevate.exe, before the client is marked as being replaced. In the
// second the mark is already set, and the exit code within three seconds must clear it again.
test.each<[string, Scenario]>([
  ['the user refuses the administrator rights', { installer: { needsAdminRights: true }, run: () => ({ code: 1 }) }],
  ['the installer ends at once, as while another one is open', { run: () => ({ code: 2 }) }],
])('when %s, the client stays and the backend starts again', async (_case, scenario) => {
  const { shell, state, backend, downloadAndInstall, lastReport } = setUp(scenario)
  await downloadAndInstall()
  expect({
    lastReport: lastReport(),
    exitCode: shell.app.exitCode,
    isBeingReplaced: state.isBeingReplaced,
  }).toEqual({ lastReport: FAILED, exitCode: undefined, isBeingReplaced: false })
  expect(backend.startBackendService).toHaveBeenCalledOnce()
})

test('late events of an abandoned attempt change nothing', async () => {
  const { shell, updates, backend, events, downloads, processes, wait } = setUp()
  await updates.downloadClientUpdate()
  // The error ends the attempt, so the download event after it finds nothing that is downloading
  // and must not stop the backend.
  events.emit('error', new Error('reset'))
  events.emit('update-downloaded', undefined)
  expect(backend.stopBackendService).not.toHaveBeenCalled()

  await updates.downloadClientUpdate()
  // This rejection belongs to the first attempt, whose own fail function receives it. The second
  // attempt must keep running.
  downloads[0].reject(new Error('reset'))
  await wait(0)
  expect(updates.isUpdating()).toBe(true)

  events.emit('update-downloaded', undefined)
  await wait(1000)
  // Arrives one second into the pause of three. The ten seconds that follow would reveal a start
  // that was still scheduled.
  events.emit('error', new Error('late'))
  await wait(10_000)
  expect({ lines: processes.lines, exitCode: shell.app.exitCode }).toEqual({ lines: [], exitCode: undefined })
})

describe('updates, restore and continue exclude each other', () => {
  // With "required" false the rules never look at the release data, so the offer can do without
  // it.
  const offer = { plan: { required: false } } as VersionOffer

  test('while the client updates', async () => {
    const { window, updates, events } = setUp()
    await updates.downloadClientUpdate()
    await expect(updates.updateBackend(window, BACKEND_URL, '1.1.0')).rejects.toThrow('客户端更新正在进行')
    expect(await updates.canContinue(offer)).toBe('更新正在进行，请等待完成。')

    // From here the attempt can no longer be cancelled. A mere download would be, as the next test
    // shows.
    events.emit('update-downloaded', undefined)
    expect(await updates.continueRunningUpdate()).toEqual({ continued: false, message: '更新正在进行，请等待完成。' })
  })

  test('a download ends when the user returns to the client', async () => {
    const { window, updates, backend, events, downloads } = setUp()
    await updates.downloadClientUpdate()
    expect(await updates.continueRunningUpdate()).toEqual({ continued: true })
    expect(window.isDestroyed()).toBe(true)
    expect(downloads[0].cancellation.aborted).toBe(true)
    // The feed may still report the file after the cancelling, and that must not begin an install.
    events.emit('update-downloaded', undefined)
    expect(backend.stopBackendService).not.toHaveBeenCalled()
  })

  test('while the backend updates', async () => {
    const { window, updates } = setUp()
    // Not awaited, because this update never ends.
    void updates.updateBackend(window, BACKEND_URL, '1.1.0')
    await expect(updates.downloadClientUpdate()).rejects.toThrow('本地服务正在更新')
  })

  test('after a failed install the backend is started at once, and must respond before the user returns', async () => {
    // ENOENT does not ask for administrator rights, so the start is not repeated elevated.
    const { window, updates, backend, downloadAndInstall, lastReport } = setUp({ run: () => spawnError('ENOENT') })
    await downloadAndInstall()
    expect(lastReport()).toEqual(FAILED)
    expect(backend.startBackendService).toHaveBeenCalledOnce()

    backend.waitForBackendReady.mockResolvedValueOnce(false)
    // Left pending on purpose: while the client is being restored, a new download must be refused.
    const refused = updates.continueRunningUpdate()
    await expect(updates.downloadClientUpdate()).rejects.toThrow('正在恢复客户端')
    expect((await refused).message).toBe('本地服务还未恢复，请重试更新或退出客户端。')
    backend.waitForBackendReady.mockResolvedValueOnce(false)
    expect(await updates.canContinue(offer)).toBe('本地服务还未恢复，请重试更新或退出客户端。')

    // The mock now answers true again, so the wait succeeds. The count of one shows that restoring
    // waits for the backend started after the failure instead of starting another.
    expect(await updates.continueRunningUpdate()).toEqual({ continued: true })
    expect({ callCount: backend.startBackendService.mock.calls.length, isDestroyed: window.isDestroyed() }).toEqual({
      callCount: 1,
      isDestroyed: true,
    })
  })
})
