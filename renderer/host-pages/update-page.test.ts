/*
 * Drives the update page's logic without rendering it, against a fake main process. `opened`
 * builds and loads a page, `running` waits for its job to subscribe, and the test then reports
 * progress until the job ends. Assertions read the page's `state` and the calls that reached the
 * fake. The cases cover the decision on opening, the jobs with their failures and retries, and
 * what closing does.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { DesktopApi, ProgressReport } from '@/common/bridge'
import type { ApiEnvelope } from '@/common/envelope'
import type { OfferedVersion, UpdatePlan } from '@/common/updates'
import { createUpdatePage } from './update-page'

const plan: UpdatePlan = { client: false, server: true, required: false, hasUpdate: true }
/**
 * Both downloads are on offer but `plan` selects just the server, so a test that wants the client
 * job overrides `_updatePlan`. The number among the notes is a malformed entry, which the first
 * test expects to be dropped.
 */
const offered: OfferedVersion = {
  update_type: 'both',
  force_update: false,
  latest_client_version: '1.1.0',
  latest_server_version: '1.5.0',
  release_date: '2026-01-02 00:00:00',
  release_notes: ['[客户端] 新功能', 7 as unknown as string],
  client_download_url: { darwin: 'client.zip' },
  server_download_url: { linux: 'server.zip' },
  _updatePlan: plan,
  _fromMain: true,
}

/** The main process: its jobs end when the test says so. */
function mainProcess() {
  // Both progress channels share this set, so its size counts the subscriptions of either job.
  const listeners = new Set<(report: ProgressReport) => void>()
  const subscribe = (listener: (report: ProgressReport) => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }
  return {
    listeners,
    report: (phase: string, percent = 0, message = '') => {
      // Goes through a copy, so a listener that is added or removed during delivery does not
      // change who gets this report.
      for (const listener of [...listeners]) listener({ phase, percent, message })
    },
    platform: 'linux',
    getPendingUpdate: vi.fn(async (): Promise<OfferedVersion | null> => offered),
    getAppInfo: vi.fn(async () => ({ platform: 'linux', version: '1.0.0', backendVersion: '1.4.0' })),
    updateBackend: vi.fn(async () => {}),
    downloadClientUpdate: vi.fn(async () => {}),
    onUpdateBackendProgress: subscribe,
    onClientUpdateProgress: subscribe,
    continueStartupUpdate: vi.fn(async () => ({ continued: true })),
    continueRunningUpdate: vi.fn(async (): Promise<object> => ({ continued: true })),
    setLoginWindowMode: vi.fn(async () => {}),
    exitApp: vi.fn(async () => {}),
  }
}

let main: ReturnType<typeof mainProcess>
let latest: () => Promise<ApiEnvelope<OfferedVersion>>
const showLogin = vi.fn()

// `showLogin` outlives the tests and needs its calls cleared; the rebuilt `main` also drops the
// return values that a test has set.
beforeEach(() => {
  vi.clearAllMocks()
  main = mainProcess()
  latest = async () => ({ code: 0, data: offered })
})

async function opened(record?: Partial<OfferedVersion>) {
  // The changed record stays in the mock for the rest of the test. Without a record the mock is
  // left alone, so a test can set it to null beforehand.
  if (record) main.getPendingUpdate.mockResolvedValue({ ...offered, ...record })
  const page = createUpdatePage({
    api: main as unknown as DesktopApi,
    systemText: 'Linux x86_64',
    clientBuildId: '2026-01-01 00:00:00',
    // Reads `latest` at each call, so a test can replace it at any time.
    readLatestVersion: () => latest(),
    showLogin,
  })
  await page.load()
  return page
}
/**
 * A report sent before the job subscribes would reach nobody, and the awaited update would never
 * end.
 */
const running = () => vi.waitFor(() => expect(main.listeners.size).toBe(1))

describe('opening', () => {
  it('offers the pending update as it was decided', async () => {
    const { state } = await opened()
    expect(state).toMatchObject({ ready: true, required: false, notes: ['[客户端] 新功能'], whileTrading: true })
    expect(main.getAppInfo).not.toHaveBeenCalled()
    expect((await opened({ _fromStartup: true })).state.whileTrading).toBe(false)
  })

  it('without one decides itself, and goes to the login when there is nothing to update', async () => {
    main.getPendingUpdate.mockResolvedValue(null)
    // With no plan in the answer the page has to compare versions: the installed 1.0.0 and 1.4.0
    // are older than the offered 1.1.0 and 1.5.0.
    latest = async () => ({ code: 0, data: { ...offered, _updatePlan: undefined, _fromMain: undefined } })
    expect((await opened()).state.ready).toBe(true)
    expect(showLogin).not.toHaveBeenCalled()

    // A failed request must not keep the user from the login: it counts as nothing to update and
    // leaves no error.
    latest = () => Promise.reject(new Error('Network Error'))
    expect((await opened()).state).toMatchObject({ ready: false, loadError: '' })
    expect(main.setLoginWindowMode).toHaveBeenCalledWith('login')
    expect(showLogin).toHaveBeenCalledTimes(1)
  })

  it('says when the record cannot be used, and recovers', async () => {
    const page = await opened({ _updatePlan: undefined, release_date: 'soon' })
    expect(page.state.loadError).toBe('暂时无法读取更新信息，请重试。')
    // The same page loads again, so this also proves that a good record clears the earlier error.
    main.getPendingUpdate.mockResolvedValue(offered)
    await page.load()
    expect(page.state).toMatchObject({ loadError: '', ready: true })
  })
})

describe('updating', () => {
  it('follows the backend’s progress, then continues', async () => {
    const page = await opened()
    // Not awaited yet: the update stays pending until `done` is reported below.
    const update = page.update()
    await running()
    expect(page.state).toMatchObject({ phase: 'downloading', message: '正在准备服务更新…', backendJob: true })
    // 180 must arrive as 100. The unknown phase `verifying` must change nothing, so `merging` and
    // its message are still there afterwards. `readReport` treats both the same way.
    main.report('merging', 180, '正在更新文件')
    main.report('verifying', 5, 'not for this page')
    expect(page.state).toMatchObject({ phase: 'merging', percent: 100, message: '正在更新文件', installing: true })
    // Files are being replaced at this point, so a request to exit must not reach the main
    // process.
    await page.exit()
    expect(main.exitApp).not.toHaveBeenCalled()
    main.report('done', 100)
    await update
    expect(main.updateBackend).toHaveBeenCalledWith('server.zip', '1.5.0')
    expect(main.continueRunningUpdate).toHaveBeenCalledTimes(1)
    expect(page.state).toMatchObject({ updating: false, installing: false })
  })

  it('a retry repeats only what has failed', async () => {
    const page = await opened({ _updatePlan: { ...plan, client: true } })
    // Rejects on every call, so the retry fails as well and the client job is counted twice.
    main.downloadClientUpdate.mockRejectedValue(new Error('当前系统暂不支持客户端自动更新。'))
    const update = page.update()
    await running()
    main.report('done')
    await update
    expect(page.state).toMatchObject({ phase: 'error', message: '当前系统暂不支持客户端自动更新。', updating: false })
    await page.update()
    // The server job succeeded in the first round and must not run again: one call for it, two for
    // the client.
    expect([main.updateBackend, main.downloadClientUpdate].map((call) => call.mock.calls.length)).toEqual([1, 2])
    // A job whose call was rejected never reports an end, yet it has to unsubscribe too.
    expect(main.listeners.size).toBe(0)
  })

  it('shows why it may not continue after a finished update', async () => {
    main.continueRunningUpdate.mockResolvedValue({ continued: false, message: '本地服务还未准备好，请稍后重试。' })
    const page = await opened()
    const update = page.update()
    await running()
    main.report('done', 100, '后端已更新到 1.5.0，正在重启...')
    await update
    // The job itself went well, so the reason for staying is expected in `actionError`, apart from
    // the job's own message.
    expect(page.state).toMatchObject({ phase: 'error', message: '', actionError: '本地服务还未准备好，请稍后重试。' })
  })

  it('reports a missing URL; a page that is left unsubscribes', async () => {
    const page = await opened({ server_download_url: {} })
    // Resolves although the update fails: the failure is told through `state`, not by a rejection.
    await page.update()
    expect(page.state.message).toBe('暂未获取到更新下载地址，请稍后重试。')

    // The URL must be given again, because the mock would otherwise still return the record
    // without one.
    const other = await opened({ server_download_url: offered.server_download_url })
    const update = other.update()
    await running()
    other.leave()
    // Leaving alone has to end the wait, since no `done` is ever reported here. An abandoned page
    // must not continue into the client either.
    await update
    expect({ size: main.listeners.size, callCount: main.continueRunningUpdate.mock.calls.length }).toEqual({
      size: 0,
      callCount: 0,
    })
  })
})

// Closing continues into the client only where the update is optional and the client already runs;
// a required update or one offered at the start exits instead.
it.each<[string, Partial<OfferedVersion>, 'exitApp' | 'continueRunningUpdate']>([
  ['an optional update of the running client', {}, 'continueRunningUpdate'],
  ['a required update', { _updatePlan: { ...plan, required: true } }, 'exitApp'],
  ['an update offered at the start', { _fromStartup: true }, 'exitApp'],
])('the close icon on %s', async (_case, record, called) => {
  const page = await opened(record)
  await page.close()
  expect(main[called]).toHaveBeenCalledTimes(1)
})
