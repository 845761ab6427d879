import { rmSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { settingsFrom } from '@/common/settings'
import type { VersionRecord } from '@/common/updates'
import type { BackendPackage, BackendSupervisor } from '../backend/contract'
import { fakeProcesses } from '../backend/testing/fake-processes'
import { systemClock } from '../clock'
import { FakeShell, type FakeWindow } from '../desktop/testing/fake-shell'
import { createHost, type Host } from '../host'
import { showFirstLiveWindow } from '../windows/page-window'
import { createTray } from '../windows/tray'
import type { Updates, VersionOffer } from './contract'
import { isTradingHours } from './trading-hours'
import { createUpdates } from './updates'

const PACKAGE = 'https://packages.example/linux.zip'
/**
 * Its date equals the build below, so the client itself is not outdated. The update comes from the
 * backend alone: 1.1.0 against the installed 1.0.0.
 */
const release: VersionRecord = {
  update_type: 'both',
  force_update: false,
  latest_client_version: '1.0.0',
  latest_server_version: '1.1.0',
  release_date: '2026-01-01 00:00:00',
  release_notes: [],
  client_download_url: {},
  server_download_url: { linux: PACKAGE, win: 'https://packages.example/windows.zip' },
}

let shell: FakeShell
let host: Host
let main: FakeWindow
let updates: Updates
/** The response of the backend's release endpoint. */
let response: unknown
/**
 * Read anew on each call, so a test installs a version by assigning it.
 */
let installed: string | undefined
let startup: { phase: string; offer: VersionOffer | undefined }
/** What was done to the backend, in order. */
let done: string[]
/**
 * Handle on the latest package job, through which the test plays its steps: stop the backend, then
 * succeed or fail. The next job replaces it, so a test that needs an older one must keep its
 * parts.
 */
let packageJob: { stopBackend(): Promise<void>; signal?: AbortSignal; resolve(): void; reject(error: Error): void }
/**
 * Makes the backend count as not installed, as in the middle of a merge.
 */
let merging: boolean
/**
 * Whether the old backend still holds its port, which decides if it must be started again after a
 * failure.
 */
let stillRuns: boolean
let ready: Promise<boolean>

beforeEach(() => {
  // Only these are faked; promises and Node's other scheduling go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] })
  // 03:00 in Beijing lies between the trading hours that end at 02:30 and those that begin at
  // 08:30. The periodic check may thus open windows, and the few passes of a test stay within that
  // gap.
  vi.setSystemTime(new Date('2026-01-05T03:00+08:00'))
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => undefined)
  response = { code: 0, data: release }
  // Makes a fresh response for each request, because a body can be read only once.
  vi.stubGlobal('fetch', async () => Response.json(response))
  installed = '1.0.0'
  startup = { phase: 'ready', offer: undefined }
  done = []
  merging = false
  stillRuns = false
  ready = Promise.resolve(true)

  shell = new FakeShell()
  host = createHost({
    shell,
    settings: settingsFrom({}),
    buildInfo: { buildId: '2026-01-01 00:00:00', updatesEnabled: true },
    env: {},
    clock: systemClock,
    processes: fakeProcesses().runner,
  })
  host.state.backendListeners = []
  main = shell.createWindow({ width: 1, height: 1, frame: 'overlay', bridge: true })
  main.show()
  host.state.mainWindow = main
  const backendPackage = {
    readInstalledBackendVersion: () => installed,
    isBackendInstalled: () => !merging,
    updateBackendPackage: (_report, stopBackend, _url, version, signal) => {
      done.push(`download ${version}`)
      return new Promise<void>((resolve, reject) => (packageJob = { stopBackend, signal, resolve, reject }))
    },
  } as Partial<BackendPackage> as BackendPackage
  const backend = {
    startBackendService: () => void done.push('start'),
    stopBackendService: async () => void done.push('stop'),
    waitForBackendReady: () => ready,
    isBackendPortTaken: async () => stillRuns,
  } as Partial<BackendSupervisor> as BackendSupervisor
  updates = createUpdates(host, backendPackage, backend, () => startup)
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  rmSync(dirname(shell.app.resourcesPath), { recursive: true, force: true })
})

/**
 * One pass is the five-minute interval of the periodic check. The async variant lets promises
 * settle between the timers.
 */
const passes = (count: number) => vi.advanceTimersByTimeAsync(count * 300_000)
/**
 * Undefined when the window is not open, in spite of the cast; several tests rely on that.
 */
const updateWindow = () => shell.at('check-update') as FakeWindow
async function openWindow(): Promise<FakeWindow> {
  expect(await updates.openUpdateDialog()).toEqual({ hasUpdate: true })
  return updateWindow()
}

describe('the version check', () => {
  // The last column separates two kinds of "no update": false is an answer that offers nothing,
  // undefined is a response that could not be used. Both leave the visible state at false. A
  // success code may also be the text "200".
  it.each<[string, unknown, boolean | undefined]>([
    ['a newer backend', { code: '200', data: release }, true],
    ['nothing newer', { code: 0, data: { ...release, latest_server_version: '1.0.0' } }, false],
    ['a failure code', { code: 1, data: release }, undefined],
    ['a list', { code: 0, data: [release] }, undefined],
    ['a record without its kind', { code: 0, data: { ...release, update_type: undefined } }, undefined],
  ])('with %s', async (_case, given, hasUpdate) => {
    response = given
    expect((await updates.checkVersion())?.hasUpdate).toBe(hasUpdate)
    expect(updates.versionUpdateState().hasUpdate).toBe(hasUpdate ?? false)
  })

  it('notifies the windows of an update, and once when it is gone', async () => {
    await updates.checkVersion()
    response = { code: 0, data: { ...release, latest_server_version: '1.0.0' } }
    await updates.checkVersion()
    // Repeats the same result, which must not be sent again: three checks give two messages.
    await updates.checkVersion()
    expect(main.sent.map(({ channel, payload }) => [channel, (payload as { hasUpdate: boolean }).hasUpdate])).toEqual([
      ['version-update-state', true],
      ['version-update-state', false],
    ])
  })
})

// Each period includes its first minute and excludes its end, so 08:30 counts and 11:30 does not.
// The evening period runs past midnight, from 20:30 to 02:30.
it.each([
  ['08:29', false],
  ['08:30', true],
  ['11:30', false],
  ['13:00', true],
  ['15:30', false],
  ['20:29', false],
  ['20:30', true],
  ['02:29', true],
  ['02:30', false],
])('%s in Beijing is a trading hour everywhere: %s', (time, expected) => {
  // The offset in the time string fixes the moment, so only the zone of the machine varies. New
  // York appears in winter and in summer time. The days are Sundays, which count like the others.
  for (const [zone, day] of [
    ['Asia/Shanghai', '2026-01-04'],
    ['America/New_York', '2026-01-04'],
    ['America/New_York', '2026-07-05'],
  ]) {
    vi.stubEnv('TZ', zone)
    expect(isTradingHours(new Date(`${day}T${time}+08:00`))).toBe(expected)
  }
  vi.unstubAllEnvs()
})

describe('the periodic check', () => {
  it('opens the update window once a day by itself', async () => {
    updates.startPeriodicVersionCheck()
    // The second call must not add a second timer.
    updates.startPeriodicVersionCheck()
    await passes(1)
    expect(host.state.pendingUpdate).toMatchObject({ _fromMain: true, _updatePlan: { server: true } })
    expect(await updates.continueRunningUpdate()).toEqual({ continued: true })
    expect({ updateWindow: updateWindow(), pendingUpdate: host.state.pendingUpdate }).toEqual({
      updateWindow: undefined,
      pendingUpdate: undefined,
    })
    // Three more passes on the same day must stay quiet, because the first one has used up today's
    // prompt.
    await passes(3)
    expect(updateWindow()).toBeUndefined()

    // Allows a new prompt once the window has closed. The user's own opening and closing in
    // between must not use it up.
    updates.promptAgainAfterClose()
    await openWindow()
    await updates.continueRunningUpdate()
    await passes(1)
    expect(updateWindow()).toBeDefined()
  })

  // Each case removes one condition for the window: 09:00 is a trading hour, there is no main
  // window to open over, or the start has not finished.
  it.each<[string, () => unknown]>([
    ['in trading hours', () => vi.setSystemTime(new Date('2026-01-05T09:00+08:00'))],
    ['without a main window', () => delete host.state.mainWindow],
    ['before the application is open', () => (startup.phase = 'offered')],
  ])('opens nothing %s', async (_case, change) => {
    change()
    updates.startPeriodicVersionCheck()
    await passes(2)
    expect(updateWindow()).toBeUndefined()
  })
})

it('the update window goes to the tray and comes back with the main window, also when it opened meanwhile', async () => {
  createTray(host, () => undefined)
  updates.startPeriodicVersionCheck()
  // The click hides the main window in the tray. The window that the pass opens must then exist
  // but stay hidden.
  shell.tray?.onClick()
  await passes(1)
  expect(updateWindow()).toBeDefined()
  expect(shell.visible()).toEqual([])
  const both = ['', 'check-update']
  showFirstLiveWindow(host)
  expect(shell.visible()).toEqual(both)
  // The update window lies over the main window, so it is the one that gets the focus.
  expect(shell.focused).toBe(updateWindow())
  shell.tray?.onClick()
  expect(shell.visible()).toEqual([])
  shell.tray?.onClick()
  expect(shell.visible()).toEqual(both)
})

it('the update window does not wait for a main window that macOS hides and shows by itself', async () => {
  // Hidden without the tray, so the main window does not count as being there and the update
  // window is shown at once.
  main.hide()
  expect((await openWindow()).isVisible()).toBe(true)
})

it('the check that the user asked for ends once the update window is shown, or when its page cannot be opened', async () => {
  let fail!: (error: Error) => void
  // Holds the loading of the page open, so that the test can see that the answer waits for it and
  // then let it fail.
  shell.loadPage = () => new Promise((_resolve, reject) => (fail = reject))
  const answered = vi.fn()
  const checked = updates.openUpdateDialog().then(answered)
  await vi.waitFor(() => expect(updateWindow()).toBeDefined())
  expect(answered).not.toHaveBeenCalled()
  fail(new Error('ERR_FAILED'))
  await checked
  // An update was found, yet the answer is a failed check, because the user got no window to see
  // it in.
  expect(answered).toHaveBeenCalledWith({ hasUpdate: false, checkFailed: true })
})

describe('updating the backend', () => {
  // The first three differ from the offer: a foreign address, the package of another platform,
  // another version. The last two are malformed and fail with the other message, before any
  // comparison.
  it.each([
    ['https://evil.example/a.zip', '1.1.0', '更新信息已发生变化，请退出后重新检查。'],
    ['https://packages.example/windows.zip', '1.1.0', '更新信息已发生变化，请退出后重新检查。'],
    [PACKAGE, '1.0.9', '更新信息已发生变化，请退出后重新检查。'],
    [PACKAGE, 'v1.1.0', '更新信息不完整，请稍后重试。'],
    ['file:///a.zip', '1.1.0', '更新信息不完整，请稍后重试。'],
  ])('refuses %s %s', async (url, version, message) => {
    const window = await openWindow()
    await expect(updates.updateBackend(window, url, version)).rejects.toThrow(message)
    // The same refusals must hold at the start, where the offer comes from the start-up
    // controller. The pending record is deleted, so that only that offer is left to compare with.
    startup = { phase: 'offered', offer: (await updates.checkVersion())! }
    delete host.state.pendingUpdate
    await expect(updates.updateBackend(window, url, version)).rejects.toThrow(message)
    expect(done).toEqual([])
  })

  it('holds the window while it replaces the backend, then the client restarts once that has started', async () => {
    let start!: (isReady: boolean) => void
    ready = new Promise((resolve) => (start = resolve))
    const window = await openWindow()
    // The second call joins the first, so there is a single download.
    const jobs = [updates.updateBackend(window, PACKAGE, '1.1.0'), updates.updateBackend(window, PACKAGE, '1.1.0')]
    expect(done).toEqual(['download 1.1.0'])
    // From here the update can no longer be cancelled, and both closing the window and continuing
    // must be refused.
    await packageJob.stopBackend()
    window.close()
    expect(await updates.continueRunningUpdate()).toEqual({
      continued: false,
      message: '更新正在进行，请等待完成。',
    })
    expect(window.isDestroyed()).toBe(false)

    packageJob.resolve()
    await Promise.all(jobs)
    expect(done).toEqual(['download 1.1.0', 'stop', 'start'])
    const continuing = updates.continueRunningUpdate()
    // A login that ends now must not stop the new backend either.
    const settled = vi.fn()
    void updates.settled().then(settled)
    await vi.advanceTimersByTimeAsync(20_000)
    // The missing relaunch needs no entry in the expected object, because toEqual ignores
    // properties that are undefined.
    expect({ relaunched: shell.app.relaunched, settled: settled.mock.calls }).toEqual({ settled: [] })
    // Even a backend that did not become ready ends the wait, so the client still restarts.
    start(false)
    expect(await continuing).toEqual({ continued: true })
    expect(settled).toHaveBeenCalled()
    expect(shell.app).toMatchObject({ relaunched: true, exitCode: 0 })
  })

  it('ends when its window is closed during the download, and can begin anew', async () => {
    const window = await openWindow()
    const cancelled = updates.updateBackend(window, PACKAGE, '1.1.0')
    // Kept now, because the next update replaces the handle.
    const { signal, reject } = packageJob
    window.close()
    await vi.waitFor(() => expect(window.isDestroyed()).toBe(true))
    expect(signal?.aborted).toBe(true)
    // The cancelled update no longer counts as running, although its package job has not ended
    // yet.
    expect(updates.isUpdating()).toBe(false)

    const next = updates.updateBackend(await openWindow(), PACKAGE, '1.1.0')
    // The new update waits until the old job has ended, so two jobs never work at the same time.
    expect(done).toEqual(['download 1.1.0'])
    reject(new Error('aborted'))
    // The caller of a cancelled update gets the original error, not the message for a failed one.
    await expect(cancelled).rejects.toThrow('aborted')
    await vi.waitFor(() => expect(done).toEqual(['download 1.1.0', 'download 1.1.0']))
    packageJob.resolve()
    await next
    expect(done.at(-1)).toBe('start')
  })

  // The two flags say whether the job had asked for the stop and whether the old backend still
  // runs. It is started again only in the second case, where it was stopped and its port is free.
  // In the third it survived the stop, and another start would be one too many.
  it.each<[string, boolean, boolean, string[]]>([
    ['before the backend stops', false, true, ['download 1.1.0']],
    ['between the stop and the merge', true, false, ['download 1.1.0', 'stop', 'start']],
    ['to stop the backend', true, true, ['download 1.1.0', 'stop']],
  ])('a failure %s leaves the old one running, and the update can wait', async (_case, stops, runs, expected) => {
    stillRuns = runs
    const failing = updates.updateBackend(await openWindow(), PACKAGE, '1.1.0')
    if (stops) await packageJob.stopBackend()
    packageJob.reject(new Error('aborted'))
    await expect(failing).rejects.toThrow('本地服务更新未完成，请重试更新。')
    expect(done).toEqual(expected)
    expect(await updates.canContinue((await updates.checkVersion())!)).toBeUndefined()
    expect(await updates.continueRunningUpdate()).toEqual({ continued: true })
    // Nothing was replaced, so the window just closes and the client does not restart.
    expect(shell.app.relaunched).toBeUndefined()
  })

  it('after a failed merge lets the user continue only once a retry has succeeded', async () => {
    const window = await openWindow()
    const failing = updates.updateBackend(window, PACKAGE, '1.1.0')
    await packageJob.stopBackend()
    // Set before the failure, so that the update finds a half-merged backend. It must not be
    // started, which is why the list below has no "start" before the retry.
    merging = true
    packageJob.reject(new Error('disk full'))
    await expect(failing).rejects.toThrow('本地服务更新未完成，请重试更新。')
    expect(window.sent.at(-1)).toMatchObject({ channel: 'update-backend-progress', payload: { phase: 'error' } })
    const unfinished = '本地服务更新尚未完成，请重试更新或退出客户端。'
    expect(await updates.continueRunningUpdate()).toEqual({ continued: false, message: unfinished })
    const offer = (await updates.checkVersion())!
    expect(await updates.canContinue(offer)).toBe(unfinished)

    const retry = updates.updateBackend(window, PACKAGE, '1.1.0')
    merging = false
    packageJob.resolve()
    await retry
    // The retry adds no second "stop", because this test does not ask for one.
    expect(done).toEqual(['download 1.1.0', 'stop', 'download 1.1.0', 'start'])
    expect(await updates.canContinue(offer)).toBeUndefined()
  })

  it('leaves the backend stopped when the client quits meanwhile', async () => {
    const job = updates.updateBackend(await openWindow(), PACKAGE, '1.1.0')
    // The package is still finished and the job resolves, but a client that is closing must not
    // start a backend.
    host.state.isQuitting = true
    packageJob.resolve()
    await job
    expect(done).not.toContain('start')
  })
})

it('a required update cannot be skipped, neither at the start nor in the running client', async () => {
  // The number 1 makes the update required, just as a boolean would.
  response = { code: 0, data: { ...release, force_update: 1 } }
  const offer = (await updates.checkVersion())!
  await openWindow()
  const required = '此版本需要更新完成后才能继续使用。'
  expect(await updates.continueRunningUpdate()).toEqual({ continued: false, message: required })
  expect(await updates.canContinue(offer)).toBe(required)
  // The installed version is read again for each decision, so the same offer no longer holds the
  // user back.
  installed = '1.1.0'
  expect(await updates.canContinue(offer)).toBeUndefined()
  expect(await updates.continueRunningUpdate()).toEqual({ continued: true })
})
